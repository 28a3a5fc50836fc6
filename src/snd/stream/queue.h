// The queue between a stream's reader and its voices, which take the pieces on the mixing thread.
// Notifications of played samples and finished chunks are deferred until the mixer has completed a block.
// Callers hold the mixer lock.
#pragma once

#include "snd/codec/header.h"

#include <functional>

struct SndStreamPiece
{
    std::byte* chunk = nullptr; // released when every channel has played the piece
    int samples = 0;
    bool continues = false; // decoding continues from the state of the previous piece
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
    bool queue(const SndStreamPiece& piece); // false if the queue is full
    // Releases every chunk. The stream's voices must have been stopped.
    void clear();
    void setChannels(int channels) { m_channels = channels; } // of an empty queue without voices

    // Called by a channel's source: marks its previous piece as finished, and returns the next one or null.
    const SndStreamPiece* next(int channel);
    void report(int channel, int samples); // counts samples played since the last report
    int samplesReady(int channel) const;   // in the pieces that the channel has not taken

    // Delivers the deferred notifications to the hooks.
    void flush();

private:
    const SndStreamPiece& at(std::uint64_t number) const { return m_ring[number % m_ring.size()]; }

    std::vector<SndStreamPiece> m_ring;
    int m_channels;
    const Hooks m_hooks;
    std::uint64_t m_queued = 0, m_released = 0;        // running totals of pieces
    std::array<std::uint64_t, kSndChannels> m_taken{}; // by each channel
    std::array<bool, kSndChannels> m_holds{}; // whether the channel still uses the last piece it took
    std::array<int, kSndChannels> m_ready{};
    int m_played = 0;
};

// Flushes the queues of all streams. The mixer calls this after each block.
void SND_flushStreamEvents();
