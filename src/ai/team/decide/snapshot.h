// How the player on the ball sees the pitch: the offsets of all players and the way to the goal. The tactics
// take a snapshot in every frame of open play; the decisions, the pass assistance and the rules read it.
#pragma once

#include "ai/team/decide/state.h"
#include "match/core/player.h"

void CPUAI_takeSnapshot(const MatchPlayer& holder);
// Returns the snapshot, taking it first unless it is this player's of this frame.
const CpuSnapshot& CPUAI_snapshotOf(const MatchPlayer& holder);

// Describes a shot by this player from the point.
ShotLine AI_shotLineBlockers(const MatchPlayer& player, Vector3 point);
// Tells whether no outfield opponent stands between the point and the goal that the team attacks. A snapshot
// of this frame answers instead, if it is of a player of that team.
bool CPUAI_isShotLaneClear(const MatchTeam& team, Vector3 point);
