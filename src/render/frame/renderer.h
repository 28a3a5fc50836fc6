// The scene renderer: the layer between the game and the graphics library. It owns the display and its view
// ports, and opens and presents frames. Everything that draws does so inside a frame:
//
//     SGR_beginFrame(FrameClear::yes);
//     SGR_setScreenSpace(true); // projection.h
//     …                         // immediate.h, screen_quads.h, font_buffers.h, or a scene
//     SGR_endFrame();
#pragma once

#include "qvgl/display/display.h"
#include "render/frame/adapter.h"
#include "shell/steps.h"

// The parts of the renderer that live in other files join these tables of steps (shell/steps.h).
enum class RendererStart // run by SGR_init, once the display is open
{
    lights,
    pose,
    textures
};
enum class RendererCleanUp // run by SGR_deleteObjects
{
    scene,
    drawArrays,
    models,
    textures
};
enum class RendererEnd // run by SGR_shutdown, while the display is still open
{
    fonts,
    renderMethods,
    pose
};

// Starts the graphics library and examines the adapter. Returns false, with a message, if the machine cannot
// draw. SGR_init calls it unless the caller has, as tests do to supply a fake adapter.
bool SGR_detectAdapter(std::unique_ptr<GpuSystem> system = GPU_openSystem());
const AdapterInfo& SGR_getAdapter();

// Opens the display in the mode that was set last. Returns false, with a message, if that fails.
bool SGR_init(std::string_view windowTitle);
bool SGR_isInitialised();
// Releases all models, textures and draw arrays of the scene. The render methods stay.
void SGR_deleteObjects();
void SGR_shutdown();

struct DisplayMode
{
    int width = 640, height = 480; // pixels
    int colourBits = 16;           // as requested: 16 or 32
    bool windowed = false;

    friend bool operator==(DisplayMode, DisplayMode) = default;
};
// Resets the device if the mode, vertical sync or triple buffering has changed. Before SGR_init it only
// stores the mode. Returns false, with a message, if the display cannot be opened in this mode.
bool SGR_setDisplayMode(DisplayMode mode);
// These two take effect with the next SGR_setDisplayMode or SGR_init.
void SGR_setVSync(bool on);
void SGR_setTripleBuffering(bool on);

QVGL::PCDisplay& SGR_getDisplay();
int SGR_getScreenWidth();
int SGR_getScreenHeight();
int SGR_getDepthBits();
int SGR_getStencilBits();

struct ScreenRect
{
    int x = 0, y = 0, width = 0, height = 0; // pixels, from the top left
};
// Returns the part of the screen that overlays keep within.
ScreenRect RM_getSafeFrame();

// View ports are numbered in the order of their creation. The first two exist from the start; view port 0
// always covers the whole screen, so resizing it changes the display mode.
inline constexpr int kFullScreenViewPort = 0, kMenuViewPort = 1, kBuiltInViewPorts = 2;
int SGR_createViewPort();
void SGR_selectViewPort(int index); // makes it the main view port, which all drawing goes to
void SGR_setViewPortRect(int index, ScreenRect rect); // sizes are raised to at least 32 pixels
int SGR_getViewPortIndex();
QVGL::ViewPort& SGR_getMainViewPort();

enum class FrameClear
{
    no,
    yes
};
void SGR_beginFrame(FrameClear clear); // does nothing while a frame is open
void SGR_endFrame();                   // draws the overlays and presents; does nothing without an open frame
bool SGR_inFrame();
void SGR_clearDepth();
void SGR_setClearColour(float red, float green, float blue); // each 0 to 1
void SGR_showFrameRate(bool on);
// Asks for a copy of the frame as a texture of 256 x 256 pixels, which SGR_getScreenGrab returns afterwards.
void SGR_requestScreenGrab();

// Makes models that are created afterwards use plain lights in place of irradiance.
void SGR_disableIrradiance(bool disabled);
bool SGR_isIrradianceDisabled();
