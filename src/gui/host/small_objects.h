// The movie player's memory. It allocates and frees great numbers of small objects, so these come from free
// lists in one block. Larger ones, and those whose size class is exhausted, come from the main arena and are
// tracked, so that whatever the player has not freed goes with the allocator.
#pragma once

#include <array>
#include <cstddef>
#include <unordered_set>

namespace GUI
{

class SmallObjAllocator
{
public:
    SmallObjAllocator();
    ~SmallObjAllocator();
    SmallObjAllocator(const SmallObjAllocator&) = delete;

    void* allocate(std::size_t size); // aligned to 16 bytes; null if there is no room
    void free(void* block);           // null is ignored
    std::size_t blocksInUse() const { return m_inUse; }

private:
    static constexpr std::size_t kGranule = 16, kClasses = 8, kBytesPerClass = 512 * 1024;

    struct SizeClass
    {
        void* firstFree = nullptr; // a free block holds the address of the next one
        std::size_t carved = 0;    // size of the part that has been handed out at least once, in bytes
    };

    std::byte* m_pool;
    std::array<SizeClass, kClasses> m_classes;
    std::unordered_set<void*> m_tracked;
    std::size_t m_inUse = 0;
};

} // namespace GUI
