/*
 * Hands out pieces from the front of one block, first fit, and keeps their list at its end. Free
 * memory is simply what the list leaves uncovered, so freeing a piece means removing its entry.
 * One static heap serves the library, and opening it again forgets all pieces.
 */
#include "snd/core/heap.h"

SndHeap::SndHeap(std::span<std::byte> memory)
{
    void* begin = memory.data();
    std::size_t size = memory.size();
    if (!std::align(16, 16, begin, size))
        return;
    m_begin = static_cast<std::byte*>(begin);
    m_leastRoom = m_size = std::min(size, std::size_t(UINT32_MAX)) & ~std::size_t(15);
    m_listEnd = reinterpret_cast<Piece*>(m_begin + m_size);
}

void* SndHeap::take(std::size_t size)
{
    // Also keeps the rounding below from overflowing.
    if (size > m_size)
        return nullptr;
    size = std::max<std::size_t>((size + 15) & ~std::size_t(15), 16);

    const auto endOf = [&](std::size_t i) { return i ? piece(i - 1).offset + piece(i - 1).size : 0u; };
    const std::size_t list = (m_pieces + 1) * sizeof(Piece); // with the new one
    // The list needs room for one more entry even if the piece fits into a gap.
    if (endOf(m_pieces) + list > m_size)
        return nullptr;
    std::size_t place = 0;
    // With pieces at 0..32 and 48..64, a request for 20 bytes is rounded to 32, passes over the
    // 16-byte gap and gets offset 64.
    while (place < m_pieces && piece(place).offset - endOf(place) < size)
        ++place;
    const std::uint32_t offset = endOf(place);
    if (offset + size + list > m_size)
        return nullptr;

    // Later entries lie at lower addresses, so making room moves them down by one.
    std::copy(&piece(m_pieces) + 1, &piece(place) + 1, &piece(m_pieces));
    piece(place) = {offset, std::uint32_t(size)};
    ++m_pieces;
    m_leastRoom = std::min(m_leastRoom, m_size - list - endOf(m_pieces));
    return m_begin + offset;
}

void SndHeap::give(void* block)
{
    for (std::size_t i = 0; i < m_pieces; ++i)
        if (m_begin + piece(i).offset == block)
        {
            --m_pieces;
            std::copy_backward(&piece(m_pieces), &piece(i), &piece(i) + 1);
            return;
        }
}

int SndHeap::peakUse() const
{
    return m_size ? int((m_size - m_leastRoom) * 100 / m_size) : 0;
}

static SndHeap s_heap;

void SND_heapOpen(std::span<std::byte> memory)
{
    s_heap = SndHeap(memory);
}

void* SND_heapAlloc(std::size_t size)
{
    return s_heap.take(size);
}

void SND_heapFree(void* block)
{
    s_heap.give(block);
}

int SND_heapPeakUse()
{
    return s_heap.peakUse();
}
