#include "lab/view/shown_match.h"

#include "app/display.h"
#include "file/config.h"
#include "file/loader.h"
#include "gui/host/integration.h"
#include "lab/render/checks.h"
#include "pres/camera/camera.h"
#include "pres/replay/replay_store.h"
#include "render/frame/configuration.h"
#include "render/frame/overlays.h"
#include "render/frame/renderer.h"
#include "render/match/driver.h"
#include "render/match/kits.h"
#include "render/match/scene_setup.h"
#include "render/match/scene_update.h"
#include "render/scene/model_files.h"

namespace Lab
{

static void renderView(const std::optional<FixedView>& fixed, float fraction)
{
    constexpr float kFixedNear = 20;
    if (fixed && !REPLAY_isPlaying())
        CAMERA_setShot(fixed->mainShot ? CameraShot::openPlay : CameraShot::hold, ShotChange::quiet);
    RM_updateScene(std::int32_t(fraction * 65536));
    if (fixed)
    {
        CameraView view = {fixed->eye, fixed->target, CAMERA_degrees(fixed->degrees),
                           0,          kFixedNear,    kDefaultFar};
        CAMERA_computeAngles(view);
        RM_setRenderCamera(view);
    }
    RM_render();
    if (KIVINTEGRATION_isRunning())
        KIVINTEGRATION_render();
}

bool startMatchRenderer(const std::vector<std::string>& settings, std::unique_ptr<GpuSystem> device)
{
    WINDOW_useNoScreen();
    CONFIG_load(settings);
    if (!System::AsynchLoader::get().openMain("data/vorn.fat") ||
        !SGR_detectAdapter(device ? std::move(device) : GPU_openSystem()))
        return false;
    APP_setdisplaymode();
    return SGR_init("lab view") && SGR_loadRenderMethods();
}

std::unique_ptr<ShownMatch> ShownMatch::enter(const std::vector<std::string>& settings, std::uint32_t seed,
                                              Presentation presentation)
{
    std::unique_ptr<HeadlessMatch> match = HeadlessMatch::enter(settings, presentation);
    std::unique_ptr<ShownMatch> shown = match ? show(seed, presentation) : nullptr;
    if (shown)
    {
        shown->m_match = std::move(match);
        shown->m_match->start(seed);
    }
    return shown;
}

std::unique_ptr<ShownMatch> ShownMatch::show(std::uint32_t seed, Presentation presentation)
{
    std::unique_ptr<ShownMatch> shown(new ShownMatch(presentation));
    APP_setdisplaymode();
    RMCONFIG_selectActive();
    RMCONFIG_followQualityOption();
    gLooksRandom = {seed};
    RM_loadColourTable();
    RM_setupKits();
    RM_setupPitchAndCrowd();
    RM_loadScene();
    System::AsynchLoader::get().loadAll();
    return RM_init() ? std::move(shown) : nullptr;
}

ShownMatch::~ShownMatch()
{
    RM_exit();
}

void ShownMatch::step(int steps)
{
    for (int i = 0; i < steps; ++i)
    {
        m_match->step();
        takeStep();
    }
}

void ShownMatch::takeStep()
{
    if (m_presentation == Presentation::none)
        REPLAY_recordStep();
    RM_updateScene(0); // the crowd calms down only as pictures are made
}

void ShownMatch::draw(const std::optional<FixedView>& view, float fraction)
{
    SGR_beginFrame(FrameClear::yes);
    renderView(view, fraction);
    SGR_endFrame();
}

Forge::Picture ShownMatch::picture(const std::optional<FixedView>& view, float fraction,
                                   const std::function<void()>& overlay)
{
    return captureFrame(
        [&]
        {
            renderView(view, fraction);
            overlay();
            SGR_drawOverlays(); // at the frame's end they would be too late for the picture
        });
}

} // namespace Lab
