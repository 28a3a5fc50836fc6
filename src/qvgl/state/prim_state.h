// How primitives are drawn: shading, culling, depth, blending, the alpha test. A plain value that batches,
// text and render methods apply before they draw. Effects in files write its members by their offsets.
#pragma once

#include "platform/gpu/formats.h"

#include <cstddef>
#include <string_view>

namespace QVGL
{

enum class Shading : std::uint32_t
{
    flat,
    gouraud,
    specular // Gouraud shading, with the specular colour added
};

enum class CullDirection : std::uint32_t // the winding of the triangles that are culled
{
    clockwise,
    counterClockwise
};

enum class AlphaBlendMode : std::uint32_t
{
    off,
    blend,
    add,
    attenuate,
    modulate,
    subtract,
    custom
};

enum class Transparency : std::uint32_t
{
    opaque,
    alpha,    // enables blending with the state's factors
    chromaKey // leaves the device's blending unchanged
};

struct GeoPrimState
{
    GpuPrimitive primitiveType = GpuPrimitive::triangles;
    Shading shading = Shading::gouraud;
    std::uint32_t cullEnable = 0;
    CullDirection cullDirection = CullDirection::counterClockwise;
    GpuCompare depthTestMethod = GpuCompare::lessOrEqual;
    AlphaBlendMode alphaBlendMode = AlphaBlendMode::off; // informative; drawing uses the factors below
    std::uint32_t alphaTestEnable = 1;
    std::uint32_t alphaCompareValue = 16;
    GpuCompare alphaTestMethod = GpuCompare::greater;
    std::uint32_t textureEnable = 1;
    Transparency transparencyMethod = Transparency::opaque;
    GpuFill fillMode = GpuFill::solid;
    GpuBlendOperation blendOperation = GpuBlendOperation::add;
    GpuBlend sourceBlend = GpuBlend::sourceAlpha, destinationBlend = GpuBlend::oneMinusSourceAlpha;
    float patchSegments = 1;
    std::int32_t zWrites = kAsDisplay;

    static constexpr std::int32_t kAsDisplay = -1;

    // Builds a state from a description (param_text.h). Unknown statements are skipped. Unknown values are
    // reported and read as 0.
    static GeoPrimState CreateFromText(std::string_view text);

    void SetPrimitiveType(GpuPrimitive type) { primitiveType = type; }
    void SetShading(Shading mode) { shading = mode; }
    void SetCullEnable(bool on) { cullEnable = on; }
    void SetCullDirection(CullDirection direction) { cullDirection = direction; }
    void SetDepthTestMethod(GpuCompare method) { depthTestMethod = method; }
    bool SetAlphaBlendMode(AlphaBlendMode mode); // sets its factors; false if the mode has none
    void SetAlphaBlend(GpuBlend source, GpuBlend destination, GpuBlendOperation operation);
    void SetAlphaTestEnable(bool on) { alphaTestEnable = on; }
    bool GetAlphaTestEnable() const { return alphaTestEnable; }
    void SetAlphaCompareValue(std::uint32_t value) { alphaCompareValue = value; }
    void SetAlphaTestMethod(GpuCompare method) { alphaTestMethod = method; }
    void SetTextureEnable(bool on) { textureEnable = on; }
    void SetTransparencyMethod(Transparency method) { transparencyMethod = method; }
    void SetZWritesEnable(bool on) { zWrites = on; }

    // Sends the state to the device, which skips the values that it already has.
    void Apply() const;

    friend bool operator==(const GeoPrimState&, const GeoPrimState&) = default;
};
static_assert(sizeof(GeoPrimState) == 68 && offsetof(GeoPrimState, depthTestMethod) == 16 &&
              offsetof(GeoPrimState, alphaTestMethod) == 32 && offsetof(GeoPrimState, blendOperation) == 48 &&
              offsetof(GeoPrimState, sourceBlend) == 52 && offsetof(GeoPrimState, destinationBlend) == 56);

} // namespace QVGL
