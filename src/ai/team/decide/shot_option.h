// The option of a shot, scored by the open angle, the distances to goal and keeper and the men in the way.
#pragma once

#include "ai/team/decide/options.h"

// There is none from the player's own half, and from the middle third only with the keeper out of his area.
std::optional<CpuOption> CPUAI_buildShotOption(const OptionContext& context);
