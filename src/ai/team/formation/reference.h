// The point that each side lays its formation round. Mostly it is where the ball is or will be; for a
// keeper's kick and a free kick it is where play is expected to go on.
#pragma once

#include "match/core/state.h"
#include "system/state_hash.h"

struct FormationReference
{
    PlayerRef player;              // who has the ball, or will
    std::array<Vector3, 2> points; // by team
    Vector3 play;                  // where they last were while they followed the ball

    void addTo(StateHash& hash) const { hash.add(player, points, play); }
};

void TACTICS_updateReferencePoints(PlayState state);

// Whether a slot at the point is right where play is: 1 within a foot of it, else 0.
float TACTICS_slotWeightDepth(Vector3 point, float depth);  // play taken as in the middle, at that depth
float TACTICS_slotWeightLateral(Vector3 point, float sign); // as a quarter nearer to the middle
float TACTICS_slotWeightMean(Vector3 point, float depth);
enum class SlotWeight : std::uint8_t
{
    depth,
    mean,
    lateral
};
float TACTICS_slotWeight(SlotWeight kind, Vector3 point, float depth);
