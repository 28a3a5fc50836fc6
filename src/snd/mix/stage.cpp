/*
 * Keeps a voice's stages as a linked list sorted by order; the chain owns them, and the links
 * between them are plain pointers.
 */
#include "snd/mix/stage.h"

#include "snd/core/heap.h"

void* SndStage::operator new(std::size_t size) noexcept
{
    return SND_heapAlloc(size);
}

void SndStage::operator delete(void* stage)
{
    SND_heapFree(stage);
}

void SndChain::insert(std::unique_ptr<SndStage> stage)
{
    SndStage** place = &m_first;
    while (*place && (*place)->order < stage->order)
        place = &(*place)->upstream;
    stage->upstream = *place;
    *place = stage.release();
}

void SndChain::remove(SndStage* stage)
{
    SndStage** place = &m_first;
    // The stage must be in this chain, as the search has no other end.
    while (*place != stage)
        place = &(*place)->upstream;
    *place = stage->upstream;
    delete stage;
}

void SndChain::clear()
{
    while (m_first)
        remove(m_first);
}
