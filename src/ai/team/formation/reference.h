// The reference point from which each team's slot positions are computed. Usually it is where the ball is or
// will arrive; for a goalkeeper's kick and for a free kick it is where play is expected to continue.
#pragma once

#include "match/core/state.h"
#include "system/state_hash.h"

struct FormationReference
{
    PlayerRef player;              // the player who has the ball or is about to receive it
    std::array<Vector3, 2> points; // by team
    Vector3 play;                  // the last reference point that followed the ball

    void addTo(StateHash& hash) const { hash.add(player, points, play); }
};

void TACTICS_updateReferencePoints(PlayState state);

// These rate how near a slot's position is to the play: 1 within a foot of it, else 0. The depth variant
// takes the play to be at x = 0 and the given z; the lateral variant moves the play's x a quarter of the way
// to the centre line.
float TACTICS_slotWeightDepth(Vector3 point, float depth);
float TACTICS_slotWeightLateral(Vector3 point, float sign);
float TACTICS_slotWeightMean(Vector3 point, float depth);
enum class SlotWeight : std::uint8_t
{
    depth,
    mean,
    lateral
};
float TACTICS_slotWeight(SlotWeight kind, Vector3 point, float depth);
