// What a ball out of play leads to: a throw-in, a corner, a goal kick or a goal.
#pragma once

// Decides which of them it is, and for whom, and posts that as an event.
void RULES_judgeBallOut();

// Each stops play and awards the restart to this team.
void RULES_awardThrowIn(int team);
void RULES_awardCorner(int team);
void RULES_awardGoalKick(int team);
