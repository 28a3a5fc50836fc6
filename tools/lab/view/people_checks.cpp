// The checks of `lab view --check` that concern the people: their shape, their feet, their files and their
// names. The first one reads content/, so it runs from the source tree's root.

#include "db/database.h"
#include "db/select.h"
#include "forge/people/head.h"
#include "forge/people/limbs.h"
#include "forge/people/shirt.h"
#include "lab/expect.h"
#include "lab/people/studio.h"
#include "lab/render/checks.h"
#include "lab/view/reference_shots.h"
#include "lab/view/view_checks.h"
#include "match/core/actors.h"
#include "match/line_up/sheet.h"
#include "match/line_up/substitutions.h"
#include "render/frame/overlays.h"
#include "render/frame/projection.h"
#include "render/people/player_module.h"
#include "render/people/soft_shadows.h"
#include "render/scene/model_textures.h"
#include "system/settings.h"

namespace Lab
{

namespace
{

using Form = ViewCheck::Form;
using People::Level;

constexpr int kSomeTeam = 1318;

// Returns the extent in x of the mesh's cross-section at this height.
float widthAt(const Forge::Mesh& mesh, float y)
{
    Forge::Bounds section;
    for (const Forge::Mesh::Triangle& triangle : mesh.triangles)
        for (std::size_t corner = 0; corner < 3; ++corner)
        {
            const Vector3 a = mesh.vertices[triangle[corner]].position;
            const Vector3 b = mesh.vertices[triangle[(corner + 1) % 3]].position;
            // Only edges that rise through the height are taken. Where two triangles share an
            // edge, they run along it in opposite directions, so it counts once. The test also
            // excludes level edges, for which the share between the two ends would have no
            // meaning.
            if (a.y <= y && y < b.y)
                section.include(People::mix(a, b, People::ramp(a.y, b.y, y)));
        }
    // A height that the mesh does not reach gives 0. In checkBuild that is an error of 100 %, so a
    // missing piece fails.
    return section.isEmpty() ? 0 : section.most.x - section.least.x;
}

// Returns the share of its depth that the knee keeps when it is bent by a right angle.
float bentKneeDepth(const People::Anatomy& anatomy)
{
    const Vector3 knee = anatomy.joint("left_knee");
    Matrix44 bending;
    // The rotation is set between two opposite shifts so that the knee itself stays in place.
    // Angles are in turns, hence 0.25 for a right angle.
    MAT4_translate(bending, -knee);
    MAT4_rotatex(bending, 0.25f);
    MAT4_translate(bending, knee);
    std::vector<Forge::MeshVertex> ring = People::leftLeg(anatomy, Level::high).vertices;
    // Keeps only the vertices within 0.01 of the knee's height, the ring whose depth is measured
    // from its rearmost to its foremost vertex.
    std::erase_if(ring, [&](const Forge::MeshVertex& vertex)
                  { return std::abs(vertex.position.y - knee.y) > 0.01f; });
    const auto [back, front] =
        std::ranges::minmax(ring, {}, [](const auto& vertex) { return vertex.position.z; });
    // Blends the straight and the bent position by the vertex's quantised weight for the knee.
    // Such a blend pulls vertices towards the joint: at half weight and a right angle, a vertex
    // keeps only 0.71 of its distance. This is the loss of depth that the check limits.
    const auto bent = [&](const Forge::MeshVertex& vertex)
    {
        const int quarters = Forge::quantise(vertex.weights)[std::uint8_t(anatomy.bone("left_knee"))];
        return People::mix(vertex.position, MAT4_transformpoint(vertex.position, bending),
                           float(quarters) / Forge::kMixtureSteps);
    };
    return VEC3_distance(bent(front), bent(back)) / VEC3_distance(front.position, back.position);
}

bool checkBuild(Form)
{
    using namespace People;
    const Anatomy anatomy(Forge::Place(".", "."));
    struct Piece
    {
        const char* name;
        Mesh mesh;
        // Pairs of a height and the width expected there. The shirt, for instance, should be 0.31
        // wide at 1.12.
        std::vector<std::pair<float, float>> widths; // of an athlete of 1.90 m, by height
    };
    const Piece pieces[] = {
        {"shirt",
         shirtTrunk(anatomy, Level::high),
         {{0.97f, 0.39f}, {1.12f, 0.31f}, {1.3f, 0.32f}, {1.46f, 0.35f}, {1.58f, 0.38f}, {1.652f, 0.14f}}},
        {"shorts", leftShorts(anatomy, Level::high), {{1, 0.19f}, {0.85f, 0.19f}, {0.68f, 0.19f}}},
        {"leg", leftLeg(anatomy, Level::high), {{0.7f, 0.16f}, {0.54f, 0.115f}}},
        {"sock", leftSock(anatomy, Level::high, 0.485f, false), {{0.39f, 0.125f}, {0.16f, 0.07f}}},
        {"boot", leftBoot(anatomy, Level::high), {{0.03f, 0.1f}}},
        {"sleeve", leftSleeve(anatomy, Level::high, Sleeve::shortOne), {{1.38f, 0.115f}}},
        {"arm", leftArm(anatomy, Level::high), {{1.27f, 0.08f}, {1.2f, 0.085f}, {1.015f, 0.05f}}},
        {"head",
         headSkin(anatomy, Skull({}), Level::high),
         {{1.65f, 0.125f}, {1.71f, 0.125f}, {1.79f, 0.16f}, {1.86f, 0.145f}}}};
    bool passed = true;
    for (const auto& [name, mesh, widths] : pieces)
    {
        float worst = 0;
        for (const auto& [y, width] : widths)
            worst = std::max(worst, std::abs(widthAt(mesh, y) / width - 1));
        passed &=
            expectWithin((std::string(name) + ": largest error of a width, %").c_str(), 100 * worst, 0, 15);
    }
    // The expectation stands before passed, so the knee is measured and judged even when a width
    // has already failed.
    return expectWithin("depth of a knee at 90 degrees, %", 100 * bentKneeDepth(anatomy), 65, 100) && passed;
}

bool checkOutlines(Form)
{
    DB::LoadFrontEndDatabases();
    Studio studio(LightCode::overcast);
    if (!studio.ready())
        return false;
    constexpr int kLawnPass = 0;
    constexpr std::uint32_t kBackdrop = 0xFF00FF;
    // Lawn and shadow are switched off and the background gets a colour of its own, so that
    // whatever differs from the backdrop belongs to the figure. The clear colour must agree with
    // kBackdrop.
    SGSM_setPassEnabled(studio.scene(), kLawnPass, false);
    SGR_setClearColour(1, 0, 1);
    VAR_setint("RMCONFIG_DATA/PLAYERSHADOW_ENABLED", 0);
    // The setting above takes effect through this call, so it must come after it and before the
    // first shot.
    RMSOFTSHADOW_applyConfig();
    studio.dress(kSomeTeam, 0);
    studio.pose("J_FAR_SHOT_0_RF", 0.3f);

    float worst = 0;
    for (const float heading : {0.0f, 0.25f})
    {
        // Holds the previous level's picture. It is empty at level 0, so the loop over its pixels
        // does nothing and no comparison is made there. Four levels give three comparisons for
        // each heading.
        Forge::Picture finer;
        for (int level = 0; level < 4; ++level)
        {
            const Forge::Picture coarser = studio.shoot({.width = 480, .heading = heading, .level = level});
            int inOne = 0, inEither = 0;
            for (std::size_t i = 0; i < finer.pixels.size(); ++i)
            {
                const bool a = largestChannelDifference(finer.pixels[i], kBackdrop) > 0;
                const bool b = largestChannelDifference(coarser.pixels[i], kBackdrop) > 0;
                inOne += a != b;
                inEither += a || b;
            }
            // The share of pixels that only one of the two outlines covers: 100 of 1000 is 10 %.
            // If neither level shows anything, the share is set to 1, so empty pictures fail.
            if (level > 0)
                worst = std::max(worst, inEither ? float(inOne) / float(inEither) : 1);
            finer = coarser;
        }
    }
    return expectWithin("difference of neighbouring levels' outlines, %", 100 * worst, 0, 15);
}

bool checkFeet(Form form)
{
    const auto shown =
        ShownMatch::enter(settingsForLight(LightCode::sun, {"PLAYER_VERTICAL_SCALE_OVERRIDE=1.0"}));
    if (!shown)
        return false;
    constexpr int kToeBones[] = {21, 25};
    constexpr float kStandingHeight = 2; // units
    float worstToe = 0, worstShadow = 0, standingFeet = 0;
    for (int moment = 0; moment < (form == Form::brief ? 2 : 10); ++moment)
    {
        shown->step(200);
        shown->draw();
        for (std::size_t index = 0; index < MatchActors::kPlayers; ++index)
        {
            const ScenePlayer& person = gMatchSetup.player[index];
            if (!person.bOnField || !person.posed)
                continue;
            // The scene numbers its people differently from the teams, so the match's player is
            // found by side and place in that side.
            const PlayerRef player = match().teams[person.side].players[person.indexInSide];
            for (const int bone : kToeBones)
            {
                // The inverse of the bind matrix takes the origin to where the bone is at rest.
                // The pose then moves this point within the model, and the person's transform
                // moves it into the ground, where it can be compared with the match's own pose.
                Matrix44 atRest = RMPLAYER_getModelSet(int(index))->skeleton->bones()[bone].bind;
                atRest.Invert();
                const Vector3 posed =
                    MAT4_transformpoint(MAT4_transformpoint({}, atRest),
                                        MAT4_transpose(person.pose[bone])); // as the shader takes it
                const Vector3 drawn = MAT4_transformpoint(posed, person.transform);
                const Vector3 played = MAT4_transformpoint({}, ACTOR_of(*player).getPoseMatrices()[bone]);
                // Two things are compared with the match: the toe as it would be drawn, and the
                // foot recorded for the person. The index is 0 for bone 21 and 1 for bone 25.
                worstToe = std::max({worstToe, VEC3_distance(drawn, played),
                                     VEC3_distance(person.feet[bone == kToeBones[1]], played)});
                // A shadow lies on the ground, so only a foot close to it should be near its own
                // shadow. Raised feet and people without a shadow are left out.
                if (drawn.y > kStandingHeight || !person.bDrawShadow[0])
                    continue;
                ++standingFeet;
                worstShadow = std::max(
                    worstShadow, VEC3_distance(MAT4_transformpoint(posed, person.shadowTransform[0]), drawn));
            }
        }
    }
    // At least one standing foot is required, because the largest distance of a shadow would stay
    // 0 if none had been measured.
    return expectWithin("drawn toes from the match's, units", worstToe, 0, 2) &
           expectWithin("standing feet with a shadow", standingFeet, 1, 1000) &
           expectWithin("their shadows from them, units", worstShadow, 0, 3);
}

// The set must have a texture bound under this code, as the binding that is found is used at once.
const SHAPE& shownTexture(const SGR::ModelSet& set, std::string_view code)
{
    return *std::ranges::find(set.textureBindings, SGRTEX_code(code), &SGR::TextureBinding::code)
                ->texture->shape;
}

// Copies the bytes of the largest level, so that they can still be compared after the texture has
// been drawn anew.
std::vector<std::byte> pixelsOf(const SHAPE& shape)
{
    return {SHAPE_getPixels(shape), SHAPE_getPixels(shape) + SHAPE_getLevel(shape, 0).size};
}

int inkedRows(const SHAPE& shape)
{
    int rows = 0;
    for (int y = 0; y < shape.height; ++y)
        for (int x = 0; x < shape.width; ++x)
            if (SHAPE_getPixel(shape, x, y, 0) != 0)
            {
                ++rows;
                // One pixel is enough to count the row, and leaving the loop here keeps it from
                // counting twice.
                break;
            }
    return rows;
}

// Dresses a man in every kit, and in the looks of every player.
bool checkWardrobe(Form form)
{
    DB::LoadFrontEndDatabases();
    Studio studio(LightCode::sun);
    if (!studio.ready())
        return false;
    // The brief form takes every 13th kit. Players are stepped through by the square of this, so
    // every 169th row, as there are far more looks than kits to load.
    const std::size_t stride = form == Form::brief ? 13 : 1;
    float complaints = 0, lowestNumber = INFINITY;
    const auto wear = [&]
    {
        // The log is emptied before each load, so a first line that is not empty comes from this
        // load. The count is of loads with a message, not of messages.
        SGR_resetMessageLog();
        studio.load();
        complaints += !SGR_getLogLine(0).empty();
    };

    const auto kits = listKits();
    for (std::size_t index = 0; index < kits.size(); index += stride)
        for (const int number : {7, 28})
        {
            ScenePlayer& person = studio.dress(kits[index].first, kits[index].second);
            person.nJerseyNumber = number;
            // The number is kept both as a value and as text, and the two have to agree before the
            // kit is loaded.
            WSTR_copy(person.jerseyText, WSTR_fromnarrow(std::to_string(number)));
            wear();
            // Measured only after the load, since that is when the texture has the new number. The
            // smallest height over all kits is kept.
            lowestNumber = std::min(lowestNumber, float(inkedRows(shownTexture(studio.modelSet(), "bnmb"))));
        }
    const DB::RowSet players = DB::Select(DB::Selection::AllRows("players"));
    // From here on the same man in the same kit is kept, and only his head, hair, beard and
    // accessories change between loads.
    ScenePlayer& person = studio.dress(kSomeTeam, 0);
    for (std::size_t row = 0; row < players.Count(); row += stride * stride)
    {
        person.nHeadTypeID = players.GetIntByName(row, "facetypeid");
        person.nHairTypeID = person.nHairTextureID = players.GetIntByName(row, "hairtypeid");
        person.nHairColourID = players.GetIntByName(row, "haircolorid");
        person.nFacialHairStyleID = players.GetIntByName(row, "facialhairstyleid");
        person.nAccsColour = players.GetIntByName(row, "accessorycolor1");
        wear();
    }
    return expectWithin("kits and looks that load with a warning", complaints, 0, 0) &
           expectWithin("lowest back number, texels", lowestNumber, 30, 64);
}

bool checkSubstitute(Form)
{
    const auto shown = ShownMatch::enter({});
    if (!shown)
        return false;
    shown->step();
    // The first draw gives the record its models and textures, without which there would be no
    // name to compare with later.
    shown->draw();
    constexpr int kRecord = 5;
    const ScenePlayer& person = gMatchSetup.player[kRecord];
    const SGR::ModelSet& set = *RMPLAYER_getModelSet(kRecord);
    const std::vector<std::byte> nameBefore = pixelsOf(shownTexture(set, "Tnme"));
    const auto bench = TEAMSHEET_get(0).listed();
    // Looks for a man on the bench who is no keeper and whose face differs from that of the man
    // going off. With the same face, the check of the head could not tell whether it had changed.
    const auto substitute = std::ranges::find_if(bench,
                                                 [&](const TeamSheetPlayer& player)
                                                 {
                                                     return LINEUP_isOnBench(player.position) &&
                                                            player.preferredPosition != kKeeperPosition &&
                                                            player.faceType != person.nHeadTypeID;
                                                 });
    if (substitute == bench.end() || !SUBST_swapPlayers(0, person.playerId, substitute->playerId))
        return false;
    // Copied before the substitution is performed, so that what is compared below does not depend
    // on how the sheet changes.
    const TeamSheetPlayer coming = *substitute;
    SUBST_performPending();
    // The scene takes over the new man with a step and a draw, so the record and its textures are
    // read only afterwards.
    shown->step();
    shown->draw();
    const std::string head = "headHigh_" + std::to_string(coming.faceType) + ".o";
    // All three must hold: the head named after the new face is among the loaded models, the
    // record has the new name, and the name's texture has changed. A face type of 12 asks for
    // headHigh_12.o.
    return std::ranges::any_of(set.models,
                               [&](const auto& model) { return model->model && model->name == head; }) &&
           person.shortName == coming.displayName && pixelsOf(shownTexture(set, "Tnme")) != nameBefore;
}

const ViewCheck kBuildCheck("people have an athlete's build", checkBuild);
const ViewCheck kOutlineCheck("people keep their outline from level to level", checkOutlines);
const ViewCheck kFeetCheck("people's feet and shadows are where the match has them", checkFeet);
const ViewCheck kWardrobeCheck("people can wear every kit and every head", checkWardrobe);
const ViewCheck kSubstituteCheck("people who come on have their own head and name", checkSubstitute);

} // namespace

} // namespace Lab
