#include "render/people/player_viewer.h"

#include "anim/actor/player_actor.h"
#include "anim/match_animation.h"
#include "anim/node/node_record.h"
#include "file/files.h"
#include "file/loader.h"
#include "match/core/team.h"
#include "match/line_up/sheet.h"
#include "render/frame/projection.h"
#include "render/match/kits.h"
#include "render/match/picture.h"
#include "render/match/scene_update.h"
#include "render/people/appearance.h"
#include "render/people/kit_text.h"
#include "render/people/player_module.h"
#include "render/people/soft_shadows.h"
#include "render/people/team_fonts.h"
#include "render/scene/scene.h"
#include "render/scene/stadium_lighting.h"
#include "system/memory.h"
#include "system/timer.h"

namespace
{

struct ViewedBody
{
    explicit ViewedBody(Animation::ActorWorld& world, int itsRecord)
        : record(itsRecord), actor(world), handles(Animation::ANIM_getPoseEngine())
    {
    }

    int record; // in the match set-up
    Animation::VORNActor actor;
    Animation::AnimHandleCache handles;
};

struct PlayerViewer
{
    Animation::ActorWorld world;
    std::vector<std::unique_ptr<ViewedBody>> bodies;
    std::unique_ptr<SGSM::Scene> scene;

    std::size_t lookTarget = 0;
    int framesToNextLook = 60 + gLooksRandom.next() % 60;
    std::optional<std::uint32_t> lastTick;
};
std::unique_ptr<PlayerViewer> s_viewer;

// At the height of the players' eyes.
constexpr Vector3 kLookTargets[] = {{0, 96, 100}, {50, 96, 50}, {100, 96, 0}, {-100, 96, 0}, {-50, 96, 50}};

ScenePlayer& recordOf(const ViewedBody& body)
{
    return gMatchSetup.player[body.record];
}

// A player goes from one idle to the next.
void chooseNextIdle(Animation::Actor& actor, Animation::NodeChange& next, int)
{
    constexpr float kBlend = 20;
    next.node = static_cast<Animation::VORNActor&>(actor).makeIdleNode();
    next.blend = kBlend;
    next.followUp = {chooseNextIdle};
}

void dressViewedPlayer(ScenePlayer& person, ViewedPlayer player)
{
    const TeamSheetPlayer& listed = TEAMSHEET_get(player.side).players[player.place];
    person.side = player.side;
    person.indexInSide = player.place;
    person.isKeeper = listed.position == 0;
    RM_dressFromSheet(person, listed);
    RM_computeBodyScale(person);
}

// Returns the time since the last picture in frames of the animation.
float stepLook()
{
    constexpr int kFewestSeconds = 2, kFurtherSeconds = 6, kFramesOfSecond = 60;
    constexpr float kAnimationFramesOfSecond = 60, kFirstStep = 0.01f;
    if (--s_viewer->framesToNextLook <= 0)
    {
        s_viewer->framesToNextLook =
            (kFewestSeconds + gLooksRandom.next() % kFurtherSeconds) * kFramesOfSecond;
        s_viewer->lookTarget = std::size_t(gLooksRandom.next()) % std::size(kLookTargets);
    }
    const std::uint32_t now = TIMER_getticks();
    const std::optional<std::uint32_t> last = std::exchange(s_viewer->lastTick, now);
    return last ? float(now - *last) / float(TIMER_getfrequency()) * kAnimationFramesOfSecond : kFirstStep;
}

Animation::Pose poseViewedPlayer(int record, bool faceAndHands)
{
    const auto body =
        std::ranges::find(s_viewer->bodies, record, [](const auto& viewed) { return viewed->record; });
    if (body == s_viewer->bodies.end())
        return {};
    return Animation::ANIM_evaluatePoseAt((*body)->actor.writeRecord(), nullptr, 0, (*body)->handles,
                                          {.faceAndHands = faceAndHands});
}

void advanceBody(ViewedBody& body, float frames)
{
    ScenePlayer& person = recordOf(body);
    person.transform = {};
    person.position = {};
    person.posed = 0;
    body.actor.setPosition({});
    body.actor.setTargetFacing(0); // towards the camera
    body.actor.lookAt(FEVIEW_getLookTarget());
    body.actor.advance(frames);
    body.handles.age();
}

} // namespace

bool FEVIEW_init(std::span<const ViewedPlayer> players)
{
    constexpr std::uint32_t kIdlesAtLeisure = 0x2;
    FEVIEW_shutdown();
    if (!Animation::ANIM_initMatchAnimation())
        return false;
    s_viewer = std::make_unique<PlayerViewer>();
    RM_setupKits();
    gMatchSetup.lightCode = LightCode::sun;
    RMPLAYER_bindConfig();
    RMPLAYER_loadTeamFonts();
    RMSOFTSHADOW_loadShadowFile();
    LIGHTS_loadStadiumLighting(gStadiumLighting);
    System::AsynchLoader::get().loadAll();
    gPoseHook = poseViewedPlayer;

    std::array<int, 2> shown{};
    for (const ViewedPlayer player : players)
    {
        int& ofSide = shown[player.side];
        if (ofSide == kMostViewedOfSide)
            continue;
        const int record = player.side * MatchTeam::kPlayers + ofSide++;
        s_viewer->bodies.push_back(std::make_unique<ViewedBody>(s_viewer->world, record));
        Animation::VORNActor& actor = s_viewer->bodies.back()->actor;
        actor.setIdleMask(kIdlesAtLeisure);
        actor.setNode(actor.makeIdleNode(true), 0, 0, {chooseNextIdle});
        dressViewedPlayer(gMatchSetup.player[record], player);
    }
    // The scene also loads the records that stay unused.
    if (!s_viewer->bodies.empty())
        for (ScenePlayer& person : gMatchSetup.player)
            if (person.playerId == 0)
                person = recordOf(*s_viewer->bodies.front());
    return true;
}

bool FEVIEW_loadScene()
{
    constexpr const char* kSceneFile = "data/fescenez.cs";
    if (s_viewer->scene)
    {
        SGSM_reloadNow(*s_viewer->scene);
        return true;
    }
    const LoadedFile file = APP_loadfile("SGSM", kSceneFile);
    s_viewer->scene = SGSM_loadScene({static_cast<const std::byte*>(file.data), file.size}, kSceneFile);
    if (file)
        MEM_free(file.data);
    if (!s_viewer->scene)
        return false;
    SGSM_initScene(*s_viewer->scene);
    for (ScenePlayer& person : gMatchSetup.player) // there is no ground
        std::ranges::fill(person.bDrawShadow, 0);
    for (const auto& body : s_viewer->bodies)
        RMPLAYER_updateKitTextWithFont(body->record, recordOf(*body), kTeamFont);
    FEVIEW_showOnly(0);
    return true;
}

void FEVIEW_render()
{
    constexpr CameraPose kCamera{.position = {0, 50, 200}};
    constexpr Perspective kPerspective{.fieldOfView = 25, .nearPlane = 15, .farPlane = 1000};
    SGR_setViewPortRect(kMenuViewPort, FEVIEW_getPlaceOnScreen());
    SGR_selectViewPort(kMenuViewPort);
    SGR_clearDepth();
    SGR_setWidescreen(false);
    SGR_setViewMatrix(DEBUGCAM_makeview(kCamera));
    SGR_setPerspective(kPerspective);

    const float frames = stepLook();
    for (const auto& body : s_viewer->bodies)
        advanceBody(*body, frames);
    RM_hooks.describe(gPicture);
    RMPLAYER_beginFrame();
    SGSM_renderScene(*s_viewer->scene);
    SGR_clearDepth();
    SGR_selectViewPort(kFullScreenViewPort);
}

// Menus are laid out for a screen of 640 x 480, which lies in the middle of a wider one.
ScreenRect FEVIEW_getPlaceOnScreen()
{
    constexpr float kLeft = 360, kTop = 100, kWidth = 200, kHeight = 300, kMenuWidth = 640, kMenuHeight = 480;
    const float scale = float(SGR_getScreenHeight()) / kMenuHeight;
    return {int(float(SGR_getScreenWidth()) / 2 + (kLeft - kMenuWidth / 2) * scale), int(kTop * scale),
            int(kWidth * scale), int(kHeight * scale)};
}

void FEVIEW_showOnly(int player)
{
    for (ScenePlayer& person : gMatchSetup.player)
        person.bOnField = 0;
    if (player >= 0 && player < int(s_viewer->bodies.size()))
        recordOf(*s_viewer->bodies[player]).bOnField = 1;
    SGSM_refresh(*s_viewer->scene);
}

void FEVIEW_shutdown()
{
    if (!s_viewer)
        return;
    System::AsynchLoader::get().loadAll(); // completions write into the scene and the light
    s_viewer.reset();
    SGR_deleteObjects();
    LIGHTS_releaseCoverage(gStadiumLighting);
    RMPLAYER_freeTeamFonts();
    gPoseHook = nullptr;
    Animation::ANIM_shutdownMatchAnimation();
}

Vector3 FEVIEW_getLookTarget()
{
    return kLookTargets[s_viewer->lookTarget];
}
