#include "platform/gpu/adapter.h"

#include "platform/gpu/textures.h"
#include "platform/window.h"

#include <algorithm>

static GpuAbilities idealAbilities()
{
    GpuAbilities can = {};
    can.hardwareRasteriser = can.hardwareTransform = can.pure = true;
    can.tableFog = can.depthFog = can.vertexFog = true;
    can.colourWrite = can.blendOperation = can.temporaryArgument = true;
    can.presentAtOnce = can.presentOnScreenRefresh = true;
    can.vertexShader = 0x0101;
    can.pixelShader = 0x0103;
    can.vertexConstants = kGpuVertexConstants;
    can.textures = can.stages = kGpuStages;
    can.lights = kGpuLights;
    can.operations = 0x0300'ffff; // a bit for each GpuOperation
    can.depthCompares = can.alphaCompares = 0xff;
    can.sourceBlends = 0x1fff;
    can.destinationBlends = 0x07ff;
    for (int side = 0; side < 4; ++side)
        can.guardBand[side] = side < 2 ? -8192.0f : 8192.0f;
    return can;
}

// The modes offered in the options. Any size works, since the picture is scaled to the screen.
static std::vector<GpuMode> idealModes(WindowSize screen)
{
    std::vector<GpuMode> modes;
    for (const GpuFormat format : {GpuFormat::r5g6b5, GpuFormat::x8r8g8b8})
        for (const WindowSize size : {WindowSize{640, 480}, WindowSize{800, 600}, WindowSize{1024, 768},
                                      WindowSize{1280, 1024}, WindowSize{1600, 1200}, screen})
        {
            const GpuMode mode = {size.width, size.height, format};
            if (std::find(modes.begin(), modes.end(), mode) == modes.end())
                modes.push_back(mode);
        }
    return modes;
}

GpuAdapter GPU_idealAdapter()
{
    const WindowSize screen = WINDOW_screenSize();
    GpuAdapter adapter;
    adapter.description = "OpenGL";
    adapter.vendor = adapter.device = 1; // numbers that no list of faulty adapters contains
    adapter.desktop = {screen.width, screen.height, GpuFormat::x8r8g8b8};
    adapter.modes = idealModes(screen);
    adapter.abilities = idealAbilities();
    adapter.memory = std::size_t(512) << 20;
    adapter.fullScreen = {{GpuFormat::x8r8g8b8, GpuFormat::a8r8g8b8},
                          {GpuFormat::x8r8g8b8, GpuFormat::x8r8g8b8},
                          {GpuFormat::r5g6b5, GpuFormat::r5g6b5}};
    adapter.textures = GPU_textureFormats();
    adapter.depths = adapter.matchingDepths = {GpuFormat::d16, GpuFormat::d24x8, GpuFormat::d24s8};
    return adapter;
}
