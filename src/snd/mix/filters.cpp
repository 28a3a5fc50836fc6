/*
 * Computes recursive and FIR filters as stages that pull samples from the stage upstream. A filter
 * lends its own out to the upstream stage as work space, receives the samples in work and then
 * writes its result to out. A result below 1 is passed back at once, with the filter's state
 * unchanged. Except for the all-pass, new settings leave the past samples alone, so they can
 * change while sound runs.
 */
#include "snd/mix/filters.h"

#include "system/angle.h"

// Added where a sound dies away in a loop: numbers that are too small to be normal are slow.
static constexpr float kFaint = 1e-20f;

void SndOnePole::set(float cutoff, float rate, float gain)
{
    // 6000 Hz at a rate of 48000 give part 0.25: with gain 1 an output is a quarter of the input
    // and three quarters of the previous output.
    const float part = 2 * cutoff / rate;
    m_fresh = gain * part;
    m_old = gain * (1 - part);
}

int SndOnePole::process(int count, float* work, float* out)
{
    if (const int result = upstream->process(count, out, work); result < 1)
        return result;
    float last = m_last;
    for (int i = 0; i < count; ++i)
        out[i] = last = m_old * last + (m_fresh * work[i] + kFaint);
    m_last = last;
    return 1;
}

// Taps of the ideal filter between two parts of the highest frequency, softened to the outside.
static std::array<float, 5> band(float low, float high)
{
    std::array<float, 5> taps{high - low};
    for (int k = 1; k < 5; ++k)
    {
        const float ideal = 2 * MATH_cos(float(k) * (low + high) / 4) *
                            MATH_sin(float(k) * (high - low) / 4) / (kRadiansPerTurn / 2 * float(k));
        // The weight falls from 1 at the centre to 0.54 - 0.46 = 0.08 at the outermost tap, so the
        // ends do not break off.
        taps[k] = ideal * (0.54f - 0.46f * MATH_cos(float(4 - k) / 8));
    }
    return taps;
}

void SndFir::set(const Taps& taps, float level)
{
    for (std::size_t i = 0; i < taps.size(); ++i)
        m_taps[i] = taps[i] / std::abs(level);
}

static float levelAtZero(const std::array<float, 5>& taps)
{
    return taps[0] + 2 * (taps[1] + taps[2] + taps[3] + taps[4]);
}

void SndFir::designLowPass(float cutoff, float rate)
{
    const Taps taps = band(0, 2 * cutoff / rate);
    set(taps, levelAtZero(taps));
}

void SndFir::designHighPass(float cutoff, float rate)
{
    Taps taps = band(0, std::min(2 * cutoff / rate, 0.8f));
    // The signal less its low part: the low pass turned over, with 1 added at the centre. Its
    // level is taken at half the rate, where the taps alternate in sign.
    for (float& tap : taps)
        tap = -tap;
    taps[0] += 1;
    set(taps, taps[0] + 2 * (taps[4] - taps[3] + taps[2] - taps[1]));
}

void SndFir::designBandPass(float low, float high, float rate)
{
    const Taps taps = band(std::min(2 * low / rate, 0.8f), 2 * high / rate);
    set(taps, levelAtZero(taps));
}

int SndFir::process(int count, float* work, float* out)
{
    constexpr int kBefore = 8;
    // The eight samples before the block go in front, so work needs room for count + 8. The centre
    // tap meets x[4], which delays the sound by four samples.
    std::copy(m_before.begin(), m_before.end(), work);
    if (const int result = upstream->process(count, out, work + kBefore); result < 1)
        return result;
    for (int i = 0; i < count; ++i)
    {
        const float* const x = work + i;
        out[i] = m_taps[4] * (x[0] + x[8]) + m_taps[3] * (x[1] + x[7]) + m_taps[2] * (x[2] + x[6]) +
                 m_taps[1] * (x[3] + x[5]) + m_taps[0] * x[4];
    }
    std::copy_n(work + count, kBefore, m_before.begin());
    return 1;
}

// The first terms of the root of 1 + x. The level of resonators is tuned to them.
static float rootOfOnePlus(float x)
{
    return 1 + x * (1 / 2.0f +
                    x * (-1 / 8.0f +
                         x * (1 / 16.0f +
                              x * (-5 / 128.0f + x * (7 / 256.0f + x * (-21 / 1024.0f + x * 33 / 2048))))));
}

void SndResonator::set(int centre, int rate, float bandwidth, float gain)
{
    m_gain = 0;
    // At a bandwidth of 2/pi times the rate the radius would be 1 - 2 = -1 and the filter would no
    // longer die away. Gain 0 then makes process pass the signal on.
    if (float(rate) * 0.63661975f <= bandwidth || centre <= 0 || centre >= rate / 2)
        return;
    const float radius = 1 - kRadiansPerTurn / 2 * bandwidth / float(rate), square = radius * radius;
    // The angle of the poles is shifted so that the peak, not the pole, lies at centre. The
    // factors before gain below bring that peak to about 1.
    const float turn = MATH_cos(float(centre) / float(rate)) * 2 * radius / (1 + square);
    m_gain = rootOfOnePlus(-turn * turn) * (1 - square) * gain;
    m_last = 2 * radius * turn;
    m_before = -square;
}

int SndResonator::process(int count, float* work, float* out)
{
    if (m_gain == 0)
        return upstream->process(count, work, out);
    if (const int result = upstream->process(count, out, work); result < 1)
        return result;
    for (int i = 0; i < count; ++i)
    {
        out[i] = m_gain * (work[i] + kFaint) + m_last * m_lastOut + m_before * m_beforeOut;
        m_beforeOut = std::exchange(m_lastOut, out[i]);
    }
    return 1;
}

static int primeFrom(int number)
{
    const auto isPrime = [](int candidate)
    {
        for (int divisor = 2; divisor * divisor <= candidate; ++divisor)
            if (candidate % divisor == 0)
                return false;
        return true;
    };
    while (!isPrime(number))
        ++number;
    return number;
}

void SndAllPass::set(float gain, int rate, int milliseconds)
{
    m_gain = gain;
    // For 100 ms at 48000 Hz, 100 / 16 is 6, which gives 288; the next prime is 293, and the line
    // gets 4688 samples. Below 16 ms the least length of 48 applies.
    m_line.assign(std::size_t(16 * primeFrom(std::max(3, rate * (milliseconds / 16) / 1000))), 0.0f);
    m_position = 0;
}

int SndAllPass::process(int count, float* work, float* out)
{
    if (const int result = upstream->process(count, out, work); result < 1)
        return result;
    for (int i = 0; i < count; ++i)
    {
        float& delayed = m_line[m_position];
        const float fresh = m_gain * delayed + work[i] + kFaint;
        out[i] = delayed - m_gain * fresh;
        delayed = fresh;
        m_position = m_position + 1 == m_line.size() ? 0 : m_position + 1;
    }
    return 1;
}
