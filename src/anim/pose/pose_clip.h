// The file format of the pose archive's clips, which forge writes, and their unpacked form.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace Animation
{

// The header of a clip. A bit width for each bone value follows, then the frames as 16-bit words. Frame 0 is
// stored whole; unless kWholeFrames is set, later frames store differences, packed to those widths.
struct PoseClipHead
{
    static constexpr std::uint8_t kWholeFrames = 0x80;

    std::uint16_t unused0;
    std::uint16_t firstFrame; // its offset in bytes
    std::uint16_t unused4;
    std::uint16_t frames;
    std::array<std::uint8_t, 7> unused8;
    std::uint8_t flags;
    std::uint16_t words; // in a frame that is stored whole, not counting its size word
    std::array<std::uint8_t, 10> unused18;
    std::uint32_t translations, rotations; // bit k: the frames hold one for bone k
    std::array<std::uint8_t, 9> unused36;
    std::uint8_t firstWidth;
};
static_assert(offsetof(PoseClipHead, flags) == 15 && offsetof(PoseClipHead, translations) == 28 &&
              offsetof(PoseClipHead, firstWidth) == 45);

// The words of a frame. Lengths count 1/32, facings 1/1024 of a turn, the parts of a rotation 1/16384.
namespace PoseWord
{
inline constexpr int size = 0; // in bytes
inline constexpr int facing = 2;
inline constexpr int root = 4;   // x, y, z
inline constexpr int ball = 7;   // x, y, z
inline constexpr int bones = 10; // x, y, z for each translation, then x, y, z, w for each rotation
} // namespace PoseWord
inline constexpr float kLengthScale = 1 / 32.0f, kFacingScale = 1 / 1024.0f, kRotationScale = 1 / 16384.0f;

// A clip that has been validated and unpacked.
struct PoseClip
{
    std::uint32_t translations = 0, rotations = 0;
    int count = 0;  // of frames
    int stride = 0; // words a frame
    std::vector<std::int16_t> words;

    const std::int16_t* frame(int index) const // the index is clamped
    {
        return &words[std::clamp(index, 0, count - 1) * stride];
    }
};

// Returns nothing when the archive member is damaged.
std::optional<PoseClip> POSE_readClip(std::span<const std::byte> member);

} // namespace Animation
