// Two players who lean on each other, while shielding or jostling. A jostle node makes their legs push; their
// places are set from here. Angles are turns.
#pragma once

#include "anim/bank/sequence.h"
#include "match/core/player.h"

// The two players' pushes add up to kWholePush.
inline constexpr float kWholePush = 10, kEvenPush = kWholePush / 2;
inline constexpr float kLeaningDistance = 32;

bool LEAN_isLeaning(const MatchPlayer& player);
// Starts a jostle node at the player's present facing.
void LEAN_start(const MatchPlayer& player, float pushDirection, float push, float blend);
// Turns the leaning player a step towards `facing`, and sets where and how hard he pushes.
void LEAN_push(const MatchPlayer& player, float facing, float pushDirection, float push);
// Moves a push one frame's step towards the player's share, which follows the two players' strength.
float LEAN_adjustPush(float push, const MatchPlayer& player, const MatchPlayer& opponent);

// Moves the player towards the point that lies kLeaningDistance from the centre at that bearing: by at most
// `radialStep` units towards the circle, and `turnStep` along it.
void LEAN_circle(const MatchPlayer& player, Vector3 centre, float bearing, float radialStep, float turnStep);
// Keeps the player against his opponent while he works his way to the side of his own goal.
void LEAN_workRound(const MatchPlayer& player, const MatchPlayer& opponent);

// Plays a move after which the player leans again if he is still shielding or jostling.
void LEAN_playMove(const MatchPlayer& player, const Animation::Sequence& move, float facing);
