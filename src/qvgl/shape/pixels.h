// Converts single pixels to and from 0xAARRGGBB. A channel is widened by bit replication and narrowed by
// truncation.
#pragma once

#include <cstdint>

namespace Pixel
{

using Word = std::uint32_t;
inline constexpr Word kOpaque = 0xFF000000;

// Returns the channel of `bits` bits that begins at bit `from`, widened to 8 bits.
constexpr Word grow(Word pixel, int from, int bits)
{
    const Word channel = pixel >> from & ((1u << bits) - 1);
    return channel << (8 - bits) | channel >> (2 * bits - 8);
}

constexpr Word of(Word alpha, Word red, Word green, Word blue)
{
    return alpha << 24 | red << 16 | green << 8 | blue;
}

constexpr Word from1555(Word p)
{
    return of(p & 0x8000 ? 255 : 0, grow(p, 10, 5), grow(p, 5, 5), grow(p, 0, 5));
}
constexpr Word from565(Word p)
{
    return of(255, grow(p, 11, 5), grow(p, 5, 6), grow(p, 0, 5));
}
constexpr Word from888(Word p)
{
    return kOpaque | p;
}
constexpr Word from4444(Word p)
{
    return of(grow(p, 12, 4), grow(p, 8, 4), grow(p, 4, 4), grow(p, 0, 4));
}
constexpr Word from6666(Word p)
{
    return of(grow(p, 18, 6), grow(p, 12, 6), grow(p, 6, 6), grow(p, 0, 6));
}
constexpr Word from2101010(Word p)
{
    return of(((p >> 30) * 255 + 2) / 3, p >> 22 & 255, p >> 12 & 255, p >> 2 & 255);
}
constexpr Word from88(Word p)
{
    return p >> 8 << 24 | (p & 255) * 0x010101;
}

constexpr Word to1555(Word p)
{
    return (p >> 16 & 0x8000) | (p >> 9 & 0x7C00) | (p >> 6 & 0x03E0) | (p >> 3 & 0x001F);
}
constexpr Word colourTo565(Word p)
{
    return (p >> 8 & 0xF800) | (p >> 5 & 0x07E0) | (p >> 3 & 0x001F);
}
constexpr Word to565(Word p) // a fully transparent pixel becomes black
{
    return p >> 24 ? colourTo565(p) : 0;
}
constexpr Word to888(Word p)
{
    return p & ~kOpaque;
}
constexpr Word to4444(Word p)
{
    return (p >> 16 & 0xF000) | (p >> 12 & 0x0F00) | (p >> 8 & 0x00F0) | (p >> 4 & 0x000F);
}
constexpr Word to6666(Word p)
{
    return (p >> 8 & 0xFC0000) | (p >> 6 & 0x03F000) | (p >> 4 & 0x000FC0) | (p >> 2 & 0x00003F);
}
constexpr Word to2101010(Word p)
{
    return (p & 0xC0000000) | (p & 0xFF0000) << 6 | (p & 0x00FF00) << 4 | (p & 0x0000FF) << 2;
}
constexpr Word to88(Word p) // red is taken as the luminance
{
    return p >> 16;
}

} // namespace Pixel
