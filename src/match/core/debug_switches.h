// Settings that take players out of the game, so that a developer can watch one task. Read at match entry.
#pragma once

#include "system/state_hash.h"

struct DebugSwitches
{
    static constexpr int kWatchedSlot = 6;

    bool singlePlayer = false; // DEBUG_TASK: only the home team's watched player stays on the pitch
    bool oneOnOne = false;     // ONE_ON_ONE: in open play only the keepers and the two watched players move
    bool freeKickOff = false;  // DEBUG_TEST: humans may leave their half before a kick-off
    int frozenTeams = 0;       // STUPID_TEAM: bit 0 the home team, bit 1 the away team

    bool isFrozen(int team) const { return frozenTeams & 1 << team; }

    void addTo(StateHash& hash) const { hash.add(singlePlayer, oneOnOne, freeKickOff, frozenTeams); }
};
