/*
 * Bakes directional light into vertex colours by walking the instructions of a draw's techniques
 * and lighting the vertex streams they name. Static streams are lit from their unlit source into a
 * vertex buffer, so lighting them again gives the same result. Skinned streams are lit in place,
 * so a second call would start from colours that are already lit. Both paths end in
 * PrelightVertex, and a failure stops further lighting but leaves what is already lit.
 */
#include "qvgl/model/prelight.h"

#include "qvgl/model/model.h"
#include "qvgl/program/pcode.h"
#include "qvgl/program/render_method.h"
#include "qvgl/state/buffers.h"
#include "system/byte_order.h"
#include "system/memory.h"

namespace QVGL
{

namespace
{

bool canBeLit(std::uint32_t format)
{
    return format & GpuVertexFormat::kNormal && format & GpuVertexFormat::kDiffuse;
}

bool lightStaticStream(const StaticStream& stream, std::uint32_t variant, const DirectionalLights& lights)
{
    if (!canBeLit(stream.format))
        return false;
    // A variant past the table uses the last entry: variant 5 of a table of 2 becomes 1.
    variant = std::min(variant, stream.tableSize() - 1);
    VertexBuffer* buffer = stream.table ? stream.table[variant].buffer.get() : nullptr;
    const std::span<const std::byte> source = stream.verticesOf(variant);
    const std::span<std::byte> locked =
        buffer ? buffer->Lock(0, source.size(), GpuLock::discard) : std::span<std::byte>();
    // Covers a stream without a buffer as well as a failed lock. The format can be lit, so this is
    // no failure.
    if (locked.empty())
        return true;
    // A discarding lock does not keep the old contents, and PrelightVertices writes colours alone,
    // so the other bytes must be copied first.
    MEM_copy(locked.data(), source.data(), source.size());
    PrelightVertices(source, locked.data(), stream.stride, stream.format, lights);
    buffer->Unlock();
    return true;
}

} // namespace

void PrelightVertex(const std::byte* source, std::byte* destination, const DirectionalLights& lights,
                    std::size_t colourOffset, std::size_t normalOffset)
{
    Vector3 normal;
    std::memcpy(&normal, source + normalOffset, sizeof normal);
    Colour4f lit;
    // A light behind the surface has a negative dot product and is raised to 0, so that it takes
    // no light away.
    for (std::size_t light = 0; light < DirectionalLights::kCount; ++light)
        lit.AddClamped(ScaleColour(std::max(VEC3_dot(normal, lights.direction(light)), 0.0f),
                                   GetColourEntry(lights, light)));
    lit.Modulate(Colour4f::FromPacked(BYTES_readLittle<std::uint32_t>(source + colourOffset)));
    // The entry after the last light is added unscaled by the vertex colour. One light of 0.8 at a
    // dot product of 0.5 gives 0.4, a vertex colour of 0.5 makes it 0.2, and an entry of 0.1 makes
    // it 0.3.
    lit.AddClamped(GetColourEntry(lights, DirectionalLights::kCount));
    BYTES_writeLittle<std::uint32_t>(destination + colourOffset, PackColour(lit));
}

void PrelightVertices(std::span<const std::byte> source, std::byte* destination, std::size_t stride,
                      std::uint32_t format, const DirectionalLights& lights)
{
    using namespace GpuVertexFormat;
    // The vertex is laid out as position, one float if weighted, normal, colour. With a 12-byte
    // Vector3 the colour lies at 24, or at 28 if weighted.
    const std::size_t normalOffset = sizeof(Vector3) + (isWeighted(format) ? sizeof(float) : 0);
    const std::size_t colourOffset = normalOffset + sizeof(Vector3);
    if (!(format & kPosition) || !canBeLit(format) || stride < colourOffset + sizeof(std::uint32_t))
        return;
    // An incomplete last vertex is left out: 70 bytes with a stride of 32 hold two.
    for (std::size_t at = 0; at + stride <= source.size(); at += stride)
        PrelightVertex(&source[at], destination + at, lights, colourOffset, normalOffset);
}

bool PrelightModel(const DrawRecord& record, std::uint32_t variant, const DirectionalLights& lights)
{
    // Techniques share their skinned vertices, which are lit in place and so must be lit only once.
    std::vector<Ref<std::byte>> litInPlace;
    bool succeeded = true;
    const auto light = [&](Instruction& instruction, std::uint32_t)
    {
        if (succeeded && instruction.operation() == Opcode::staticStream)
            succeeded = lightStaticStream(instruction.as<StaticStream>(), variant, lights);
        if (!succeeded || instruction.operation() != Opcode::skinnedStream)
            return;
        const SkinnedStream& stream = instruction.as<SkinnedStream>();
        succeeded = canBeLit(stream.format);
        // Lighting the same vertices twice would multiply the light into colours that already
        // contain it.
        if (std::ranges::find(litInPlace, stream.vertices) == litInPlace.end())
            PrelightVertices(stream.source(), stream.vertices.get(), stream.stride, stream.format, lights);
        litInPlace.push_back(stream.vertices);
    };
    for (const Ref<std::uint32_t> technique : record.method->GetTechniques())
        if (technique)
            ForEachInstruction(technique.get(), light);
    return succeeded;
}

bool PrelightScene(const Model& model, const DirectionalLights& lights)
{
    bool succeeded = true;
    model.ForEachShownRecord([&](const DrawRecord& record)
                             { succeeded = succeeded && PrelightModel(record, model.variant, lights); });
    return succeeded;
}

} // namespace QVGL
