// The linear-predictive (LPC) codec, used for speech and most effects. A frame holds 432 samples of one
// channel as a filter of 12 coefficients and an excitation signal with pitch prediction. Decoded samples are
// floats in the range of 16-bit integers.
//
// In framed data a flag byte precedes each frame. The flag 0xEE means that uncompressed samples follow the
// frame and replace a part of it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

inline constexpr int kLpcOrder = 12, kLpcFrame = 432, kLpcSubframe = 108;
inline constexpr int kLpcHistory = 324; // samples of past excitation kept for pitch prediction

// The quantiser table for reflection coefficients. The first four coefficients index it with 6 bits; the
// others use 5 bits and reach only its middle half.
extern const std::array<float, 64> kLpcReflections;
inline constexpr int kLpcNarrow = 16; // the first entry of the middle half
constexpr int SND_lpcCoefficientBits(int k)
{
    return k < 4 ? 6 : 5;
}
// Filter taps that interpolate the samples that a half-rate frame omits, from the samples 1, 3 and 5
// positions away.
inline constexpr float kLpcTaps[] = {0.597385943f, -0.114591561f, 0.0180326793f};

using LpcCoefficients = std::array<float, kLpcOrder>;
LpcCoefficients SND_lpcDirectForm(const LpcCoefficients& reflections);

// The synthesis filter y[n] = x[n] + sum of a[k] * y[n - 1 - k]. It works in place, 12 samples at a time.
class LpcSynthesis
{
public:
    void run(const LpcCoefficients& a, std::span<float> samples);
    void clear() { m_last = {}; }

private:
    LpcCoefficients m_last{}; // outputs, the oldest first
};

// A prefix code for excitation values, with its bits in reading order. There are two code sets, and `next`
// selects the set for the following value. Two codes are escapes: kLpcLarge is followed by a magnitude in
// unary (ones ended by a 0) and a sign bit (1 is positive); kLpcRun by 6 bits n, and stands for 7 + n zeros.
struct LpcCode
{
    int value;
    std::array<std::string_view, 2> bits;
    int next;
};
inline constexpr int kLpcLarge = 7, kLpcRun = 100, kLpcShortestRun = 7;
extern const std::array<LpcCode, 15> kLpcCodes;

// A bit reader, least significant bit first. Reading past the end yields zeros.
class LpcBits
{
public:
    explicit LpcBits(std::span<const std::byte> data = {}) : m_data(data) {}

    std::uint32_t peek() // at least 32 bits
    {
        if (m_count < 32)
            refill();
        return std::uint32_t(m_buffer);
    }
    void skip(int bits)
    {
        m_buffer >>= bits;
        m_count -= bits;
    }
    int take(int bits)
    {
        const int value = int(peek() & ((1u << bits) - 1));
        skip(bits);
        return value;
    }
    bool isBehindEnd() const { return position() > m_data.size(); }
    // Returns the data from the first wholly unread byte on.
    std::span<const std::byte> rest() const { return m_data.subspan(std::min(position(), m_data.size())); }

private:
    std::size_t position() const { return m_next - std::size_t(m_count / 8); }
    void refill();

    std::span<const std::byte> m_data;
    std::size_t m_next = 0;
    std::uint64_t m_buffer = 0;
    int m_count = 0;
};

class SndLpcDecoder
{
public:
    void setFramed(bool framed) { m_framed = framed; }
    // Supplies the next block, of `samples` samples; the previous one must have been read completely. A block
    // with a header resets the decoder, one without continues from its state.
    bool open(std::span<const std::byte> block, int samples, bool hasHeader);
    // Returns the number of samples written, which is less than asked for at the block's end or if the data
    // is truncated.
    int read(std::span<float> out);

private:
    void readHeader();
    bool decodeFrame();
    void decodeSubframe(std::size_t begin, bool levels);
    void readTrailer();

    LpcBits m_bits;
    int m_samplesLeft = 0, m_frameLeft = 0;
    bool m_framed = true, m_patched = false, m_halfRate = false;
    int m_threshold = 0; // frames whose first coefficient index is below this use multi-level excitation
    std::array<float, 64> m_amplitudes{};
    LpcCoefficients m_reflections{};
    LpcSynthesis m_synthesis;
    std::array<float, kLpcHistory + kLpcFrame> m_excitation{}; // past excitation, then the current frame
};
