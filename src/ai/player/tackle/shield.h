// Shielding (Task::shield): the holder keeps his body between the ball and an opponent, who leans on him and
// tries to poke the ball away. Both players run the same task, each in his own mode.
#pragma once

#include "match/core/player.h"

enum class ShieldMode : std::uint8_t
{
    holder,
    challenger
};

// Switches the player to shielding and runs its first frame. A holder becomes the ball's possessor.
void AI_startShield(MatchPlayer& player, ShieldMode mode);
// Tells whether the player is in the shielding task as the ball's holder.
bool AI_isShieldHolder(const MatchPlayer& player);
// Tells whether the player is passing out of a duel, in Task::shield or Task::jostleTest.
bool AI_isPassingFromShield(const MatchPlayer& player);
// Records the human holder's stick, and starts the shield move that its recent directions ask for.
void AI_shieldTurnFromStick(MatchPlayer& player);
// Returns where the ball lies at the touch of the trap that a player makes with an opponent at his back.
Vector3 AI_getShieldTrapPoint(const MatchPlayer& player);
// The ground pass of a player in Task::shield or Task::jostleTest. The ball is to be at the target after that
// many frames; the receiver may be none. Returns false if the player has gone back to the reception task
// instead, where the caller may plan the pass as usual.
bool AI_startShieldPass(MatchPlayer& holder, Vector3 target, int frames, PlayerRef receiver);
