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
    float approach = 0; // in turns, from 0 (from behind) to 0.5; the larger it is, the less likely a card
};

inline TackleMove TACKLE_getMove(const MatchPlayer& player)
{
    const TackleAttempt attempt = player.tackle.attempt;
    const bool slides = attempt == TackleAttempt::slide || attempt == TackleAttempt::strip;
    return {.kind = slides                            ? TackleMoveKind::sliding
                    : attempt == TackleAttempt::lunge ? TackleMoveKind::lunging
                                                      : TackleMoveKind::standing,
            .hard = attempt == TackleAttempt::hard,
            .approach = player.tackle.approachBearing};
}
