// What each player is doing: one task at a time, run once a frame.
#pragma once

#include "match/core/player.h"

enum class Task : std::uint8_t
{
    stoppageIdle = 0,
    watchBall = 1,
    openPlay = 4,
    kickOff = 10,
    kickOffPartner = 11,
    throwIn = 12,
    penaltyKick = 13,
    shootoutKick = 14,
    keeperAlert = 15,
    takePossession = 29,
    stoppageGesture = 33,
    receiveBall = 35,
};

void AITASK_set(MatchPlayer& player, Task task);
void AITASK_reset(MatchPlayer& player);    // to what he does when nothing else is asked of him
bool AITASK_isOutOfPlay(int task);         // injured, or about to leave
void AITASK_runFrame(MatchPlayer& player); // his task's next frame
// What his task costs him beside the running.
bool AITASK_isBurst(const MatchPlayer& player);    // with the ball past somebody
bool AITASK_isStruggle(const MatchPlayer& player); // body against body
