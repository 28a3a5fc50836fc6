// The two teams from match entry to its end: made from the team sheets, placed for every period, told what to
// do when the state of play changes.
#pragma once

#include "ai/player/tasks.h"
#include "match/core/actors.h"
#include "match/core/sheet.h"
#include "match/core/team.h"

#include <functional>

// Makes the 22 players and their bodies.
using ActorMaker = std::function<std::unique_ptr<Animation::VORNActor>(int team)>;
void PLAYER_initAll(const ActorMaker& makeActor);
void TEAM_deleteActors();

void TEAM_setUpSituation(int team);
void TEAM_initForPeriod(MatchTeam& team, int defendedEnd);
void TEAM_setUpForPlayState(MatchTeam& team);

void TEAM_setAllTasks(MatchTeam& team, Task task, bool keeperToo);
void TEAM_setPlayerMark(MatchTeam& team, bool on); // kPlayerNotInPlace
void TEAM_clearOffsideMarks(MatchTeam& team);
void TEAM_clearMarkingLinks(MatchTeam& team);

// The parts of the match step that go through a team.
void TEAM_updatePlayerPhysics(MatchTeam& team);
void TEAM_updateRoleBehaviour(MatchTeam& team);
void TEAM_updatePlayers(MatchTeam& team);

// By the sheet's list; when he cannot, the last who can.
PlayerRef TEAM_findRoleTaker(int team, Taker role);
