// lab people draws sheets of the people's art, as the match's scene shows it.

#include "db/database.h"
#include "file/config.h"
#include "lab/choice.h"
#include "lab/people/studio.h"
#include "lab/render/exhibit.h"

namespace
{

using Lab::Studio;
using Lab::StudioView;
using Tiles = std::vector<Forge::Picture>;

constexpr int kSheetWidth = 1920;
constexpr int kStripedTeam = 1361, kVNeckTeam = 1319, kPlainTeam = 110082, kOfficialsKit = 6079,
              kOfficialsType = 5;
constexpr const char* kStanding = "M_STAND";

void setHair(ScenePlayer& person, int type, int colour)
{
    // The shape and the texture of the hair get the same number here. The referees in drawFaces
    // set them apart and so do not use this function.
    person.nHairTypeID = person.nHairTextureID = type;
    person.nHairColourID = colour;
}

StudioView portrait(int size, float heading)
{
    // The picture is three quarters as wide as it is high, so a size of 320 gives 240 by 320. The
    // target is only a starting value when the view goes through onHead.
    return {size * 3 / 4, size, 0.36f, {0, 1.755f, 0.04f}, heading, 0.005f};
}

// Aims at the head, wherever the pose has it.
StudioView onHead(const Studio& studio, StudioView view)
{
    // Reads the pose that the studio has at this moment, so the person must be posed before this
    // is called. The bone's origin, turned into metres and lowered by 1.5 cm, replaces whatever
    // target the view came with.
    const Matrix44 head = Animation::POSE_boneWorldMatrix(Animation::kHeadBone, {}, studio.presentPose());
    view.target = MAT4_transformpoint({}, head) * Lab::kMetres - Vector3{0, 0.015f, 0};
    return view;
}

void drawLevels(Studio& studio, Tiles& tiles)
{
    studio.dress(kStripedTeam, 0);
    studio.pose(kStanding, 0);
    for (const float heading : {0.06f, 0.45f})
        for (int level = 0; level < 4; ++level)
            tiles.push_back(studio.shoot({.heading = heading, .level = level}));
    // The sizes at which a match shows them.
    for (const auto& [level, height] : {std::pair(0, 240), {1, 120}, {1, 72}, {2, 48}, {3, 28}})
        for (const float heading : {0.06f, 0.25f, 0.5f})
            tiles.push_back(studio.shoot({.width = height / 2,
                                          .height = height,
                                          .heading = heading,
                                          .elevation = 0.04f,
                                          .level = level}));
}

void drawFaces(Studio& studio, Tiles& tiles)
{
    constexpr int kFaces = 25, kFairFaces = 8;
    studio.pose(kStanding, 0);
    for (int face = 1; face <= kFaces; ++face)
    {
        // The faces take turns in the shirts of five teams, from the striped one to the fourth
        // number after it. The person returned is the studio's own, so changes to it show in the
        // next shot.
        ScenePlayer& person = studio.dress(kStripedTeam + face % 5, 0);
        person.nHeadTypeID = face;
        // Odd faces get style 1 and even ones go through styles 1 to 5: face 8 gets 4 + 1 = 5, and
        // face 10 starts again at 1.
        person.nFacialHairStyleID = face % 2 ? 1 : face / 2 % 5 + 1;
        // Hair types run from 1 to 10. The first eight faces share colours 2 to 5, face 7 getting
        // 3 + 2 = 5, and the others have colour 1.
        setHair(person, face % 10 + 1, face <= kFairFaces ? face % 4 + 2 : 1);
        tiles.push_back(studio.shoot(onHead(studio, portrait(320, face % 3 ? 0.06f : 0))));
    }
    for (const int referee : {135, 173, 448})
    {
        ScenePlayer& person = studio.dress(kOfficialsKit, kOfficialsType);
        // A referee's hair texture has the number of the head and not that of the hair type, which
        // stays 1.
        person.nHeadTypeID = person.nHairTextureID = referee;
        person.nHairTypeID = 1;
        person.nHairColourID = person.nFacialHairStyleID = 0;
        tiles.push_back(studio.shoot(onHead(studio, portrait(320, 0.06f))));
    }
}

void drawCloseUps(Studio& studio, Tiles& tiles)
{
    constexpr int kJaw = 26, kEyelids[] = {35, 36};
    studio.dress(kVNeckTeam, 0);
    studio.pose(kStanding, 0);
    for (const float heading : {0.0f, 0.1f, 0.25f, 0.42f})
        tiles.push_back(studio.shoot(onHead(studio, portrait(480, heading))));
    // The bends are added to the pose set above and are written as degrees of a full turn: 22 /
    // 360 is about 0.061.
    studio.bend(kJaw, 22.0f / 360);
    for (const int eyelid : kEyelids)
        studio.bend(eyelid, 46.0f / 360);
    tiles.push_back(studio.shoot(onHead(studio, portrait(480, 0.04f))));
    // Sets the pose anew, so that the open mouth and lowered eyelids do not stay for the pictures
    // of the body.
    studio.pose(kStanding, 0);
    for (const float heading : {0.05f, 0.47f})
        for (const float height : {1.33f, 0.48f})
            tiles.push_back(studio.shoot({480, 480, 1.05f, {0, height, 0}, heading}));
    // Only the first pair has to name its type; the compiler takes the type of the list from it
    // and converts the other braces.
    for (const auto& [move, share] : {std::pair("THROW_IN_HIGH", 0.2f), {"J_FAR_SHOT_0_RF", 0.4f}})
        for (const float heading : {0.08f, 0.4f})
        {
            studio.pose(move, share);
            tiles.push_back(studio.shoot({480, 480, 1.1f, {0, 1.45f, 0}, heading}));
        }
}

void drawHair(Studio& studio, Tiles& tiles)
{
    constexpr int kTypes = 10, kColours = 5;
    studio.pose(kStanding, 0);
    // Ten tiles of 192 pixels fill the sheet's width of 1920 exactly, so each heading gets a row
    // with the hair types in order.
    for (const float heading : {0.07f, 0.25f, 0.43f})
        for (int type = 1; type <= kTypes; ++type)
        {
            setHair(studio.dress(kPlainTeam, 0), type, type % kColours + 1);
            tiles.push_back(studio.shoot(onHead(studio, {192, 240, 0.4f, {}, heading, 0.03f})));
        }
    // These tiles are half as wide, so both levels of detail stand in one row, ten types each.
    for (const int level : {1, 2})
        for (int type = 1; type <= kTypes; ++type)
        {
            setHair(studio.dress(kPlainTeam, 0), type, type % kColours + 1);
            tiles.push_back(studio.shoot(onHead(studio, {96, 120, 0.4f, {}, 0.15f, 0.03f, level})));
        }
}

void drawKits(Studio& studio, Tiles& tiles)
{
    studio.pose(kStanding, 0);
    for (const auto& [team, type] : Lab::listKits())
    {
        ScenePlayer& person = studio.dress(team, type);
        // Spreads the 25 faces over the kits: team 1361 with type 1 gives 1362 % 25 + 1 = 13.
        person.nHeadTypeID = (team + type) % 25 + 1;
        tiles.push_back(studio.shoot({72, 180, 2.05f, {0, 0.96f, 0}, type == 1 ? 0.47f : 0.04f}));
    }
}

// Everything that a person can wear or hold beside the plain kit.
void drawWear(Studio& studio, Tiles& tiles)
{
    studio.pose(kStanding, 0);
    const auto shoot = [&](float heading) { tiles.push_back(studio.shoot({.heading = heading})); };
    // This is a pointer because it is set again for each of the three people; a reference could
    // not be.
    ScenePlayer* person = &studio.dress(kStripedTeam, 2);
    // Short sleeves, bare hands and short socks are switched off before their long or gloved
    // counterparts are switched on, so that the two do not show at once.
    person->bSleeveShortLeft = person->bSleeveShortRight = person->bHandsEnabled = person->bSSocks = 0;
    person->bSleeveLongCaptain = person->bSleeveLongRight = person->bGlovesEnabled = person->bHiSocks = 1;
    shoot(0.08f);
    tiles.push_back(studio.shoot({.heading = 0.08f, .level = 1}));

    person = &studio.dress(kPlainTeam, 1);
    person->bSleeveShortLeft = person->bSSocks = 0;
    person->iCleatID = 2;
    // The fields share one integer type, so a list of pointers can switch them all on, the entry
    // for the name on the back included.
    for (std::int32_t* worn : {&person->bSleeveShortCaptain, &person->bLoSocks_Slim, &person->bAccsBraceletR,
                               &person->bAccsEarringL, &person->bAccsFingertapeL, &person->bAccsGoggles,
                               &person->bAccsHeadband, &person->bAccsKneesockL, &person->bAccsNecklace,
                               &person->bAccsWristtapeL, &person->bAccsAnklesock, &person->nameOnBack[1]})
        *worn = 1;
    shoot(0.08f);
    shoot(0.45f);
    tiles.push_back(studio.shoot({480, 480, 1, {0, 1.42f, 0}, 0.08f}));

    person = &studio.dress(kOfficialsKit, kOfficialsType);
    person->numberOnBack = person->numberOnFront = person->numberOnShorts[0] = 0;
    person->bFlagRight = person->bYellowCardLeft = 1;
    shoot(-0.15f);
    shoot(0.2f);
}

void drawMoves(Studio& studio, Tiles& tiles)
{
    constexpr int kMoments = 6;
    studio.dress(kPlainTeam, 0);
    // The second number is where the six moments would end, but the last stops a sixth before it:
    // a reach of 0.7 gives 0, 0.12 and so on up to 0.58. Six tiles of 320 pixels make one row for
    // each move.
    for (const auto& [move, reach] :
         {std::pair("RUN_TURN_90L_A", 0.7f), {"J_FAR_SHOT_0_RF", 0.7f}, {"THROW_IN_HIGH", 1.1f}})
        for (int moment = 0; moment < kMoments; ++moment)
        {
            studio.pose(move, reach * float(moment) / kMoments);
            tiles.push_back(studio.shoot({320, 420, 2.5f, {0, 1.1f, 0}, moment % 2 ? 0.36f : 0.14f}));
        }
}

// The shirt around lifted, stretched and hanging arms, and at the next two levels of detail.
void drawArms(Studio& studio, Tiles& tiles)
{
    studio.dress(kPlainTeam, 0);
    for (const auto& [move, share] : {std::pair("THROW_IN_HIGH", 0.2f),
                                      {"THROW_IN_HIGH", 0.95f},
                                      {"JOY_ARMS_UP", 0.5f},
                                      {"KEEPER_CATCH_f4s", 0.4f},
                                      {"JOY_APPLAUSE", 0.5f},
                                      {"J_FAR_SHOT_0_RF", 0.4f},
                                      {"RUN_TURN_90L_A", 0.4f},
                                      {kStanding, 0.0f}})
    {
        studio.pose(move, share);
        // Five tiles of 320 pixels and the two of 160 below add up to 1920, so each pose fills one
        // row. Another size or number of tiles would break up the rows.
        for (const float heading : {0.0f, 0.12f, 0.25f, 0.38f, 0.5f})
            tiles.push_back(studio.shoot({320, 320, 1.1f, {0, 1.45f, 0}, heading}));
        for (const int level : {1, 2})
            tiles.push_back(studio.shoot({160, 320, 1.1f, {0, 1.45f, 0}, 0.06f, 0.04f, level}));
    }
}

struct Sheet
{
    std::string_view name;
    void (*draw)(Studio&, Tiles&);
};
// A new sheet needs an entry here, and its name also belongs in the help text of kPeopleSubject,
// which repeats the names by hand.
constexpr Sheet kSheets[] = {{"levels", drawLevels}, {"close", drawCloseUps}, {"faces", drawFaces},
                             {"hair", drawHair},     {"kits", drawKits},      {"wear", drawWear},
                             {"moves", drawMoves},   {"arms", drawArms}};

// Adds the tiles below what the picture holds, in rows.
void appendTiles(Forge::Picture& picture, const Tiles& tiles)
{
    int left = 0, top = picture.height;
    for (const Forge::Picture& tile : tiles)
    {
        // A tile that would cross the right edge starts a new row below the tallest tile so far.
        // With tiles of 72 pixels, 26 fit and the 27th would end at 1944.
        if (left + tile.width > picture.width)
            left = 0, top = picture.height;
        picture.height = std::max(picture.height, top + tile.height);
        // The width never changes, so growing the list adds dark grey rows at the bottom and
        // leaves the pixels above in place.
        picture.pixels.resize(std::size_t(picture.width * picture.height), 0xFF404040);
        pastePicture(picture, tile, left, top);
        left += tile.width;
    }
}

int drawSheets(const std::vector<Sheet>& sheets, const Lab::Arguments& arguments)
{
    // The place of the name in kLightNames is used as the light's code below, so that table has to
    // keep the order of LightCode.
    const auto light = std::ranges::find(kLightNames, arguments.value("--light", "sun"), &LightName::name);
    if (light == std::end(kLightNames))
    {
        std::fprintf(stderr, "lab people: there is no such light\n");
        return Lab::kUsageError;
    }
    // One studio serves all the sheets and keeps its person and pose from one to the next. A sheet
    // therefore has to dress and pose its people itself, as any selection of sheets may come
    // before it.
    Studio studio(LightCode(light - std::begin(kLightNames)));
    if (!studio.ready())
        return 1;
    Forge::Picture picture = {kSheetWidth, 0, {}};
    for (const Sheet& sheet : sheets)
    {
        // The tiles start empty for each sheet, and appendTiles begins below the picture so far,
        // so sheets never share a row.
        Tiles tiles;
        sheet.draw(studio, tiles);
        appendTiles(picture, tiles);
    }
    return Forge::writePicture(picture, arguments.value("--png")) ? 0 : 1;
}

int showPeople(const Lab::Arguments& arguments)
{
    // Checked first, so that a forgotten file name does not cost the loading of the databases and
    // the renderer.
    if (!arguments.has("--png"))
    {
        std::fprintf(stderr, "lab people needs --png FILE\n");
        return Lab::kUsageError;
    }
    const std::vector<Sheet> sheets = Lab::chooseByName(std::vector(std::begin(kSheets), std::end(kSheets)),
                                                        &Sheet::name, arguments.words());
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    WINDOW_useNoScreen();
    // Stays 1 if the renderer does not start. The studio lives inside drawSheets and is gone
    // before the shutdown below, which runs in either case.
    int result = 1;
    if (Lab::startRenderer("lab people", 640, 480))
        result = drawSheets(sheets, arguments);
    SGR_shutdown();
    return result;
}

const Lab::Subject
    kPeopleSubject("people", "sheets of the bodies, faces, hair and kits",
                   {{"SHEET ...", "levels, close, faces, hair, kits, wear, moves or arms; all by default"},
                    {"--png FILE", "draws the sheets"},
                    {"--light NAME", "overcast, sun, rain, night, sunset or night_rain"}},
                   showPeople);

} // namespace
