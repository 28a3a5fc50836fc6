// Carries out the option that the computer has chosen, by planning a kick or by asking for a dribble. A
// human's ground pass and clearance are carried out here too.
#pragma once

#include "ai/team/decide/options.h"
#include "match/assist/lanes.h"

void CPUAI_executeOption(MatchPlayer& holder, const OptionContext& context, const CpuOption& option);

// Passes to the lane's receiver, or to a better placed team-mate near the wanted direction (in turns).
void CPUAI_executeGroundPass(MatchPlayer& holder, const PassLaneRecord& lane, float direction);
// Clears the ball high and far upfield, past the players who stand near it.
void CPUAI_executeLob(MatchPlayer& holder);
