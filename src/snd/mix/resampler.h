// Brings a voice to the output's rate and to its pitch, by cubic or linear interpolation.
#pragma once

#include "snd/mix/stage.h"

#include <array>

inline constexpr std::uint32_t kSndFastestStep = 0x40000;

class SndResampler : public SndStage
{
public:
    explicit SndResampler(bool cubic) : SndStage(SndOrder::resampler), m_cubic(cubic) {}

    // Samples taken for each one given, in 1/65536; at most 4.
    void setStep(std::uint32_t step) { m_step = step < kSndFastestStep ? step : kSndFastestStep; }
    int process(int count, float* work, float* out) override;

private:
    const bool m_cubic;
    std::uint32_t m_step = 0, m_position = 0; // of the next output behind the window's second sample
    // Neighbours that the next outputs still need. A sound begins with one sample of silence, so that it is
    // there to interpolate from.
    static constexpr int kNeighbours = 4;
    int m_known = 1;
    std::array<float, kNeighbours> m_window{};
};
