// The pieces of a stream on their way to its voices: whoever reads the stream queues them, the voices take
// them in the mixing thread. What comes back, played samples and chunks that are done with, waits until the
// mixer has finished a block. Callers hold the mixer lock.
#pragma once

#include "snd/codec/header.h"

#include <functional>

struct SndStreamPiece
{
    std::byte* chunk = nullptr; // given back once every channel has played it
    int samples = 0;
    bool continues = false; // packed with the state of the piece before
    std::array<std::span<const std::byte>, kSndChannels> data{};
};

class SndStreamQueue
{
public:
    struct Hooks
    {
        std::function<void(std::byte* chunk)> release;
        std::function<void(int samples)> played;
    };
    SndStreamQueue(std::size_t pieces, int channels, Hooks hooks);
    ~SndStreamQueue();
    SndStreamQueue(const SndStreamQueue&) = delete;
    SndStreamQueue& operator=(const SndStreamQueue&) = delete;

    std::size_t free() const { return m_ring.size() - std::size_t(m_queued - m_released); }
    bool queue(const SndStreamPiece& piece); // false when all places are taken
    // Gives back every chunk. The stream's voices have been stopped.
    void clear();

    // For the source of a channel: what it took last is done with; the next piece, or null.
    const SndStreamPiece* next(int channel);
    void report(int channel, int samples); // played since the last report
    int samplesReady(int channel) const;   // not taken yet

    // Calls the hooks for all that has come back.
    void flush();

private:
    const SndStreamPiece& at(std::uint64_t number) const { return m_ring[number % m_ring.size()]; }

    std::vector<SndStreamPiece> m_ring;
    const int m_channels;
    const Hooks m_hooks;
    std::uint64_t m_queued = 0, m_released = 0;        // pieces ever
    std::array<std::uint64_t, kSndChannels> m_taken{}; // by each channel
    std::array<bool, kSndChannels> m_holds{};          // the last that it took
    std::array<int, kSndChannels> m_ready{};
    int m_played = 0;
};

// Of all streams, after each block that was mixed.
void SND_flushStreamEvents();
