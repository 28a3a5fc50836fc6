// The move with which a player last tackled, as the referee judges it.
#pragma once

#include "match/core/player.h"

enum class TackleMoveKind : std::uint8_t
{
    standing,
    sliding,
    lunging
};

struct TackleMove
{
    TackleMoveKind kind = TackleMoveKind::standing;
    bool hard = false;
    float speedDifference = 0; // between tackler and victim; the larger it is, the less likely a card
};

// Stand-in: waits for the tackles.
inline TackleMove TACKLE_getMove(const MatchPlayer&)
{
    return {};
}
