// The places that a team can still reach in its group, as far as points decide them. The commentary tells
// from them who is through, who is out and what a goal would change.
#pragma once

#include <array>
#include <cstddef>
#include <span>

namespace TM
{

// Two teams that meet, as slots of their group.
struct Pairing
{
    std::size_t team, opponent;
};

// Returns how many others can finish above `next.team`, which is about to play `next.opponent`. Elements 0 to
// 2: how many will at least have more points in the end, if the team wins, draws or loses this match.
// Elements 3 to 5: how many will at most have as many points, or more. `points` are the teams' present
// points, by slot, and `later` are the group's matches after this one. With more than eight of those, an
// outcome that has become impossible may still count as possible, but never the other way round.
std::array<int, 6> groupOutlook(std::span<const int> points, Pairing next, std::span<const Pairing> later);

} // namespace TM
