// Support runs: when a team has kept the ball for a while, up to five team-mates of the player on the ball
// offer themselves. Central players come beside the ball; wide players wait between the lines and then run
// behind the defence. They are off unless the setting SUPPORT_ATTACK is on.
#pragma once

#include "match/core/player.h"

#include <optional>

bool SUPPORT_canStart(const MatchPlayer& player);
// Gives the player a support run, unless five are under way. His task changes in the next SUPPORT_update.
void SUPPORT_addPlayer(const MatchPlayer& player);
void SUPPORT_update(); // once a step

struct SupportOrder
{
    Vector3 point;
    float speed = 0;
    bool running = false; // he runs through the point instead of offering himself there
};
// Returns what the player's support run asks of him in this frame, if he has one.
std::optional<SupportOrder> SUPPORT_order(const MatchPlayer& player);
