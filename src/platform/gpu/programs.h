// Writes the GLSL text of the shaders that do what a device's settings say: those of the fixed function, or
// those made of the given bodies. pipelines.h compiles them.
#pragma once

#include "platform/gpu/gpu.h"

// The settings that change the text of a shader. All others reach it as numbers in the blocks below.
struct GpuPipeline
{
    std::uint32_t vertexShader = 0, pixelShader = 0;
    std::uint32_t switches = 0;
    std::array<std::uint64_t, kGpuStages> stages = {};
    friend bool operator==(const GpuPipeline&, const GpuPipeline&) = default;
};
GpuPipeline GPU_pipelineOf(const GpuSettings& settings);

struct GpuPipelineHash
{
    std::size_t operator()(const GpuPipeline& pipeline) const;
};

// `body` is the vertex shader's, and empty for the fixed function.
std::string GPU_vertexText(const GpuPipeline& pipeline, std::string_view body);
std::string GPU_pixelText(const GpuPipeline& pipeline, std::string_view body);

// Uniform blocks in the std140 layout, which pads to multiples of four floats.
struct GpuSceneBlock // "Scene", for vertices
{
    float toClip[4][4];             // world x view x projection
    float toWorld[3][4];            // the matrix for normals
    float textures[8][4][4];        // the texture stages' matrices
    float lights[kGpuLights][2][4]; // colour and direction
    float ambient[4];               // including the material's emitted light; w is the number of lights
    float diffuse[4];               // of the material
    float centre[2];                // the shift to OpenGL's pixel centres (GpuRules::centreShift)
    float fogByDepth[2];            // (1, 0) if fog depends on z, (0, 1) if it depends on w
    float screen[4];                // the view port's left and top, and 2 / its width and height
    float depth[4];                 // the view port's nearest depth, and 1 / its depth range
};
GpuSceneBlock GPU_sceneBlock(const GpuSettings& settings);

struct GpuPixelBlock // "Pixel"
{
    std::array<float, 4> factor, fogColour;
    float fog[3]; // start, 1 / range, density
    float alphaReference;
    float constants[kGpuPixelConstants][4];
    friend bool operator==(const GpuPixelBlock&, const GpuPixelBlock&) = default;
};
GpuPixelBlock GPU_pixelBlock(const GpuSettings& settings);

// The third block, "Constants", has the layout of GpuSettings::vertexConstants.
