// What the eight texture stages do with textures and colours, as one value. Batches and text have their own;
// effects bring theirs in files, in this layout.
#pragma once

#include "platform/gpu/gpu.h"

namespace QVGL
{

struct TextureStageBlock
{
    TextureStageBlock(); // the first stage multiplies texture and colour, and takes the texture's alpha

    // One of the states up to GpuStageState::coordinateTransform.
    void Set(int stage, GpuStageState state, GpuEnum auto value)
    {
        rows[std::size_t(state)][std::size_t(stage)] = std::uint32_t(value);
    }
    // The same for colour and for alpha, of the texture and of the vertices' colour.
    static TextureStageBlock OfOneStage(GpuOperation operation);

    // The stages in use; those above are turned off. Nothing while a program draws the pixels.
    void Apply() const;
    void ApplyInFull() const; // every stage that the adapter has

    std::array<std::array<std::uint32_t, kGpuStages>, std::size_t(GpuStageState::addressU)> rows;
    std::int32_t highestStage = 0;
};
static_assert(sizeof(TextureStageBlock) == 137 * 4);

} // namespace QVGL
