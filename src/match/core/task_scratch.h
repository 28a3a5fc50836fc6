// The block of memory in which a player's current task keeps its own variables. Each task lays out a plain
// struct in it (see AITASK_data). Assigning {} zeroes the block.
#pragma once

#include "system/state_hash.h"

#include <array>
#include <bit>
#include <cstddef>
#include <optional>

// A value that a task's struct may lack, in place of std::optional, which leaves the bytes of a missing value
// undefined. Here they are those of T{}.
template<class T>
class ScratchOptional
{
public:
    constexpr ScratchOptional() = default;
    constexpr ScratchOptional(std::optional<T> value)
        : m_value(value.value_or(T{})), m_hasValue(value.has_value())
    {
    }
    constexpr ScratchOptional(T value) : m_value(value), m_hasValue(true) {}

    explicit operator bool() const { return m_hasValue; }
    const T& operator*() const { return m_value; }
    operator std::optional<T>() const { return m_hasValue ? std::optional(m_value) : std::nullopt; }

private:
    T m_value{};
    bool m_hasValue = false;
};

class TaskScratch
{
public:
    static constexpr std::size_t kBytes = 420;

    template<class T>
    T& as()
    {
        static_assert(fits<T>());
        m_clearPadding = [](Bytes& bytes) { __builtin_clear_padding(reinterpret_cast<T*>(bytes.data())); };
        return *reinterpret_cast<T*>(m_bytes.data());
    }
    template<class T>
    const T& as() const
    {
        static_assert(fits<T>());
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

    // T's bytes are hashed, so each must have a value, and the same one in every run. The cast doesn't
    // compile for a type with a pointer, or with a union, such as that in std::optional.
    template<class T>
    static constexpr bool fits()
    {
        static_cast<void>(std::bit_cast<std::array<std::byte, sizeof(T)>>(T{}));
        return std::is_trivially_copyable_v<T> && sizeof(T) <= kBytes && alignof(T) <= 8;
    }

    alignas(8) Bytes m_bytes{};
    // Assigning a whole struct may copy undefined padding, which must stay out of the hash. This zeroes the
    // padding of the type that was last written.
    void (*m_clearPadding)(Bytes&) = nullptr;
};
