/*
 * Carries four input samples and the fraction of the position from block to block, so that the
 * interpolation continues without a seam.
 */
#include "snd/mix/resampler.h"

#include "snd/mix/kernels.h"

int SndResampler::process(int count, float* work, float* out)
{
    // From position 0, 2 outputs at step 0x18000 end at 0x30000: the window moves by 3, and 7
    // input samples are needed.
    const std::uint32_t end = m_position + m_step * std::uint32_t(count);
    const auto moved = int(end >> 16);
    std::copy_n(m_window.begin(), m_known, work);
    // If upstream has nothing, no member has changed yet, so the call can be repeated.
    if (const int missing = moved + kNeighbours - m_known; missing > 0)
        if (const int result = upstream->process(missing, out, work + m_known); result < 1)
            return result;

    if (m_step == 0x10000 && m_position == 0)
        std::copy_n(work + 1, count, out);
    else
        (m_cubic ? SND_resampleCubic : SND_resampleLinear)(work + 1, m_position, m_step, out, count);
    m_position = end & 0xFFFF;
    m_known = kNeighbours;
    std::copy_n(work + moved, kNeighbours, m_window.begin());
    return 1;
}
