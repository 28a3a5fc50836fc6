#include "render/frame/renderer.h"

#include "platform/region.h"
#include "qvgl/display/display_manager.h"
#include "qvgl/font/font_file.h"
#include "qvgl/font/glyph_renderer.h"
#include "qvgl/object/debug_print.h"
#include "qvgl/state/screen_grab.h"
#include "render/frame/frame_timer.h"
#include "render/frame/immediate.h"
#include "render/frame/overlays.h"
#include "render/frame/projection.h"
#include "render/frame/shader_constants.h"
#include "system/colour.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/shutdown.h"

namespace
{

constexpr std::uint32_t kOpaqueBlack = 0xFF000000;

struct SceneRenderer
{
    std::unique_ptr<QVGL::DisplayManager> manager;
    QVGL::PCDisplay* display = nullptr;
    AdapterInfo adapter;

    DisplayMode mode;
    bool vsync = true, tripleBuffering = false, presentationChanged = false;

    std::vector<QVGL::ViewPort*> viewPorts;
    int viewPortIndex = kFullScreenViewPort;

    bool initialised = false, inFrame = false;
    bool showsFrameRate = false, irradianceDisabled = false;
};

SceneRenderer s_renderer;
std::int32_t s_drawsSafeFrame = 0;

struct DisplayFormat
{
    int colourBits, depthBits, stencilBits;
};

// Returns the best format that the adapter has. Those with a stencil buffer come first: shadows need one.
std::optional<DisplayFormat> chooseDisplayFormat(DisplayMode mode)
{
    constexpr DisplayFormat kFormats[] = {{32, 24, 8}, {16, 24, 8}, {16, 15, 1}, {32, 32, 0},
                                          {32, 16, 0}, {16, 32, 0}, {16, 16, 0}};
    for (const DisplayFormat& format : kFormats)
        if (format.colourBits <= std::max(mode.colourBits, 16) &&
            QVGL::PCDisplay::IsDepthFormatSupported(format.colourBits, format.depthBits, format.stencilBits,
                                                    mode.windowed))
            return format;
    return std::nullopt;
}

bool openDisplay()
{
    const DisplayMode mode = s_renderer.mode;
    const std::optional<DisplayFormat> format = chooseDisplayFormat(mode);
    if (!format)
    {
        PRINT_message("SGR_setDisplayMode - the adapter has no usable display format\n");
        return false;
    }
    QVGL::PCDisplay& display = *s_renderer.display;
    display.SetResolution(float(mode.width), float(mode.height));
    display.SetColourDepth(format->colourBits);
    display.SetDepthBits(format->depthBits);
    display.SetStencilBits(format->stencilBits);
    display.SetWindowMode(mode.windowed ? QVGL::WindowMode::windowed : QVGL::WindowMode::fullScreen);
    display.SetVSync(s_renderer.vsync);
    display.SetBackBufferCount(s_renderer.tripleBuffering ? 2 : 1);
    s_renderer.presentationChanged = false;
    if (display.Open())
        return true;
    PRINT_message("SGR_setDisplayMode - %s\n", s_renderer.manager->GetProblem().c_str());
    return false;
}

void placeViewPort(int index, ScreenRect rect)
{
    s_renderer.viewPorts[index]->SetRect(float(rect.x), float(rect.y), float(rect.width), float(rect.height),
                                         0, 1);
}

ScreenRect wholeScreen()
{
    return {0, 0, s_renderer.mode.width, s_renderer.mode.height};
}

void drawSafeFrame()
{
    constexpr std::uint32_t kMagenta = 0xFFFF00FF;
    const ScreenRect safe = RM_getSafeFrame();
    const float left = float(safe.x), right = float(safe.x + safe.width);
    const float top = float(safe.y), bottom = float(safe.y + safe.height);
    const Vector3 corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};

    SGR_setScreenSpace(true);
    SGR_setDepthWrite(false);
    SGR_setDepthTest(false);
    SGR_setImmediateMatrix({});
    SGR_setTexture(nullptr);
    SGR_setColour(kMagenta);
    SGR_beginPrim(PrimitiveKind::lines);
    for (std::size_t i = 0; i < std::size(corners); ++i)
    {
        SGR_addVertex(corners[i]);
        SGR_addVertex(corners[(i + 1) % std::size(corners)]);
    }
    SGR_endPrim();
    SGR_setDepthWrite(true);
    SGR_setDepthTest(true);
}

} // namespace

bool SGR_detectAdapter(std::unique_ptr<GpuSystem> system)
{
    if (s_renderer.manager)
        return true;
    constexpr int kVertexBuffers = 10000, kIndexBuffers = 1000;
    auto manager = std::make_unique<QVGL::DisplayManager>();
    manager->SetVertexBufferLimit(kVertexBuffers);
    manager->SetIndexBufferLimit(kIndexBuffers);
    manager->SetWindowed(); // examining the adapter must not depend on a full-screen mode
    if (!manager->Init(std::move(system)))
    {
        PRINT_message("SGR_detectAdapter - %s\n", manager->GetProblem().c_str());
        return false;
    }
    s_renderer.display = manager->CreateDisplay();
    s_renderer.adapter =
        SGR_describeAdapter(*QVGL::PCDisplay::GetCaps(), s_renderer.display->GetVideoMemory());
    s_renderer.manager = std::move(manager);
    SHUTDOWN_add(SGR_shutdown);
    return true;
}

const AdapterInfo& SGR_getAdapter()
{
    return s_renderer.adapter;
}

bool SGR_init(std::string_view windowTitle)
{
    if (s_renderer.initialised)
        return true;
    if (!s_renderer.manager && !SGR_detectAdapter())
        return false;
    PLATFORM_keepFreedMemory();
    s_renderer.display->SetWindowTitle(windowTitle);
    if (!openDisplay())
        return false;
    for (int i = 0; i < kBuiltInViewPorts; ++i)
        SGR_createViewPort();

    QVGL::SetPrintHook(SGR_printHook);
    FONT_setHooks(FONTRENDER_hooks);
    FONT_getDefault();
    FONT_getMatchFont();
    VAR_bind("DRAW_SAFE_FRAME", &s_drawsSafeFrame);
    SGR_initShaderConstants();
    SGR_initImmediate();
    SHELL_run<RendererStart>();
    SGR_resetProjection();
    SGR_initFrameTimer();
    SGR_print("SGR: Initialized\n");
    s_renderer.initialised = true;

    // The shutdown list runs backwards, and the renderer must end before the fonts that it has loaded.
    SHUTDOWN_remove(SGR_shutdown);
    SHUTDOWN_add(SGR_shutdown);
    return true;
}

bool SGR_isInitialised()
{
    return s_renderer.initialised;
}

void SGR_deleteObjects()
{
    SGR_releaseTARs();
    SHELL_run<RendererCleanUp>();
}

void SGR_shutdown()
{
    if (s_renderer.initialised)
    {
        SGR_setMessageMode(MessageMode::hidden);
        SGR_deleteObjects();
        SHELL_run<RendererEnd>();
        SGR_releaseImmediate();
        SGR_releaseScreenGrab();
        SGR_releaseShaderConstants();
        SGR_resetMessageLog();
        VAR_unbind(&s_drawsSafeFrame);
        FONT_shutdownDefault();
        FONT_setHooks({});
        QVGL::SetPrintHook(nullptr);
    }
    s_renderer = {};
    SHUTDOWN_remove(SGR_shutdown);
}

bool SGR_setDisplayMode(DisplayMode mode)
{
    const bool changed = mode != s_renderer.mode || s_renderer.presentationChanged;
    if (changed && s_renderer.initialised)
        SGR_endFrame();
    s_renderer.mode = mode;
    if (!changed || !s_renderer.initialised)
        return true;
    if (!openDisplay())
        return false;
    placeViewPort(kFullScreenViewPort, wholeScreen());
    placeViewPort(s_renderer.viewPortIndex, wholeScreen());
    SGR_applyProjection();
    return true;
}

void SGR_setVSync(bool on)
{
    s_renderer.presentationChanged |= std::exchange(s_renderer.vsync, on) != on;
}

void SGR_setTripleBuffering(bool on)
{
    s_renderer.presentationChanged |= std::exchange(s_renderer.tripleBuffering, on) != on;
}

QVGL::PCDisplay& SGR_getDisplay()
{
    return *s_renderer.display;
}

int SGR_getScreenWidth()
{
    return s_renderer.mode.width;
}

int SGR_getScreenHeight()
{
    return s_renderer.mode.height;
}

int SGR_getDepthBits()
{
    return s_renderer.display->GetDepthBits();
}

int SGR_getStencilBits()
{
    return s_renderer.display->GetStencilBits();
}

ScreenRect RM_getSafeFrame()
{
    constexpr int kMargin = 20;
    return {kMargin, kMargin, SGR_getScreenWidth() - 2 * kMargin, SGR_getScreenHeight() - 2 * kMargin};
}

int SGR_createViewPort()
{
    const int index = int(s_renderer.viewPorts.size());
    s_renderer.viewPorts.push_back(s_renderer.display->CreateViewPort());
    s_renderer.viewPorts.back()->SetClearColour(kOpaqueBlack);
    placeViewPort(index, wholeScreen());
    return index;
}

void SGR_selectViewPort(int index)
{
    if (index == s_renderer.viewPortIndex)
        return;
    if (s_renderer.inFrame)
        SGR_getMainViewPort().End();
    s_renderer.viewPortIndex = index;
    if (s_renderer.inFrame)
        SGR_getMainViewPort().Begin();
    SGR_applyProjection();
}

void SGR_setViewPortRect(int index, ScreenRect rect)
{
    constexpr int kSmallestSide = 32;
    rect.width = std::max(rect.width, kSmallestSide);
    rect.height = std::max(rect.height, kSmallestSide);
    if (index == kFullScreenViewPort)
        SGR_setDisplayMode({rect.width, rect.height, s_renderer.mode.colourBits, s_renderer.mode.windowed});
    placeViewPort(index, rect);
    if (index == s_renderer.viewPortIndex)
        SGR_applyProjection();
}

int SGR_getViewPortIndex()
{
    return s_renderer.viewPortIndex;
}

QVGL::ViewPort& SGR_getMainViewPort()
{
    return *s_renderer.viewPorts[s_renderer.viewPortIndex];
}

void SGR_beginFrame(FrameClear clear)
{
    if (s_renderer.inFrame)
        return;
    s_renderer.inFrame = true;
    s_renderer.display->PumpMessages();
    QVGL::ViewPort& viewPort = SGR_getMainViewPort();
    viewPort.Begin();
    SGR_takeScreenGrab();
    if (clear == FrameClear::yes)
        viewPort.Clear(QVGL::kClearColour | QVGL::kClearDepth |
                       (SGR_getStencilBits() ? std::uint32_t(QVGL::kClearStencil) : 0));
}

void SGR_endFrame()
{
    if (!s_renderer.inFrame)
        return;
    if (s_drawsSafeFrame)
        drawSafeFrame();
    if (s_renderer.showsFrameRate)
        SGR_printAt(SGR_getScreenWidth() - kFigureColumnWidth, kFigureColumnTop, "fps:%.2f",
                    double(SGR_getFramesPerSecond()));
    SGR_drawOverlays();
    SGR_takeScreenGrab();
    SGR_getMainViewPort().End();
    s_renderer.display->Flip();
    SGR_updateFrameTimer();
    s_renderer.inFrame = false;
}

bool SGR_inFrame()
{
    return s_renderer.inFrame;
}

void SGR_clearDepth()
{
    SGR_getMainViewPort().Clear(QVGL::kClearDepth);
}

void SGR_setClearColour(float red, float green, float blue)
{
    SGR_getMainViewPort().SetClearColour(Sorvik::Colour::pack(1, red, green, blue));
}

void SGR_showFrameRate(bool on)
{
    s_renderer.showsFrameRate = on;
}

void SGR_requestScreenGrab()
{
    constexpr int kSide = 256;
    SGR_requestScreenGrabAt(kSide, kSide);
}

void SGR_disableIrradiance(bool disabled)
{
    s_renderer.irradianceDisabled = disabled;
}

bool SGR_isIrradianceDisabled()
{
    return s_renderer.irradianceDisabled;
}
