// Who stands where in the set play that is being played. It is filled at the restart's set-up and read by the
// set-piece tasks.
#pragma once

#include "ai/player/set_piece/play_format.h"
#include "system/state_hash.h"
#include "system/vector.h"

struct SetPiecePosition
{
    Vector3 point;
    float facing = 0;       // turns
    std::uint32_t move = 0; // the id of the sequence that the player has rehearsed
    bool mirrored = false;  // that sequence is played mirrored
    SetPlayRole role = SetPlayRole::any;
    int orderKey = 0;
    SpotKind kind = SpotKind::cornerStand;
    int spot = -1;      // the attacker and the defender of one spot are partners; -1 for no place
    bool first = false; // it is the spot's first element

    void addTo(StateHash& hash) const
    {
        hash.add(point, facing, move, mirrored, role, orderKey, kind, spot, first);
    }
};

struct SetPieceState
{
    static constexpr int kNotKicked = -1;

    SetPlayEntry play;
    std::array<SetPiecePosition, 22> positions; // by player
    int kickCount = kNotKicked;                 // BallState::kickCount of the delivery

    void addTo(StateHash& hash) const
    {
        hash.add(play.kind, play.number, play.location, positions, kickCount);
    }
};
