// Sends a computer player on a run: behind the defence, onto a through ball or into space.
#pragma once

#include "match/core/player.h"

// The values of MatchPlayer::runStage.
enum class RunStage
{
    steered = 1, // the human on the ball may steer it
    straight = 2,
    timed = 3 // the runner waits at the offside line for `runDuration` frames
};

// Switches the player to Task::runToPoint. Does nothing outside open play, for a keeper, for a player who is
// steered by a human, is on the ball or lies hurt, and for a point less than a yard away.
void AI_cpuRunOffside(MatchPlayer& player, Vector3 point);
// Starts the run that his `runTarget` and `runStage` describe, without any test. He calls for the ball with
// his arm.
void AI_beginRunToPoint(MatchPlayer& player);
