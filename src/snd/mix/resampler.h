// Converts a voice to the output rate and applies its pitch, by cubic or linear interpolation.
#pragma once

#include "snd/mix/stage.h"

#include <array>

inline constexpr std::uint32_t kSndFastestStep = 0x40000;

class SndResampler : public SndStage
{
public:
    explicit SndResampler(bool cubic) : SndStage(SndOrder::resampler), m_cubic(cubic) {}

    // Sets the input samples consumed for each output sample, in 16.16 fixed point; at most 4.
    void setStep(std::uint32_t step) { m_step = step < kSndFastestStep ? step : kSndFastestStep; }
    int process(int count, float* work, float* out) override;

private:
    const bool m_cubic;
    std::uint32_t m_step = 0, m_position = 0; // 16.16; the position is relative to the window's second sample
    // The input samples that the next outputs still need. A sound starts with one sample of silence, so that
    // the first output has a left neighbour.
    static constexpr int kNeighbours = 4;
    int m_known = 1;
    std::array<float, kNeighbours> m_window{};
};
