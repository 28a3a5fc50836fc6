// Goals: who scored, what it does to the score, and how it is announced.
#pragma once

// Names the scorer of the ball that is in the net (MatchState::scorer and ownGoalPlayer) and posts
// GameEvent::goalScored for this team.
void RULES_judgeGoal(int team);
// Counts that goal and prepares the kick-off, or ends a golden-goal period.
void RULES_awardGoal();
// Tells the presentation about it.
void RULES_announceGoal();
