// The options of keeping the ball: a dribble, a sprint into space, a feint past an opponent, and waiting.
#pragma once

#include "ai/team/decide/options.h"

// Returns a dribble in the best of 24 directions. There always is one.
CpuOption CPUAI_buildDribbleOptions(const OptionContext& context);
// Returns a sprint towards the goal line, if the player faces a free lane.
std::optional<CpuOption> CPUAI_buildSprintDribbleOption(const OptionContext& context);
// Returns a feint, if the player faces forward and an opponent stands where one of his feints fits.
std::optional<CpuOption> CPUAI_buildKnockOption(const OptionContext& context);
// Returns holding the ball up, if the player is alone against three or more defenders.
std::optional<CpuOption> CPUAI_buildHoldOption(const OptionContext& context);
