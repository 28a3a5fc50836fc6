#include "system/memory.h"

#include "platform/region.h"
#include "system/print.h"
#include "system/ref.h"

// A first, plain allocator: every block is a power of two and goes back to a list of its size.

static constexpr std::size_t kRegionSize = std::size_t(1) << 32;
static constexpr std::size_t kGuard = 64 * 1024;

struct BlockHeader
{
    std::uint32_t magic;
    std::uint32_t size;
    std::byte* start;
    std::uint64_t order;
    std::uint64_t unused;
};
static constexpr std::uint32_t kLive = 0x4B4C4256;

std::byte* MEM_region = nullptr;

static constinit std::mutex s_lock;
static std::byte* s_freeBlocks[33];
static std::size_t s_used = kGuard;
static MemOutOfMemory s_outOfMemory = nullptr;

static std::byte* takeBlock(int order)
{
    const std::lock_guard guard(s_lock);
    if (!MEM_region)
        MEM_region = PLATFORM_reserve(kRegionSize);
    if (std::byte* block = s_freeBlocks[order])
    {
        std::memcpy(&s_freeBlocks[order], block, sizeof block);
        return block;
    }
    const std::size_t size = std::size_t(1) << order;
    if (!MEM_region || size > kRegionSize - s_used)
        return nullptr;
    s_used += size;
    return MEM_region + s_used - size;
}

void* MEM_alloc(std::string_view tag, std::size_t size, std::uint32_t flags)
{
    return MEM_allocaligned(tag, size, 0, 0, flags);
}

void* MEM_allocaligned(std::string_view tag, std::size_t size, std::size_t alignment, std::size_t offset,
                       std::uint32_t flags)
{
    alignment = std::max<std::size_t>(alignment, flags & kMemSecondAlignment ? 128 : 16);
    const std::size_t room = size + alignment + sizeof(BlockHeader);
    std::byte* start = nullptr;
    int order = 0;
    if (size < kRegionSize && alignment < kRegionSize && room < kRegionSize)
    {
        order = std::bit_width(room - 1);
        start = takeBlock(order);
    }
    if (!start)
    {
        if (s_outOfMemory)
            s_outOfMemory(tag, size, flags);
        return nullptr;
    }
    auto address = reinterpret_cast<std::uintptr_t>(start) + sizeof(BlockHeader);
    address += -(address + offset) & (alignment - 1);
    auto* block = reinterpret_cast<std::byte*>(address);
    const BlockHeader header{kLive, std::uint32_t(size), start, std::uint64_t(order), 0};
    std::memcpy(block - sizeof header, &header, sizeof header);
    return block;
}

void* MEM_allocscoped(std::string_view scope, std::string_view name, std::size_t size, std::uint32_t flags,
                      std::size_t alignment, std::size_t offset)
{
    const std::string tag = scope.empty() ? std::string(name) : std::string(scope) + "::" + std::string(name);
    return MEM_allocaligned(tag, size, alignment, offset, flags);
}

static bool readHeader(const void* block, BlockHeader& header)
{
    if (!MEM_contains(block))
        return false;
    std::memcpy(&header, static_cast<const std::byte*>(block) - sizeof header, sizeof header);
    return header.magic == kLive;
}

void MEM_free(void* block)
{
    if (!block)
        return;
    BlockHeader header;
    if (!readHeader(block, header))
    {
        PRINT_message("MEM_free - %p is no live block\n", block);
        return;
    }
    std::memset(static_cast<std::byte*>(block) - sizeof header, 0, sizeof header);
    const std::lock_guard guard(s_lock);
    std::memcpy(header.start, &s_freeBlocks[header.order], sizeof header.start);
    s_freeBlocks[header.order] = header.start;
}

std::size_t MEM_getsize(const void* block)
{
    BlockHeader header;
    return readHeader(block, header) ? header.size : 0;
}

void MEM_setoutofmemory(MemOutOfMemory callback)
{
    s_outOfMemory = callback;
}

std::uint32_t MEM_offsetof(const void* address)
{
    if (!MEM_contains(address))
        ERROR_report("MEM_offsetof - %p is not in the memory region\n", address);
    return std::uint32_t(static_cast<const std::byte*>(address) - MEM_region);
}

void MEM_clear(void* destination, std::size_t bytes)
{
    std::memset(destination, 0, bytes);
}

void MEM_fillbytes(void* destination, std::uint8_t value, std::size_t bytes)
{
    std::memset(destination, value, bytes);
}

void MEM_copy(void* destination, const void* source, std::size_t bytes)
{
    std::memcpy(destination, source, bytes);
}

void MEM_move(void* destination, const void* source, std::size_t bytes)
{
    std::memmove(destination, source, bytes);
}
