// A checksum of simulation state, taken field by field, so that padding and addresses never enter it.
// A struct joins by naming its fields in a member function that stands directly below them:
//
//     struct Wall
//     {
//         std::array<Vector3, 3> points;
//         PlayerRef leader;
//
//         void addTo(StateHash& hash) const { hash.add(points, leader); }
//     };
#pragma once

#include "system/quaternion.h"
#include "system/vector.h"

#include <bit>
#include <cstdint>
#include <optional>
#include <ranges>
#include <type_traits>

class StateHash
{
public:
    // Adds numbers, enums, vectors, quaternions, structs with addTo(), and ranges and optionals of these.
    template<class... Values>
    void add(const Values&... values)
    {
        (mix(values), ...);
    }
    std::uint64_t result() const { return m_sum; }

private:
    static constexpr std::uint64_t kMultiplier = 0x9E3779B97F4A7C15;

    void mixWord(std::uint64_t word)
    {
        m_sum = (m_sum ^ word) * kMultiplier;
        m_sum ^= m_sum >> 32;
    }

    // Adding 0 turns -0 into +0, so that both have the same hash.
    void mix(float value) { mixWord(std::bit_cast<std::uint32_t>(value + 0.0f)); }
    void mix(double value) { mixWord(std::bit_cast<std::uint64_t>(value + 0.0)); }
    void mix(Vector3 v) { add(v.x, v.y, v.z); }
    void mix(Quaternion q) { add(q.x, q.y, q.z, q.w); }

    template<class T>
    void mix(const std::optional<T>& value)
    {
        mixWord(value.has_value());
        if (value)
            mix(*value);
    }

    template<class T>
    void mix(const T& value)
    {
        if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
            mixWord(std::uint64_t(value));
        else if constexpr (requires { value.addTo(*this); })
            value.addTo(*this);
        else
        {
            static_assert(std::ranges::range<T>, "give this type a member addTo(StateHash&) const");
            for (const auto& element : value)
                mix(element);
        }
    }

    std::uint64_t m_sum = kMultiplier;
};
