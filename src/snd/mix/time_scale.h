// Changes how long a sound lasts without changing its pitch: repeats pieces of it, or leaves some out. Marks
// that came with the sample tell where that joins smoothly.
#pragma once

#include "snd/mix/stage.h"

#include <array>
#include <span>

class SndSource;

class SndTimeScaler : public SndStage
{
public:
    // The marks: an unused byte, half the length of a segment, the number of samples (4 bytes, the high one
    // first), then a byte a segment. They stay where they are while the sound plays. The scaler waits until
    // the source is ready to give whole segments.
    SndTimeScaler(std::span<const std::byte> marks, const SndSource& source);
    static bool areMarks(std::span<const std::byte> marks);

    void setTempo(int tempo); // 4096 is the sound's own; 8192 lasts twice as long
    int process(int count, float* work, float* out) override;

private:
    static constexpr int kLongest = 510;

    int decide();
    int build(float* work);
    int pull(int wanted, float* work);

    std::span<const std::byte> m_marks; // those to come
    const SndSource& m_source;
    const int m_segment;
    int m_inputLeft;
    float m_ratio = 1;
    float m_error = 0;           // of the length so far
    int m_held = 0;              // samples of input
    int m_next = 0, m_ready = 0; // of output
    std::array<float, 2 * kLongest> m_input{}, m_output{};
};
