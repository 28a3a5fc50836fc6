// The heap for objects that are created while sounds play. It manages one block supplied by the host, so that
// the mixing thread never calls the system's allocator. Callers hold the mixer lock.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

class SndHeap
{
public:
    SndHeap() = default;
    explicit SndHeap(std::span<std::byte> memory);

    void* take(std::size_t size); // aligned to 16; null if no gap is large enough
    void give(void* block);       // ignores blocks from elsewhere
    int peakUse() const;          // percent

private:
    // The list of allocated pieces, sorted by offset. It grows downwards from the end of the memory.
    struct Piece
    {
        std::uint32_t offset, size;
    };
    Piece& piece(std::size_t i) const { return m_listEnd[-1 - std::ptrdiff_t(i)]; }

    std::byte* m_begin = nullptr;
    Piece* m_listEnd = nullptr;
    std::size_t m_size = 0, m_pieces = 0;
    std::size_t m_leastRoom = 0; // the least free space that there has been after the last piece
};

// The library's own heap. It has no memory while the library is not running.
void SND_heapOpen(std::span<std::byte> memory);
void* SND_heapAlloc(std::size_t size);
void SND_heapFree(void* block);
int SND_heapPeakUse();
