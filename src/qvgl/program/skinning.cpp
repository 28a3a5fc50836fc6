/*
 * Blends bone matrices into a palette, and transforms vertices on the processor by the matrices
 * that their palette entries name.
 */
#include "qvgl/program/skinning.h"

namespace QVGL
{

template<std::size_t kBones>
static Matrix44 blend(const SkinningEntry& entry, const Matrix44* bones)
{
    const auto row = [&](int index)
    {
        Float4 sum = entry.weight(0) * MAT4_row(bones[entry.bone(0)], index);
        for (std::size_t i = 1; i < kBones; ++i)
            sum += entry.weight(i) * MAT4_row(bones[entry.bone(i)], index);
        return sum;
    };
    return MAT4_fromrows(row(0), row(1), row(2), row(3));
}

void BuildSkinningPalette(const SkinningEntry* entries, const SkinningCounts& counts, const Matrix44* bones,
                          Matrix44* palette)
{
    // The pointers run on through all three loops, so the entries must be sorted by bone count:
    // with counts 2, 1 and 1, entry 2 blends two bones and entry 3 copies one matrix, its weight
    // unread.
    for (std::uint32_t i = 0; i < counts.threeBones; ++i)
        *palette++ = blend<3>(*entries++, bones);
    for (std::uint32_t i = 0; i < counts.twoBones; ++i)
        *palette++ = blend<2>(*entries++, bones);
    for (std::uint32_t i = 0; i < counts.oneBone; ++i)
        *palette++ = bones[entries++->bone(0)];
}

template<std::size_t kStride, bool kWithNormals>
static void skin(std::span<const std::byte> source, const Matrix44* palette, std::byte* destination)
{
    for (std::size_t at = 0; at < source.size(); at += kStride)
    {
        // Only kStride bytes are copied in and out, so for a 16-byte vertex the normal and colour
        // are neither read nor written.
        SkinnedVertex vertex;
        std::memcpy(static_cast<void*>(&vertex), &source[at], kStride);
        const Matrix44& matrix = palette[vertex.paletteEntry];
        vertex.position = MAT4_transformpoint(vertex.position, matrix);
        if constexpr (kWithNormals)
        {
            // With 0 as the fourth component, the matrix's translation leaves the normal alone.
            const Vector4 turned =
                VEC4_transform({vertex.normal.x, vertex.normal.y, vertex.normal.z, 0}, matrix);
            vertex.normal = {turned.x, turned.y, turned.z};
        }
        std::memcpy(destination + at, &vertex, kStride);
    }
}

void SkinVertices(std::span<const std::byte> source, std::size_t stride, bool withNormals,
                  const Matrix44* palette, std::byte* destination)
{
    // The normal starts at 12 + 4 = 16 bytes, the size of the short vertex.
    if (stride < sizeof(SkinnedVertex))
        skin<offsetof(SkinnedVertex, normal), false>(source, palette, destination);
    else if (withNormals)
        skin<sizeof(SkinnedVertex), true>(source, palette, destination);
    else
        skin<sizeof(SkinnedVertex), false>(source, palette, destination);
}

} // namespace QVGL
