/*
 * Decodes LPC frames to samples. read() hands out the current frame from the end of m_excitation
 * and calls decodeFrame() when it is used up; that reads the coefficients, builds the excitation
 * subframe by subframe from coded levels and an echo of earlier excitation, and then filters it in
 * place. The front of m_excitation, the reflections and the filter memory last from frame to
 * frame, and across open() unless a header resets them. The fields have to be read in just this
 * order, because nothing in the bits marks them.
 */
#include "snd/codec/lpc.h"

#include "system/byte_order.h"

// 0 and the values below it, then the same above.
const std::array<float, 64> kLpcReflections = []
{
    // Index 1 gives -0.997, rising to -0.052 at 31; 33 gives 0.052, rising to 0.997 at 63. 0 and
    // 32 are left at 0.
    constexpr float kSizes[] = {
        0.996775985f, 0.990327001f, 0.98387903f,  0.977430999f, 0.970982015f, 0.964533985f, 0.958085001f,
        0.95163703f,  0.930754006f, 0.904959977f, 0.87916702f,  0.853372991f, 0.827579021f, 0.801786005f,
        0.775991976f, 0.750198007f, 0.724404991f, 0.698611021f, 0.670634985f, 0.619047999f, 0.567460001f,
        0.515873015f, 0.464286f,    0.412698001f, 0.361110985f, 0.309524f,    0.257937014f, 0.206349f,
        0.154762f,    0.103174999f, 0.0515870005f};
    std::array<float, 64> reflections{};
    for (std::size_t i = 0; i < std::size(kSizes); ++i)
    {
        reflections[1 + i] = -kSizes[i];
        reflections[63 - i] = kSizes[i];
    }
    return reflections;
}();

// The value, its code in either set with the first bit read on the left, and the set for the next
// symbol. No code begins another of its set and together they cover any 8 bits, so a lookup cannot
// miss. decodeLevels() tells the kinds apart by value: levels must stay below kLpcLarge and
// kLpcRun above it.
const std::array<LpcCode, 15> kLpcCodes = {{
    {0, {"00", "00"}, 0},
    {-1, {"01", "010"}, 0},
    {1, {"10", "011"}, 0},
    {-2, {"1100", "100"}, 1},
    {2, {"1101", "101"}, 1},
    {-3, {"11100", "1100"}, 1},
    {3, {"11101", "1101"}, 1},
    {-4, {"111100", "11100"}, 1},
    {4, {"111101", "11101"}, 1},
    {-5, {"1111100", "111100"}, 1},
    {5, {"1111101", "111101"}, 1},
    {-6, {"11111100", "1111100"}, 1},
    {6, {"11111101", "1111101"}, 1},
    {kLpcLarge, {"11111110", "1111110"}, 1},
    {kLpcRun, {"11111111", "1111111"}, 0},
}};

namespace
{

struct Symbol
{
    std::int8_t value;
    std::uint8_t length, next;
};

} // namespace

// What the next 8 bits begin with, for each set of codes.
static const std::array<std::array<Symbol, 256>, 2> kSymbols = []
{
    std::array<std::array<Symbol, 256>, 2> symbols{};
    for (std::size_t set = 0; set < 2; ++set)
        for (const LpcCode& code : kLpcCodes)
        {
            const std::string_view bits = code.bits[set];
            unsigned pattern = 0;
            for (std::size_t i = 0; i < bits.size(); ++i)
                pattern |= unsigned(bits[i] == '1') << i;
            // Fills in each byte whose low bits are the pattern, whatever follows the code: "10"
            // is pattern 1, with the 64 entries 1, 5, 9 and so on.
            for (unsigned more = 0; more < 256u >> bits.size(); ++more)
                symbols[set][pattern | more << bits.size()] = {
                    std::int8_t(code.value), std::uint8_t(bits.size()), std::uint8_t(code.next)};
        }
    return symbols;
}();

// Raises the filter's order one by one. The copy is needed because each new value mixes two old
// ones: 0.5 and 0.25 give -0.5 first, then -0.625 and -0.25.
LpcCoefficients SND_lpcDirectForm(const LpcCoefficients& reflections)
{
    LpcCoefficients a{};
    for (std::size_t m = 0; m < a.size(); ++m)
    {
        const LpcCoefficients before = a;
        for (std::size_t k = 0; k < m; ++k)
            a[k] = before[k] + reflections[m] * before[m - 1 - k];
        a[m] = -reflections[m];
    }
    return a;
}

void LpcSynthesis::run(const LpcCoefficients& a, std::span<float> samples)
{
    // Twelve samples bring each memory to its place again. The newest output joins a sum last, so that the
    // sums overlap in the processor.
    LpcCoefficients last = m_last;
    // Runs in blocks of kLpcOrder, so the length must be a multiple of it.
    for (std::size_t begin = 0; begin < samples.size(); begin += kLpcOrder)
    {
        float* const block = samples.data() + begin;
#pragma GCC unroll 12
        for (int n = 0; n < kLpcOrder; ++n)
        {
            float sum = block[n];
#pragma GCC unroll 12
            for (int k = kLpcOrder - 1; k >= 0; --k)
                sum += a[k] * last[(n - 1 - k + kLpcOrder) % kLpcOrder];
            block[n] = last[n] = sum;
        }
    }
    m_last = last;
}

void LpcBits::refill()
{
    if (m_next + 8 <= m_data.size())
    {
        // Bits above m_count may be set already, but they equal those read here again, so the OR
        // leaves them. With 13 bits held, 6 bytes are added and the count becomes 61.
        m_buffer |= BYTES_readLittle<std::uint64_t>(m_data.data() + m_next) << m_count;
        m_next += std::size_t(63 - m_count) / 8;
        m_count |= 56;
        return;
    }
    // Near the end it goes byte by byte; past it zeros come in and m_next keeps counting.
    for (; m_count <= 56; m_count += 8, ++m_next)
        if (m_next < m_data.size())
            m_buffer |= std::uint64_t(m_data[m_next]) << m_count;
}

bool SndLpcDecoder::open(std::span<const std::byte> block, int samples, bool hasHeader)
{
    if (block.empty() || m_samplesLeft != 0)
        return false;
    m_samplesLeft = samples;
    m_frameLeft = 0;
    m_patched = m_framed && block[0] == std::byte(0xEE);
    m_bits = LpcBits(block.subspan(m_framed ? 1 : 0));
    // Without a header the block continues with the amplitudes, reflections and history of the
    // last one.
    if (hasHeader)
        readHeader();
    return true;
}

void SndLpcDecoder::readHeader()
{
    m_halfRate = m_bits.take(1) != 0;
    m_threshold = 32 - m_bits.take(4);
    // The amplitudes grow by a fixed ratio from a start of 8 to 128: fields 3 and 10 give 32, then
    // 33.6, at a ratio of 1.05.
    m_amplitudes[0] = float((m_bits.take(4) + 1) * 8);
    const float ratio = 1.04f + float(m_bits.take(6)) * 0.001f;
    for (std::size_t i = 1; i < m_amplitudes.size(); ++i)
        m_amplitudes[i] = m_amplitudes[i - 1] * ratio;
    m_reflections = {};
    m_synthesis.clear();
    m_excitation.fill(0);
}

int SndLpcDecoder::read(std::span<float> out)
{
    const int wanted = std::min(int(out.size()), m_samplesLeft);
    for (int done = 0; done < wanted;)
    {
        if (m_frameLeft == 0 && !decodeFrame())
        {
            m_samplesLeft = 0;
            return done;
        }
        const int piece = std::min(wanted - done, m_frameLeft);
        std::copy_n(m_excitation.end() - m_frameLeft, piece, out.begin() + done);
        m_frameLeft -= piece;
        done += piece;
    }
    m_samplesLeft -= wanted;
    return wanted;
}

// Fills every position of its phase. Works on copies of the reader's state, which stay in registers.
static void decodeLevels(LpcBits& reader, std::span<float> out, std::size_t first, std::size_t stride)
{
    LpcBits bits = reader;
    std::uint8_t set = 0;
    for (std::size_t i = first; i < out.size(); i += stride)
    {
        const Symbol symbol = kSymbols[set][bits.peek() & 0xFF];
        bits.skip(symbol.length);
        set = symbol.next;
        if (symbol.value < kLpcLarge) [[likely]]
            out[i] = symbol.value;
        else if (symbol.value == kLpcLarge)
        {
            // Each 1 adds one to the size, a 0 ends it, and then a 1 means positive: 1, 1, 0, 1 is
            // kLpcLarge + 2.
            int size = kLpcLarge;
            while (bits.take(1))
                ++size;
            out[i] = float(bits.take(1) ? size : -size);
        }
        else // a run; `out` was cleared
            i += std::size_t(kLpcShortestRun - 1 + bits.take(6)) * stride;
    }
    reader = bits;
}

static void decodeThreeLevels(LpcBits& reader, std::span<float> out, std::size_t first, std::size_t stride)
{
    static constexpr float kValues[] = {0, -2, 0, 2};
    static constexpr int kLengths[] = {1, 2, 1, 2};
    LpcBits bits = reader;
    for (std::size_t i = first; i < out.size(); i += stride)
    {
        // A 0 bit alone is 0; 1 then 0 is -2, and 1 then 1 is 2.
        const std::uint32_t next = bits.peek() & 3;
        out[i] = kValues[next];
        bits.skip(kLengths[next]);
    }
    reader = bits;
}

// Interpolates every second sample from its neighbours, beginning with the position that isn't `phase`.
static void interpolate(std::span<float> out, std::size_t phase)
{
    const auto at = [&](std::size_t i) { return i < out.size() ? out[i] : 0; }; // below 0 wraps
    // The neighbours lie at odd distances, so only decoded positions are read and none filled in
    // here.
    for (std::size_t i = 1 - phase; i < out.size(); i += 2)
        out[i] = kLpcTaps[0] * (at(i - 1) + at(i + 1)) + kLpcTaps[1] * (at(i - 3) + at(i + 3)) +
                 kLpcTaps[2] * (at(i - 5) + at(i + 5));
}

void SndLpcDecoder::decodeSubframe(std::size_t begin, bool levels)
{
    // A lag is at least a subframe long, so the past never includes samples of the subframe being
    // built.
    const auto lag = std::size_t(kLpcSubframe + m_bits.take(8));
    const float gain = float(m_bits.take(4)) * 0.06666667f;
    float amplitude = m_amplitudes[m_bits.take(6)];

    std::array<float, kLpcSubframe> shape{};
    const auto decode = levels ? decodeLevels : decodeThreeLevels;
    if (m_halfRate)
    {
        const auto phase = std::size_t(m_bits.take(1));
        const bool sparse = m_bits.take(1) != 0;
        decode(m_bits, shape, phase, 2);
        if (!sparse)
        {
            interpolate(shape, phase);
            amplitude *= 0.5f;
        }
    }
    else
        decode(m_bits, shape, 0, 1);

    // The longest lags of the first subframe reach behind the history, where there is silence.
    std::array<float, kLpcSubframe> past{};
    // If the lag exceeds begin by 10, the first 10 places of past stay 0 and the copy starts at
    // the front of m_excitation.
    const std::size_t missing = lag > begin ? lag - begin : 0;
    std::copy_n(m_excitation.begin() + std::ptrdiff_t(begin + missing - lag), kLpcSubframe - missing,
                past.begin() + std::ptrdiff_t(missing));
    for (std::size_t i = 0; i < shape.size(); ++i)
        shape[i] = amplitude * shape[i] + gain * past[i];
    std::copy(shape.begin(), shape.end(), m_excitation.begin() + std::ptrdiff_t(begin));
}

// False where the data ended before the frame did.
bool SndLpcDecoder::decodeFrame()
{
    LpcCoefficients steps;
    int first = 0;
    for (int k = 0; k < kLpcOrder; ++k)
    {
        const int index = m_bits.take(SND_lpcCoefficientBits(k)) + (k < 4 ? 0 : kLpcNarrow);
        first = k == 0 ? index : first;
        const auto i = std::size_t(k);
        steps[i] = (kLpcReflections[index] - m_reflections[i]) * 0.25f;
    }
    for (std::size_t begin = kLpcHistory; begin < m_excitation.size(); begin += kLpcSubframe)
        decodeSubframe(begin, first < m_threshold);
    if (m_bits.isBehindEnd())
        return false;
    // Kept before the filter runs, as it overwrites the excitation with output and later lags need
    // the excitation.
    std::copy(m_excitation.end() - kLpcHistory, m_excitation.end(), m_excitation.begin());

    // The filter goes over to the new coefficients in the first 36 samples.
    std::span<float> rest = std::span(m_excitation).subspan(kLpcHistory);
    // Each part adds one more quarter of the change before it is filtered, so the last and longest
    // runs on the full new coefficients.
    for (const std::size_t size : {12, 12, 12, kLpcFrame - 36})
    {
        for (std::size_t k = 0; k < steps.size(); ++k)
            m_reflections[k] += steps[k];
        m_synthesis.run(SND_lpcDirectForm(m_reflections), rest.first(size));
        rest = rest.subspan(size);
    }
    m_frameLeft = kLpcFrame;
    if (m_framed)
        readTrailer();
    return true;
}

// The frame's patch, then the next frame's flag.
void SndLpcDecoder::readTrailer()
{
    std::span<const std::byte> rest = m_bits.rest();
    if (m_patched && rest.size() >= 4)
    {
        // Start and count come first, then the samples. They replace finished output only, so
        // history and filter memory keep the decoded values. Samples outside the frame are read
        // but dropped.
        const std::size_t start = BYTES_readBig<std::uint16_t>(rest.data());
        const std::size_t count = BYTES_readBig<std::uint16_t>(rest.data() + 2);
        rest = rest.subspan(4);
        for (std::size_t i = 0; i < count && rest.size() >= 2; ++i, rest = rest.subspan(2))
            if (start + i < kLpcFrame)
                m_excitation[kLpcHistory + start + i] =
                    std::int16_t(BYTES_readBig<std::uint16_t>(rest.data()));
    }
    // The next frame starts on a whole byte behind its flag, so the bit reader is set up anew.
    m_patched = !rest.empty() && rest[0] == std::byte(0xEE);
    m_bits = LpcBits(rest.subspan(rest.empty() ? 0 : 1));
}
