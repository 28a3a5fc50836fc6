// The block of memory in which a player's current task keeps its own variables. Each task lays out a plain
// struct in it (see AITASK_data). Assigning {} zeroes the block.
#pragma once

#include "system/state_hash.h"

#include <array>
#include <cstddef>

class TaskScratch
{
public:
    static constexpr std::size_t kBytes = 420;

    // T must hold no pointers: its bytes are hashed.
    template<class T>
    T& as()
    {
        static_assert(std::is_trivially_copyable_v<T> && sizeof(T) <= kBytes && alignof(T) <= 8);
        m_clearPadding = [](Bytes& bytes) { __builtin_clear_padding(reinterpret_cast<T*>(bytes.data())); };
        return *reinterpret_cast<T*>(m_bytes.data());
    }
    template<class T>
    const T& as() const
    {
        static_assert(std::is_trivially_copyable_v<T> && sizeof(T) <= kBytes && alignof(T) <= 8);
        return *reinterpret_cast<const T*>(m_bytes.data());
    }

    void addTo(StateHash& hash) const
    {
        alignas(8) Bytes bytes = m_bytes;
        if (m_clearPadding)
            m_clearPadding(bytes);
        hash.add(std::bit_cast<std::array<std::uint32_t, kBytes / 4>>(bytes));
    }

private:
    using Bytes = std::array<std::byte, kBytes>;

    alignas(8) Bytes m_bytes{};
    // Assigning a whole struct may copy undefined padding, which must stay out of the hash. This zeroes the
    // padding of the type that was last written.
    void (*m_clearPadding)(Bytes&) = nullptr;
};
