#include "render/match/driver.h"

#include "file/loader.h"
#include "match/core/events.h"
#include "match/flow/flow.h"
#include "render/effects/match_particles.h"
#include "render/effects/screen_effects.h"
#include "render/frame/configuration.h"
#include "render/frame/overlays.h"
#include "render/frame/screen_quads.h"
#include "render/frame/statistics.h"
#include "render/match/frame_capture.h"
#include "render/match/picture.h"
#include "render/match/scene_setup.h"
#include "render/modules/pitch.h"
#include "render/modules/small_flags.h"
#include "render/modules/stadium.h"
#include "render/people/kit_text.h"
#include "render/people/player_module.h"
#include "render/people/soft_shadows.h"
#include "render/scene/scene.h"
#include "render/scene/stadium_lighting.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/settings.h"

namespace
{

std::unique_ptr<SGSM::Scene> s_matchScene;
bool s_reloadRequested = false;

void RM_setFeatureSwitches()
{
    SceneStadium& stadium = gMatchSetup.stadium;
    stadium.nPitchDetailEnable = VAR_getint("RMCONFIG_DATA/PITCH_DETAIL_RENDER");
    stadium.nSkyEnable = VAR_getint("RMCONFIG_DATA/SKY_RENDER");
    stadium.nPitchShadowEnable = VAR_getint("RMCONFIG_DATA/PITCH_SHADOW_RENDER");
    stadium.nTrackEnable = VAR_getint("RMCONFIG_DATA/TRACK_RENDER");
    stadium.nSLEEnable = VAR_getint("RMCONFIG_DATA/SIDELINE_ELEMENT_RENDER");
    stadium.nCrowdEnable = VAR_getint("RMCONFIG_DATA/CROWD_RENDER");
    RM_requestSceneReload(); // the pitch has a model for each level of detail
}

void onCameraStyleChosen(GameEvent, const EventPayload&)
{
    RM_hooks.describe(gPicture);
    RM_requestSceneReload();
}

void requestSceneFile()
{
    constexpr int kPriority = 5;
    const char* const chosen = VAR_getstring("USER_DEFINED_SCENE");
    const std::string name = chosen ? chosen : "data/BEsceneZ.cs";
    System::AsynchLoader::get().requestFile(
        "SGSM", name, kPriority, 0,
        [name](void* data, std::size_t size, System::AsynchLoader::Handle)
        {
            s_matchScene = SGSM_loadScene({static_cast<const std::byte*>(data), data ? size : 0}, name);
            if (data)
                System::AsynchLoader::get().release(data);
        });
}

void drawBlackScreen()
{
    constexpr std::uint32_t kBlack = 0xFF000000;
    SGR_setScreenSpace(true);
    SGR_setImmediateMatrix({});
    RMSCREENFX_drawFlatQuad(kBlack, {0, 0, SGR_getScreenWidth(), SGR_getScreenHeight()});
}

void printPerformance()
{
    constexpr int kColumnWidth = 255, kLineHeight = 20; // pixels
    const bool shown = !VAR_getint("SGR_DISABLE_PERFORMANCE_STATS");
    if (shown)
        SGR_printAt(SGR_getScreenWidth() - kColumnWidth, kFigureColumnTop, "Game: %i", GAME_pass);
    SGR_showFrameRate(shown);
    if (const auto link = VAR_getint("COMM_SHOW_PERFORMANCE") ? gLinkFiguresHook() : std::nullopt)
    {
        const int x = SGR_getScreenWidth() - kColumnWidth,
                  y = kFigureColumnTop + (shown ? kLineHeight : 0); // below the line above
        SGR_printAt(x, y, "Ping: %i", link->roundTrip);
        SGR_printAt(x, y + kLineHeight, "Packets per/s: %i", link->packetsPerSecond);
        SGR_printAt(x, y + 2 * kLineHeight, "Latency: %i", link->oneWay);
    }
    if (VAR_getint("DISPLAY_SGRMETRICS") == 1)
        RENDERSTATS_draw();
}

} // namespace

void RM_loadScene()
{
    RM_openFrameCapture();
    RM_hooks.describe(gPicture);
    RM_setFeatureSwitches();
    RMCONFIG_addListener(RM_setFeatureSwitches);
    EVENT_register(GameEvent::cameraChosen, onCameraStyleChosen);
    gCameraHeightHook = []
    { return gPicture.view ? std::optional(gMatchSetup.camera.position.y) : std::nullopt; };
    RMPLAYER_bindConfig();
    RMFLAG_requestLocations(RM_getLooksSeed());
    requestSceneFile();
    LIGHTS_loadStadiumLighting(gStadiumLighting);
    RMPLAYER_loadTeamFonts();
    RMSOFTSHADOW_loadShadowFile();
    RMSCREENFX_requestParameters();
    RMPARTICLES_load();
}

bool RM_init()
{
    if (!s_matchScene)
    {
        PRINT_message("RM_init - no match without its scene\n");
        return false;
    }
    RMPARTICLES_init();
    SGSM_initScene(*s_matchScene);
    RMPLAYER_updateAllKitText();
    DEBUGCAM_init();
    RENDERSTATS_reset();
    RM_requestSceneReload();
    SGR_selectViewPort(kFullScreenViewPort);
    return true;
}

bool RM_hasScene()
{
    return s_matchScene && s_matchScene->initialised;
}

void RM_render()
{
    if (!FLOW_isSceneShown())
        return drawBlackScreen();
    SGR_selectViewPort(kFullScreenViewPort);
    SGR_setWidescreen(VAR_getint("OPTIONS/WIDESCREEN"));
    SGR_setViewMatrix(DEBUGCAM_makeview(gMatchSetup.camera));
    SGR_setPerspective(RM_getPerspective());
    RMPITCH_step();
    RMSTADIUM_switchCrowdNets();
    if (s_reloadRequested)
        RM_reloadSceneNow();
    else
        SGSM_refresh(*s_matchScene);

    RMPLAYER_beginFrame();
    SGSM_renderScene(*s_matchScene);
    RMPLAYER_drawDebug();
    SGR_selectViewPort(kFullScreenViewPort);
    RM_hooks.drawOverScene();
    printPerformance();
}

void RM_exit()
{
    System::AsynchLoader::get().loadAll(); // completions write into the scene and the light
    SGR_endFrame();
    SGR_showFrameRate(false);
    s_matchScene.reset();
    RMPARTICLES_exit();
    SGR_deleteObjects();
    LIGHTS_releaseCoverage(gStadiumLighting);
    gCameraHeightHook = nullptr;
    RMCONFIG_clearListeners();
    RMPLAYER_freeTeamFonts();
    RM_closeFrameCapture();
}

void RM_requestSceneReload()
{
    s_reloadRequested = true;
}

void RM_reloadSceneNow()
{
    s_reloadRequested = false;
    SGSM_reloadNow(*s_matchScene);
}

Perspective RM_getPerspective()
{
    constexpr float kNearest = 5, kNearestWithFewBits = 40, kFarthest = 25000;
    constexpr int kEnoughDepthBits = 24;
    const CameraLens& lens = gMatchSetup.lens;
    const float nearest = SGR_getDepthBits() < kEnoughDepthBits ? kNearestWithFewBits : kNearest;
    return {lens.fieldOfView * kTurnsPerRadian * 360, std::max(lens.nearest, nearest),
            std::min(lens.farthest, kFarthest)};
}
