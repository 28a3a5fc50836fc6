/*
 * Keeps a stream's pieces in a ring until the slowest channel has finished with them. Positions
 * are running totals of pieces, and a total modulo the ring's size gives the slot. next() and
 * report() just note what the voices did; flush() turns these notes into calls of the hooks, and
 * it alone frees slots for queue().
 */
#include "snd/stream/queue.h"

#include "snd/core/locks.h"

static std::vector<SndStreamQueue*> s_queues;

SndStreamQueue::SndStreamQueue(std::size_t pieces, int channels, Hooks hooks)
    : m_ring(pieces), m_channels(channels), m_hooks(std::move(hooks))
{
    const std::lock_guard guard(SND_mixerLock());
    s_queues.push_back(this);
}

SndStreamQueue::~SndStreamQueue()
{
    const std::lock_guard guard(SND_mixerLock());
    clear();
    std::erase(s_queues, this);
}

bool SndStreamQueue::queue(const SndStreamPiece& piece)
{
    if (free() == 0)
        return false;
    m_ring[m_queued++ % m_ring.size()] = piece;
    for (int channel = 0; channel < m_channels; ++channel)
        m_ready[channel] += piece.samples;
    return true;
}

void SndStreamQueue::clear()
{
    // Counting every piece as taken and none as held lets flush() release all chunks.
    m_taken.fill(m_queued);
    m_holds.fill(false);
    m_ready.fill(0);
    flush();
}

const SndStreamPiece* SndStreamQueue::next(int channel)
{
    const auto i = std::size_t(channel);
    m_holds[i] = m_taken[i] < m_queued;
    if (!m_holds[i])
        return nullptr;
    const SndStreamPiece& piece = at(m_taken[i]++);
    m_ready[i] -= piece.samples;
    return &piece;
}

// All channels play in step, so only one of them reports.
void SndStreamQueue::report(int channel, int samples)
{
    if (channel == m_channels - 1)
        m_played += samples;
}

int SndStreamQueue::samplesReady(int channel) const
{
    return m_ready[channel];
}

void SndStreamQueue::flush()
{
    // If two channels have taken 4 and 3 pieces and both hold their last, `done` is min(3, 2) = 2,
    // so pieces 0 and 1 are released.
    std::uint64_t done = m_queued;
    for (std::size_t i = 0; i < std::size_t(m_channels); ++i)
        done = std::min(done, m_taken[i] - m_holds[i]);
    for (; m_released < done; ++m_released)
        m_hooks.release(at(m_released).chunk);
    if (const int played = std::exchange(m_played, 0))
        m_hooks.played(played);
}

void SND_flushStreamEvents()
{
    for (SndStreamQueue* const queue : s_queues)
        queue->flush();
}
