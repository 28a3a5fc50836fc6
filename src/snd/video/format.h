// How films are stored (codec.h describes the picture's coding): chunks as of file/stream.h, those of the
// picture between those of the sound (snd/stream/stream.h). tools/forge/film writes such files.
#pragma once

#include "snd/stream/stream.h"

#include <array>

namespace AV
{

// The tags of the picture's chunks.
inline constexpr std::uint32_t kKeyFrame = SND_streamTag("ZOVk"); // needs no other frame
inline constexpr std::uint32_t kPredictedFrame = SND_streamTag("ZOVm");
inline constexpr std::uint32_t kDisposableFrame = SND_streamTag("ZOVe"); // predicted, and no other needs it

// The tags of the sound's chunks begin with these two letters.
inline constexpr std::uint32_t kSoundTagMask = 0xFFFF, kSoundTag = kSndDataChunk & kSoundTagMask;

// A picture chunk's beginning. Its bit stream follows.
struct VideoPacket
{
    std::uint32_t tag, size;
    std::byte unused[4];
    std::uint32_t duration; // of a frame, in 1/65536 ms; this and the size count in the first packet only
    std::uint16_t width, height; // multiples of 16
    std::byte unused2;
    std::int8_t quantiser;
    std::byte unused3[2];
};
static_assert(sizeof(VideoPacket) == 24);

// A picture consists of macroblocks of 16 x 16 pixels. Each has four luma blocks and one block of either
// chroma plane, all of 8 x 8 samples.
inline constexpr int kMacroblock = 16, kBlock = 8, kBlocks = 6;

// Coefficients are numbered by rows. This is the order in which they are stored, lower frequencies first.
inline constexpr std::array<std::uint8_t, 64> kScan = {
    0,  8,  1,  2,  9,  16, 24, 17, 10, 3,  4,  11, 18, 25, 32, 40, 33, 26, 19, 12, 5,  6,
    13, 20, 27, 34, 41, 48, 56, 49, 42, 35, 28, 21, 14, 7,  15, 22, 29, 36, 43, 50, 57, 58,
    51, 44, 37, 30, 23, 31, 38, 45, 52, 59, 60, 53, 46, 39, 47, 54, 61, 62, 55, 63};

// What one step of a coefficient is worth at this quantiser, in 1/65536. The constant one, number 0, has no
// factor.
std::array<std::int32_t, 64> VIDEO_dequantisers(int quantiser);

// The codes for a coefficient behind `run` coefficients of 0, as in ISO/IEC 11172-2, table B.14. A bit for
// the sign follows each.
struct RunLevelCode
{
    std::uint16_t code;
    std::uint8_t bits;
    std::uint8_t run, level;
};
extern const std::array<RunLevelCode, 111> kRunLevelCodes;
inline constexpr int kEndOfBlock = 0b10, kEndOfBlockBits = 2;
// For all others: 10 bits of level and 6 bits of run follow.
inline constexpr int kEscape = 0b000001, kEscapeBits = 6, kEscapedLevelBits = 10, kEscapedRunBits = 6;

} // namespace AV
