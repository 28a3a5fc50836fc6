/*
 * Keeps the texture stage states as a table, one row for each state and one column for each stage,
 * and writes it to the device. A block starts with the settings of a new device, callers replace
 * single cells, and an apply function sends the result. Apply stops at the highest stage in use,
 * while ApplyInFull goes by the adapter's stage count and also puts known states back when the
 * device's are to be forgotten.
 */
#include "qvgl/state/stage_block.h"

#include "qvgl/display/device_caps.h"
#include "qvgl/display/device_state.h"
#include "qvgl/display/display.h"

namespace QVGL
{

using enum GpuStageState;

static const DeviceMember kMember(DevicePlace::stageBlocks,
                                  {.forget = [] { TextureStageBlock().ApplyInFull(); }});

static std::uint32_t valueOf(const TextureStageBlock& block, int stage, GpuStageState state)
{
    return block.rows[std::size_t(state)][stage];
}

static void sendStage(const TextureStageBlock& block, int stage)
{
    for (std::size_t row = 0; row < block.rows.size(); ++row)
        GetDevice()->setStage(stage, GpuStageState(row), block.rows[row][stage]);
}

// Tells whether the colour operation is about to change to one that only passes on the vertex
// colour, so that Apply can take the texture away. It compares with the device's present settings
// and so has to run before sendStage.
static bool turnsToDiffuse(const TextureStageBlock& block, int stage)
{
    const std::uint32_t operation = valueOf(block, stage, colourOperation);
    if (GetDevice()->settings().stages[stage].states[std::size_t(colourOperation)] == operation)
        return false;
    const auto selects = [&](GpuOperation which, GpuStageState argument)
    {
        return GpuOperation(operation) == which &&
               GpuArgument(valueOf(block, stage, argument)) == GpuArgument::diffuse;
    };
    return selects(GpuOperation::first, colourArgument1) || selects(GpuOperation::second, colourArgument2);
}

TextureStageBlock::TextureStageBlock()
{
    static const GpuSettings s_newDevice;
    for (std::size_t row = 0; row < rows.size(); ++row)
        for (std::size_t stage = 0; stage < kGpuStages; ++stage)
            rows[row][stage] = s_newDevice.stages[stage].states[row];
}

TextureStageBlock TextureStageBlock::OfOneStage(GpuOperation operation)
{
    // Argument 1 of both operations keeps its value from a new device.
    TextureStageBlock block;
    block.Set(0, colourOperation, operation);
    block.Set(0, alphaOperation, operation);
    block.Set(0, colourArgument2, GpuArgument::diffuse);
    block.Set(0, alphaArgument2, GpuArgument::diffuse);
    return block;
}

void TextureStageBlock::Apply() const
{
    if (GetPixelShaderCached() != GpuPixelShader::none)
        return;
    for (int stage = 0; stage < kGpuStages; ++stage)
    {
        // With a highestStage of 0, stages 1 to 7 only get their colour operation disabled, and
        // their other states stay as they were.
        if (stage > highestStage)
        {
            GetDevice()->setStage(stage, colourOperation, GpuOperation::disable);
            continue;
        }
        if (turnsToDiffuse(*this, stage))
            GetDevice()->setTexture(stage, GpuTexture::none);
        sendStage(*this, stage);
    }
}

void TextureStageBlock::ApplyInFull() const
{
    for (int stage = 0; stage < kGpuStages; ++stage)
    {
        if (stage < PCDisplay::GetCaps()->abilities.stages)
        {
            sendStage(*this, stage);
            continue;
        }
        GetDevice()->setStage(stage, colourOperation, GpuOperation::disable);
        GetDevice()->setStage(stage, alphaOperation, GpuOperation::disable);
        GetDevice()->setStage(stage, coordinates, valueOf(*this, stage, coordinates));
    }
}

} // namespace QVGL
