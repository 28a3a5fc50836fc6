// Sets a team up when the state of play changes: who takes the restart, and where the others go.
#pragma once

#include "ai/player/tasks/tasks.h"
#include "match/core/state.h"
#include "match/core/team.h"
#include "match/line_up/sheet.h"

void TEAM_setUpForPlayState(MatchTeam& team);

// The players that TEAM_setAllTasks() skips: those with this task, and the one in this line-up position.
struct Spared
{
    std::optional<Task> task;
    int position = kNoPosition;
};
void TEAM_setAllTasks(const MatchTeam& team, Task task, Spared spared = {});
void TEAM_setPlayerMark(MatchTeam& team, bool on); // sets or clears kPlayerNotInPlace
void TEAM_clearOffsideMarks(MatchTeam& team);
void TEAM_clearMarkingLinks(MatchTeam& team);

// Sends every player to his place in the formation for this restart.
void TEAM_moveToFormationTargets(const MatchTeam& team, PlayState restart);
// At a goal kick, draws the opponents who wait in the takers' half back towards the halfway line.
void TEAM_scaleGoalKickTargets(PlayState restart);

// Returns the taker that the team sheet names or, if he is unavailable, the last available player.
PlayerRef TEAM_findRoleTaker(int team, Taker role);
