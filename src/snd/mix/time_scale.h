// Changes a sound's duration without changing its pitch, by repeating or dropping segments. Marks stored with
// the sample say where the segments join smoothly.
#pragma once

#include "snd/mix/stage.h"

#include <array>
#include <span>

class SndSource;

class SndTimeScaler : public SndStage
{
public:
    // The marks consist of an unused byte, a byte with half the segment length, the number of samples (4
    // bytes, big-endian), and one byte for each segment. They must stay in place while the sound plays. The
    // scaler produces nothing until the source has whole segments ready.
    SndTimeScaler(std::span<const std::byte> marks, const SndSource& source);
    static bool areMarks(std::span<const std::byte> marks);

    void setTempo(int tempo); // 4096 is the original duration; 8192 doubles it
    int process(int count, float* work, float* out) override;

private:
    static constexpr int kLongest = 510;

    int decide();
    int build(float* work);
    int pull(int wanted, float* work);

    std::span<const std::byte> m_marks; // the marks not yet used
    const SndSource& m_source;
    const int m_segment;
    int m_inputLeft;
    float m_ratio = 1;
    float m_error = 0;           // the accumulated deviation from the wanted duration
    int m_held = 0;              // samples in m_input
    int m_next = 0, m_ready = 0; // read position and samples available in m_output
    std::array<float, 2 * kLongest> m_input{}, m_output{};
};
