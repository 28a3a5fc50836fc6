// The encoder decodes as it goes: each value of the excitation is chosen for what the decoder has made so
// far, so the noise stays as small as one step of the quantiser.

#include "snd/codec/encode.h"
#include "snd/codec/lpc.h"

namespace
{

class BitWriter
{
public:
    void put(int value, int bits)
    {
        for (int i = 0; i < bits; ++i)
            putBit(value >> i & 1);
    }
    void put(std::string_view bits)
    {
        for (const char bit : bits)
            putBit(bit == '1');
    }
    void align() { m_used = 0; }
    std::vector<std::byte> bytes;

private:
    void putBit(bool bit)
    {
        if (m_used == 0)
            bytes.push_back(std::byte(0));
        bytes.back() |= std::byte(int(bit) << m_used);
        m_used = (m_used + 1) % 8;
    }
    int m_used = 0;
};

class LpcEncoder
{
public:
    LpcEncoder(std::span<const std::int16_t> samples, float signalToNoise, bool halfRate);
    SndLpcData encode();

private:
    struct Choice
    {
        int index;
        float value;
    };
    struct Pitch
    {
        int lag = 0, gain = 0; // as they are written
    };

    float sampleAt(std::ptrdiff_t i) const
    {
        return i >= 0 && i < std::ptrdiff_t(m_samples.size()) ? m_samples[i] : 0;
    }
    const LpcCoefficients& filterAt(std::size_t frameSample) const
    {
        return m_filters[std::min(frameSample / 12, m_filters.size() - 1)];
    }
    LpcCoefficients chooseReflections(std::ptrdiff_t frame);
    Pitch findPitch(std::ptrdiff_t frame, std::size_t begin) const;
    int chooseAmplitude(std::ptrdiff_t subframe) const;
    void encodeSubframe(std::ptrdiff_t frame, std::size_t begin);
    void writeLevels(std::span<const int> levels);

    std::span<const std::int16_t> m_samples;
    const float m_noise; // to signal
    const bool m_halfRate;
    BitWriter m_out;
    std::array<float, 64> m_amplitudes{};
    LpcCoefficients m_reflections{};
    std::array<LpcCoefficients, 4> m_filters{}; // on the way to this frame's
    std::array<float, kLpcHistory + kLpcFrame> m_excitation{};
    std::array<float, kLpcOrder> m_outputs{}; // of the decoder, the newest first
};

constexpr int kLowestAmplitude = 0, kAmplitudeRatio = 63; // 8 times 1.103 a step

LpcEncoder::LpcEncoder(std::span<const std::int16_t> samples, float signalToNoise, bool halfRate)
    : m_samples(samples), m_noise(std::pow(10.0f, signalToNoise / -20)), m_halfRate(halfRate)
{
    m_amplitudes[0] = (kLowestAmplitude + 1) * 8;
    for (std::size_t i = 1; i < m_amplitudes.size(); ++i)
        m_amplitudes[i] = m_amplitudes[i - 1] * (1.04f + kAmplitudeRatio * 0.001f);
}

SndLpcData LpcEncoder::encode()
{
    std::vector<std::size_t> frames;
    for (std::ptrdiff_t frame = 0; frame < std::ptrdiff_t(m_samples.size()); frame += kLpcFrame)
    {
        m_out.align();
        frames.push_back(m_out.bytes.size());
        m_out.put(0, 8); // no patch follows
        if (frame == 0)
        {
            m_out.put(m_halfRate, 1);
            m_out.put(0, 4); // all frames have many levels
            m_out.put(kLowestAmplitude, 4);
            m_out.put(kAmplitudeRatio, 6);
        }
        const LpcCoefficients target = chooseReflections(frame);
        LpcCoefficients steps;
        for (std::size_t k = 0; k < steps.size(); ++k)
            steps[k] = (target[k] - m_reflections[k]) * 0.25f;
        for (LpcCoefficients& filter : m_filters)
        {
            for (std::size_t k = 0; k < steps.size(); ++k)
                m_reflections[k] += steps[k];
            filter = SND_lpcDirectForm(m_reflections);
        }
        for (std::size_t begin = kLpcHistory; begin < m_excitation.size(); begin += kLpcSubframe)
            encodeSubframe(frame, begin);
        std::copy(m_excitation.end() - kLpcHistory, m_excitation.end(), m_excitation.begin());
    }
    return {std::move(m_out.bytes), std::move(frames)};
}

// Chooses one coefficient after the other. Each one compensates for the rounding of those before it.
LpcCoefficients LpcEncoder::chooseReflections(std::ptrdiff_t frame)
{
    constexpr std::ptrdiff_t kBeside = 100;
    constexpr std::ptrdiff_t kWindow = kLpcFrame + 2 * kBeside;
    std::array<double, kWindow> windowed;
    for (std::ptrdiff_t i = 0; i < kWindow; ++i)
        windowed[i] = double(sampleAt(frame - kBeside + i)) *
                      (0.54 - 0.46 * std::cos(6.283185307 * (double(i) + 0.5) / kWindow));
    std::array<double, kLpcOrder + 1> correlation{};
    for (std::size_t lag = 0; lag < correlation.size(); ++lag)
        for (std::size_t i = lag; i < windowed.size(); ++i)
            correlation[lag] += windowed[i] * windowed[i - lag];
    correlation[0] = correlation[0] * 1.00001 + 1;

    std::array<double, kLpcOrder + 1> filter{1};
    LpcCoefficients chosen;
    for (std::size_t m = 0; m < chosen.size(); ++m)
    {
        // Energy of what the filter leaves, and its likeness to the filter run backwards.
        double energy = 0, likeness = 0;
        for (std::size_t i = 0; i <= m; ++i)
            for (std::size_t j = 0; j <= m; ++j)
            {
                energy += filter[i] * filter[j] * correlation[i > j ? i - j : j - i];
                const std::size_t back = m + 1 - j;
                likeness += filter[i] * filter[j] * correlation[i > back ? i - back : back - i];
            }
        const double wanted = -likeness / energy;
        // The first stays among those that allow many levels; without a negative one it is 0.
        const std::size_t begin = m < 4 ? 0 : kLpcNarrow;
        const std::size_t end = m == 0 ? 32 : m < 4 ? 64 : kLpcNarrow + 32;
        std::size_t best = begin;
        for (std::size_t i = begin; i < end; ++i)
            if (std::abs(double(kLpcReflections[i]) - wanted) <
                std::abs(double(kLpcReflections[best]) - wanted))
                best = i;
        m_out.put(int(best - begin), SND_lpcCoefficientBits(int(m)));
        chosen[m] = kLpcReflections[best];

        const auto before = filter;
        for (std::size_t i = 1; i <= m + 1; ++i)
            filter[i] = before[i] + double(chosen[m]) * before[m + 1 - i];
    }
    return chosen;
}

// The piece of earlier excitation that is most like what this subframe needs.
LpcEncoder::Pitch LpcEncoder::findPitch(std::ptrdiff_t frame, std::size_t begin) const
{
    std::array<float, kLpcSubframe> wanted;
    const std::size_t first = begin - kLpcHistory;
    for (std::size_t i = 0; i < wanted.size(); ++i)
    {
        const std::ptrdiff_t at = frame + std::ptrdiff_t(first + i);
        wanted[i] = sampleAt(at);
        for (std::ptrdiff_t k = 0; k < kLpcOrder; ++k)
            wanted[i] -= filterAt(first + i)[k] * sampleAt(at - 1 - k);
    }
    Pitch best;
    float bestGain = 0;
    for (int lag = 0; lag < 256 && std::size_t(lag + kLpcSubframe) <= begin; ++lag)
    {
        const float* const past = &m_excitation[begin - std::size_t(lag + kLpcSubframe)];
        float likeness = 0, energy = 1;
        for (std::size_t i = 0; i < wanted.size(); ++i)
        {
            likeness += wanted[i] * past[i];
            energy += past[i] * past[i];
        }
        if (likeness > 0 && likeness * likeness / energy > bestGain)
        {
            bestGain = likeness * likeness / energy;
            best = {lag, std::min(int(15 * likeness / energy + 0.5f), 15)};
        }
    }
    return best;
}

int LpcEncoder::chooseAmplitude(std::ptrdiff_t subframe) const
{
    float energy = 0;
    for (std::ptrdiff_t i = 0; i < kLpcSubframe; ++i)
        energy += sampleAt(subframe + i) * sampleAt(subframe + i);
    const float step = std::sqrt(energy / kLpcSubframe * 12) * m_noise; // its noise is a 12th of its square
    const auto above = std::ranges::lower_bound(m_amplitudes, step);
    return int(std::min(above - m_amplitudes.begin(), std::ptrdiff_t(63)));
}

// At half the rate, the samples that are not coded can drive the prediction away from the sound. A low limit
// brings it back. At the full rate such a limit would do the opposite: a sample that needs a larger
// correction than it allows makes the output ring far louder than the sound.
static int levelOf(float steps, bool halfRate)
{
    constexpr float kMostAtHalfRate = 12, kMostAtFullRate = 400;
    const float most = halfRate ? kMostAtHalfRate : kMostAtFullRate;
    return std::isfinite(steps) ? int(std::nearbyint(std::clamp(steps, -most, most))) : 0;
}

void LpcEncoder::encodeSubframe(std::ptrdiff_t frame, std::size_t begin)
{
    const Pitch pitch = findPitch(frame, begin);
    const std::size_t first = begin - kLpcHistory;
    const int amplitudeIndex = chooseAmplitude(frame + std::ptrdiff_t(first));
    const float amplitude = m_amplitudes[amplitudeIndex];
    const float gain = float(pitch.gain) * 0.06666667f;
    m_out.put(pitch.lag, 8);
    m_out.put(pitch.gain, 4);
    m_out.put(amplitudeIndex, 6);
    if (m_halfRate)
        m_out.put(0b10, 2); // the even positions; the others stay 0

    std::vector<int> levels;
    for (std::size_t i = 0; i < kLpcSubframe; ++i)
    {
        const LpcCoefficients& filter = filterAt(first + i);
        const float* const past = &m_excitation[begin + i - std::size_t(pitch.lag + kLpcSubframe)];
        float expected = gain * past[0];
        for (std::size_t k = 0; k < filter.size(); ++k)
            expected += filter[k] * m_outputs[k];
        const std::ptrdiff_t at = frame + std::ptrdiff_t(first + i);
        float missing = sampleAt(at) - expected;
        if (m_halfRate && i % 2 == 0)
        {
            // This value also decides the next sample.
            float next = gain * past[1] + filter[0] * expected;
            for (std::size_t k = 1; k < filter.size(); ++k)
                next += filter[k] * m_outputs[k - 1];
            missing = (missing + filter[0] * (sampleAt(at + 1) - next)) / (1 + filter[0] * filter[0]);
        }
        const bool coded = !m_halfRate || i % 2 == 0;
        const int level = coded ? levelOf(missing / amplitude, m_halfRate) : 0;
        if (coded)
            levels.push_back(level);
        m_excitation[begin + i] = amplitude * float(level) + gain * past[0];
        std::copy_backward(m_outputs.begin(), m_outputs.end() - 1, m_outputs.end());
        m_outputs[0] = expected + amplitude * float(level);
    }
    writeLevels(levels);
}

void LpcEncoder::writeLevels(std::span<const int> levels)
{
    std::size_t set = 0;
    const auto put = [&](int value)
    {
        const LpcCode& code = *std::ranges::find(kLpcCodes, value, &LpcCode::value);
        m_out.put(code.bits[set]);
        set = std::size_t(code.next);
    };
    for (std::size_t i = 0; i < levels.size();)
    {
        const auto end =
            std::find_if(levels.begin() + std::ptrdiff_t(i), levels.end(), [](int l) { return l != 0; });
        const int zeros = int(end - levels.begin()) - int(i);
        if (zeros > kLpcShortestRun)
        {
            const int run = std::min(zeros, kLpcShortestRun + 63);
            put(kLpcRun);
            m_out.put(run - kLpcShortestRun, 6);
            i += std::size_t(run);
            continue;
        }
        const int level = levels[i++], size = std::abs(level);
        if (size < kLpcLarge)
        {
            put(level);
            continue;
        }
        put(kLpcLarge);
        for (int more = size - kLpcLarge; more > 0; --more)
            m_out.put(1, 1);
        m_out.put(0, 1);
        m_out.put(level > 0, 1);
    }
}

} // namespace

SndLpcData SND_encodeLpc(std::span<const std::int16_t> samples, float signalToNoise, bool halfRate)
{
    return LpcEncoder(samples, signalToNoise, halfRate).encode();
}
