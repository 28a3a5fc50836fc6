// The loops over samples that every voice runs through. Counts of mixing are multiples of 4.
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

// From little-endian data at any address.
void SND_fromInt16(const std::byte* source, float* out, int count);

// Interpolates between four neighbours, or two. Output i lies at position + i * step of the window, in
// 1/65536 of a sample; window[-1] and window[2] around it count, too.
void SND_resampleCubic(const float* window, std::uint32_t position, std::uint32_t step, float* out,
                       int count);
void SND_resampleLinear(const float* window, std::uint32_t position, std::uint32_t step, float* out,
                        int count);

// Rounded to the nearest, held within 16 bits. A frame of the output takes its samples from `channels` in
// turn.
void SND_interleave(std::span<const float* const> channels, std::int16_t* out, int frames);
