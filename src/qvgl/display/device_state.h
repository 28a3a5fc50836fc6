// What the graphics library draws with: buffers, programs, the texture factor. Setting what is set already
// costs a comparison. Draws are counted, for the figures that the renderer shows; they begin at 0 in each
// frame.
#pragma once

#include "platform/gpu/gpu.h"

namespace QVGL
{

// What the fixed function does with light and fog. Whoever sends such a state to the device notes it here:
// displays repeat it after a reset.
struct RenderSettings
{
    bool lighting = false;
    std::uint32_t ambient = 0;
    bool fog = false;
    GpuFog fogTableMode = GpuFog::none, fogVertexMode = GpuFog::none;
};
inline RenderSettings gRenderSettings;
void TurnOffLightingAndFog(); // for batches and text

// Of every counted draw; one of GpuPrimitive, or nothing that can be drawn.
inline std::uint32_t gPrimitiveType = 0;

// What buffers look like to this file.
struct VertexSource
{
    GpuBuffer vertices = GpuBuffer::none;
    int stride = 0;
};
struct IndexSource
{
    GpuBuffer indices = GpuBuffer::none;
};

void SetVertexShaderCached(GpuVertexShader shader);
void SetPixelShaderCached(GpuPixelShader shader);
void ClearPixelShader(); // without counting it
GpuPixelShader GetPixelShaderCached();
void SetVertexShaderConstant(int first, const float* values, int count); // four floats each
void SetPixelShaderConstant(int first, const float* values, int count);
void SetTextureFactorCached(std::uint32_t colour);

void SetStreamSourceCached(int stream, const VertexSource* source);
// Indices reach the device with ApplyIndices.
void SetIndicesPending(const IndexSource* source);
void SetBaseVertexIndexPending(int base);
void ApplyIndices();
void InvalidateStreams();
void InvalidateIndices();
// Whoever replaces or frees a buffer calls this with the member of its source that holds it.
void ForgetBuffer(const GpuBuffer& member);

void DrawPrimitiveCounted(int startVertex, int vertexCount, int primitiveCount);
void DrawIndexedPrimitiveCounted(int vertexCount, int startIndex, int primitiveCount);
// From the caller's memory: the primitives that the vertices or indices make.
void DrawPrimitiveUPCounted(int vertexCount, const void* data, int stride);
void DrawIndexedPrimitiveUPCounted(int vertexCount, const void* vertexData, int stride, int indexCount,
                                   const std::uint16_t* indexData);

void ResetDeviceStateCache();

struct RenderStats
{
    std::uint32_t vertices, polygons, drawCalls, vertexShaderChanges, pixelShaderChanges, streamChanges;
};
inline RenderStats gRenderStats = {};
inline void ResetRenderStats()
{
    gRenderStats = {};
}
inline std::uint32_t GetStatVertices()
{
    return gRenderStats.vertices;
}
inline std::uint32_t GetStatPolygons()
{
    return gRenderStats.polygons;
}
inline std::uint32_t GetStatDrawCalls()
{
    return gRenderStats.drawCalls;
}
inline std::uint32_t GetStatVertexShaderChanges()
{
    return gRenderStats.vertexShaderChanges;
}
inline std::uint32_t GetStatPixelShaderChanges()
{
    return gRenderStats.pixelShaderChanges;
}
inline std::uint32_t GetStatStreamChanges()
{
    return gRenderStats.streamChanges; // of indices too
}

} // namespace QVGL
