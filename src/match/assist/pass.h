// A human's ground passes. The buttons call these with the controlled player; they guess whom he means from
// the stick and plan the kick. Directions are in turns.
#pragma once

#include "match/assist/lanes.h"

#include <optional>

enum class PassMode : std::uint8_t
{
    plain,
    widened // the receiver is sought in a wider but shorter cone
};

// Passes to the team-mate who best fits the stick, or else into space. If the ball would roll off the pitch
// there, it goes to somebody farther inwards.
void ASSIST_chooseUserPassTarget(MatchPlayer& player, PassMode mode);
void ASSIST_smartPass(MatchPlayer& player); // the same, widened
// Passes along the stick, as far as the power gauge says.
void ASSIST_groundPass(MatchPlayer& player);

// Returns the team-mate who best fits the direction. A `shortPass` has a shorter range.
std::optional<PassLaneRecord> ASSIST_findSmartPassReceiver(const MatchPlayer& passer, float direction,
                                                           bool shortPass, PassMode mode);

// How far a pass to nobody goes and how long it takes, by its power from 0 to 1.
struct PassScale
{
    PassScale(); // reads the settings

    float shortest, extraLength;
    float quickest, extraFrames;

    float length(float power) const { return shortest + power * extraLength; }
    int frames(float power) const { return int(quickest + power * extraFrames); }
};
// Plans a pass to nobody, which is played more softly if it would roll off the pitch. The power is from 0
// to 1.
void ASSIST_passIntoSpace(MatchPlayer& player, float power, float direction);
