// The options that send the ball over a distance: through balls, lobs to a forward, crosses and clearances.
#pragma once

#include "ai/team/decide/options.h"

// Returns the best pass into the space behind the defence. The tactics also ask, to send a runner there.
std::optional<CpuOption> CPUAI_buildThroughBallOptions(const MatchPlayer& holder, bool firstTime);
// Returns a high ball up to a forward, from outside the attacking third.
std::optional<CpuOption> CPUAI_buildLobPassOptions(const OptionContext& context);
// Adds a cross to each team-mate near the goal or, if there is none yet, holding the ball.
void CPUAI_buildCrossOptions(const OptionContext& context, OptionList& options);
// Return a clearance. Its score grows as the challenger comes nearer and as fewer team-mates stand behind.
std::optional<CpuOption> CPUAI_buildClearanceOption(const OptionContext& context);
CpuOption CPUAI_buildFirstTimeClearance(const OptionContext& context);

// Tells whether the player stands in front of the opponents' penalty area or in it.
bool CPUAI_isDangerousTarget(const MatchPlayer& player);
