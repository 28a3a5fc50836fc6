// Stages that split and sum signals, for effects that are a graph rather than one chain. Whoever builds the
// graph owns them.
#pragma once

#include "snd/mix/stage.h"

#include <vector>

// The input of a graph: reads successive samples from a buffer.
class SndBufferReader : public SndStage
{
public:
    SndBufferReader() : SndStage(SndOrder::source) {}
    void set(const float* samples) { m_next = samples; }
    int process(int count, float* work, float* out) override;

private:
    const float* m_next = nullptr;
};

class SndGain : public SndStage
{
public:
    explicit SndGain(float gain) : SndStage(SndOrder::lowPass), m_gain(gain) {}
    int process(int count, float* work, float* out) override;

private:
    const float m_gain;
};

// Adds the samples of `upstream` and `second`.
class SndAdder : public SndStage
{
public:
    SndAdder() : SndStage(SndOrder::lowPass) {}
    int process(int count, float* work, float* out) override;

    SndStage* second = nullptr;

private:
    std::vector<float> m_samples;
};

// Feeds the same samples to two downstream stages, which must pull alternately.
class SndSplitter : public SndStage
{
public:
    SndSplitter() : SndStage(SndOrder::lowPass) {}
    int process(int count, float* work, float* out) override;

private:
    std::vector<float> m_samples; // kept until the second stage has pulled them
    bool m_waiting = false;
};
