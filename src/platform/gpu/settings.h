// Everything a draw depends on: states, texture stages, transforms, lights, buffers and shaders.
#pragma once

#include "platform/gpu/formats.h"

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

enum class GpuState
{
    depthEnable,
    depthWrite,
    depthCompare,
    alphaTest,
    alphaReference, // 0..255
    alphaCompare,
    blend,
    sourceBlend,
    destinationBlend,
    blendOperation,
    cull,
    fill,
    shade,
    specular, // whether the specular colour is added
    dither,
    colourWrite, // bits: 1 red, 2 green, 4 blue, 8 alpha
    stencil,
    stencilFail,
    stencilDepthFail,
    stencilPass,
    stencilCompare,
    stencilReference,
    stencilMask,
    stencilWriteMask,
    fog,
    fogColour,
    fogTableMode,  // GpuFog, computed for each pixel
    fogVertexMode, // GpuFog, computed for each vertex; used if fogTableMode is none
    fogStart,      // this and the next two hold floats
    fogEnd,
    fogDensity,
    lighting,
    ambient,
    normaliseNormals,
    textureFactor,
    softwareVertices, // this and the next two are accepted and have no effect
    patchSegments,
    patchEdgeStyle,
    count
};

// The settings of a texture stage: the first seventeen in the order of a texture-stage block in the game's
// files, then those of its texture.
enum class GpuStageState
{
    colourOperation,
    colourArgument0,
    colourArgument1,
    colourArgument2,
    alphaOperation,
    alphaArgument0,
    alphaArgument1,
    alphaArgument2,
    result, // GpuArgument::current or temporary
    bump00,
    bump01,
    bump10,
    bump11,
    coordinates, // which set of the vertex's texture coordinates it uses
    bumpScale,
    bumpOffset,
    // How many coordinates the stage's matrix produces, 0 without one; plus 256 if they are divided by the
    // last one.
    coordinateTransform,
    addressU,
    addressV,
    addressW,
    anisotropy,
    magnify,
    minify,
    mips,
    mipBias, // float
    borderColour,
    count
};

enum class GpuTransform
{
    world,
    view,
    projection,
    texture0, // texture0 to texture7 are the matrices of the texture stages
    count = texture0 + 8
};

struct GpuLight // a directional one
{
    std::array<float, 4> colour = {0, 0, 0, 0};
    std::array<float, 3> direction = {0, 0, 1}; // the direction in which the light travels
    friend bool operator==(const GpuLight&, const GpuLight&) = default;
};

struct GpuMaterial
{
    std::array<float, 4> diffuse = {1, 1, 1, 1}; // the surface's colour if the vertices have none
    std::array<float, 4> ambient = {0, 0, 0, 0};
    std::array<float, 4> emissive = {0, 0, 0, 0};
    friend bool operator==(const GpuMaterial&, const GpuMaterial&) = default;
};

struct GpuViewPort
{
    int x = 0, y = 0, width = 0, height = 0;
    float minDepth = 0, maxDepth = 1;
    friend bool operator==(const GpuViewPort&, const GpuViewPort&) = default;
};

enum class GpuTexture : std::uint32_t
{
    none
};
enum class GpuBuffer : std::uint32_t
{
    none
};

// Describes the vertices: either a GpuVertexFormat for the fixed function, or a vertex shader.
enum class GpuVertexShader : std::uint32_t
{
    none
};
enum class GpuPixelShader : std::uint32_t
{
    none
};

constexpr int kGpuStages = 8, kGpuStreams = 16, kGpuLights = 8, kGpuVertexConstants = 256,
              kGpuPixelConstants = 8;

struct GpuSettings
{
    struct Stage
    {
        std::array<std::uint32_t, std::size_t(GpuStageState::count)> states;
        GpuTexture texture = GpuTexture::none;
    };
    struct Stream
    {
        GpuBuffer buffer = GpuBuffer::none;
        int stride = 0;
        friend bool operator==(const Stream&, const Stream&) = default;
    };
    GpuSettings(); // sets the values that a new device has

    std::array<std::uint32_t, std::size_t(GpuState::count)> states;
    std::array<Stage, kGpuStages> stages;
    float transforms[std::size_t(GpuTransform::count)][4][4];
    std::array<GpuLight, kGpuLights> lights;
    std::array<bool, kGpuLights> lit = {};
    GpuMaterial material;
    GpuViewPort viewPort;
    GpuVertexShader vertexShader = GpuVertexShader::none;
    GpuPixelShader pixelShader = GpuPixelShader::none;
    std::array<Stream, kGpuStreams> streams;
    GpuBuffer indices = GpuBuffer::none;
    int baseVertex = 0;
    float vertexConstants[kGpuVertexConstants][4] = {};
    float pixelConstants[kGpuPixelConstants][4] = {};

    std::uint32_t operator[](GpuState state) const { return states[std::size_t(state)]; }
};
