// Fixed pools for the objects of the plane. `new` takes an object from the pool of its class, without
// touching the heap, and gives null when the pool is full; `delete` returns it. For one thread only.
#pragma once

#include <algorithm>
#include <cstddef>
#include <span>

namespace Geom2D
{

// A class derives from this to be created in a pool of its own.
template<class Object, std::size_t kCapacity>
class Pool
{
public:
    // Returns the first free slot, or null if there is none. A derived class without a pool of its own gets
    // null, too, because the slots are made for this class. noexcept makes `new` test for null before it
    // calls the constructor.
    static void* allocate(std::size_t size) noexcept
    {
        const auto slot = std::ranges::find(slots(), false, &Slot::isTaken);
        if (size != sizeof(Object) || slot == slots().end())
            return nullptr;
        slot->isTaken = true;
        return slot->object;
    }

    static void release(void* object) noexcept
    {
        for (Slot& slot : slots())
            if (slot.object == object)
                slot.isTaken = false;
    }

    static void* operator new(std::size_t size) noexcept { return allocate(size); }
    static void operator delete(void* object) noexcept { release(object); }

private:
    struct Slot;
    static std::span<Slot> slots();
};

template<class Object, std::size_t kCapacity>
struct Pool<Object, kCapacity>::Slot
{
    alignas(Object) std::byte object[sizeof(Object)];
    bool isTaken;
};

template<class Object, std::size_t kCapacity>
auto Pool<Object, kCapacity>::slots() -> std::span<Slot>
{
    static Slot slots[kCapacity];
    return slots;
}

} // namespace Geom2D
