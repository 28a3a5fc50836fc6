// Who gets to the ball first: races to a point, and the search for a player who can cut out a pass. The
// reception task asks in every frame of a pass. Times are in frames, speeds in units a frame.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

// Returns the time that the player needs to turn and run to the point, at no more than `speedCap`.
float PLAYER_timeToReachPoint(const MatchPlayer& player, Vector3 point, float speedCap);

// Returns the player who should go for the pass in flight instead of its receiver, if any. Opponents of the
// receiver are searched, and now and then during a long pass his team-mates.
PlayerRef ASSIST_getPendingReceiver();
// Returns the team's player who can cut out the pass in flight soonest. Sets MatchState::interceptedReceiver.
PlayerRef ASSIST_predictInterceptor(const MatchTeam& team);

// Returns the point moved to two yards inside the lines if need be, or nothing if it lies well off the pitch.
std::optional<Vector3> ASSIST_playablePoint(Vector3 point);
// Returns who reaches the point first, of either side but not the player himself. His side is favoured.
PlayerRef ASSIST_findReceiverNearPoint(const MatchPlayer& player, Vector3 point);
// Returns the player's outfield opponent who is at the point first, unless he is 10 frames or more too late.
PlayerRef ASSIST_findFastestOpponent(const MatchPlayer& player, Vector3 point, float frames);

enum class OpponentHandicap : bool
{
    no,
    yes // FORCE_TEAMMATE_ADVANTAGE counts against them
};
// Returns the player of either side who is nearest to the point, other than `player` and the opposing keeper.
// Returns none for a point well off the pitch.
PlayerRef ASSIST_forceTeammateAdvantage(PlayerRef player, Vector3 point, OpponentHandicap handicap);
