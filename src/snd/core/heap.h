// Memory for what comes and goes while sounds play: one block of the host's, so that the mixing thread never
// asks the system. Callers hold the mixer lock.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

class SndHeap
{
public:
    SndHeap() = default;
    explicit SndHeap(std::span<std::byte> memory);

    void* take(std::size_t size); // at a multiple of 16; null when no gap is long enough
    void give(void* block);       // what was not taken here is ignored
    int peakUse() const;          // percent

private:
    // The list lies at the memory's end and grows downwards, ordered by offset.
    struct Piece
    {
        std::uint32_t offset, size;
    };
    Piece& piece(std::size_t i) const { return m_listEnd[-1 - std::ptrdiff_t(i)]; }

    std::byte* m_begin = nullptr;
    Piece* m_listEnd = nullptr;
    std::size_t m_size = 0, m_pieces = 0;
    std::size_t m_leastRoom = 0; // ever left behind the last piece
};

// The library's own; empty while it does not run.
void SND_heapOpen(std::span<std::byte> memory);
void* SND_heapAlloc(std::size_t size);
void SND_heapFree(void* block);
int SND_heapPeakUse();
