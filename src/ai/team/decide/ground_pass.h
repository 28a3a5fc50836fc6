// The option of a pass along the ground, to the team-mate who best combines an open lane, room and ground
// gained.
#pragma once

#include "ai/team/decide/options.h"

// Only team-mates between the two distances are considered. A player who is `contested` in a header duel
// takes whatever pass there is, however narrow or far back.
std::optional<CpuOption> CPUAI_buildGroundPassOption(const OptionContext& context, float nearest,
                                                     float farthest, bool contested);
