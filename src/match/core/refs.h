// Players, teams and controllers are referred to by index, never by address, so that a match can be hashed. A
// ref is used like a pointer: `if (holder) holder->team->opponent`, and can be compared with an object: `if
// (holder == player)`. The default value is "none". Code that dereferences one must include match.h.
#pragma once

#include "system/assert.h"
#include "system/state_hash.h"

#include <cstddef>
#include <cstdint>

struct MatchPlayer;
struct MatchTeam;
struct MatchController;

// Returns the first element of the match's array of this type.
template<class T>
T* MATCH_first();

template<class T>
class MatchRef
{
public:
    constexpr MatchRef() = default;
    constexpr MatchRef(std::nullptr_t) {}
    MatchRef(const T& target) : m_numberPlusOne(std::int8_t(&target - MATCH_first<T>() + 1)) {}
    static constexpr MatchRef fromNumber(int number)
    {
        MatchRef ref;
        ref.m_numberPlusOne = std::int8_t(number + 1);
        return ref;
    }

    constexpr int number() const { return m_numberPlusOne - 1; } // from 0; -1 is none
    constexpr explicit operator bool() const { return m_numberPlusOne > 0; }
    T& operator*() const
    {
        VORN_ASSERT(m_numberPlusOne > 0);
        return MATCH_first<T>()[number()];
    }
    T* operator->() const { return &**this; }
    friend constexpr bool operator==(MatchRef, MatchRef) = default;

    void addTo(StateHash& hash) const { hash.add(number()); }

private:
    std::int8_t m_numberPlusOne = 0; // so that a zeroed block, such as a task's scratch block, names nobody
};

// Stands where a team index (0 or 1) is expected and neither team is meant.
inline constexpr int kNeitherTeam = 2;

using PlayerRef = MatchRef<MatchPlayer>;         // 0..10 of team 0, then 11..21 of team 1
using TeamRef = MatchRef<MatchTeam>;             // 0, 1
using ControllerRef = MatchRef<MatchController>; // 0..19
