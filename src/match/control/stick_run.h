// Where the stick sends the controlled player, and which team-mate it points at.
#pragma once

#include "match/core/player.h"

// Returns the point that the controlled player runs to in this frame. A few frames after the stick comes to
// rest he is stopped.
Vector3 CONTROL_updateStickRun(MatchPlayer& player);
// Sends the controlled player, for that many frames, in a direction relative to his facing (in turns).
void CONTROL_setRunDirection(const MatchPlayer& player, float turn, int frames);
// Returns the point in front of the nearer goal that a cross is aimed at, shifted by the stick.
Vector3 CONTROL_stickTarget(const MatchPlayer& player);

// What a team-mate is sought for. Each has its own range of distances and its own width.
enum class BearingSearch : std::uint8_t
{
    shortPass,
    longPass,
    clearance,
    throughPass,
    cross, // towards CONTROL_stickTarget, whatever the bearing
    anyDistance
};
// Returns the team-mate who stands best along a heading (in turns) from the player, or none.
// `preferredDistance` replaces the search's own.
PlayerRef PLAYER_pickTeammateByBearing(const MatchPlayer& player, float bearing, BearingSearch search,
                                       std::optional<float> preferredDistance = {});

// Chooses the team-mate who takes over from a controlled player, and moves the controller to him. Returns
// whether it moved. It never leaves the player who has the ball.
bool CONTROL_pickNextPlayer(MatchPlayer& player);
