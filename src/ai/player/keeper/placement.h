// Where a goalkeeper wants to stand: on the line between the threat and his goal in open play, beside the
// wall at a free kick, and towards the far post at a corner.
#pragma once

#include "match/core/player.h"

// What he positions himself against.
struct KeeperThreat
{
    PlayerRef player; // who has the ball or will get it, if anybody
    Vector3 point;
    int frames = 0; // until the ball is there
};
KeeperThreat GOALIE_buildThreat(const MatchPlayer& keeper);

// How he is to get to his target.
enum class KeeperGait : std::uint8_t
{
    shuffle = 1,
    jog = 2,
    run = 3,
    runBack = 4,   // facing his target instead of the threat
    calledOut = 5, // by a human
    charge = 6
};
struct KeeperTarget
{
    Vector3 point;
    KeeperGait gait = KeeperGait::run;
};
KeeperTarget GOALIE_chooseTarget(const MatchPlayer& keeper, const KeeperThreat& threat);

// Returns the threat's point, moved on by a share (0 to 1) of the way that the ball is about to travel.
Vector3 GOALIE_anticipate(const KeeperThreat& threat, const MatchPlayer& keeper, float share);

Vector3 GOALIE_wallTarget(const MatchPlayer& keeper);
Vector3 GOALIE_cornerTarget();
// Returns how many of his team-mates stand in a wall.
int GOALIE_countWallPlayers(const MatchPlayer& keeper);
