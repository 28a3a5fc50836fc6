// What the machine's graphics adapter offers.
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
    bool hardwareRasteriser, hardwareTransform, pure; // pure: vertices need no help from the processor
    bool tableFog, depthFog /* by distance, not by depth */, vertexFog;
    bool colourWrite, blendOperation, temporaryArgument;
    bool presentAtOnce, presentOnScreenRefresh;
    int vertexShader, pixelShader; // versions; 0x0101 is 1.1
    int vertexConstants;
    int textures, stages; // that one draw can use
    int lights;
    std::uint32_t operations;                      // bit n - 1 for GpuOperation n
    std::uint32_t depthCompares, alphaCompares;    // GpuCompare
    std::uint32_t sourceBlends, destinationBlends; // GpuBlend
    // how far beyond the screen's left, top, right and bottom a vertex may lie without clipping, in pixels
    float guardBand[4];
};

struct GpuAdapter
{
    std::string description;
    std::uint32_t vendor = 0, device = 0; // PCI numbers
    GpuMode desktop;
    std::vector<GpuMode> modes;
    GpuAbilities abilities = {};
    std::size_t memory = 0; // bytes for textures; 0 when unknown

    // Pairs of a screen's format and the format of the picture that is drawn for it.
    std::vector<std::pair<GpuFormat, GpuFormat>> fullScreen;
    std::vector<GpuFormat> textures, depths;
    std::vector<GpuFormat> matchingDepths; // those that can be combined with these pictures
};

// Describes the machine's adapter as one that can do everything the game ever asks for. If the driver lacks
// something, the call that needs it reports an error.
GpuAdapter GPU_idealAdapter();

class GpuSystem
{
public:
    virtual ~GpuSystem() = default;
    virtual const GpuAdapter& adapter() = 0;
    // Returns null if the machine has no usable device; `problem` then tells the reason.
    virtual std::unique_ptr<Gpu> open(const GpuSetup& setup) = 0;
    std::string problem;
};

// Opens the machine's graphics driver, which must support OpenGL 3.3.
std::unique_ptr<GpuSystem> GPU_openSystem();
