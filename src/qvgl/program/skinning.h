// Skinning with a palette: each vertex names one palette entry, and each entry blends the matrices of up to
// three bones. The palette goes to a vertex shader's constants, or is applied on the processor.
#pragma once

#include "qvgl/program/pcode.h"
#include "system/matrix.h"

#include <bit>

namespace QVGL
{

inline constexpr std::size_t kPaletteCapacity = 256;

// How one palette entry is blended. Each weight is a float whose lowest 8 bits hold the bone's index.
struct SkinningEntry
{
    static constexpr std::uint32_t kBoneMask = 0xFF;

    std::array<std::uint32_t, 4> words = {}; // the fourth is unused

    std::size_t bone(std::size_t index) const { return words[index] & kBoneMask; }
    float weight(std::size_t index) const { return std::bit_cast<float>(words[index] & ~kBoneMask); }
    void set(std::size_t index, std::uint8_t boneIndex, float share)
    {
        words[index] = (std::bit_cast<std::uint32_t>(share) & ~kBoneMask) | boneIndex;
    }
};
static_assert(sizeof(SkinningEntry) == 16);

struct SkinnedVertex
{
    Vector3 position;
    std::uint32_t paletteEntry;
    Vector3 normal; // these two only in vertices of 32 bytes
    std::uint32_t colour;
};
static_assert(sizeof(SkinnedVertex) == 32);

// Fills counts.total() entries of the palette. They have the orientation of the bones' matrices.
void BuildSkinningPalette(const SkinningEntry* entries, const SkinningCounts& counts, const Matrix44* bones,
                          Matrix44* palette);

// Transforms vertices of 16 or 32 bytes by a palette of matrices for row vectors. What is not transformed is
// copied.
void SkinVertices(std::span<const std::byte> source, std::size_t stride, bool withNormals,
                  const Matrix44* palette, std::byte* destination);

} // namespace QVGL
