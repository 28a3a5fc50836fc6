/*
 * Turns samples into figures for loudness, pitch, brightness and course in time. Samples are
 * floats on the scale of 16-bit sound, so 32,767 is 0 dB. bothSidesOf makes one channel out of
 * two, weighForEar filters it, and the other functions measure such a channel. measureSound
 * combines several of these figures. No state is kept between calls, so the pieces of a recording
 * can be measured in any order.
 */
#include "lab/audio/measure.h"

#include "lab/sound/spectrum.h"

#include <numbers>

namespace Lab
{

std::vector<float> bothSidesOf(std::span<const std::int16_t> frames)
{
    std::vector<float> samples;
    // Left and right are averaged; an odd sample at the end has no partner and is dropped.
    for (std::size_t i = 0; i + 1 < frames.size(); i += 2)
        samples.push_back((float(frames[i]) + float(frames[i + 1])) / 2);
    return samples;
}

float levelOf(std::span<const float> samples)
{
    double sum = 0;
    for (const float sample : samples)
        sum += double(sample) * double(sample);
    // The small addend keeps the logarithm finite: pure zeros give -100, an empty span -99. A
    // constant 32,767 gives 0.
    return samples.empty()
               ? -99
               : float(10 * std::log10(sum / double(samples.size()) / (32767.0 * 32767.0) + 1e-10));
}

namespace
{

// A second-order filter; a0 is 1.
struct Biquad
{
    double b0, b1, b2, a1, a2;
    double x1 = 0, x2 = 0, y1 = 0, y2 = 0;

    double next(double x)
    {
        const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
        // Each exchange stores the new value and hands the former one on, so the history moves
        // back by one sample. A filter therefore has to see the samples of one signal in order.
        x2 = std::exchange(x1, x);
        y2 = std::exchange(y1, y);
        return y;
    }
};

// The head lifts the highs by 4 dB above 1.7 kHz.
Biquad makeHead(int rate)
{
    constexpr double kFrequency = 1682, kQuality = 0.7072, kHigh = 1.5849, kMiddle = 1.2585;
    // The tangent makes up for the way the bilinear transform bends frequencies, so the filter
    // turns at kFrequency itself. The rate must be more than twice that frequency.
    const double k = std::tan(std::numbers::pi * kFrequency / rate);
    const double a0 = 1 + k / kQuality + k * k;
    return {.b0 = (kHigh + kMiddle * k / kQuality + k * k) / a0,
            .b1 = 2 * (k * k - kHigh) / a0,
            .b2 = (kHigh - kMiddle * k / kQuality + k * k) / a0,
            .a1 = 2 * (k * k - 1) / a0,
            .a2 = (1 - k / kQuality + k * k) / a0};
}

// Very low frequencies are hardly heard.
Biquad makeHighPass(int rate)
{
    constexpr double kFrequency = 38, kQuality = 0.5;
    const double k = std::tan(std::numbers::pi * kFrequency / rate);
    const double a0 = 1 + k / kQuality + k * k;
    // The factors 1, -2 and 1 add up to 0, so a constant offset in the signal is removed.
    return {.b0 = 1, .b1 = -2, .b2 = 1, .a1 = 2 * (k * k - 1) / a0, .a2 = (1 - k / kQuality + k * k) / a0};
}

} // namespace

std::vector<float> weighForEar(std::span<const float> samples, int rate)
{
    // Both filters start from silence at each call. A recording weighed in pieces would thus
    // differ a little at every seam from one weighed as a whole.
    Biquad head = makeHead(rate), highPass = makeHighPass(rate);
    std::vector<float> weighed;
    weighed.reserve(samples.size());
    for (const float sample : samples)
        weighed.push_back(float(highPass.next(head.next(double(sample)))));
    return weighed;
}

double powerInBand(std::span<const float> samples, int rate, float low, float high)
{
    const std::vector<float> levels = spectrum(samples);
    const float width = float(rate) / float(samples.size());
    double power = 0;
    // Decibels cannot be added, so each level is turned back into a power first: two lines of -20
    // dB give 0.02, not -40 dB. Both ends of the band are included.
    for (std::size_t i = 0; i < levels.size(); ++i)
        if (const float frequency = float(i) * width; frequency >= low && frequency <= high)
            power += std::pow(10, double(levels[i]) / 10);
    return power;
}

static float centreOf(std::span<const float> samples, int rate)
{
    constexpr std::size_t kSize = 1024;
    double weighted = 0, sum = 0;
    std::vector<float> padded(samples.begin(), samples.end());
    // A sound shorter than 1,024 samples is filled up with zeros, so that it still yields one
    // piece.
    padded.resize(std::max(padded.size(), kSize));
    for (std::size_t begin = 0; begin + kSize <= padded.size(); begin += kSize / 2)
    {
        const std::vector<float> levels = spectrum(std::span(padded).subspan(begin, kSize));
        for (std::size_t i = 1; i < levels.size(); ++i)
        {
            const double power = std::pow(10, double(levels[i]) / 10);
            weighted += power * double(i) * rate / kSize;
            sum += power;
        }
    }
    return sum > 0 ? float(weighted / sum) : 0;
}

float pitchOf(std::span<const float> samples, int rate, float low, float high)
{
    constexpr std::size_t kSize = 4096, kHarmonics = 4;
    const float width = float(rate) / float(kSize);
    std::vector<float> pitches;
    for (std::size_t begin = 0; begin + kSize <= samples.size(); begin += kSize / 2)
    {
        const std::vector<float> levels = spectrum(samples.subspan(begin, kSize));
        float best = 0, highest = -1e9f;
        // Tries pitches half a line apart and keeps the one whose first four harmonics have the
        // highest sum of levels. Four times the highest pitch has to lie within the spectrum,
        // since the index is not checked.
        for (float pitch = low; pitch < high; pitch += width / 2)
        {
            float sum = 0;
            for (std::size_t i = 1; i <= kHarmonics; ++i)
                sum += levels[std::size_t(float(i) * pitch / width + 0.5f)];
            if (sum > highest)
            {
                highest = sum;
                best = pitch;
            }
        }
        pitches.push_back(best);
    }
    // Fewer than 4,096 samples make no window, and the result is 0.
    if (pitches.empty())
        return 0;
    // The median lets a few windows with a wrong octave pass without effect on the result.
    const auto middle = pitches.begin() + std::ptrdiff_t(pitches.size() / 2);
    std::ranges::nth_element(pitches, middle);
    return *middle;
}

SoundFigures measureSound(std::span<const float> samples, int rate)
{
    SoundFigures figures;
    figures.level = levelOf(samples);
    figures.centre = centreOf(samples, rate);
    float most = 0;
    for (const float sample : samples)
        most = std::max(most, std::abs(sample));
    // The addend stops the peak of a silent sound at -120 dB.
    figures.peak = 20 * std::log10(most / 32767 + 1e-6f);

    // Levels of short pieces: short sounds need finer ones.
    const auto piece = std::size_t(rate / (samples.size() < std::size_t(rate) * 2 ? 400 : 40));
    std::vector<float> levels;
    // At 48,000 Hz a piece has 120 samples, or 2.5 ms, for a sound under 2 s, and 1,200 samples,
    // or 25 ms, for a longer one.
    for (std::size_t begin = 0; begin + piece <= samples.size(); begin += piece)
        levels.push_back(levelOf(samples.subspan(begin, piece)));
    if (levels.empty())
        return figures;
    const auto loudest = std::ranges::max_element(levels);
    const auto above = [&](float below)
    { return [=, top = *loudest](float level) { return level > top - below; }; };
    // The sound begins at the first piece within 20 dB of the loudest, and its rise ends at the
    // first within 3 dB. If these are pieces 2 and 6 of 2.5 ms each, the rise is 10 ms.
    const auto first = std::ranges::find_if(levels, above(20)), high = std::ranges::find_if(levels, above(3));
    // The base of a reverse iterator points one past the element found, so the length includes the
    // last piece.
    const auto last = std::find_if(levels.rbegin(), levels.rend(), above(20)).base();
    const float unit = float(piece) / float(rate);
    figures.rise = float(high - first) * unit;
    figures.length = float(last - first) * unit;

    std::vector<float> halves;
    for (std::size_t begin = 0; begin + std::size_t(rate) / 2 <= samples.size();
         begin += std::size_t(rate) / 2)
        halves.push_back(levelOf(samples.subspan(begin, std::size_t(rate) / 2)));
    std::ranges::sort(halves);
    // Needs 20 half seconds, so 10 s of sound. With exactly 20 the difference is taken between
    // entries 19 and 1, which leaves out the softest one.
    if (halves.size() >= 20)
        figures.swing = halves[halves.size() * 95 / 100] - halves[halves.size() * 5 / 100];
    return figures;
}

} // namespace Lab
