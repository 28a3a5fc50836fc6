// Translates vertex and pixel shaders from the binary form in the game's files, a sequence of 32-bit words,
// to the GLSL bodies that gpu.h takes. Anything that isn't listed here is refused.
//
// A shader consists of its version, its instructions and kEnd. An instruction consists of its code, the
// register that it writes and the registers that it reads.
#pragma once

#include "platform/gpu/gpu.h"

using GpuTokens = std::span<const std::uint32_t>;

namespace GpuToken
{

// A declaration tells where a vertex shader's inputs lie: the number of a vertex stream, followed by the
// parts of its vertices in order.
constexpr std::uint32_t kDeclarationEnd = ~0u;
constexpr std::uint32_t stream(std::uint32_t number)
{
    return 1u << 29 | number;
}
constexpr std::uint32_t element(std::uint32_t input, GpuElement::Type type)
{
    return 2u << 29 | std::uint32_t(type) << 16 | input;
}
constexpr std::uint32_t skip(std::uint32_t words)
{
    return 2u << 29 | 1u << 28 | words << 16;
}

// Plus the version, such as 0x0101 for 1.1.
constexpr std::uint32_t kVertexVersion = 0xFFFE0000, kPixelVersion = 0xFFFF0000;
constexpr std::uint32_t kEnd = 0x0000FFFF;

enum Code : std::uint32_t
{
    nop,
    mov,
    add,
    sub,
    mad, // a x b + c
    mul,
    rcp, // this one and rsq, min, max, slt, sge and lit exist in vertex shaders only
    rsq,
    dp3,
    dp4,
    min,
    max,
    slt,
    sge,
    lit = 16,
    lrp = 18,        // pixel shaders only: interpolates from c to b by a
    tex = 66,        // pixel shaders only: writes the texel of the register's stage into the register
    comment = 0xFFFE // the upper half of the word counts the words that follow
};

// Kinds of registers. A pixel shader's result is the final value of temporary register 0.
enum Kind : std::uint32_t
{
    temporary,
    input, // in pixel shaders: 0 is the diffuse colour, 1 the specular one
    constant,
    address, // vertex shaders only: its x is added to the number of a constant that has kRelative
    texture = address,
    raster, // this and the next two are a vertex shader's results; here 0 is the position, 1 the fog
    colour, // 0 is the diffuse colour, 1 the specular one
    coordinates
};

constexpr std::uint32_t written(Kind kind, std::uint32_t number, std::uint32_t mask = 15) // mask: bit 0 is x
{
    return 1u << 31 | kind << 28 | mask << 16 | number;
}
// The swizzle has two bits for each of the four components that are read, x in the lowest: which component of
// the register it takes.
constexpr std::uint32_t read(Kind kind, std::uint32_t number, std::uint32_t swizzle = 0xE4)
{
    return 1u << 31 | kind << 28 | swizzle << 16 | number;
}

// Modifiers that may be added to a register that is read:
constexpr std::uint32_t kRelative = 1u << 13;
constexpr std::uint32_t kNegated = 1u << 24;                    // may be combined with one of the next two
constexpr std::uint32_t kBiased = 2u << 24, kSigned = 4u << 24; // x - 0.5, 2 x - 1
constexpr std::uint32_t kComplement = 6u << 24;                 // 1 - x
// A modifier for a register that is written:
constexpr std::uint32_t kSaturated = 1u << 20; // kept between 0 and 1
constexpr std::uint32_t kTwice = 1u << 24, kFourTimes = 2u << 24, kHalf = 15u << 24;

} // namespace GpuToken

struct GpuProgramText
{
    std::vector<GpuElement> elements;
    std::string body;
    std::string problem; // why the shader was refused; empty if it wasn't
};
GpuProgramText GPU_readVertexProgram(GpuTokens declaration, GpuTokens function); // takes versions up to 1.1
GpuProgramText GPU_readPixelProgram(GpuTokens function);                         // takes versions up to 1.3
