// Offside is judged in two moments. When a player plays the ball, the rules note which of his team mates
// stand in an offside position; when one of them gains the ball, the referee whistles.
#pragma once

#include "match/core/player.h"

void RULES_takeOffsideSnapshot(const MatchPlayer& passer);
void RULES_clearOffsideSnapshot();
bool RULES_wasOffsideAtPass(const MatchPlayer& player);
void RULES_judgeOffside(const MatchPlayer& receiver);

// What the commentary is told about a decision.
enum class OffsideCue
{
    calledInArea = 35,
    called = 36,
    notCalled = 37 // it was close, or he only ran offside after the pass
};
void RULES_postOffsideCue(OffsideCue cue, const MatchPlayer& player);
