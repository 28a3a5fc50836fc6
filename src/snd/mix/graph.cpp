/*
 * Carries samples through a graph by pulling: the last stage asks its inputs, and so on up to the
 * readers.
 */
#include "snd/mix/graph.h"

int SndBufferReader::process(int count, float*, float* out)
{
    std::copy_n(m_next, count, out);
    m_next += count;
    return 1;
}

int SndGain::process(int count, float* work, float* out)
{
    const int result = upstream->process(count, work, out);
    for (int i = 0; i < count && result > 0; ++i)
        out[i] *= m_gain;
    return result;
}

int SndAdder::process(int count, float* work, float* out)
{
    // Full scratch size, not count, because a stage may use its output as work space.
    m_samples.resize(std::max(m_samples.size(), std::size_t(kSndScratch)));
    if (const int result = upstream->process(count, work, out); result < 1)
        return result;
    if (const int result = second->process(count, work, m_samples.data()); result < 1)
        return result;
    for (int i = 0; i < count; ++i)
        out[i] += m_samples[i];
    return 1;
}

int SndSplitter::process(int count, float* work, float* out)
{
    // The first pull of a block computes and keeps the samples, the second copies them; both must
    // ask for the same count.
    m_waiting = !m_waiting;
    if (!m_waiting)
    {
        std::copy_n(m_samples.begin(), count, out);
        return 1;
    }
    const int result = upstream->process(count, work, out);
    m_samples.assign(out, out + count);
    return result;
}
