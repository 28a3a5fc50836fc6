// Enums for the graphics device: pixel formats, primitives, comparisons, blending and texture stages. Their
// values are also those in the game's files.
#pragma once

#include <array>
#include <cstdint>

// The names list a pixel's channels from the highest bit to the lowest.
enum class GpuFormat : std::uint32_t
{
    none = 0,
    r8g8b8 = 20,
    a8r8g8b8 = 21,
    x8r8g8b8 = 22,
    r5g6b5 = 23,
    x1r5g5b5 = 24,
    a1r5g5b5 = 25,
    a4r4g4b4 = 26,
    r3g3b2 = 27,
    a8 = 28,
    a8r3g3b2 = 29,
    x4r4g4b4 = 30,
    a8p8 = 40,
    p8 = 41,
    l8 = 50,
    a8l8 = 51,
    a4l4 = 52,
    v8u8 = 60,
    l6v5u5 = 61,
    x8l8v8u8 = 62,
    q8w8v8u8 = 63,
    v16u16 = 64,
    w11v11u10 = 65,
    d16lockable = 70,
    d32 = 71,
    d15s1 = 73,
    d24s8 = 75,
    d24x8 = 77,
    d24x4s4 = 79,
    d16 = 80,
    uyvy = 0x59565955, // the four letters "UYVY"
    yuy2 = 0x32595559,
    dxt1 = 0x31545844,
    dxt2 = 0x32545844,
    dxt3 = 0x33545844,
    dxt4 = 0x34545844,
    dxt5 = 0x35545844
};

// Returns red, green, blue and alpha, each from 0 to 1, of the colour 0xAARRGGBB.
constexpr std::array<float, 4> GPU_channelsOf(std::uint32_t colour)
{
    return {float(colour >> 16 & 255) / 255, float(colour >> 8 & 255) / 255, float(colour & 255) / 255,
            float(colour >> 24) / 255};
}

enum class GpuPrimitive : std::uint32_t
{
    points = 1,
    lines,
    lineStrip,
    triangles,
    triangleStrip,
    triangleFan
};

// From n vertices (or indices), this kind of primitive makes (n - lost) / each pieces.
struct GpuPrimitiveRule
{
    int each, lost;
};
constexpr GpuPrimitiveRule GPU_primitiveRule(GpuPrimitive primitive)
{
    constexpr std::array<GpuPrimitiveRule, 7> kRules = {
        {{1, 0}, {1, 0}, {2, 0}, {1, 1}, {3, 0}, {1, 2}, {1, 2}}};
    return kRules[std::uint32_t(primitive) < kRules.size() ? std::size_t(primitive) : 0];
}

enum class GpuCompare : std::uint32_t
{
    never = 1,
    less,
    equal,
    lessOrEqual,
    greater,
    notEqual,
    greaterOrEqual,
    always
};

enum class GpuBlend : std::uint32_t
{
    zero = 1,
    one,
    sourceColour,
    oneMinusSourceColour,
    sourceAlpha,
    oneMinusSourceAlpha,
    destinationAlpha,
    oneMinusDestinationAlpha,
    destinationColour,
    oneMinusDestinationColour,
    sourceAlphaSaturated,
    bothSourceAlpha, // as source factor: source alpha, while the destination gets 1 - source alpha
    bothOneMinusSourceAlpha
};

enum class GpuBlendOperation : std::uint32_t
{
    add = 1,
    subtract,
    reverseSubtract, // destination - source
    least,
    most
};

enum class GpuCull : std::uint32_t
{
    none = 1,
    clockwise,
    anticlockwise
};

enum class GpuFill : std::uint32_t
{
    points = 1,
    wires,
    solid
};

enum class GpuShade : std::uint32_t
{
    flat = 1, // each triangle has the colour of its first vertex
    smooth
};

enum class GpuStencil : std::uint32_t
{
    keep = 1,
    zero,
    replace,
    increaseSaturated,
    decreaseSaturated,
    invert,
    increase,
    decrease
};

enum class GpuFog : std::uint32_t
{
    none,
    exponential,
    squaredExponential,
    linear
};

// What a texture stage does with its two or three arguments.
enum class GpuOperation : std::uint32_t
{
    disable = 1, // ends the chain of stages
    first,
    second,
    modulate,
    modulate2x,
    modulate4x,
    add,
    addSigned,
    addSigned2x,
    subtract,
    addSmooth,
    blendDiffuseAlpha,
    blendTextureAlpha,
    blendFactorAlpha,
    blendTextureAlphaPremultiplied,
    blendCurrentAlpha,
    multiplyAdd = 25, // argument 0 + argument 1 x argument 2
    lerp              // from argument 2 to argument 1 by argument 0
};

// Arguments of a texture stage's operation. The two flags at the end may be added to any of them.
enum class GpuArgument : std::uint32_t
{
    diffuse,
    current, // the result of the stage before; in the first stage the diffuse colour
    texture,
    factor,
    specular,
    temporary,
    complement = 0x10,
    alphaInAllChannels = 0x20
};

enum class GpuAddress : std::uint32_t
{
    wrap = 1,
    mirror,
    clamp,
    border,
    clampToEdge
};

enum class GpuFilter : std::uint32_t
{
    none, // no mip-mapping: only the largest level is used
    point,
    linear,
    anisotropic,
    flatCubic, // this and the next filter are replaced by the linear one
    gaussianCubic
};
