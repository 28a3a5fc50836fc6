// Who of a team is nearest to something. All walk the team in its order, so of two who are equally near the
// earlier one wins.
#pragma once

#include "match/core/player.h"

// Whom a search passes over; players with kPlayerExcluded always.
struct Passing
{
    PlayerRef except;           // this one
    int position = kNoPosition; // the player of this line-up position
    bool unavailable = true;    // the injured and those who leave
    bool controlled = false;    // those a human steers
    bool busy = false;          // those whose task takes them out of play, and the last restart's taker
};

struct NearestPlayer
{
    PlayerRef player;
    float distance = 0;

    operator PlayerRef() const { return player; }
    explicit operator bool() const { return bool(player); }
};

NearestPlayer TEAM_findNearestPlayer(int team, Vector3 point, Passing passing = {});
// By where they are going.
NearestPlayer TEAM_findNearestByMoveTarget(int team, Vector3 point, Passing passing = {});
// By the distance along the pitch alone; the second one passes over whom the first one finds.
PlayerRef TEAM_findNearestInDepth(int team, float z, Passing passing = {});
PlayerRef TEAM_findNearestInDepthExcept(int team, float z, Passing passing = {});
// Those far from the point count only when they stand on their own goal's side of the ball.
NearestPlayer TEAM_findNearestOnGoalSide(int team, Vector3 point, Passing passing = {});
// Nearest to the ball of those who can run to it without turning back from their own goal.
PlayerRef TEAM_findBestChaser(int team, int excludedPosition);

PlayerRef TEAM_getGoalkeeper(int team);
bool TEAM_hasFlaggedPlayer(int team); // somebody is still on his way to his place
PlayerRef TEAM_findPlayerById(int team, int playerId);
