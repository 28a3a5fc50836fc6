/*
 * Converts, resamples and interleaves samples, mostly four or eight at a time with SSE2. As floats
 * the samples keep the scale of 16-bit integers, so the output needs just rounding and clamping.
 * Both resamplers share byFour, which works out positions and fractions, and supply their formula
 * as a kernel. The resamplers and SND_interleave write in fours with no remainder loop, so buffers
 * need room for the count rounded up to 4.
 */
#include "snd/mix/kernels.h"

void SND_fromInt16(const std::byte* source, float* out, int count)
{
    int i = 0;
    for (; i + 8 <= count; i += 8)
    {
        const __m128i eight = _mm_loadu_si128(reinterpret_cast<const __m128i*>(source + i * 2));
        // 0 for samples of 0 or more and -1 for negative ones, used as upper halves: 0xFFFE
        // becomes 0xFFFFFFFE, still -2.
        const __m128i sign = _mm_srai_epi16(eight, 15);
        _mm_storeu_ps(out + i, _mm_cvtepi32_ps(_mm_unpacklo_epi16(eight, sign)));
        _mm_storeu_ps(out + i + 4, _mm_cvtepi32_ps(_mm_unpackhi_epi16(eight, sign)));
    }
    for (; i < count; ++i)
    {
        std::int16_t sample;
        std::memcpy(&sample, source + i * 2, sizeof sample);
        out[i] = sample;
    }
}

// Calls kernel(four positions' whole parts, their fractions) for each four outputs.
template<class Kernel>
static void byFour(std::uint32_t position, std::uint32_t step, float* out, int count, Kernel kernel)
{
    const __m128 unit = _mm_set1_ps(1 / 65536.0f);
    const __m128i low = _mm_set1_epi32(0xFFFF), steps = _mm_set1_epi32(int(step * 4));
    // Position 0x18000 with step 0x8000 puts 1.5, 2, 2.5 and 3 into the lanes: whole parts 1, 2,
    // 2, 3 and fractions 0.5, 0, 0.5, 0.
    __m128i four = _mm_set_epi32(int(position + step * 3), int(position + step * 2), int(position + step),
                                 int(position));
    for (int i = 0; i < count; i += 4, position += step * 4, four = _mm_add_epi32(four, steps))
    {
        const __m128 fraction = _mm_mul_ps(_mm_cvtepi32_ps(_mm_and_si128(four, low)), unit);
        _mm_storeu_ps(out + i, kernel(position >> 16, (position + step) >> 16, (position + step * 2) >> 16,
                                      (position + step * 3) >> 16, fraction));
    }
}

void SND_resampleCubic(const float* window, std::uint32_t position, std::uint32_t step, float* out, int count)
{
    const __m128 half = _mm_set1_ps(0.5f), three = _mm_set1_ps(3);
    const auto kernel = [&](std::uint32_t i0, std::uint32_t i1, std::uint32_t i2, std::uint32_t i3, __m128 t)
    {
        // Row by row one output's four neighbours; turned over, the same neighbour of all four.
        __m128 before = _mm_loadu_ps(window + i0 - 1), at = _mm_loadu_ps(window + i1 - 1),
               next = _mm_loadu_ps(window + i2 - 1), after = _mm_loadu_ps(window + i3 - 1);
        _MM_TRANSPOSE4_PS(before, at, next, after);
        // x0 + t ((x1 - x-1) / 2 + t (x-1 - 5/2 x0 + 2 x1 - x2 / 2 + t (3 (x0 - x1) - x-1 + x2) / 2)), with
        // the middle terms as sums of the outer ones.
        const __m128 slope = _mm_mul_ps(_mm_sub_ps(next, before), half);
        const __m128 cube =
            _mm_mul_ps(_mm_add_ps(_mm_mul_ps(_mm_sub_ps(at, next), three), _mm_sub_ps(after, before)), half);
        // The terms must add up to next at t = 1, so square is what slope and cube leave of next -
        // at. The curve thus meets the following piece without a step.
        const __m128 square = _mm_sub_ps(_mm_sub_ps(_mm_sub_ps(next, at), slope), cube);
        return _mm_add_ps(
            at, _mm_mul_ps(t, _mm_add_ps(slope, _mm_mul_ps(t, _mm_add_ps(square, _mm_mul_ps(t, cube))))));
    };
    byFour(position, step, out, count, kernel);
}

void SND_resampleLinear(const float* window, std::uint32_t position, std::uint32_t step, float* out,
                        int count)
{
    const auto kernel = [&](std::uint32_t i0, std::uint32_t i1, std::uint32_t i2, std::uint32_t i3, __m128 t)
    {
        const auto pairs = [&](std::uint32_t first, std::uint32_t second)
        {
            // Two neighbours for each of two outputs; the shuffles below then sort the four pairs
            // into firsts and seconds.
            const __m128 low = _mm_loadl_pi(_mm_setzero_ps(), reinterpret_cast<const __m64*>(window + first));
            return _mm_loadh_pi(low, reinterpret_cast<const __m64*>(window + second));
        };
        const __m128 left = pairs(i0, i1), right = pairs(i2, i3);
        const __m128 at = _mm_shuffle_ps(left, right, _MM_SHUFFLE(2, 0, 2, 0));
        const __m128 next = _mm_shuffle_ps(left, right, _MM_SHUFFLE(3, 1, 3, 1));
        return _mm_add_ps(at, _mm_mul_ps(_mm_sub_ps(next, at), t));
    };
    byFour(position, step, out, count, kernel);
}

static __m128i rounded(const float* samples)
{
    // Clamping has to come before the narrowing to 16 bits: in the general loop of SND_interleave
    // a 40000 would wrap to -25536.
    const __m128 limit = _mm_set1_ps(32767), least = _mm_set1_ps(-32768);
    return _mm_cvtps_epi32(_mm_max_ps(_mm_min_ps(_mm_loadu_ps(samples), limit), least));
}

void SND_interleave(std::span<const float* const> channels, std::int16_t* out, int frames)
{
    if (channels.size() == 2)
    {
        for (int i = 0; i < frames; i += 4, out += 8)
        {
            const __m128i first = rounded(channels[0] + i), second = rounded(channels[1] + i);
            // Holds four samples of the first channel, then four of the second. Moving the upper
            // half down and unpacking gives first 0, second 0, first 1, second 1 and so on.
            const __m128i four = _mm_packs_epi32(first, second);
            _mm_storeu_si128(reinterpret_cast<__m128i*>(out),
                             _mm_unpacklo_epi16(four, _mm_unpackhi_epi64(four, four)));
        }
        return;
    }
    for (int i = 0; i < frames; i += 4)
        for (std::size_t channel = 0; channel < channels.size(); ++channel)
        {
            alignas(16) std::int32_t four[4];
            _mm_store_si128(reinterpret_cast<__m128i*>(four), rounded(channels[channel] + i));
            // With six channels, sample 5 of channel 2 goes to 5 * 6 + 2 = 32.
            for (int k = 0; k < 4; ++k)
                out[std::size_t(i + k) * channels.size() + channel] = std::int16_t(four[k]);
        }
}
