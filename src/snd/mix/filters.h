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

// Nine taps around a centre.
class SndFir : public SndStage
{
public:
    explicit SndFir(SndOrder place) : SndStage(place) {}
    void designLowPass(float cutoff, float rate);
    void designHighPass(float cutoff, float rate);
    // Levelled by what it lets through at 0 Hz: a narrow band comes out louder than it went in.
    void designBandPass(float low, float high, float rate);
    int process(int count, float* work, float* out) override;

private:
    using Taps = std::array<float, 5>; // the centre, then outwards
    void set(const Taps& taps, float level);

    Taps m_taps{1};
    std::array<float, 8> m_before{};
};

// Rings at one frequency. Passes everything when the band is too wide or the centre out of reach.
class SndResonator : public SndStage
{
public:
    explicit SndResonator(SndOrder place) : SndStage(place) {}
    void set(int centre, int rate, float bandwidth, float gain);
    int process(int count, float* work, float* out) override;

private:
    float m_gain = 0, m_last = 0, m_before = 0; // the factors
    float m_lastOut = 0, m_beforeOut = 0;
};

// Smears a sound in time and keeps its colour: what reverberation is made of.
class SndAllPass : public SndStage
{
public:
    explicit SndAllPass(SndOrder place) : SndStage(place) {}
    void set(float gain, int rate, int milliseconds); // begins anew
    int delay() const { return int(m_line.size()); }
    int process(int count, float* work, float* out) override;

private:
    float m_gain = 0;
    std::vector<float> m_line{0};
    std::size_t m_position = 0;
};
