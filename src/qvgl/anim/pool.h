// The animation layer's memory pool. Channels are made and destroyed all the time during play, so they and
// their decode buffers come from one fixed block, with a free list for each size class of 16 bytes.
#pragma once

#include <cstddef>
#include <memory>
#include <type_traits>

namespace QVGLAnim
{

// Returns a block aligned to 16 bytes. Returns null, with a message, if the pool is used up or the size
// exceeds 4,096 bytes.
void* Alloc(std::size_t bytes);
// Puts a block on the free list of its size class. Null is ignored.
void Free(void* block);

// Return how many of the pool's bytes have been handed out so far (freed blocks included), and how many not.
std::size_t PoolUsed();
std::size_t PoolFree();

// An array in a pool block. It converts to false if the pool had no room.
template<class T>
class PoolArray
{
    static_assert(std::is_trivially_destructible_v<T>);

public:
    explicit PoolArray(std::size_t count) : m_items(static_cast<T*>(Alloc(count * sizeof(T))))
    {
        if (m_items)
            std::uninitialized_value_construct_n(m_items.get(), count);
    }
    explicit operator bool() const { return bool(m_items); }
    T* data() const { return m_items.get(); }
    T& operator[](std::size_t index) const { return m_items.get()[index]; }

private:
    struct Release
    {
        void operator()(T* items) const { Free(items); }
    };
    std::unique_ptr<T, Release> m_items;
};

} // namespace QVGLAnim
