// Stages that join and part, for effects that are more than one chain. Whoever builds the graph owns them.
#pragma once

#include "snd/mix/stage.h"

#include <vector>

// Begins a graph: hands out a buffer from its start on.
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

// The sum of its upstream and a second one.
class SndAdder : public SndStage
{
public:
    SndAdder() : SndStage(SndOrder::lowPass) {}
    int process(int count, float* work, float* out) override;

    SndStage* second = nullptr;

private:
    std::vector<float> m_samples;
};

// Upstream of two others, which pull in turn: both get the same.
class SndSplitter : public SndStage
{
public:
    SndSplitter() : SndStage(SndOrder::lowPass) {}
    int process(int count, float* work, float* out) override;

private:
    std::vector<float> m_samples; // for the second, when it has not had them
    bool m_waiting = false;
};
