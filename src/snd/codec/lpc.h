// The codec for speech and most effects. A frame is 432 samples of one channel: a filter of 12 coefficients,
// and what excites it, which repeats itself at the pitch of the sound. Samples are floats on the scale of 16
// bits.
//
// Framed data has a flag byte before each frame; 0xEE says that raw samples follow the frame and replace some
// of it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

inline constexpr int kLpcOrder = 12, kLpcFrame = 432, kLpcSubframe = 108;
inline constexpr int kLpcHistory = 324; // of excitation, for the pitch: the longest lag is 363

// The quantiser of reflection coefficients: the first four have 6 bits, the others 5 bits into its middle.
extern const std::array<float, 64> kLpcReflections;
inline constexpr int kLpcNarrow = 16; // where the middle begins
constexpr int SND_lpcCoefficientBits(int k)
{
    return k < 4 ? 6 : 5;
}
// Interpolates what a half-rate frame leaves out: the neighbours, those at 3 and at 5 places.
inline constexpr float kLpcTaps[] = {0.597385943f, -0.114591561f, 0.0180326793f};

using LpcCoefficients = std::array<float, kLpcOrder>;
LpcCoefficients SND_lpcDirectForm(const LpcCoefficients& reflections);

// y[n] = x[n] + the sum of a[k] y[n - 1 - k], in place, 12 samples at a time.
class LpcSynthesis
{
public:
    void run(const LpcCoefficients& a, std::span<float> samples);
    void clear() { m_last = {}; }

private:
    LpcCoefficients m_last{}; // outputs, the oldest first
};

// The excitation's prefix codes, bits in reading order. Which of the two sets the next value uses follows
// from this one. Two codes stand for more: a large value (ones, a 0, then 1 for positive) and a run of 7 + 6
// bits zeros.
struct LpcCode
{
    int value;
    std::array<std::string_view, 2> bits;
    int next;
};
inline constexpr int kLpcLarge = 7, kLpcRun = 100, kLpcShortestRun = 7;
extern const std::array<LpcCode, 15> kLpcCodes;

// Least significant bit first. Behind the end come zeros.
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
    // From the first byte none of whose bits was read.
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
    // The next block of so many samples, once the one before is used up. With a header it starts anew, else
    // it goes on with the state of the block before.
    bool open(std::span<const std::byte> block, int samples, bool hasHeader);
    // Returns how many samples it wrote: fewer at the block's end, and where damaged data ends early.
    int read(std::span<float> out);

private:
    void readHeader();
    bool decodeFrame();
    void decodeSubframe(std::size_t begin, bool levels);
    void readTrailer();

    LpcBits m_bits;
    int m_samplesLeft = 0, m_frameLeft = 0;
    bool m_framed = true, m_patched = false, m_halfRate = false;
    int m_threshold = 0; // a frame whose first coefficient lies below has excitation of many levels
    std::array<float, 64> m_amplitudes{};
    LpcCoefficients m_reflections{};
    LpcSynthesis m_synthesis;
    std::array<float, kLpcHistory + kLpcFrame> m_excitation{}; // history, then the frame: output in the end
};
