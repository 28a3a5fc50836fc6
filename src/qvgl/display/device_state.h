// The graphics library's cache of the device's vertex streams, indices, shaders and texture factor, which
// skips redundant changes. Batches, text and render methods draw through it. It also counts draws and state
// changes for the renderer's statistics, starting at 0 in each frame.
#pragma once

#include "platform/gpu/gpu.h"

namespace QVGL
{

// The fixed-function lighting and fog states. Code that sends one to the device also stores it here, so that
// the display can restore it after a reset.
struct RenderSettings
{
    bool lighting = false;
    std::uint32_t ambient = 0;
    bool fog = false;
    GpuFog fogTableMode = GpuFog::none, fogVertexMode = GpuFog::none;
};
inline RenderSettings gRenderSettings;
void TurnOffLightingAndFog(); // for batches and text

// The GpuPrimitive that the counted draws below use. With any other value they draw nothing.
inline std::uint32_t gPrimitiveType = 0;

// The parts of a vertex buffer and of an index buffer (buffers.h) that the cache needs.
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
void ClearPixelShader(); // does not count as a shader change
GpuPixelShader GetPixelShaderCached();
void SetVertexShaderConstant(int first, const float* values, int count); // `count` registers of 4 floats
void SetPixelShaderConstant(int first, const float* values, int count);
void SetTextureFactorCached(std::uint32_t colour);

void SetStreamSourceCached(int stream, const VertexSource* source);
// These two take effect with the next ApplyIndices.
void SetIndicesPending(const IndexSource* source);
void SetBaseVertexIndexPending(int base);
void ApplyIndices();
void InvalidateStreams();
void InvalidateIndices();
// Removes a buffer from the cache before it is replaced or freed. Pass the handle inside its source record.
void ForgetBuffer(const GpuBuffer& member);

void DrawPrimitiveCounted(int startVertex, int vertexCount, int primitiveCount);
void DrawIndexedPrimitiveCounted(int vertexCount, int startIndex, int primitiveCount);
// These two draw from the caller's memory, as many primitives as the vertices or indices make.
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
    return gRenderStats.streamChanges; // includes changes of the index buffer
}

} // namespace QVGL
