// Passes, interceptions and players who run with the ball.
#pragma once

#include "match/core/player.h"

// The ball has a new holder. Returns false if nothing was said.
bool COMMENTARY_sayBallWon(const MatchPlayer& player);
// While he keeps it for some time.
void COMMENTARY_sayPossessionPlay(const MatchPlayer& player);

// Returns who kicked or threw the ball before the player's own first touches.
PlayerRef COMMENTARY_lastToucherBefore(const MatchPlayer& player);

// Around the ball: all places within the distance, and farther ones from which the ball is seen within the
// angle of the direction from the team's own goal to it.
struct BallZone
{
    int feet, degrees;
};
// Returns the player of the team who is nearest to the ball in the zone.
PlayerRef COMMENTARY_findNearestOpponent(int team, std::array<PlayerRef, 2> excluded, BallZone zone);

// How the holder has just beaten an opponent.
enum class SkillMove : std::uint8_t
{
    none = 0,
    oneMoreAhead = 1, // an outfield player
    keeperAhead = 2,  // only the keeper
    nobodyAhead = 3,
    keeperBeaten = 4, // with a defender behind him
    keeperBeatenGoalFree = 5
};
SkillMove COMMENTARY_skillMoveKind(const MatchPlayer& player);
