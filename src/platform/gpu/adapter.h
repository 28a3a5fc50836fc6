// What the machine's graphics adapter offers, before and after a device is open on it.
#pragma once

#include "platform/gpu/gpu.h"

struct GpuMode
{
    int width = 0, height = 0;
    GpuFormat format = GpuFormat::none;
    friend bool operator==(const GpuMode&, const GpuMode&) = default;
};

struct GpuAbilities
{
    bool hardwareRasteriser, hardwareTransform, pure; // pure: it needs no help at all
    bool tableFog, depthFog /* by distance, not by depth */, vertexFog;
    bool colourWrite, blendOperation, temporaryArgument;
    bool presentAtOnce, presentOnScreenRefresh;
    int vertexShader, pixelShader; // versions, 0x0101 is 1.1
    int vertexConstants;
    int textures, stages; // at once
    int lights;
    std::uint32_t operations;                      // bit n - 1 for GpuOperation n
    std::uint32_t depthCompares, alphaCompares;    // GpuCompare
    std::uint32_t sourceBlends, destinationBlends; // GpuBlend
    float guardBand[4]; // left, top, right, bottom: how far beyond the screen a corner may lie
};

struct GpuAdapter
{
    std::string description;
    std::uint32_t vendor = 0, device = 0; // as on the bus
    GpuMode desktop;
    std::vector<GpuMode> modes;
    GpuAbilities abilities = {};
    std::size_t memory = 0; // bytes for pictures; 0 when unknown

    std::vector<std::pair<GpuFormat, GpuFormat>> fullScreen; // of the screen and of what is drawn for it
    std::vector<GpuFormat> textures, depths;
    std::vector<GpuFormat> matchingDepths; // those that go with the pictures
};

// The machine's own, described as better than anything that the game asks for. What its driver lacks is said
// when it is needed.
GpuAdapter GPU_idealAdapter();

class GpuSystem
{
public:
    virtual ~GpuSystem() = default;
    virtual const GpuAdapter& adapter() = 0;
    // Null when the machine cannot; `problem` then says why.
    virtual std::unique_ptr<Gpu> open(const GpuSetup& setup) = 0;
    std::string problem;
};

// The machine's own. Needs OpenGL 3.3.
std::unique_ptr<GpuSystem> GPU_openSystem();
