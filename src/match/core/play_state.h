// What a side does when the state of play changes: who takes the restart, where the others go.
#pragma once

#include "ai/player/tasks/tasks.h"
#include "match/core/state.h"
#include "match/core/team.h"
#include "match/line_up/sheet.h"

void TEAM_setUpForPlayState(MatchTeam& team);

// Whom an order to everybody leaves alone: players with this task, the one in this line-up position.
struct Spared
{
    std::optional<Task> task;
    int position = kNoPosition;
};
void TEAM_setAllTasks(const MatchTeam& team, Task task, Spared spared = {});
void TEAM_setPlayerMark(MatchTeam& team, bool on); // kPlayerNotInPlace
void TEAM_clearOffsideMarks(MatchTeam& team);
void TEAM_clearMarkingLinks(MatchTeam& team);

// Sends every player to his place in the formation for this restart.
void TEAM_moveToFormationTargets(const MatchTeam& team, PlayState restart);
// At a goal kick, draws the opponents who wait in the takers' half back towards the halfway line.
void TEAM_scaleGoalKickTargets(PlayState restart);

// By the sheet's list; when he cannot, the last who can.
PlayerRef TEAM_findRoleTaker(int team, Taker role);
