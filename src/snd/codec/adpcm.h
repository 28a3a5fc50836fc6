// The ADPCM codec, used for short effects: 28 samples in a block of 15 bytes. A block selects one of four
// predictors and a step size, then holds a 4-bit residual for each sample. A block that begins with 0xEE
// holds uncompressed samples instead. Decoded samples are floats in the range of 16-bit integers.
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
    // Supplies the data of the next `samples` samples; the previous data must have been read completely.
    // Prediction continues from `history`.
    bool open(std::span<const std::byte> data, int samples);
    // Returns the number of samples written, which is less than asked for at the end or if the data is
    // truncated.
    int read(std::span<float> out);

    std::span<const std::byte> rest() const { return m_data; } // the bytes not yet decoded

    AdpcmHistory history; // the last two samples decoded

private:
    bool decodeBlock(float* out);

    std::span<const std::byte> m_data;
    int m_samplesLeft = 0, m_blockLeft = 0;
    std::array<float, kAdpcmSamples> m_block{};
};
