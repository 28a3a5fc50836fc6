// Where everybody stands when nothing else moves him. In open play a slot lies between its attacking and its
// defending place for the side's reference point; restarts have places of their own.
#pragma once

#include "ai/team/formation/formation.h"
#include "match/core/state.h"
#include "system/state_hash.h"

struct FormationSlots
{
    // By team and slot.
    std::array<SlotPositions, 2> positions{};
    std::array<std::array<float, MatchTeam::kPlayers>, 2> attackWeights{}; // 1 attacking, 0 defending
    std::array<Vector3, 2> builtFor{};                                     // reference points

    void addTo(StateHash& hash) const { hash.add(positions, attackWeights, builtFor); }
};

// Once a step, and with `force` for a restart that is set up. Unless forced, most states keep their slots
// while the reference points rest.
void FORMATION_buildSlots(PlayState state, bool force);
void FORMATION_blendSlots(); // at the reference points that they were built for, by the weights
void FORMATION_kickOffSlots();
void FORMATION_placeBoth(Vector3 homePoint, Vector3 awayPoint, int attackingTeam); // each in one shape
void FORMATION_clearAndLoadNames(); // all slots to the centre spot, and the formations' names anew

Vector3 FORMATION_slotPosition(const MatchPlayer& player); // as it was built
// His place at that restart or in open play, onside.
Vector3 FORMATION_slotTarget(const MatchPlayer& player, PlayState state);

// Part of the way from the centre to the position, and no nearer than six feet to a touch line.
Vector3 FORMATION_scaleToward(Vector3 centre, Vector3 position, float factorX, float factorZ);

// A side's outfield players by how near their slots are to play (TACTICS_slotWeight, for that depth), the
// nearest first. Who takes the restart scores 0.
struct PlayerRanking
{
    std::array<PlayerRef, FormationData::kOutfield> players;
    std::array<float, FormationData::kOutfield> scores{};
    int scoring = 0; // how many have more than 0
};
PlayerRanking FORMATION_rankPlayers(int team, float depth);
