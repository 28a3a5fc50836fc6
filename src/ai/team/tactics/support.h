// Support play: team-mates of the player on the ball run into places where he can pass to them.
#pragma once

#include "match/core/player.h"

#include <optional>

// Gives the player a support run and switches him to Task::supportRun, if support play is on and one suits
// him. Returns whether it did.
bool SUPPORT_tryStart(MatchPlayer& player);

struct SupportOrder
{
    Vector3 point;
    float speed = 0;
    bool running = false; // he runs through the point instead of offering himself there
};
// Returns what the player's support run asks of him in this frame, if he has one.
std::optional<SupportOrder> SUPPORT_order(const MatchPlayer& player);
