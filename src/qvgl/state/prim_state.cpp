/*
 * Turns a blend mode into a pair of factors and an operation, and sends a whole primitive state to
 * the device. Drawing reads the factors and not the mode, so whatever is set last, by mode or
 * directly, takes effect in Apply.
 */
#include "qvgl/state/prim_state.h"

#include "qvgl/display/device_state.h"
#include "qvgl/display/display_manager.h"

namespace QVGL
{

bool GeoPrimState::SetAlphaBlendMode(AlphaBlendMode mode)
{
    using enum GpuBlend;
    // Indexed by the mode, so the pairs must keep the order of AlphaBlendMode: add is 2 and gives
    // sourceAlpha and one.
    static constexpr std::pair<GpuBlend, GpuBlend> kFactors[] = {
        {one, zero},         {sourceAlpha, oneMinusSourceAlpha}, {sourceAlpha, one},
        {sourceAlpha, zero}, {destinationColour, zero},          {one, one}};
    alphaBlendMode = mode;
    // The mode is unsigned, so this also keeps values beyond the enumeration out of the table. The
    // mode is stored, but the factors stay as they were.
    if (mode >= AlphaBlendMode::custom)
        return false;
    const auto [source, destination] = kFactors[std::size_t(mode)];
    SetAlphaBlend(source, destination,
                  mode == AlphaBlendMode::subtract ? GpuBlendOperation::reverseSubtract
                                                   : GpuBlendOperation::add);
    return true;
}

void GeoPrimState::SetAlphaBlend(GpuBlend source, GpuBlend destination, GpuBlendOperation operation)
{
    sourceBlend = source;
    destinationBlend = destination;
    blendOperation = operation;
}

// A device must exist. Enumerations that select a branch here leave the device's setting alone
// when their value is out of range.
void GeoPrimState::Apply() const
{
    Gpu& device = *GetDevice();
    gPrimitiveType = std::uint32_t(primitiveType);
    // With texturing on, the textures that are already selected stay, since choosing them is left
    // to the caller.
    if (!textureEnable)
        for (int stage = 0; stage < kGpuStages; ++stage)
            device.setTexture(stage, GpuTexture::none);

    // Three cases: -1 follows the current display, 0 turns depth writes off, and other values turn
    // them on.
    const bool writes = zWrites == kAsDisplay ? GetCurrentDisplay()->GetZWriteEnable() : zWrites != 0;
    device.set(GpuState::depthWrite, std::uint32_t(writes));
    device.set(GpuState::depthCompare, depthTestMethod);

    device.set(GpuState::patchSegments, patchSegments);
    device.set(GpuState::fill, fillMode);
    if (!cullEnable)
        device.set(GpuState::cull, GpuCull::none);
    else if (cullDirection <= CullDirection::counterClockwise)
        device.set(GpuState::cull,
                   cullDirection == CullDirection::clockwise ? GpuCull::clockwise : GpuCull::anticlockwise);
    if (shading <= Shading::specular)
    {
        device.set(GpuState::shade, shading == Shading::flat ? GpuShade::flat : GpuShade::smooth);
        device.set(GpuState::specular, std::uint32_t(shading == Shading::specular));
    }

    device.set(GpuState::alphaTest, alphaTestEnable);
    device.set(GpuState::alphaReference, alphaCompareValue);
    device.set(GpuState::alphaCompare, alphaTestMethod);
    device.set(GpuState::blendOperation, blendOperation);
    device.set(GpuState::sourceBlend, sourceBlend);
    device.set(GpuState::destinationBlend, destinationBlend);
    if (transparencyMethod <= Transparency::alpha)
        device.set(GpuState::blend, std::uint32_t(transparencyMethod == Transparency::alpha));
}

} // namespace QVGL
