#include "lab/people/studio.h"

#include "db/select.h"
#include "file/files.h"
#include "file/loader.h"
#include "lab/render/checks.h"
#include "lab/render/exhibit.h"
#include "match/core/team.h"
#include "render/match/kits.h"
#include "render/match/scene_update.h"
#include "render/people/kit_text.h"
#include "render/people/player_module.h"
#include "render/people/soft_shadows.h"
#include "render/scene/level_of_detail.h"

#include <numbers>

namespace Lab
{

namespace
{

constexpr int kSitter = 1; // the record that is shown; the first has a goalkeeper's levels of detail

Animation::Pose s_studioPose;

void showLevel(int level)
{
    constexpr DetailRange kAlways = {-1, 0}, kNever = {0, 0};
    SceneAllPlayers& all = gMatchSetup.allplayers;
    const auto choose = [&](std::initializer_list<DetailRange*> ranges, int wanted)
    {
        for (int index = 0; DetailRange * range : ranges)
            *range = index++ == wanted ? kAlways : kNever;
    };
    choose({&all.high, &all.medium, &all.low, &all.superLow}, level);
    choose({&all.headHigh, &all.headMedium, &all.headLow}, std::min(level, 2));
    choose({&all.shadowHigh, &all.shadowLow}, std::min(level, 1));
}

} // namespace

std::vector<std::pair<int, int>> listKits()
{
    std::vector<std::pair<int, int>> kits;
    const DB::RowSet rows = DB::Select(DB::Selection::AllRows("teamkits"));
    for (std::size_t row = 0; row < rows.Count(); ++row)
    {
        // The kits of the dream teams' goalkeepers have numbers of their own.
        const std::map<int, int> teamOfKit = {{5011, 400000}, {5004, 400001}};
        const int kit = rows.GetIntByName(row, "teamid");
        kits.emplace_back(teamOfKit.contains(kit) ? teamOfKit.at(kit) : kit,
                          rows.GetIntByName(row, "kittype"));
    }
    return kits;
}

Studio::Studio(LightCode light)
{
    constexpr int kFirstTeam = 1318;
    gMatchSetup = {};
    gMatchSetup.lightCode = light;
    gMatchSetup.isNight = light == LightCode::night || light == LightCode::nightRain;
    gMatchSetup.ball.position = {1e5f, 0, 0};
    RM_loadColourTable();
    std::ranges::fill(gMatchSetup.player, ScenePlayer(dress(kFirstTeam, 0)));
    for (ScenePlayer& person : gMatchSetup.player)
        person.bOnField = 0;
    std::ranges::fill(gMatchSetup.kit, SceneKit(gMatchSetup.kit[0]));
    gPoseHook = [](int, bool) { return s_studioPose; };

    RMPLAYER_bindConfig();
    RMSOFTSHADOW_loadShadowFile();
    gStadiumLighting = loadLight(light);
    const std::string file = "data/lab/people.cs", image = FILE_readtext(file).value_or("");
    m_scene = SGSM_loadScene(std::as_bytes(std::span(image)), file);
    if (m_scene)
        SGSM_initScene(*m_scene);
    SGR_setClearColour(0.5f, 0.58f, 0.66f);
}

Studio::~Studio()
{
    RMPLAYER_freeTeamFonts();
    gPoseHook = nullptr;
}

ScenePlayer& Studio::dress(int team, int kitType)
{
    SceneKit& kit = gMatchSetup.kit[0];
    kit = {};
    RM_fillKit(team, kit, kitType);
    kit.kitID = team; // as the scene names the files
    RMPLAYER_loadTeamFonts();
    System::AsynchLoader::get().loadAll();

    ScenePlayer& person = gMatchSetup.player[kSitter];
    person = {.bHandsEnabled = 1,
              .bSleeveShortLeft = 1,
              .bSleeveShortRight = 1,
              .numberOnBack = 1,
              .numberOnFront = 1,
              .numberOnShorts = {1, 0},
              .nameOnBack = {1, 0},
              .bVCollar = kit.collarType == 3,
              .bSCollar = kit.collarType == 2,
              .bSCollar2 = kit.collarType == 2,
              .bRCollar = kit.collarType <= 1,
              .bSRCollar = kit.collarType == 4,
              .bSRCollar2 = kit.collarType == 4,
              .bPCollar = kit.collarType == 5,
              .bSSocks = 1,
              .iRenderingKit = kitType,
              .iCleatID = 1,
              .nAccsColour = 1,
              .bOnField = 1,
              .jerseyText = u"10",
              .shortName = "Müller",
              .nJerseyNumber = 10,
              .nHeadTypeID = 1,
              .nHairTypeID = 2,
              .nHairTextureID = 2,
              .nHairColourID = 2,
              .nFacialHairStyleID = 1,
              .heightScale = 1};
    RM_setShadowFlags();
    return person;
}

void Studio::pose(const std::string& move, float share)
{
    const Animation::Sequence* const sequence = Animation::ANIM_findSequence(move.c_str());
    if (!sequence)
        throw std::runtime_error("there is no move " + move);
    s_studioPose = m_moves.pose(*sequence, share * sequence->length());
}

void Studio::bend(int bone, float turns)
{
    Quaternion& rotation = s_studioPose[bone].rotation;
    rotation = rotation * QUAT_rotation({0, 0, 1}, turns); // a bone's z points to the left
}

const Animation::Pose& Studio::presentPose() const
{
    return s_studioPose;
}

const SGR::ModelSet& Studio::modelSet() const
{
    return *RMPLAYER_getModelSet(kSitter);
}

void Studio::load()
{
    for (ScenePlayer& person :
         std::span(gMatchSetup.player).first(MatchTeam::kPlayers)) // they share the kit's number
        person.iRenderingKit = gMatchSetup.player[kSitter].iRenderingKit;

    SGSM_reloadNow(*m_scene);
    RMPLAYER_updateKitTextWithFont(kSitter, gMatchSetup.player[kSitter], kTeamFont);
}

Forge::Picture Studio::shoot(const StudioView& view)
{
    constexpr float kDistanceOfHeight = 4.5f;
    RMPLAYER_forgetLights();
    showLevel(view.level);
    load();
    // The field of view is that of a screen of 4:3.
    const float halfWidth =
        0.5f * 4 / 3 * float(SGR_getScreenHeight()) / float(view.height) / kDistanceOfHeight;
    const Forge::Picture screen = captureFrame(
        [&]
        {
            aimCamera(view.target / kMetres, kDistanceOfHeight * view.metres / kMetres, view.heading,
                      view.elevation, std::atan(halfWidth) * 360 / std::numbers::pi_v<float>);
            gMatchSetup.player[kSitter].posed = 0;
            SGSM_renderScene(*m_scene);
        });
    Forge::Picture picture = {view.width, view.height, {}};
    for (int y = 0; y < view.height; ++y)
    {
        const auto row = screen.pixels.begin() + (y + (screen.height - view.height) / 2) * screen.width;
        std::copy_n(row + (screen.width - view.width) / 2, view.width, std::back_inserter(picture.pixels));
    }
    return picture;
}

} // namespace Lab
