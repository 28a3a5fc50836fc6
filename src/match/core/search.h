// Searches for the player of a team who is nearest to something. Of two who are equally near, the one earlier
// in the team's list wins.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

// Which players a search skips. Players with kPlayerExcluded are always skipped.
struct Passing
{
    PlayerRef except;           // this player
    int position = kNoPosition; // the player in this line-up position
    bool unavailable = true;    // players who are injured or leaving
    bool controlled = false;    // players controlled by a human
    bool busy = false;          // players whose task keeps them out of play, and the last restart's taker
};

struct NearestPlayer
{
    PlayerRef player;
    float distance = 0;

    operator PlayerRef() const { return player; }
    explicit operator bool() const { return bool(player); }
};

NearestPlayer TEAM_findNearestPlayer(int team, Vector3 point, Passing passing = {});
// Measures from each player's move target instead of his position.
NearestPlayer TEAM_findNearestByMoveTarget(int team, Vector3 point, Passing passing = {});
// These compare z only. The second returns the second-nearest player.
PlayerRef TEAM_findNearestInDepth(int team, float z, Passing passing = {});
PlayerRef TEAM_findNearestInDepthExcept(int team, float z, Passing passing = {});
// Players more than 96 units from the point count only if they are on their own goal's side of the ball.
NearestPlayer TEAM_findNearestOnGoalSide(int team, Vector3 point, Passing passing = {});
// Returns the player nearest to the ball. Those more than 96 units away count only if they face within 60
// degrees of the direction from their own goal to the ball.
PlayerRef TEAM_findBestChaser(int team, Passing passing);

PlayerRef TEAM_getGoalkeeper(int team);
bool TEAM_hasFlaggedPlayer(int team); // some player has kPlayerNotInPlace set
PlayerRef TEAM_findPlayerById(int team, int playerId);
// Returns the slots that these players have now, in the given order. Whoever was replaced gets one of the
// slots that remain.
std::array<int, MatchTeam::kPlayers> TEAM_findSlots(int team,
                                                    const std::array<int, MatchTeam::kPlayers>& playerIds);
