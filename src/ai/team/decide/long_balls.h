// The options that send the ball over a distance: through balls, lobs to a forward, crosses and clearances.
#pragma once

#include "ai/team/decide/state.h"
#include "match/core/player.h"

#include <optional>

// Returns the best pass into the space behind the defence. The tactics also ask, to send a runner there.
std::optional<CpuOption> CPUAI_buildThroughBallOptions(const MatchPlayer& holder, bool firstTime);
