// One-twos: a player passes, runs past his opponent and gets the ball straight back. Only one is played at a
// time (TacticsState::oneTwo). No button and no decision of the computer starts one.
#pragma once

#include "ai/team/tactics/state.h"
#include "match/core/match.h"

// Plays the first pass for a human on the ball, and sends him on his run.
void ONETWO_start(MatchPlayer& player, OneTwoRecord::Kind kind);
// Tells a one-two that is starting who its partner is. Call it whenever a lofted kick starts.
void ONETWO_onLoftedKick(PlayerRef kicker, PlayerRef receiver);
void AI_oneTwoUpdate();       // once a step
void ONETWO_registerEvents(); // at match entry

inline bool ONETWO_isRunning()
{
    return match().tactics.oneTwo.state != OneTwoRecord::State::ended;
}
inline PlayerRef ONETWO_runner()
{
    return match().tactics.oneTwo.runner;
}
