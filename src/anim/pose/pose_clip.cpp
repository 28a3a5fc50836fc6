/*
 * Unpacks one clip of the pose archive into 16-bit words with the same stride for each frame, and
 * refuses the clip whole when a check fails. POSE_readClip checks the header and the bit widths
 * first, since they fix the least size a frame may have. It then walks the frames in order,
 * because a packed frame holds differences from the unpacked frame before it, which PackedBits
 * delivers one by one.
 */
#include "anim/pose/pose_clip.h"

#include "anim/pose/match_skeleton.h"
#include "system/byte_order.h"

namespace Animation
{

static constexpr int kMostWords = 256;

// Numbers of few bits, the highest first, in words of 16 bits.
class PackedBits
{
public:
    explicit PackedBits(std::span<const std::byte> words) : m_words(words) {}

    std::int16_t take(int width)
    {
        if (width == 0)
            return 0;
        // A value may straddle two words. It is shifted to the top of 32 bits and back down with
        // its sign, so the bits 101 give -3. An offset of at most 15 and a width of at most 16
        // fit.
        const std::uint32_t both = word(m_bit / 16) << 16 | word(m_bit / 16 + 1);
        const auto value = std::int32_t(both << m_bit % 16) >> (32 - width);
        m_bit += std::size_t(width);
        return std::int16_t(value);
    }

private:
    std::uint32_t word(std::size_t index) const
    {
        // take() loads one word ahead, so past the end it gets zeros.
        return index * 2 + 2 <= m_words.size() ? BYTES_readLittle<std::uint16_t>(&m_words[index * 2]) : 0;
    }
    std::span<const std::byte> m_words;
    std::size_t m_bit = 0;
};

std::optional<PoseClip> POSE_readClip(std::span<const std::byte> member)
{
    PoseClipHead head;
    if (member.size() < sizeof head)
        return {};
    std::memcpy(&head, member.data(), sizeof head);
    PoseClip clip{head.translations, head.rotations, head.frames, head.words + 1, {}};
    const int values = clip.stride - PoseWord::bones;
    const bool whole = head.flags & PoseClipHead::kWholeFrames;
    const std::size_t widths = offsetof(PoseClipHead, firstWidth);
    // A frame too short for its ten fixed words makes `values` negative, which is refused here
    // before it serves as a size.
    if (head.frames == 0 || head.words > kMostWords ||
        (head.translations | head.rotations) >> kClipBones != 0 ||
        values < 3 * std::popcount(head.translations) + 4 * std::popcount(head.rotations) ||
        (!whole && widths + std::size_t(values) > member.size()))
        return {};

    std::size_t packedBits = 0;
    for (int i = 0; i < values && !whole; ++i)
        if (const auto width = std::uint8_t(member[widths + std::size_t(i)]); width <= 16)
            packedBits += width;
        else
            return {};
    const std::size_t wholeSize = std::size_t(clip.stride) * 2;
    // Rounded up to whole words: 35 bits take 3 words, so 20 + 6 = 26 bytes.
    const std::size_t packedSize = PoseWord::bones * 2 + (packedBits + 15) / 16 * 2;

    clip.words.resize(std::size_t(clip.count * clip.stride) + 1); // reading takes four at a time
    std::size_t at = head.firstFrame;
    for (int k = 0; k < clip.count; ++k)
    {
        const bool packed = k > 0 && !whole;
        const std::size_t needed = packed ? packedSize : wholeSize;
        if (at + needed > member.size())
            return {};
        const std::span<const std::byte> stored = member.subspan(at);
        std::int16_t* frame = &clip.words[k * clip.stride];
        // Facing, root and ball are stored whole even in a packed frame.
        std::memcpy(frame, stored.data(), packed ? PoseWord::bones * 2 : wholeSize);
        const std::size_t size = std::uint16_t(frame[PoseWord::size]);
        if (size < needed || size > stored.size())
            return {};
        if (packed)
        {
            PackedBits changes(stored.subspan(PoseWord::bones * 2));
            for (int i = 0; i < values; ++i)
            {
                std::int16_t* value = frame + PoseWord::bones + i;
                *value = std::int16_t(value[-clip.stride] +
                                      changes.take(std::uint8_t(member[widths + std::size_t(i)])));
            }
        }
        at += size;
    }
    return clip;
}

} // namespace Animation
