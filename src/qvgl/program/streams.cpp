/*
 * Gives the stream instructions of a technique their buffers and takes them away again.
 * BindStreams makes the buffers of static and skinned streams, sharing static ones with an equal
 * stream of the method's first technique; dynamic buffers are made when a fill first needs the
 * room. The results are stored in the PCode's own operands, so ClearStreams must run before the
 * first binding, and ReleaseStreams clears them once the buffers are given up.
 */
#include "qvgl/program/streams.h"

#include "qvgl/display/device.h"
#include "qvgl/state/buffers.h"
#include "system/memory.h"

namespace QVGL
{

namespace
{

// Leaves spare room for growing counts: 100 vertices make a buffer for 400, which is outgrown only
// at 401.
constexpr std::uint32_t kGrowthFactor = 4;

// Counts the device's resets, in which dynamic buffers lose their contents.
std::uint32_t s_deviceGeneration = 1;
// The count starts at 1, so contents reset to 0 don't pass for current.
const DeviceMember kMember(DevicePlace::renderMethods, {.afterReset = [] { ++s_deviceGeneration; }});

// Returns the operands of the technique's first instruction of this operation that satisfy `matches`.
template<class Operands, class Matches>
const Operands* findOperands(std::uint32_t* technique, Opcode operation, Matches matches)
{
    const Operands* found = nullptr;
    if (technique)
        ForEachInstruction(technique,
                           [&](Instruction& instruction, std::uint32_t)
                           {
                               if (!found && instruction.operation() == operation &&
                                   matches(instruction.as<Operands>()))
                                   found = &instruction.as<Operands>();
                           });
    return found;
}

void bind(StaticStream& stream, std::uint32_t* first)
{
    // Compares the address of the vertices, not their bytes. An unbound stream has no table and
    // doesn't match, so the stream can't find itself.
    const auto isSame = [&](const StaticStream& other)
    {
        return other.table && other.vertices == stream.vertices && other.stride == stream.stride &&
               other.vertexCount == stream.vertexCount && other.variants == stream.variants;
    };
    if (stream.table)
        return;
    if (const auto* same = findOperands<StaticStream>(first, Opcode::staticStream, isSame))
    {
        stream.table = same->table;
        return;
    }
    // A variant count of -3 gives a table of 3 entries but one buffer, made for entry 0 and
    // repeated in the others; 3 gives a buffer for each. If the table can't be allocated, owned is
    // 0 and release has nothing to do.
    stream.table = static_cast<StaticStream::Variant*>(
        MEM_alloc("QVGL::Vertex buffer table", stream.tableSize() * sizeof(StaticStream::Variant)));
    stream.owned = bool(stream.table);
    for (std::uint32_t variant = 0; stream.table && variant < stream.tableSize(); ++variant)
        stream.table[variant] = {
            0, variant < stream.storedVariants()
                   ? BufferManager::CreateStaticVertexBuffer(stream.verticesOf(variant), int(stream.stride))
                   : stream.table[0].buffer};
}

void bind(StaticIndices& stream, std::uint32_t* first)
{
    const auto isSame = [&](const StaticIndices& other)
    { return other.buffer && other.indices == stream.indices && other.count == stream.count; };
    if (stream.buffer)
        return;
    const auto* same = findOperands<StaticIndices>(first, Opcode::staticIndices, isSame);
    stream.buffer =
        same ? same->buffer : BufferManager::CreateStaticIndexBuffer({stream.indices.get(), stream.count});
    // A shared buffer is left to the instruction that made it.
    stream.owned = !same;
}

// All streams of a draw have one base vertex, so beside a static stream every draw must use the same slot.
void bind(SkinnedStream& stream, std::uint32_t* technique)
{
    const bool singleSlot =
        findOperands<StaticStream>(technique, Opcode::staticStream, [](const StaticStream&) { return true; });
    if (!stream.buffer)
        stream.buffer =
            BufferManager::CreateRegionVertexBuffer(int(stream.stride), stream.variants, singleSlot);
}

void release(const StaticStream& stream)
{
    if (!stream.owned)
        return;
    // With a negative variant count the other entries repeat the first buffer, which must be
    // released only once.
    for (std::uint32_t variant = 0; variant < stream.storedVariants(); ++variant)
        BufferManager::ReleaseVertexBuffer(stream.table[variant].buffer.get());
    MEM_free(stream.table.get());
}

void releaseBuffers(Instruction& instruction, std::uint32_t)
{
    switch (instruction.operation())
    {
    case Opcode::staticStream:
        return release(instruction.as<StaticStream>());
    case Opcode::dynamicStream:
    case Opcode::dynamicStreamByIndex:
        return BufferManager::ReleaseVertexBuffer(instruction.as<DynamicStream>().buffer.get());
    case Opcode::skinnedStream:
        return BufferManager::ReleaseVertexBuffer(instruction.as<SkinnedStream>().buffer.get());
    case Opcode::dynamicIndices:
        return BufferManager::ReleaseIndexBuffer(instruction.as<DynamicIndices>().buffer.get());
    case Opcode::staticIndices:
        if (const StaticIndices& stream = instruction.as<StaticIndices>(); stream.owned)
            BufferManager::ReleaseIndexBuffer(stream.buffer.get());
        return;
    default:
        return;
    }
}

void clearOperands(Instruction& instruction, std::uint32_t)
{
    // Forgets the buffers without releasing them, which also suits operands copied from another
    // method. Capacity 0, or a null index buffer, makes the next fill that has data create a
    // buffer; contents can stay, as that resets them.
    switch (instruction.operation())
    {
    case Opcode::staticStream:
        instruction.as<StaticStream>().table = nullptr;
        instruction.as<StaticStream>().owned = 0;
        break;
    case Opcode::dynamicStream:
    case Opcode::dynamicStreamByIndex:
        instruction.as<DynamicStream>().buffer = nullptr;
        instruction.as<DynamicStream>().capacity = 0;
        break;
    case Opcode::skinnedStream:
        instruction.as<SkinnedStream>().buffer = nullptr;
        break;
    case Opcode::dynamicIndices:
        instruction.as<DynamicIndices>().buffer = nullptr;
        break;
    case Opcode::staticIndices:
        instruction.as<StaticIndices>().buffer = nullptr;
        instruction.as<StaticIndices>().owned = 0;
        break;
    default:
        break;
    }
}

void fill(DeviceBuffer* buffer, DynamicContents& contents, const DrawParameter& source, std::size_t stride,
          bool resident)
{
    // The contents don't say which data were copied, so resident is for data that stay the same
    // between fills. After 300 items, a resident request for 200 is skipped and one for 400 copies
    // all 400; after a device reset either copies again.
    const bool isHeld =
        resident && contents.deviceGeneration == s_deviceGeneration && contents.count >= source.count;
    if (!buffer || isHeld)
        return;
    buffer->Copy({static_cast<const std::byte*>(source.data.get()), source.count * stride});
    contents = {source.count, s_deviceGeneration};
}

} // namespace

void ClearStreams(std::uint32_t* technique)
{
    ForEachInstruction(technique, clearOperands);
}

void BindStreams(std::uint32_t* technique, std::uint32_t* first)
{
    // Static streams look for their equal in the method's first technique, but a skinned stream
    // looks in its own, since what matters there is which streams are drawn together.
    ForEachInstruction(technique,
                       [&](Instruction& instruction, std::uint32_t)
                       {
                           if (instruction.operation() == Opcode::staticStream)
                               bind(instruction.as<StaticStream>(), first);
                           else if (instruction.operation() == Opcode::staticIndices)
                               bind(instruction.as<StaticIndices>(), first);
                           else if (instruction.operation() == Opcode::skinnedStream)
                               bind(instruction.as<SkinnedStream>(), technique);
                       });
}

void ReleaseStreams(std::uint32_t* technique)
{
    // Releasing reads the references that clearing wipes. Clearing owned also keeps a second call
    // from releasing static buffers again.
    ForEachInstruction(technique, releaseBuffers);
    ClearStreams(technique);
}

void FillDynamicStream(DynamicStream& stream, const DrawParameter& vertices, bool resident)
{
    // Capacity counts vertices, not bytes. A new buffer is empty, so the contents are reset to
    // keep fill from taking it for filled.
    if (stream.capacity < vertices.count)
    {
        BufferManager::ReleaseVertexBuffer(stream.buffer.get());
        stream.capacity = kGrowthFactor * vertices.count;
        stream.buffer = BufferManager::CreateDynamicVertexBuffer(std::size_t(stream.capacity) * stream.stride,
                                                                 int(stream.stride));
        stream.contents = {};
    }
    fill(stream.buffer.get(), stream.contents, vertices, stream.stride, resident);
}

void FillDynamicIndices(DynamicIndices& stream, const DrawParameter& indices, bool resident)
{
    // There is no capacity field here, so sizes in bytes are compared: 100 indices of 2 bytes need
    // 200 and get 800. A null buffer counts as 0, so a request for no indices creates none.
    const std::size_t size = std::size_t(indices.count) * stream.indexSize;
    if (size > (stream.buffer ? stream.buffer->GetSize() : 0))
    {
        BufferManager::ReleaseIndexBuffer(stream.buffer.get());
        stream.buffer = BufferManager::CreateDynamicIndexBuffer(kGrowthFactor * size);
        stream.contents = {};
    }
    fill(stream.buffer.get(), stream.contents, indices, stream.indexSize, resident);
}

} // namespace QVGL
