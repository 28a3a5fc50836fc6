// The codec for short effects: 28 samples in 15 bytes. A block names one of four predictors and a step, then
// gives each sample's difference in 4 bits. One that begins with 0xEE holds raw samples instead. Samples are
// floats on the scale of 16 bits.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

inline constexpr int kAdpcmSamples = 28;
inline constexpr std::size_t kAdpcmBytes = 15, kAdpcmRawBytes = 61;
inline constexpr std::byte kAdpcmRaw{0xEE};

struct AdpcmPredictor
{
    float last, before;
};
inline constexpr std::array<AdpcmPredictor, 4> kAdpcmPredictors = {
    {{0, 0}, {0.9375f, 0}, {1.796875f, -0.8125f}, {1.53125f, -0.859375f}}};

struct AdpcmHistory
{
    float last = 0, before = 0;
};

class SndAdpcmDecoder
{
public:
    // The next so many samples, once those before are used up. Prediction goes on from the history.
    bool open(std::span<const std::byte> data, int samples);
    // Returns how many samples it wrote: fewer at the end, and where the data ends early.
    int read(std::span<float> out);

    std::span<const std::byte> rest() const { return m_data; } // behind the last block

    AdpcmHistory history; // after the blocks that were decoded

private:
    bool decodeBlock(float* out);

    std::span<const std::byte> m_data;
    int m_samplesLeft = 0, m_blockLeft = 0;
    std::array<float, kAdpcmSamples> m_block{};
};
