/*
 * Serves memory from one static array. A request takes the first block on its size class's free
 * list, or else cuts a new one from the unused end. The header in front of a block keeps its
 * class, so that Free finds the right list. Blocks are not split or joined, so a freed block
 * serves only its own class again.
 */
#include "qvgl/anim/pool.h"

#include "qvgl/object/debug_print.h"

namespace QVGLAnim
{

namespace
{

constexpr std::size_t kPoolSize = 512 << 10, kUnit = 16, kLargestBlock = 4096;

struct alignas(kUnit) BlockHeader
{
    std::size_t units; // the size of the block that follows
    BlockHeader* nextFree;
};

alignas(kUnit) std::array<std::byte, kPoolSize> s_pool;
std::size_t s_used = 0;
std::array<BlockHeader*, kLargestBlock / kUnit + 1> s_freeLists{};

} // namespace

void* Alloc(std::size_t bytes)
{
    // 20 bytes make 2 units and, with the header, take 48 bytes of the pool.
    const std::size_t units = (bytes + kUnit - 1) / kUnit, length = sizeof(BlockHeader) + units * kUnit;
    BlockHeader* block = bytes <= kLargestBlock ? s_freeLists[units] : nullptr;
    if (block)
        s_freeLists[units] = block->nextFree;
    else if (bytes <= kLargestBlock && length <= PoolFree())
    {
        block = new (&s_pool[s_used]) BlockHeader{units, nullptr};
        s_used += length;
    }
    else
        QVGL::DebugPrintf(0, "QVGLAnim - no room for a block of %d bytes\n", int(bytes));
    return block ? block + 1 : nullptr;
}

void Free(void* memory)
{
    if (!memory)
        return;
    BlockHeader* block = static_cast<BlockHeader*>(memory) - 1;
    block->nextFree = std::exchange(s_freeLists[block->units], block);
}

std::size_t PoolUsed()
{
    return s_used;
}

std::size_t PoolFree()
{
    return kPoolSize - s_used;
}

} // namespace QVGLAnim
