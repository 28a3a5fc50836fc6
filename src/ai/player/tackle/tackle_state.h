// What the match remembers about challenges for the ball from one task to the next.
#pragma once

#include "match/core/refs.h"

// The kind of a tackle attempt. The referee reads it from the contact report.
enum class TackleAttempt : std::uint8_t
{
    plain = 0, // never draws a card
    slide = 1,
    hard = 2,
    lunge = 3,
    strip = 4 // a goalkeeper's dive at the feet of an attacker
};

struct PlayerTackleState
{
    static constexpr int kLongAgo = -1000;

    TackleAttempt attempt = TackleAttempt::plain; // the last one
    PlayerRef target;                             // of the last attempt
    int nextAttemptFrame = 0;                     // a computer player starts no slide before it
    int lastLungeFrame = kLongAgo;                // of his last conservative tackle
    // The angle between his last slide and the ball holder's facing, in turns: 0 from behind, 0.5 head-on.
    float approachBearing = 0;
    bool live = false;    // his conservative tackle may still knock its target down
    PlayerRef challenger; // the opponent who contains him in organic defence

    void addTo(StateHash& hash) const
    {
        hash.add(attempt, target, nextAttemptFrame, lastLungeFrame, approachBearing, live, challenger);
    }
};

struct ContestState
{
    int lastTacticalFoulFrame = 0; // of either team
    int lastBodyHitFrame = -600;   // in which the ball last rebounded from a player

    void addTo(StateHash& hash) const { hash.add(lastTacticalFoulFrame, lastBodyHitFrame); }
};
