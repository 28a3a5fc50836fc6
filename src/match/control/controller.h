// One of the 20 controllers that people can play with. Each steers one player at most.
#pragma once

#include "input/snapshot.h"
#include "match/core/refs.h"
#include "system/state_hash.h"

struct MatchController
{
    PlayerRef player;

    // What the pad said in this frame and in the last one.
    std::array<PadSnapshot, 2> snapshots;
    int current = 0; // which of the two is this frame's
    const PadSnapshot& now() const { return snapshots[current]; }
    const PadSnapshot& before() const { return snapshots[1 - current]; }

    // It never takes over a player of a locked line: 0 keepers, 1 defence, 2 midfield, 3 attack.
    std::array<bool, 4> lineLocks{};

    void addTo(StateHash& hash) const { hash.add(player, snapshots, current, lineLocks); }
};
