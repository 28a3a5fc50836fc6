// Speaks about passes, interceptions and players who run with the ball.
#pragma once

#include "match/core/player.h"

// Called when another player has got the ball. Returns false if nothing was said.
bool COMMENTARY_sayBallWon(const MatchPlayer& player);
// Called while a player keeps the ball for some time.
void COMMENTARY_sayPossessionPlay(const MatchPlayer& player);

// Returns the player who last kicked or threw the ball, not counting this player's own first touches.
PlayerRef COMMENTARY_lastToucherBefore(const MatchPlayer& player);

// An area around the ball: all points within `distance`, and beyond it those that lie within an angle of the
// direction from the team's own goal to the ball.
struct BallZone
{
    int feet, degrees;
};
// Returns the player of this team who is nearest to the ball within the zone.
PlayerRef COMMENTARY_findNearestOpponent(int team, std::array<PlayerRef, 2> excluded, BallZone zone);

// How the player with the ball has just got past an opponent.
enum class SkillMove : std::uint8_t
{
    none = 0,
    oneMoreAhead = 1, // one outfield player is still ahead
    keeperAhead = 2,  // only the keeper is ahead
    nobodyAhead = 3,
    keeperBeaten = 4, // the keeper is beaten, but a defender is behind him
    keeperBeatenGoalFree = 5
};
SkillMove COMMENTARY_skillMoveKind(const MatchPlayer& player);
