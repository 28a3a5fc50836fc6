// Keeps players from running through one another and through the goals. Only players whose task leaves them
// to the tactics (MatchPlayer::tacticsFree) give way.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

struct Neighbours
{
    struct Entry
    {
        PlayerRef player;
        float distance;
    };
    std::array<Entry, 2 * MatchTeam::kPlayers> entries;
    int count = 0;
    float nearestDistance = 0; // of anybody considered, even beyond the radius; at most the pitch's length
};
// Returns the players of both teams within the radius of this one.
Neighbours AI_playersWithinRadius(const MatchPlayer& player, float radius, bool onlyTacticsFree);

// Notes how near the player's nearest neighbour is, and steers the two apart if they are about to collide.
void TACTICS_proximityStep(MatchPlayer& player);
// Runs that step for the team: in every frame for players who have somebody near, else in every sixth.
void TACTICS_proximityPass(const MatchTeam& team);

// Returns where the player should head so that he gets to the target without touching the player nearest to
// him: past that player's shoulder, or to a point beside him if he stands on the target.
Vector3 TACTICS_steerClear(const MatchPlayer& player, Vector3 target);

// Returns where the player should head so that his run to the target leads past a goalkeeper on the ground,
// not over him.
Vector3 TACTICS_passFallenKeeper(const MatchPlayer& player, Vector3 target);

// Moves the player's move target clear of the goals' nets and posts, and lets him bump into what he can no
// longer avoid. The match step does not call it.
void TACTICS_netGuard(MatchPlayer& player);
