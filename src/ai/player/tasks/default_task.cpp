#include "ai/player/tasks/default_task.h"

#include "ai/player/defence/organic.h"
#include "ai/player/situation.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/support.h"
#include "match/control/queries.h"
#include "match/core/debug_switches.h"
#include "match/core/match.h"

static bool isSideInPossession(const MatchPlayer& player)
{
    const PlayerRef last = AI_lastPossessor();
    return (last && last->team == player.team) || match().tactics.attackingTeam == player.team->index;
}

static bool keepsOwnTask(const MatchPlayer& player)
{
    switch (player.task)
    {
    case Task::runToPoint:
        return player.controller || isSideInPossession(player);
    case Task::receiveBall:
        return player.controller || !match().debug.isFrozen(player.team->index);
    case Task::stoppageGesture:
        return true;
    case Task::supportRun:
        return SUPPORT_order(player).has_value();
    default:
        return player.task >= Task::organicDefence; // the duels and the set pieces end by themselves
    }
}

static Task defaultTaskOf(const MatchPlayer& player)
{
    const PlayerRef holder = match().ball.possessor;
    if (match().debug.isFrozen(player.team->index))
        return Task::stoppageIdle;
    if (holder == player)
        return player.task;
    const bool positions = holder ? holder->team == player.team : !player.controller;
    return positions || match().state.playState == PlayState::kickOff ? Task::openPlay : player.task;
}

void PLAYER_chooseDefaultTask(MatchPlayer& player)
{
    if (keepsOwnTask(player))
        return;
    const PlayerRef previous = match().ball.previousPossessor;
    if (player.task == Task::openPlay && match().state.playState == PlayState::open && previous &&
        previous->team != player.team && CONTROL_isAction10Requested(player) &&
        AI_organicDefenceCheck(player))
        return;
    if (const Task task = defaultTaskOf(player); task != player.task)
        AITASK_start(player, task);
}
