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

// Returns the best and the worst places, from 0, in which `next.team` can finish. Elements 0 to 2 are the
// best ones if it wins, draws or loses its match against `next.opponent`: the smallest number of others that
// will have more points. Elements 3 to 5 are the worst ones: the largest number of others that can have as
// many points or more. `points` are the teams' present points, by slot, and `later` are the group's matches
// that are still to be played besides this one. If there are more than eight of those, a place that is out of
// reach may still count as possible, but never the other way round.
std::array<int, 6> groupOutlook(std::span<const int> points, Pairing next, std::span<const Pairing> later);

} // namespace TM
