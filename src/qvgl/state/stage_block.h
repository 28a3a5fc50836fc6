// The states of all eight fixed-function texture stages as one value. Batches and text build their own;
// effect blocks store theirs in this layout.
#pragma once

#include "platform/gpu/gpu.h"

namespace QVGL
{

struct TextureStageBlock
{
    TextureStageBlock(); // the first stage multiplies texture and colour, and takes the texture's alpha

    // Sets one state. Only the states up to GpuStageState::coordinateTransform belong to a block.
    void Set(int stage, GpuStageState state, GpuEnum auto value)
    {
        rows[std::size_t(state)][stage] = std::uint32_t(value);
    }
    // Returns a block whose one stage combines texture and vertex colour by this operation, for colour and
    // alpha.
    static TextureStageBlock OfOneStage(GpuOperation operation);

    // Sends the stages in use to the device and disables the others. Does nothing while a pixel shader is
    // set.
    void Apply() const;
    void ApplyInFull() const; // sends every stage that the adapter has

    std::array<std::array<std::uint32_t, kGpuStages>, std::size_t(GpuStageState::addressU)> rows;
    std::int32_t highestStage = 0;
};
static_assert(sizeof(TextureStageBlock) == 137 * 4);

} // namespace QVGL
