/*
 * Encodes frames as packets of a video codec that works in blocks. encodeFilm cuts the film into
 * groups that each begin with a key frame, and encodes the groups in parallel. Inside a group the
 * order matters: a packet that later frames build on is decoded again, and the result is their
 * reference. FrameEncoder goes through a frame by macroblocks and for each block chooses between
 * coding it afresh and copying it from the reference, by error and bits. makePacket puts the
 * header before those bits.
 */
#include "forge/film/encoder.h"

#include "forge/forge.h"
#include "system/byte_order.h"

#include <numbers>

namespace Forge
{
namespace
{

using namespace AV;

using Samples = std::array<float, 64>; // a block, by rows
using Levels = std::array<int, 64>;    // quantised coefficients, in the order of kScan

// Writes 16-bit little-endian words, each from its highest bit on.
class BitWriter
{
public:
    // Writes the lowest count bits, the highest of them first. A new word is begun only when a bit
    // needs it. Three bits 101 in an empty writer give the word 0xA000, stored as the bytes 00 A0.
    void put(std::uint32_t bits, int count)
    {
        for (int i = count - 1; i >= 0; --i)
        {
            if (m_count % 16 == 0)
                m_words.push_back(0);
            m_words.back() |= std::uint16_t((bits >> i & 1) << (15 - m_count % 16));
            ++m_count;
        }
    }
    int count() const { return m_count; }
    // Goes bit by bit, because this writer may stand in the middle of a word. Only the bits in use
    // are copied, so blocks follow each other without gaps. The other writer must not be this one,
    // or the end of the loop would keep moving away.
    void append(const BitWriter& other)
    {
        for (int i = 0; i < other.m_count; ++i)
            put(other.m_words[i / 16] >> (15 - i % 16) & 1, 1);
    }
    // Unused bits of the last word go out as zeros.
    void writeTo(std::vector<std::byte>& bytes) const
    {
        for (const std::uint16_t word : m_words)
            bytes.insert(bytes.end(), {std::byte(word), std::byte(word >> 8)});
    }

private:
    std::vector<std::uint16_t> m_words;
    int m_count = 0;
};

// -16 to 16.
void putSmallValue(BitWriter& out, int value)
{
    // Zero takes one bit, other values six. As zero has its own code, 1 to 16 become 0 to 15, and
    // -16 to -1 become 16 to 31: 3 is written 100010 and -1 is 111111.
    if (value == 0)
        out.put(0, 1);
    else
        out.put(0b100000u | std::uint32_t(value > 0 ? value - 1 : value + 32), 6);
}

// The decoder builds a block as a sum of cosine waves, each of a coefficient's height times a factor of its
// own. Returns the heights that give this block.
Samples findCoefficients(const Samples& block)
{
    // What each sample adds to the wave of one direction.
    static const auto kWaves = []
    {
        // Dividing by the cosine of the turn takes out the decoder's own factor. For k = 0 each
        // weight is 1/8, so coefficient 0 is the mean of the block: samples of 100 throughout give
        // 100.
        std::array<std::array<float, 8>, 8> waves;
        for (std::size_t k = 0; k < 8; ++k)
            for (std::size_t n = 0; n < 8; ++n)
            {
                const double turn = double(k) * std::numbers::pi / 16;
                waves[k][n] = float(std::cos(double(2 * n + 1) * turn) / (8 * std::cos(turn)));
            }
        return waves;
    }();
    // One direction after the other takes 2 x 512 multiplications in place of 4096.
    Samples half{}, result{};
    for (std::size_t y = 0; y < 8; ++y)
        for (std::size_t k = 0; k < 8; ++k)
            for (std::size_t x = 0; x < 8; ++x)
                half[y * 8 + k] += block[y * 8 + x] * kWaves[k][x];
    // The decoder's rows of coefficients are the horizontal waves.
    for (std::size_t across = 0; across < 8; ++across)
        for (std::size_t down = 0; down < 8; ++down)
            for (std::size_t y = 0; y < 8; ++y)
                result[across * 8 + down] += half[y * 8 + across] * kWaves[down][y];
    return result;
}

// The summed squares of a coefficient's wave of height 1 over a block.
float energyOf(std::size_t coefficient)
{
    // The flat wave has eight samples of 1, hence 8; the others include the square of the
    // decoder's factor. Over a block the two directions multiply, so a mean that is off by 1 costs
    // 64. The waves are independent of each other, which lets code() add up its error without
    // decoding.
    static const auto kEnergies = []
    {
        std::array<float, 8> energies{8};
        for (std::size_t k = 1; k < energies.size(); ++k)
            energies[k] = float(16 * std::pow(std::cos(double(k) * std::numbers::pi / 16), 2));
        return energies;
    }();
    return kEnergies[coefficient / 8] * kEnergies[coefficient % 8];
}

void putCoefficient(BitWriter& out, int run, int level)
{
    // By run and level, those with a code.
    static const auto kCodes = []
    {
        // Entries left at zero have no bits, which marks a pair without a code.
        std::array<std::array<RunLevelCode, 41>, 32> codes{};
        for (const RunLevelCode& code : kRunLevelCodes)
            codes[code.run][code.level] = code;
        return codes;
    }();
    const auto size = std::size_t(std::abs(level));
    // Both bounds are tested before the table is read. Pairs beyond it, or without a code, go out
    // by the escape below.
    if (run < int(kCodes.size()) && size < kCodes[0].size() && kCodes[run][size].bits)
    {
        const RunLevelCode& code = kCodes[run][size];
        out.put(code.code, code.bits);
        // The table knows only sizes; the sign follows the code, 1 for negative.
        out.put(level < 0, 1);
        return;
    }
    out.put(kEscape, kEscapeBits);
    // The mask keeps the low bits of the two's complement, so a negative level fits the field.
    out.put(std::uint32_t(level) & ((1 << kEscapedLevelBits) - 1), kEscapedLevelBits);
    out.put(std::uint32_t(run), kEscapedRunBits);
}

// A way to write a block, and how it turns out.
struct Attempt
{
    // Each attempt has its own bits, so a rejected one leaves no trace in the frame's.
    BitWriter bits;
    float error = 0; // summed squares, in luma steps
};

// x and y count in samples of the plane, whose chroma rows are half as long. Nothing is checked
// here: the block must lie inside the plane.
Samples readBlock(const FRAME& frame, int plane, int x, int y)
{
    const std::ptrdiff_t width = plane == 0 ? frame.width : frame.width / 2;
    Samples block;
    for (std::size_t i = 0; i < block.size(); ++i)
        block[i] = frame.plane(plane)[(y + std::ptrdiff_t(i / 8)) * width + x + std::ptrdiff_t(i % 8)];
    return block;
}

// Encodes one frame; run() adds to m_bits and so serves once. Without a reference the frame is a
// key frame. Both frames are only referred to and must outlive the encoder.
class FrameEncoder
{
public:
    FrameEncoder(const FRAME& frame, const FRAME* reference, int quantiser)
        : m_frame(frame), m_reference(reference), m_factors(VIDEO_dequantisers(quantiser)),
          m_errorOfBit(0.6f * float(quantiser * quantiser))
    {
    }
    std::vector<std::byte> run()
    {
        for (int y = 0; y < m_frame.height; y += kMacroblock)
        {
            // The first macroblock of a row has no left neighbour. This value only gives the
            // search a start; the stream holds each motion whole.
            m_motion = {};
            for (int x = 0; x < m_frame.width; x += kMacroblock)
                writeMacroblock(x, y);
        }
        std::vector<std::byte> bytes;
        m_bits.writeTo(bytes);
        return bytes;
    }

private:
    struct Motion
    {
        int x = 0, y = 0;
    };
    // The greatest value that putSmallValue can write.
    static constexpr int kFarthest = 16;

    void writeMacroblock(int x, int y);
    Attempt code(const Samples& block) const;
    static Attempt copy(const Samples& block, const Samples& from);
    int difference(int x, int y, Motion motion) const;
    Motion findMotion(int x, int y) const;
    float cost(const Attempt& attempt) const
    {
        return attempt.error + m_errorOfBit * float(attempt.bits.count());
    }

    const FRAME& m_frame;
    const FRAME* const m_reference;
    const std::array<std::int32_t, 64> m_factors;
    const float m_errorOfBit; // how much worse a block may look to save a bit
    BitWriter m_bits;
    Motion m_motion; // of the macroblock to the left
};

// Quantises the coefficients, writes them as pairs of run and level, and adds up the error left by
// the rounding.
Attempt FrameEncoder::code(const Samples& block) const
{
    constexpr float kMiddle = 128;
    constexpr float kRounding = 0.4f; // below one half: small coefficients cost more than they show
    // The greatest level that the escape can hold with its sign.
    constexpr int kLargest = (1 << (kEscapedLevelBits - 1)) - 1;
    const Samples wanted = findCoefficients(block);
    Attempt attempt;
    // The mean goes out as a signed byte around 128. A mean of 200.3 gives 72 and misses 0.3, an
    // error of 0.09 x 64 = 5.76.
    const float constant = std::clamp(std::round(wanted[0] - kMiddle), -128.0f, 127.0f);
    const float missing = wanted[0] - kMiddle - constant;
    attempt.error = missing * missing * energyOf(0);
    attempt.bits.put(std::uint32_t(int(constant)) & 0xFF, 8);
    int run = 0;
    for (std::size_t position = 1; position < kScan.size(); ++position)
    {
        const std::size_t i = kScan[position];
        // The level as a fraction, before rounding. With kRounding a size of 0.55 becomes 0 and
        // 1.7 becomes 2.
        const float size = std::abs(wanted[i]) * 65536 / float(m_factors[i]);
        const int level = std::min(int(size + kRounding), kLargest) * (wanted[i] < 0 ? -1 : 1);
        // This also counts what the limit kLargest cuts off.
        const float rest = (size - float(std::abs(level))) * float(m_factors[i]) / 65536;
        attempt.error += rest * rest * energyOf(i);
        // Zeros are only counted, for the next level to carry. Those after the last level cost
        // nothing, as the end mark closes the block.
        if (level == 0)
        {
            ++run;
            continue;
        }
        putCoefficient(attempt.bits, std::exchange(run, 0), level);
    }
    attempt.bits.put(kEndOfBlock, kEndOfBlockBits);
    return attempt;
}

// Copies the block from the frame before, with one correction of brightness for all its samples.
Attempt FrameEncoder::copy(const Samples& block, const Samples& from)
{
    // The limit of putSmallValue again.
    constexpr float kMostChange = 16;
    float sum = 0;
    for (std::size_t i = 0; i < block.size(); ++i)
        sum += block[i] - from[i];
    // The change is written in steps of 2: a block brighter by 10 on average gets 5.
    const float change = std::clamp(std::round(sum / 64 / 2), -kMostChange, kMostChange);
    Attempt attempt;
    putSmallValue(attempt.bits, int(change));
    for (std::size_t i = 0; i < block.size(); ++i)
    {
        // Measured after the change and the clipping to 0 to 255, so it is the error of the copied
        // samples themselves.
        const float missing = block[i] - std::clamp(from[i] + 2 * change, 0.0f, 255.0f);
        attempt.error += missing * missing;
    }
    return attempt;
}

// Sums the differences in luma alone. It needs a reference, of the same size as the frame.
int FrameEncoder::difference(int x, int y, Motion motion) const
{
    const int fromX = x + motion.x, fromY = y + motion.y;
    // A motion that cannot be written, or that leaves the frame, gets the worst result. findMotion
    // can therefore try positions without limits of its own.
    if (std::abs(motion.x) > kFarthest || std::abs(motion.y) > kFarthest || fromX < 0 || fromY < 0 ||
        fromX + kMacroblock > m_frame.width || fromY + kMacroblock > m_frame.height)
        return INT_MAX;
    int sum = 0;
    for (int row = 0; row < kMacroblock; ++row)
    {
        const std::uint8_t *const a = m_frame.plane(0) + std::ptrdiff_t(y + row) * m_frame.width + x,
                                  *const b = m_reference->plane(0) +
                                             std::ptrdiff_t(fromY + row) * m_frame.width + fromX;
        for (int i = 0; i < kMacroblock; ++i)
            sum += std::abs(a[i] - b[i]);
    }
    return sum;
}

// Searches around no motion, and around that of the macroblock to the left, in ever smaller steps.
FrameEncoder::Motion FrameEncoder::findMotion(int x, int y) const
{
    constexpr int kWorthIt = 64; // a difference below this is not worth the bits of a motion
    Motion best;
    // Staying in place has a lead of 64, so another motion must beat it by more than that. Below
    // that difference least is negative, and the search ends at once.
    int least = difference(x, y, best) - kWorthIt;
    const auto consider = [&](Motion motion)
    {
        if (const int now = difference(x, y, motion); now < least)
        {
            least = now;
            best = motion;
        }
    };
    consider(m_motion);
    // The steps are 8, 4, 2 and 1. Each is repeated from the new best place until that stays put;
    // this ends, since every move lowers least.
    for (int step = 8; step >= 1 && least > 0; step /= 2)
        for (bool moves = true; moves;)
        {
            // A copy, because consider() changes best while the nine places around the centre are
            // tried.
            const Motion centre = best;
            for (const int down : {-step, 0, step})
                for (const int right : {-step, 0, step})
                    consider({centre.x + right, centre.y + down});
            moves = best.x != centre.x || best.y != centre.y;
        }
    return best;
}

// Chooses for all blocks before writing, as the stream names the copied blocks ahead of the
// blocks' own bits. The order is mask, motion, blocks.
void FrameEncoder::writeMacroblock(int x, int y)
{
    constexpr float kGoodCopy = 64; // a mean error of one step: no need to try anything else
    const Motion motion = m_reference ? findMotion(x, y) : Motion{};
    std::array<Attempt, kBlocks> blocks;
    std::uint32_t predicted = 0;
    for (int number = 0; number < kBlocks; ++number)
    {
        const bool isLuma = number < 4;
        // Blocks 0 to 3 are the quarters of the luma, row by row; 4 and 5 are planes 1 and 2, at
        // half the position.
        const int plane = isLuma ? 0 : number - 3, half = isLuma ? 0 : 1;
        const int left = (x >> half) + (isLuma ? number % 2 * kBlock : 0),
                  top = (y >> half) + (isLuma ? number / 2 * kBlock : 0);
        const Samples block = readBlock(m_frame, plane, left, top);
        Attempt& chosen = blocks[number];
        if (m_reference)
        {
            // The shift halves the motion for chroma and rounds down: 3 becomes 1 and -3 becomes
            // -2.
            chosen = copy(
                block, readBlock(*m_reference, plane, left + (motion.x >> half), top + (motion.y >> half)));
            predicted |= 1u << number;
            if (chosen.error <= kGoodCopy)
                continue;
        }
        // In a key frame the coded block is taken without comparing, as chosen is still empty
        // then.
        if (Attempt coded = code(block); !m_reference || cost(coded) < cost(chosen))
        {
            chosen = std::move(coded);
            predicted &= ~(1u << number);
        }
    }
    if (m_reference)
    {
        constexpr std::uint32_t kAll = (1 << kBlocks) - 1;
        // Three forms: "1" when all blocks are copied, "01" and a bit for each block when some
        // are, "00" when none is. Copies of blocks 0 and 4 give 01010001. Key frames carry none of
        // this.
        if (predicted == kAll)
            m_bits.put(1, 1);
        else if (predicted)
            m_bits.put(0b01000000 | predicted, 8);
        else
            m_bits.put(0, 2);
        // A macroblock coded afresh throughout has no use for a motion, so none is written.
        if (predicted)
        {
            putSmallValue(m_bits, motion.x);
            putSmallValue(m_bits, motion.y);
        }
        m_motion = motion;
    }
    for (const Attempt& block : blocks)
        m_bits.append(block.bits);
}

std::vector<std::byte> makePacket(const FRAME& frame, const FRAME* reference, std::uint32_t tag,
                                  const FilmCoding& coding)
{
    const std::vector<std::byte> bits = FrameEncoder(frame, reference, coding.quantiser).run();
    VideoPacket head{};
    head.tag = tag;
    // Rounded up to a multiple of 4, so 41 bytes become 44. The packet starts out as zeros, which
    // fill the rest.
    head.size = std::uint32_t((sizeof head + bits.size() + 3) / 4 * 4);
    // Milliseconds in 65536ths: at 25 frames a second 40 ms, or 2621440.
    head.duration = std::uint32_t(std::lround(1000 * 65536.0 / coding.rate));
    head.width = std::uint16_t(frame.width);
    head.height = std::uint16_t(frame.height);
    head.quantiser = std::int8_t(coding.quantiser);
    std::vector<std::byte> packet(head.size);
    std::memcpy(packet.data(), &head, sizeof head);
    std::ranges::copy(bits, packet.begin() + sizeof head);
    return packet;
}

// Gives the frames as the player will have them, since the next ones are predicted from these.
class Reference : private PacketSource
{
public:
    Reference() { m_codec.Reset(this); }
    void decode(std::span<const std::byte> packet)
    {
        // Set first, because the codec fetches the packet through next() while it decodes.
        m_packet = packet;
        // The new frame is decoded before the old one is given back, since it may be predicted
        // from it.
        m_codec.ReleaseFrame(std::exchange(m_frame, m_codec.Decode(m_codec.GetDecodedCount())));
    }
    const FRAME* frame() const { return m_frame; }

private:
    std::span<const std::byte> next() override { return m_packet; }
    void release(std::span<const std::byte>) override {}
    int framesInFlight() const override { return 1; }

    std::span<const std::byte> m_packet;
    CODEC m_codec;
    FRAME* m_frame = nullptr;
};

} // namespace

FRAME toFrame(const Picture& picture)
{
    FRAME frame;
    frame.width = picture.width;
    frame.height = picture.height;
    // One luma sample for each pixel and two chroma planes of a quarter each: 16 by 16 pixels take
    // 256 + 64 + 64.
    frame.samples.resize(frame.lumaSize() * 3 / 2);
    const std::size_t width = std::size_t(picture.width);
    std::vector<float> blue(frame.lumaSize() / 4), red(blue.size());
    for (std::size_t i = 0; i < frame.lumaSize(); ++i)
    {
        const std::uint32_t pixel = picture.pixels[i];
        const float r = float(pixel >> 16 & 255), g = float(pixel >> 8 & 255), b = float(pixel & 255);
        const float luma = 0.299f * r + 0.587f * g + 0.114f * b;
        frame.samples[i] = std::uint8_t(std::lround(luma));
        // Four pixels share a chroma sample. In a picture 16 wide, pixel 35 is row 2, column 3,
        // and falls on sample 1 x 8 + 1 = 9.
        const std::size_t chroma = i / width / 2 * (width / 2) + i % width / 2;
        // A quarter from each of the four pixels makes their mean. The divisors bring the
        // differences to about -127.5 to 127.5.
        blue[chroma] += (b - luma) / 1.772f / 4;
        red[chroma] += (r - luma) / 1.402f / 4;
    }
    const auto store = [&](int plane, const std::vector<float>& values)
    {
        // Chroma is stored around 128; the clamp keeps full blue or red from running past 255.
        std::ranges::transform(values, frame.plane(plane),
                               [](float value)
                               { return std::uint8_t(std::clamp(std::lround(value) + 128L, 0L, 255L)); });
    };
    store(1, blue);
    store(2, red);
    return frame;
}

std::vector<std::vector<std::byte>> encodeFilm(const std::vector<FRAME>& frames, const FilmCoding& coding)
{
    // At 25 frames a second a group has 50 frames.
    const std::size_t group =
        coding.pattern == FramePattern::keysAlone ? 1 : 2 * static_cast<std::size_t>(coding.rate);
    std::vector<std::vector<std::byte>> packets(frames.size());
    // Rounded up, so that 120 frames make 3 groups. Each group writes only its own places in
    // packets, which needs no lock.
    forEachInParallel(
        (frames.size() + group - 1) / group,
        [&](std::size_t number)
        {
            Reference reference;
            const std::size_t begin = number * group, end = std::min(begin + group, frames.size());
            for (std::size_t i = begin; i < end; ++i)
            {
                // A group runs key, disposable, predicted, disposable, predicted and so on.
                const std::uint32_t tag = i == begin             ? kKeyFrame
                                          : (i - begin) % 2 == 1 ? kDisposableFrame
                                                                 : kPredictedFrame;
                // Frames 1 and 2 of a group both build on frame 0, and frames 3 and 4 on frame 2.
                packets[i] = makePacket(frames[i], i == begin ? nullptr : reference.frame(), tag, coding);
                // A disposable frame is not decoded, so none builds on it and a player can drop
                // it. Without prediction no reference is needed at all.
                if (tag != kDisposableFrame && group > 1)
                    reference.decode(packets[i]);
            }
        });
    return packets;
}

} // namespace Forge
