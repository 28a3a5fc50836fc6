// Chooses the feint, cut or nutmeg that a dribbler plays, by his skill, the turn that he wants and where the
// opponents stand. The dribble node plays the result; the team AI asks whether there is one.
#pragma once

#include "ai/player/receive/feints.h"

namespace Animation
{

struct BallControlChoice
{
    const Feint* feint = nullptr; // null if none fits
    PlayerRef opponent;           // whom it is played against; none for a fallback
};

// `turn` is the wanted change of direction. A human who asks for a fake shot as `kind` gets one. With
// `fallback` the choice is widened when no feint of the player's level fits an opponent.
BallControlChoice ANIM_chooseBallControlMove(const MatchPlayer& player, float turn, bool fallback,
                                             FeintId kind = FeintId::none);
// Returns the plain cut that needs no opponent, or null if the bank lacks it.
const Sequence* ANIM_fakeCutGroup(const MatchPlayer& player, float turn);
// Returns where the defender's part of the feint would begin if the dribbler started his part now.
Vector3 ANIM_getOpponentSpot(const MatchPlayer& player, const Feint& feint);

// Where a player stands, as seen by his attacking team.
enum class AttackZone
{
    ownHalf,
    centre,
    rightWing,
    leftWing,
    beforeGoal,
    leftCorner,
    rightCorner
};
AttackZone ANIM_pitchZone(const MatchPlayer& player);

} // namespace Animation
