// Speaks about the consequences of a missed chance in the competition, for example that a goal would have
// saved a team from relegation. Used for the team that has missed, and for the team whose keeper has saved.
#pragma once

#include "audio/commentary/phrases.h"

// For which team the missed shot would have been a goal.
enum class MissedGoal
{
    forTeam,
    againstTeam
};

// The phrases for every possible consequence. Misses and saves each have their own set.
struct StakesPhrases
{
    PhraseName tieFar, tieOneGoalShort, tieGoingThrough, tieWouldBeLevel;
    PhraseName behindFirstLeg, levelFirstLeg, aheadFirstLeg; // used in the first half of a second leg
    PhraseName groupOut, groupThrough, groupSurelyOut, groupSurelyThrough;
    PhraseName leagueLast, leagueChampion, leagueSecond;
    PhraseName relegation, topTwoInReach, topInReach, securesTopTwo, securesTop;
};

// Offers the phrases that are true for the team to this slot (phrase_slots.h).
void COMMENTARY_offerStakes(int slot, int team, MissedGoal goal, const StakesPhrases& phrases);
