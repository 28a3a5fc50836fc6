// Filters of voices, of the output and of effects. Cut-offs and rates are in Hz.
#pragma once

#include "snd/mix/stage.h"

#include <array>
#include <vector>

class SndOnePole : public SndStage
{
public:
    explicit SndOnePole(SndOrder place) : SndStage(place) {}
    void set(float cutoff, float rate, float gain = 1);
    int process(int count, float* work, float* out) override;

private:
    float m_fresh = 1, m_old = 0, m_last = 0;
};

// A symmetric FIR filter with nine taps.
class SndFir : public SndStage
{
public:
    explicit SndFir(SndOrder place) : SndStage(place) {}
    void designLowPass(float cutoff, float rate);
    void designHighPass(float cutoff, float rate);
    // The taps are normalised by the gain at 0 Hz, so a narrow band is amplified.
    void designBandPass(float low, float high, float rate);
    int process(int count, float* work, float* out) override;

private:
    using Taps = std::array<float, 5>; // the centre, then outwards
    void set(const Taps& taps, float level);

    Taps m_taps{1};
    std::array<float, 8> m_before{};
};

// A two-pole resonator. It passes the signal unchanged if the band is too wide or the centre frequency too
// high.
class SndResonator : public SndStage
{
public:
    explicit SndResonator(SndOrder place) : SndStage(place) {}
    void set(int centre, int rate, float bandwidth, float gain);
    int process(int count, float* work, float* out) override;

private:
    float m_gain = 0, m_last = 0, m_before = 0; // the filter's coefficients
    float m_lastOut = 0, m_beforeOut = 0;
};

// An all-pass filter with a delay line: the building block of reverberation.
class SndAllPass : public SndStage
{
public:
    explicit SndAllPass(SndOrder place) : SndStage(place) {}
    void set(float gain, int rate, int milliseconds); // also clears the delay line
    int delay() const { return int(m_line.size()); }
    int process(int count, float* work, float* out) override;

private:
    float m_gain = 0;
    std::vector<float> m_line{0};
    std::size_t m_position = 0;
};
