// The slot positions: where each player stands when his task sends him nowhere else. In open play a slot is
// interpolated between its attacking and its defending position for the team's reference point. Restarts have
// positions of their own.
#pragma once

#include "ai/team/formation/formation.h"
#include "match/core/state.h"
#include "system/state_hash.h"

struct FormationSlots
{
    // By team and slot.
    std::array<SlotPositions, 2> positions{};
    std::array<std::array<float, MatchTeam::kPlayers>, 2> attackWeights{}; // 1 attacking, 0 defending
    std::array<Vector3, 2> builtFor{}; // the reference points that the positions were computed for

    void addTo(StateHash& hash) const { hash.add(positions, attackWeights, builtFor); }
};

// Recomputes the slots. It is called once a step, and with `force` when a restart is set up. Without `force`,
// most play states keep their slots for as long as the reference points do not move.
void FORMATION_buildSlots(PlayState state, bool force);
// Interpolates the slots again by `attackWeights`, for the unchanged reference points.
void FORMATION_blendSlots();
void FORMATION_kickOffSlots();
// Places one team in its attacking shape and the other in its defending shape.
void FORMATION_placeBoth(Vector3 homePoint, Vector3 awayPoint, int attackingTeam);
// Moves all slots to the centre spot and reloads the formations' names.
void FORMATION_clearAndLoadNames();

Vector3 FORMATION_slotPosition(const MatchPlayer& player); // as last computed
// Returns the player's position for this restart or for open play, moved back if it would be offside.
Vector3 FORMATION_slotTarget(const MatchPlayer& player, PlayState state);

// Scales the position's offset from `centre` by the two factors, keeping it at least six feet inside the
// touch lines.
Vector3 FORMATION_scaleToward(Vector3 centre, Vector3 position, float factorX, float factorZ);

// A team's outfield players, sorted by how near their slots are to the play (TACTICS_slotWeight at the given
// depth), the nearest first. The taker of the restart scores 0.
struct PlayerRanking
{
    std::array<PlayerRef, FormationData::kOutfield> players;
    std::array<float, FormationData::kOutfield> scores{};
    int scoring = 0; // the number of scores above 0
};
PlayerRanking FORMATION_rankPlayers(int team, float depth);
