// What a chance is worth to a side in its competition: the same is asked when it misses and when its keeper
// saves.
#pragma once

#include "audio/commentary/phrases.h"

// Whether the side would have had a goal more, or the other side.
enum class MissedGoal
{
    forTeam,
    againstTeam
};

// The phrases of one event for all answers.
struct StakesPhrases
{
    PhraseName tieFar, tieOneGoalShort, tieGoingThrough, tieWouldBeLevel;
    PhraseName behindFirstLeg, levelFirstLeg, aheadFirstLeg; // in the first half of a second leg
    PhraseName groupOut, groupThrough, groupSurelyOut, groupSurelyThrough;
    PhraseName leagueLast, leagueChampion, leagueSecond;
    PhraseName relegation, topTwoInReach, topInReach, securesTopTwo, securesTop;
};

// Offers all that is true for the team to this slot.
void COMMENTARY_offerStakes(int slot, int team, MissedGoal goal, const StakesPhrases& phrases);
