/*
 * Fills the match set-up with all that the scene needs besides the kits: weather, people, ball,
 * nets, trophy, pitch, banners and crowd. RM_setupPitchAndCrowd is the entry point and expects
 * RM_setupKits to have run, since that clears the set-up and the banners and crowd take their
 * colours from the kits. The conditions come first, because nets, pitch and crowd depend on the
 * stadium, the rain and the light. Settings can override many of the choices. The small functions
 * for the looks seed and for optional settings also serve the choice of kits.
 */
#include "render/match/scene_setup.h"

#include "match/core/competition.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "render/format/banner_colours.h"
#include "render/format/texture_layer.h"
#include "render/match/camera_view.h"
#include "render/match/driver.h"
#include "render/match/kits.h"
#include "render/match/scene_update.h"
#include "render/modules/crowd.h"
#include "render/people/appearance.h"
#include "render/people/kit_dirt.h"
#include "system/random.h"
#include "system/settings.h"
#include "system/text.h"

namespace
{

std::string numberedSetting(const char* prefix, int number)
{
    return prefix + std::to_string(number);
}

bool isPracticeEntered()
{
    return VAR_getint("PRACTICE_MODE") != 0;
}

// The kits are soaked from the first interval on.
void RM_onWetWeather(GameEvent, const EventPayload& payload)
{
    // Both sides must have a wet kit, as the change below is made for the whole match at once.
    if (EVENT_read<ScreenEvent>(payload).kind != MatchScreen::periodBreak || !gMatchSetup.isRaining ||
        !TEAMSHEET_get(0).wetKit || !TEAMSHEET_get(1).wetKit)
        return;
    // Keepers and officials change too. The reload makes the scene follow the new values.
    for (SceneKit& kit : gMatchSetup.kit)
        kit.nDryWet = 1;
    RM_requestSceneReload();
}

void setupConditions(MatchSceneSetup& setup)
{
    const MatchConditions conditions = RM_setupWeather();
    setup.stadium.nWhichStadium = setup.stadium.nWhichBigFile = conditions.stadiumModel;
    setup.isRaining = conditions.rain;
    setup.lightCode = RM_lightCodeOf(conditions);
    // Taken from the lighting and not from the light code, which has separate values for a dry and
    // a rainy night.
    setup.isNight = conditions.lighting == Lighting::night;
}

// Records of players who do not take part are dressed too, since the scene loads the files of all 25.
void setupPeople(MatchSceneSetup& setup)
{
    setup.personCount = kScenePeople;
    for (int i = 0; i < kScenePeople; ++i)
    {
        ScenePlayer& person = setup.player[i];
        // The sides follow each other in blocks, and whoever is left after two full sides is an
        // official. With 11 to a side, person 13 is side 1, index 2, and person 22 is side 2,
        // index 0.
        person.side = i / MatchTeam::kPlayers;
        person.indexInSide = i % MatchTeam::kPlayers;
        RM_buildPlayerAppearance(person);
        // Officials are tested first, so that the match's teams are not indexed with their side.
        person.bOnField =
            person.side == kOfficialsSide || person.indexInSide < match().teams[person.side].playerCount;
    }
    for (int side = 0; side < 2; ++side)
        System::copyUtf8(setup.presentation.teams[side].name, TEAMSHEET_get(side).name15);

    // Replaces the whole record and zeroes the members not named, so the switches below and
    // setUpComplete have to be set afterwards.
    setup.allplayers = {.nPS2KValue = -1000,
                        .high = {-1, 1},
                        .medium = {1.2f, 0.5f},
                        .low = {0.6f, 0.25f},
                        .superLow = {0.3f, 0},
                        .headHigh = {-1, 0.7f},
                        .headMedium = {0.9f, 0.25f},
                        .headLow = {0.3f, 0},
                        .shadowHigh = {-1, -1},
                        .shadowLow = {-0.8f, 0}};
    setup.allplayers.refereeShown =
        !isPracticeEntered() && !VAR_getint("RMCONFIG_DATA/GAMEPLAY_REF_DISABLED");
    // Linesmen must be switched on and not disabled, whereas the referee only must not be
    // disabled. Practice has neither.
    setup.allplayers.linesmenShown = !isPracticeEntered() && VAR_getint("RMCONFIG_DATA/LINESMEN_ENABLED") &&
                                     !VAR_getint("RMCONFIG_DATA/GAMEPLAY_LINESMEN_DISABLED");
}

void setupBall(SceneBall& ball)
{
    ball.nWhichBall = TEAMSHEET_store().ballType;
    ball.high = {-1, 4.5f};
    ball.low = {4.7f, 0};
    ball.bEnable = 1;
}

// The nets are lit by their model's colours.
int netModel(const MatchSceneSetup& setup)
{
    // The values are the model numbers themselves, so the order of the names must not change.
    enum
    {
        sunlit,
        floodlit,
        overcast,
        indoors
    };
    constexpr int kIndoorStadiums[] = {13, 23};
    // The first match wins: stadium 13 gives model 3 even at night, while another stadium at night
    // gives 1. By day, rain counts as overcast.
    if (std::ranges::count(kIndoorStadiums, setup.stadium.nWhichStadium))
        return indoors;
    if (setup.isNight)
        return floodlit;
    return setup.lightCode == LightCode::sun || setup.lightCode == LightCode::sunset ? sunlit : overcast;
}

void setupNets(MatchSceneSetup& setup)
{
    constexpr int kNetKValue = -124;
    for (std::size_t end = 0; end < 2; ++end)
    {
        // Assigning the record resets its transform, so the net is moved to its goal line
        // afterwards.
        setup.net[end] = {.bEnable = 1, .nModel = netModel(setup), .k = kNetKValue};
        setup.net[end].transform.SetTranslation(0, 0, match().pitch.goalLineZ[end]);
    }
}

// The championship has a trophy of its own.
void RM_setupTrophy(SceneTrophy& trophy)
{
    constexpr int kUsualTrophy = 200, kChampionshipTrophy = 666;
    trophy.transform.SetTranslation(25, 0, -50);
    trophy.nWhichTrophy = CompetitionMode(VAR_getint("QUOR_GAME_MODE")) == CompetitionMode::quor
                              ? kChampionshipTrophy
                              : kUsualTrophy;
}

void setupPitch(MatchSceneSetup& setup)
{
    constexpr int kStadiumKValue = -165;
    constexpr float kYard = 48;
    const PitchModel& field = match().pitch;
    // The stadium's members are set one by one, since setupConditions has already stored its
    // number there. The pitch below is replaced as a whole.
    setup.stadium.nPS2KValue = kStadiumKValue;
    setup.stadium.bCornerFlagsEnable = RM_settingOr(VAR_name("OPTIONS/CORNERFLAGS"), 1);
    setup.adboard.nTextures = RM_settingOr(VAR_name("ADBOARD_TEXTURES"), TEAMSHEET_store().adBoardId);
    // The pattern is looked up by stadium: number 13 reads MOWPATTERNS/STAD13. For the wear,
    // LEVEL_OF_PITCHWEAR goes before PITCHWEAR wherever it exists.
    setup.pitch = {
        .nMowPattern = VAR_getint(numberedSetting("MOWPATTERNS/STAD", setup.stadium.nWhichStadium)),
        .nDryWet = setup.isRaining,
        .nLevelOfWear = RM_settingOr(VAR_name("OPTIONS/LEVEL_OF_PITCHWEAR"), VAR_getint("OPTIONS/PITCHWEAR")),
        .nPS2KValue = kDefaultKValue,
        .geometry = {field.halfWidth, field.halfLength, field.width, field.length, field.kPenaltyAreaDepth,
                     field.kPenaltyAreaHalfWidth, field.kCentreCircleRadius, kYard, kYard,
                     field.kPenaltySpotDistance, field.kGoalAreaDepth, field.kGoalAreaHalfWidth,
                     field.kGoalMouthHalfWidth, field.kCrossbarHeight, field.kNetDepthLow}};
}

// Banners exist in fewer colours than kits, and only in certain pairs of them.
void RM_setupBannerColours(int side)
{
    // Indexed by the kit's colour id. Several ids share one banner colour, and -1 means that there
    // is none: 6 becomes 5, 8 becomes 10, and 3 has no counterpart.
    static constexpr int kBannerColours[] = {
        0,  0,  2,  -1, -1, 5,  5,  5,  10, 10, 10, 14, 14, 14, 14, -1, 16, 16, 18, 19, 19, 19,
        18, 23, 18, 18, 18, -1, -1, -1, -1, -1, 32, 32, 34, 34, -1, -1, 39, 39, 39, 41, 42, 42,
        42, 42, -1, 48, 48, 48, 57, 51, 52, -1, -1, -1, 56, 57, 57, 59, 60, 61, 62, 63, 64, 65};
    const auto bannerColour = [](int id)
    { return std::size_t(id) < std::size(kBannerColours) ? kBannerColours[id] : -1; };
    const SceneKit& kit = RM_getOutfieldKit(side);
    const int first = bannerColour(kit.jerseyColours[0]), second = bannerColour(kit.jerseyColours[1]);
    // In order of preference: the first choice that is also an existing pair is taken. Shirt
    // colours 5 and 8 become 5 and 10, so the order is {5, 10}, {10, 5}, {0, 5}, {0, 10}, and at
    // last {0, 0}.
    const BannerColours choices[] = {{first, second}, {second, first}, {0, first}, {0, second}, {0, 0}};
    std::ranges::copy(*std::ranges::find_first_of(choices, kBannerColourPairs),
                      gMatchSetup.stadium.nBannerColour[side]);
}

void setupBanners(int side)
{
    constexpr std::string_view kTextures[] = {"_bna", "_bnb", "_bnc", "_fla", "_flb", "_flc", "_lga", "_lgb"};
    // A nation's banners have its kit's number. Sides without a nation show their colours.
    gMatchSetup.stadium.nBanner[side] = TEAMSHEET_get(side).genericKitId;
    if (gMatchSetup.stadium.nBanner[side] == 0)
        RM_setupBannerColours(side);
    // Each code lands at the position of its name, so the order of kTextures decides which banner
    // gets which texture.
    std::ranges::transform(kTextures, gMatchSetup.stadium.nBannerAssignment[side], SGRTEX_code);
}

bool isCrowdWarm()
{
    // If both are set, warm wins. With CROWD_FORCECOLD alone the returned value is 0, which means
    // cold.
    if (VAR_getint("CROWD_FORCEWARM") || VAR_getint("CROWD_FORCECOLD"))
        return VAR_getint("CROWD_FORCEWARM");
    const bool sunny = gMatchSetup.lightCode == LightCode::sun || gMatchSetup.lightCode == LightCode::sunset;
    // The stadium's own setting goes before the sunlight, even when it is 0.
    return RM_settingOr(numberedSetting("CROWDWARMTH/", gMatchSetup.stadium.nWhichStadium), sunny);
}

void RM_prepareCrowd()
{
    // The crowd's colour follows from the id of the first shirt colour: id 5 reads CROWDMAPPING/5.
    const auto colourOf = [](int side)
    { return VAR_getint(numberedSetting("CROWDMAPPING/", RM_getOutfieldKit(side).jerseyColours[0])); };
    RM_initCrowd(
        {.empty = isPracticeEntered(), .warm = isCrowdWarm(), .colours = {colourOf(0), colourOf(1)}});
}

} // namespace

int RM_settingOr(std::string_view name, int otherwise)
{
    // An existing setting of 0 counts, and does not lead to the other value.
    return VAR_exists(name) ? VAR_getint(name) : otherwise;
}

std::uint32_t RM_getLooksSeed()
{
    // Takes the low 32 bits of a hash over the state of the match's random numbers, and not a
    // drawn number. Equal states give equal seeds.
    StateHash hash;
    RAND_addTo(hash);
    return std::uint32_t(hash.result());
}

LightCode RM_lightCodeOf(const MatchConditions& conditions)
{
    // Rain matters for cloud and night only. A rainy evening is still a sunset, and any lighting
    // not named here is sun.
    switch (conditions.lighting)
    {
    case Lighting::cloud:
        return conditions.rain ? LightCode::rain : LightCode::overcast;
    case Lighting::night:
        return conditions.rain ? LightCode::nightRain : LightCode::night;
    case Lighting::evening:
        return LightCode::sunset;
    default:
        return LightCode::sun;
    }
}

void RM_setupPitchAndCrowd()
{
    MatchSceneSetup& setup = gMatchSetup;
    RM_showPlayers(true);
    setup.one = 1;
    setup.zero = 0;
    setupConditions(setup);
    EVENT_register(GameEvent::matchScreenShown, RM_onWetWeather);
    KITDIRT_registerEvents(RM_getLooksSeed());
    setupPeople(setup);
    setupBall(setup.ball);
    setupNets(setup);
    RM_setupTrophy(setup.trophy);
    setupPitch(setup);
    setupBanners(0);
    setupBanners(1);
    RM_prepareCrowd();
    setup.presentation.popupsAllowed = setup.presentation.popupsOn = 1;
    // Has to follow setupPeople, which replaces this record. Until it is set,
    // RM_updatePresentation keeps the score and the time hidden.
    setup.allplayers.setUpComplete = 1;
}
