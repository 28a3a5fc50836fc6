// The corners and free kicks that a practice repeats. They go through the ordinary awards and restart set-up.
#pragma once

#include "match/core/team.h"

// Returns the team that practises: team 1 if people play it, else team 0.
MatchTeam& RULES_practiceTeam();

// Both prepare the next attempt, unless one is prepared already. With `post` they also stop play and award
// it; without, it becomes the first restart of the period.
void RULES_setUpPracticeCorner(bool post);
void RULES_setUpPracticeFreeKick(bool post);
