// The inner loops over samples that every voice uses. SND_mixInto needs a count that is a multiple of 4.
#pragma once

#include <cstddef>
#include <cstdint>
#include <emmintrin.h>
#include <span>

inline void SND_mixInto(float* destination, const float* source, float gain, int count)
{
    const __m128 factor = _mm_set1_ps(gain);
    for (int i = 0; i < count; i += 4)
        _mm_storeu_ps(destination + i, _mm_add_ps(_mm_loadu_ps(destination + i),
                                                  _mm_mul_ps(_mm_loadu_ps(source + i), factor)));
}

// Converts little-endian 16-bit samples, which need not be aligned.
void SND_fromInt16(const std::byte* source, float* out, int count);

// Cubic (four-point) and linear interpolation. Output i is taken at position + i * step in the window, in
// 16.16 fixed point. One sample before and two after each position must be readable.
void SND_resampleCubic(const float* window, std::uint32_t position, std::uint32_t step, float* out,
                       int count);
void SND_resampleLinear(const float* window, std::uint32_t position, std::uint32_t step, float* out,
                        int count);

// Interleaves the channels into 16-bit frames, rounding to the nearest value and clamping.
void SND_interleave(std::span<const float* const> channels, std::int16_t* out, int frames);
