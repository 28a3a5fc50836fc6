#include "system/free_list.h"

void FREELIST_init(FreeList& list, std::span<std::byte> buffer, std::size_t blockSize)
{
    list.first = nullptr;
    blockSize = std::max(blockSize, sizeof list.first);
    // Adds the last block first, so that they are taken in the buffer's order.
    for (std::size_t blocks = buffer.size() / blockSize; blocks > 0; blocks--)
        FREELIST_return(list, &buffer[(blocks - 1) * blockSize]);
}

void* FREELIST_take(FreeList& list)
{
    std::byte* block = list.first;
    if (block)
        std::memcpy(&list.first, block, sizeof list.first);
    return block;
}

void FREELIST_return(FreeList& list, void* block)
{
    std::memcpy(block, &list.first, sizeof list.first);
    list.first = static_cast<std::byte*>(block);
}
