#include "render/people/appearance.h"

#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "render/match/driver.h"
#include "render/match/kits.h"
#include "render/match/scene_setup.h"
#include "system/settings.h"
#include "system/text.h"

namespace
{

constexpr int kUsualCentimetres = 178;

// The column "collargeometry".
enum CollarType
{
    kRCollar = 1,
    kSCollar,
    kVCollar,
    kSRCollar,
    kPCollar
};

int drawLook(int choices) // returns 1 to `choices`
{
    return gLooksRandom.next() % choices + 1;
}

void setJerseyText(ScenePlayer& person, int number)
{
    std::ranges::fill(person.jerseyText, 0);
    WSTR_copy(person.jerseyText, WSTR_fromnarrow(std::to_string(number)));
}

void setCollarAndSocks(ScenePlayer& person, int collar, int socks)
{
    person.collarType = collar;
    person.bRCollar = collar == kRCollar;
    person.bSCollar = person.bSCollar2 = collar == kSCollar;
    person.bVCollar = collar == kVCollar;
    person.bSRCollar = person.bSRCollar2 = collar == kSRCollar;
    person.bPCollar = collar == kPCollar;

    person.sockType = socks;
    int type = 0;
    for (std::int32_t* flag : {&person.bLoSocks_Slim, &person.bSSocks_Slim, &person.bHSocks_Slim,
                               &person.bLoSocks, &person.bSSocks, &person.bHiSocks})
        *flag = socks == ++type;
}

void setAccessories(ScenePlayer& person, const TeamSheetPlayer& listed)
{
    const bool all = VAR_getint("FORCE_SHOWACCS") == 1;
    person.nAccsColour = listed.accessoryColor;
    int code = 0;
    for (std::int32_t* flag :
         {&person.bAccsHeadband, &person.bAccsNecklace, &person.bAccsGoggles, &person.bAccsAnklesock,
          &person.bAccsKneesockL, &person.bAccsKneesockR, &person.bAccsWristtapeL, &person.bAccsWristtapeR,
          &person.bAccsFingertapeL, &person.bAccsFingertapeR, &person.bAccsEarringL, &person.bAccsEarringR,
          &person.bAccsBraceletL, &person.bAccsBraceletR})
        *flag = std::ranges::count(listed.accessories, ++code) > 0 || all;
}

void setTextPlacement(ScenePlayer& person, const SceneKit& kit)
{
    const bool all = VAR_getint("FONTS_DEBUG_PLACEMENT") == 1;
    person.numberOnFront = all ? 1 : kit.numberPlacementFront;
    person.numberOnBack = all ? 1 : kit.numberPlacementBack;
    for (const int place : {0, 1})
    {
        person.numberOnShorts[place] = all || kit.shortNumberPlacement == place + 1;
        person.nameOnBack[place] = all || kit.namePlacement == place + 1;
    }
}

void setGenericHead(ScenePlayer& person, int face, int hair, int hairColour, int facialHair)
{
    person.nHeadTypeID = face;
    person.nHairTypeHiDetID = person.nHairTypeID = person.nHairTextureID = hair;
    person.nHairColourID = hairColour;
    person.nFacialHairStyleID = facialHair;
}

void setSpecificHead(ScenePlayer& person, int head, int hair)
{
    person.nHeadTypeID = person.nHairTextureID = head;
    person.nHairTypeID = hair;
    person.nHairTypeHiDetID = person.nHairColourID = person.nFacialHairStyleID = 0;
}

void setPlayerHead(ScenePlayer& person, const TeamSheetPlayer& listed, bool random)
{
    constexpr int kFaces = 25, kHairTypes = 10, kHairColours = 5, kFacialHairStyles = 5;
    if (random)
    {
        const int face = drawLook(kFaces), hair = drawLook(kHairTypes), colour = drawLook(kHairColours);
        setGenericHead(person, face, hair, colour, drawLook(kFacialHairStyles));
    }
    else if (listed.faceId >= 1)
        setSpecificHead(person, listed.faceId, listed.hairType);
    else
        setGenericHead(person, listed.faceType, listed.hairType, listed.hairColor, listed.facialHair);
}

void setSleevesAndHands(ScenePlayer& person, bool isCaptain)
{
    const bool keeper = person.isKeeper;
    person.bGlovesEnabled = keeper;
    person.bHandsEnabled = !keeper;
    person.bSleeveLongCaptain = keeper && isCaptain;
    person.bSleeveLongLeft = keeper && !isCaptain;
    person.bSleeveLongRight = keeper;
    person.bSleeveShortCaptain = !keeper && isCaptain;
    person.bSleeveShortLeft = !keeper && !isCaptain;
    person.bSleeveShortRight = !keeper;
}

void dressPlayer(ScenePlayer& person)
{
    const int side = person.side;
    const MatchPlayer& player = *match().teams[side].players[person.indexInSide];
    // The team sheet does not know of an outfield player who has gone in goal for a dismissed keeper.
    person.isKeeper = player.isKeeper();
    RM_dressFromSheet(person, TEAMSHEET_findById(side, player.id));
    person.playerId = player.id;
}

void dressOfficial(ScenePlayer& person)
{
    constexpr int kRefereeHeads[] = {135, 173, 448}, kLinesmanFace = 19;
    constexpr int kOfficialsKitType = 5, kLowSlimSocks = 1, kBlack = 2, kOfficialsBoots = -1;
    System::copyUtf8(person.shortName, "DalvekJr");
    System::copyUtf8(person.fullName, "Dalvek!");
    setJerseyText(person, 69);
    person.nJerseyNumber = -1;
    person.kit = SceneKitIndex::officials;
    person.iRenderingKit = kOfficialsKitType;
    if (person.indexInSide == 0)
        setSpecificHead(person, RM_settingOr(VAR_name("REF_HEAD_OVERRIDE"), kRefereeHeads[drawLook(3) - 1]),
                        1);
    else
    {
        setGenericHead(person, kLinesmanFace, 1, 1, 1);
        person.bFlagLeft = drawLook(10) == 1;
        person.bFlagRight = !person.bFlagLeft;
    }
    person.bSleeveShortLeft = person.bSleeveShortRight = person.bHandsEnabled = 1;
    person.bAccsWristtapeL = person.bAccsWristtapeR = 1;
    person.numberOnFront = person.numberOnBack = 0;
    for (const int place : {0, 1})
        person.numberOnShorts[place] = person.nameOnBack[place] = 0;
    person.nAccsColour = kBlack;
    person.kilograms = 72;
    person.centimetres = kUsualCentimetres;
    person.iCleatID = kOfficialsBoots;
    setCollarAndSocks(person, kVCollar, kLowSlimSocks);
}

} // namespace

void RM_dressFromSheet(ScenePlayer& person, const TeamSheetPlayer& listed)
{
    using enum SceneKitIndex;
    const int side = person.side;
    person.playerId = listed.playerId;
    person.kit = side == 0 ? (person.isKeeper ? homeKeeper : home) : (person.isKeeper ? awayKeeper : away);
    const SceneKit& kit = gMatchSetup.kit[std::size_t(person.kit)];
    person.iRenderingKit = kit.renderingKit;
    constexpr int kSockTypes = 6;
    const bool random = VAR_getint("FORCE_ALL_PLAYERS_GENERIC");
    setCollarAndSocks(
        person, RM_settingOr(VAR_name("FORCE_COLLARTYPE"), random ? kRCollar : kit.collarType),
        RM_settingOr(VAR_name("FORCE_SOCKTYPE"), random ? drawLook(kSockTypes) : listed.legType));
    setAccessories(person, listed);
    setSleevesAndHands(person, TEAMSHEET_isCaptain(side, person.playerId));
    person.iCleatID = drawLook(100) <= 50 ? 2 : 1;

    System::copyUtf8(person.shortName, listed.displayName);
    System::copyUtf8(person.fullName, listed.fullName);
    person.nJerseyNumber = listed.jerseyNumber;
    setJerseyText(person, listed.jerseyNumber);
    setTextPlacement(person, kit);

    person.kilograms = listed.weight;
    person.centimetres = listed.height;
    setPlayerHead(person, listed, random);
}

void RM_buildPlayerAppearance(ScenePlayer& person)
{
    constexpr int kHomeCrowdKit = 7, kOtherCrowdKit = 8;
    person.drawn = 0;
    person.bOnField = 1;
    std::ranges::fill(person.kitDirt, 0);
    RM_requestSceneReload();
    person.iCrowdKit = person.side == 0 ? kHomeCrowdKit : kOtherCrowdKit;
    if (person.side == kOfficialsSide)
        dressOfficial(person);
    else
        dressPlayer(person);
    RM_computeBodyScale(person);
    for (int light = 0; light < kShadowLights; ++light)
        person.bDrawShadow[light] = light < gMatchSetup.lighting.shadowLightCount;
}

void RM_computeBodyScale(ScenePlayer& person)
{
    constexpr int kShortest = 140, kTallest = 240; // centimetres
    constexpr float kMostShrinking = -0.02f;
    int centimetres = person.centimetres;
    if (VAR_getint("PLAYER_SCALE_USE_EXTREMES") == 1)
        centimetres = person.indexInSide % 2 ? kTallest : kShortest;
    const float growth = float(centimetres - kUsualCentimetres) * VAR_getfloat("PLAYERSCALE_VSCALE_PER_CM");
    person.heightScale =
        1 + std::max(std::min(growth, VAR_getfloat("PLAYERSCALE_MAX_VSCALE")), kMostShrinking);
    if (VAR_exists("PLAYER_VERTICAL_SCALE_OVERRIDE"))
        person.heightScale = VAR_getfloat("PLAYER_VERTICAL_SCALE_OVERRIDE");
}

std::string RM_kitFontFile(int font)
{
    constexpr int kLastFont = 11;
    const int number = font >= 1 && font < kLastFont ? font : kLastFont;
    return (number < 10 ? "kit0" : "kit") + std::to_string(number) + ".ttf";
}
