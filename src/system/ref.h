// Ref<T>: a 32-bit pointer into the memory region, for records that have the same layout in files and in
// memory. It holds the number of bytes from the region's start; 0 is null. It can only refer to memory from
// MEM_alloc().
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

// The region's start; null before the first allocation.
extern std::byte* MEM_region;

// Returns whether [address, address + size) lies in the region.
inline bool MEM_contains(const void* address, std::size_t size = 1)
{
    const auto offset = static_cast<std::uint64_t>(static_cast<const std::byte*>(address) - MEM_region);
    return MEM_region && offset != 0 && offset + size <= (std::uint64_t(1) << 32) && offset + size >= offset;
}

std::uint32_t MEM_offsetof(const void* address); // ends the program if the address lies outside the region

template<class T>
class Ref
{
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* target) : m_offset(target ? MEM_offsetof(target) : 0) {}
    // Makes a reference from an offset in the region.
    static Ref fromOffset(std::uint32_t offset)
    {
        Ref ref;
        ref.m_offset = offset;
        return ref;
    }

    T* get() const { return m_offset ? reinterpret_cast<T*>(MEM_region + m_offset) : nullptr; }
    std::uint32_t offset() const { return m_offset; }

    explicit operator bool() const { return m_offset != 0; }
    T* operator->() const { return get(); }
    std::add_lvalue_reference_t<T> operator*() const { return *get(); }
    template<class I>
    std::add_lvalue_reference_t<T> operator[](I index) const
    {
        return get()[index];
    }
    friend bool operator==(Ref a, Ref b) { return a.m_offset == b.m_offset; }

private:
    std::uint32_t m_offset = 0;
};

static_assert(sizeof(Ref<int>) == 4 && std::is_trivially_copyable_v<Ref<int>>);
