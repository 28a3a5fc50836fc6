// Writes the GLSL programs that do what a device's settings say: the fixed function, or the bodies that were
// given for vertices and pixels. pipelines.h has them compiled.
#pragma once

#include "platform/gpu/gpu.h"

// What of the settings goes into the text of a program. The rest are numbers in the blocks below.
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

// The body is empty for the fixed function.
std::string GPU_vertexText(const GpuPipeline& pipeline, std::string_view body);
std::string GPU_pixelText(const GpuPipeline& pipeline, std::string_view body);

// Numbers for the programs, as OpenGL lays blocks out: in steps of four floats.
struct GpuSceneBlock // "Scene", for vertices
{
    float toClip[4][4];             // world x view x projection
    float toWorld[3][4];            // for normals
    float textures[8][4][4];        // the stages' matrices
    float lights[kGpuLights][2][4]; // colour and direction
    float ambient[4];               // with what the material sends out; w is the number of lights
    float diffuse[4];               // of the material
    float centre[2];                // GpuRules::centreShift
    float fogByDepth[2];            // 1, 0 where depth stands for distance; 0, 1 where w does
    float screen[4];                // the view port's corner, and 2 / its size
    float depth[4];                 // its nearest, and 1 / its range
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

// The third block, "Constants", is GpuSettings::vertexConstants as it stands.
