// Programs for vertices and pixels as files hold them, in words of 32 bits, and their way to the texts that
// the device takes (gpu.h). What is not named here is refused.
//
// A program is its version, its instructions and kEnd. An instruction is its code, the register that it
// writes and those that it reads.
#pragma once

#include "platform/gpu/gpu.h"

using GpuTokens = std::span<const std::uint32_t>;

namespace GpuToken
{

// A declaration says where the inputs of a vertex program lie: a stream, then what it holds, in order.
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

constexpr std::uint32_t kVertexVersion = 0xFFFE0000, kPixelVersion = 0xFFFF0000; // plus 0x0101 for 1.1
constexpr std::uint32_t kEnd = 0x0000FFFF;

enum Code : std::uint32_t
{
    nop,
    mov,
    add,
    sub,
    mad, // a x b + c
    mul,
    rcp, // vertices only, as are rsq, min, max, slt, sge and lit
    rsq,
    dp3,
    dp4,
    min,
    max,
    slt,
    sge,
    lit = 16,
    lrp = 18,        // pixels only: from c to b by a
    tex = 66,        // pixels only: the texture register gets the texel of its stage
    comment = 0xFFFE // the upper half of the word counts the words that follow
};

// A pixel's colour is what is left in temporary 0.
enum Kind : std::uint32_t
{
    temporary,
    input, // of pixels: 0 diffuse, 1 specular
    constant,
    address, // of vertices: its x is what kRelative adds
    texture = address,
    raster, // this and the next two are what a vertex program makes: 0 position, 1 fog
    colour, // 0 diffuse, 1 specular
    coordinates
};

constexpr std::uint32_t written(Kind kind, std::uint32_t number, std::uint32_t mask = 15) // bit 0 is x
{
    return 1u << 31 | kind << 28 | mask << 16 | number;
}
// The swizzle has two bits for each part, those for x lowest: which of the register's parts it is.
constexpr std::uint32_t read(Kind kind, std::uint32_t number, std::uint32_t swizzle = 0xE4)
{
    return 1u << 31 | kind << 28 | swizzle << 16 | number;
}

// May be added to what is read:
constexpr std::uint32_t kRelative = 1u << 13;                   // constants of vertex programs
constexpr std::uint32_t kNegated = 1u << 24;                    // and one of the next two with it
constexpr std::uint32_t kBiased = 2u << 24, kSigned = 4u << 24; // x - 0.5, 2 x - 1
constexpr std::uint32_t kComplement = 6u << 24;                 // 1 - x
// And to what is written:
constexpr std::uint32_t kSaturated = 1u << 20; // kept between 0 and 1
constexpr std::uint32_t kTwice = 1u << 24, kFourTimes = 2u << 24, kHalf = 15u << 24;

} // namespace GpuToken

struct GpuProgramText
{
    std::vector<GpuElement> elements;
    std::string body;
    std::string problem; // why there is no program
};
GpuProgramText GPU_readVertexProgram(GpuTokens declaration, GpuTokens function); // up to version 1.1
GpuProgramText GPU_readPixelProgram(GpuTokens function);                         // up to 1.3
