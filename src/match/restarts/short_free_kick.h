// Task::shortFreeKick: a free kick or goal kick without a rehearsed play. The taker stands behind the ball,
// chooses a ground pass or a lofted ball, steps up and plays it.
#pragma once

#include "match/core/player.h"

// Makes the player the taker and puts him behind the ball.
void AI_startShortFreeKick(MatchPlayer& taker);
// The same for a goal kick.
void AI_startKickTakerTask(MatchPlayer& keeper);

// These decide the kick along the present aim, with a power from 0 to 1: the first a lofted ball, the second
// (despite its name) a ground pass. Both do nothing unless the player is a taker who has not decided yet.
void SETPIECE_aimPoint(MatchPlayer& taker, float power);
void SETPIECE_lobAimPoint(MatchPlayer& taker, float power);

// Returns the taker's aim as a heading in turns, for the cameras; 0 for any other player.
float SETPIECE_shortFreeKickAngle(const MatchPlayer& player);
