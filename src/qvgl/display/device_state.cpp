/*
 * Passes state changes and draws on to the device, leaves out repeated changes and counts what is
 * sent. Streams and indices are compared with s_given, shaders with the device's own settings,
 * while constants and the texture factor go straight through. The index source and base vertex are
 * only noted until ApplyIndices sends them together, so it must run before an indexed draw from
 * buffers. The cache compares the addresses of source records, not their contents, so ForgetBuffer
 * must be called before a handle in one changes.
 */
#include "qvgl/display/device_state.h"

#include "qvgl/display/device.h"

namespace QVGL
{

namespace
{

struct Indices
{
    const IndexSource* source = nullptr;
    int base = 0;
    friend bool operator==(const Indices&, const Indices&) = default;
};

// The buffers that the device was given last.
struct Given
{
    std::array<const VertexSource*, kGpuStreams> streams = {};
    Indices pending;
    std::optional<Indices> indices;
};
Given s_given;

const DeviceMember kMember(DevicePlace::deviceState, {.forget = ResetDeviceStateCache});

void count(int vertices, int primitives)
{
    gRenderStats.vertices += std::uint32_t(vertices);
    gRenderStats.polygons += std::uint32_t(primitives);
    ++gRenderStats.drawCalls;
}

// gPrimitiveType is a plain number that can hold anything, so it is checked before it is used to
// look up a rule.
bool isPrimitive()
{
    return gPrimitiveType >= std::uint32_t(GpuPrimitive::points) &&
           gPrimitiveType <= std::uint32_t(GpuPrimitive::triangleFan);
}

int primitivesOf(int count)
{
    const auto [each, lost] = GPU_primitiveRule(GpuPrimitive(gPrimitiveType));
    // With `lost` 2 and `each` 1, 10 vertices make 8 primitives; with 0 and 3 they make 3, and the
    // vertex left over is ignored. Too few vertices give 0, not a negative number.
    return std::max(count - lost, 0) / each;
}

} // namespace

void TurnOffLightingAndFog()
{
    // Stored as well as sent, so that a restore after a reset does not turn them on again.
    gRenderSettings.lighting = gRenderSettings.fog = false;
    GetDevice()->set(GpuState::lighting, 0u);
    GetDevice()->set(GpuState::fog, 0u);
}

void SetVertexShaderCached(GpuVertexShader shader)
{
    if (GetDevice()->settings().vertexShader == shader)
        return;
    GetDevice()->setVertexShader(shader);
    ++gRenderStats.vertexShaderChanges;
}

void SetPixelShaderCached(GpuPixelShader shader)
{
    if (GetPixelShaderCached() == shader)
        return;
    GetDevice()->setPixelShader(shader);
    ++gRenderStats.pixelShaderChanges;
}

void ClearPixelShader()
{
    GetDevice()->setPixelShader(GpuPixelShader::none);
}

GpuPixelShader GetPixelShaderCached()
{
    return GetDevice()->settings().pixelShader;
}

void SetVertexShaderConstant(int first, const float* values, int count)
{
    GetDevice()->setVertexConstants(first, values, count);
}

void SetPixelShaderConstant(int first, const float* values, int count)
{
    GetDevice()->setPixelConstants(first, values, count);
}

void SetTextureFactorCached(std::uint32_t colour)
{
    GetDevice()->set(GpuState::textureFactor, colour);
}

void SetStreamSourceCached(int stream, const VertexSource* source)
{
    // Stores the new source and compares the old one in a single step. `stream` must be below
    // kGpuStreams.
    if (std::exchange(s_given.streams[stream], source) == source)
        return;
    const VertexSource none;
    // A null source takes the stream's buffer away, with the empty handle and stride 0.
    const VertexSource& given = source ? *source : none;
    GetDevice()->setStream(stream, given.vertices, given.stride);
    ++gRenderStats.streamChanges;
}

void SetIndicesPending(const IndexSource* source)
{
    s_given.pending.source = source;
}

void SetBaseVertexIndexPending(int base)
{
    s_given.pending.base = base;
}

void ApplyIndices()
{
    // An empty `indices` equals no pending value, so after InvalidateIndices the next call always
    // sends. A change of the base vertex alone is sent too.
    if (s_given.indices == s_given.pending)
        return;
    s_given.indices = s_given.pending;
    const IndexSource* source = s_given.pending.source;
    GetDevice()->setIndices(source ? source->indices : GpuBuffer::none, s_given.pending.base);
    ++gRenderStats.streamChanges;
}

void InvalidateStreams()
{
    s_given.streams = {};
}

void InvalidateIndices()
{
    s_given.pending = {};
    s_given.indices.reset();
}

void ForgetBuffer(const GpuBuffer& member)
{
    // The address of the handle identifies its source record. Clearing the entry makes the next
    // use of that record send its new buffer.
    for (const VertexSource*& source : s_given.streams)
        if (source && &source->vertices == &member)
            source = nullptr;
    const auto isIt = [&](const Indices& given) { return given.source && &given.source->indices == &member; };
    if (isIt(s_given.pending))
        s_given.pending.source = nullptr;
    // Only what was sent is forgotten here; the pending base vertex remains.
    if (s_given.indices && isIt(*s_given.indices))
        s_given.indices.reset();
}

void DrawPrimitiveCounted(int startVertex, int vertexCount, int primitiveCount)
{
    GetDevice()->draw(GpuPrimitive(gPrimitiveType), startVertex, primitiveCount);
    count(vertexCount, primitiveCount);
}

void DrawIndexedPrimitiveCounted(int vertexCount, int startIndex, int primitiveCount)
{
    // A skipped draw is not counted either.
    if (GetDevice()->status() != GpuStatus::ready)
        return;
    GetDevice()->drawIndexed(GpuPrimitive(gPrimitiveType), startIndex, primitiveCount);
    count(vertexCount, primitiveCount);
}

void DrawPrimitiveUPCounted(int vertexCount, const void* data, int stride)
{
    if (!isPrimitive() || GetDevice()->status() == GpuStatus::lost)
        return;
    const int primitives = primitivesOf(vertexCount);
    GetDevice()->drawData(GpuPrimitive(gPrimitiveType), primitives, data, stride);
    count(vertexCount, primitives);
    // The pending source and base are dropped, so both must be set again before the next
    // ApplyIndices for an indexed draw.
    s_given.pending = {};
    // The caller's data took the place of stream 0, so its buffer must be sent again.
    s_given.streams[0] = nullptr;
}

void DrawIndexedPrimitiveUPCounted(int vertexCount, const void* vertexData, int stride, int indexCount,
                                   const std::uint16_t* indexData)
{
    if (!isPrimitive() || GetDevice()->status() == GpuStatus::lost)
        return;
    const int primitives = primitivesOf(indexCount);
    GetDevice()->drawIndexedData(GpuPrimitive(gPrimitiveType), primitives, vertexData, vertexCount, stride,
                                 indexData);
    count(vertexCount, primitives);
    // Here the caller's indices replaced the device's index buffer as well, so the record of what
    // was sent is cleared along with the pending one.
    InvalidateIndices();
    s_given.streams[0] = nullptr;
}

// Runs as the `forget` hook and needs an open device, because it also sends a state.
void ResetDeviceStateCache()
{
    s_given = {};
    // All bits set, which is opaque white.
    SetTextureFactorCached(~0u);
}

} // namespace QVGL
