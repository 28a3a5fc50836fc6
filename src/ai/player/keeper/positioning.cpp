#include "ai/player/keeper/positioning.h"

#include "ai/player/keeper/stance.h"
#include "ai/player/move_groups.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/control/controllers.h"
#include "match/restarts/penalty.h"
#include "system/random.h"

static void standOnGoalLine(MatchPlayer& keeper)
{
    constexpr float blend = 25;
    const Vector3 centre = match().pitch.goalCentres[keeper.team->defendedEnd];
    keeper.keeperStance = KeeperStance::alert;
    if (!MOVEGROUP_isPlaying(keeper, kKeeperAlertGroups))
    {
        AI_placeStanding(keeper, centre, MATCHMATH_heading(centre, match().ball.position));
        MOVEGROUP_start(keeper, kKeeperAlertGroups, blend);
    }
    ACTOR_of(keeper).setPosition(centre);
    AI_setSteerTarget(keeper, centre);
    AI_faceBall(keeper);
}

void GOALIE_placeForPenalty(MatchPlayer& keeper)
{
    AITASK_reset(keeper);
    standOnGoalLine(keeper);
}

static void chooseDive(MatchPlayer& keeper)
{
    MatchTeam& team = *keeper.team;
    PenaltyDirection& choice = match().keepers[team.index].penaltyDiveChoice;
    if (team.humanControllers == 0)
        choice = PenaltyDirection(RAND_next16() % kPenaltyDirections);
    else if (keeper.controller)
        choice = CONTROL_getThrowDirection(keeper);
    else
        CONTROL_switchToTeamController(keeper, ++team.restartController);
}

static void awaitPenalty(MatchPlayer& keeper)
{
    keeper.keeperEngaged = true;
    if (keeper.team->index == match().state.restartTeam)
        return AI_standStill(keeper);
    standOnGoalLine(keeper);
    chooseDive(keeper);
}

// Stand-in: waits for the keeper's positioning and saves. He keeps to his place in the formation.
static void guardGoal(MatchPlayer& keeper)
{
    constexpr float shuffleDistance = 288;
    if (match().state.playState == PlayState::open)
        AI_setSteerTarget(keeper, FORMATION_slotPosition(keeper));
    AI_faceTravelOrBall(keeper, shuffleDistance);
    keeper.keeperStance = KeeperStance::relaxed;
    MOVEGROUP_keeperUpdate(keeper, StanceChange::enter);
}

static void AITASK_keeperAlert(MatchPlayer& keeper)
{
    const PlayState state = match().state.playState;
    KeeperState& memory = match().keepers[keeper.team->index];
    if (match().ball.possessor != keeper)
        memory.ballInHands = false;
    if (state == PlayState::penaltyKick || state == PlayState::shootoutKick)
        return awaitPenalty(keeper);
    if (state != PlayState::shootoutKickInPlay && state != PlayState::open)
        memory.penaltyDiveChoice = PenaltyDirection::middle;
    guardGoal(keeper);
    if (state == PlayState::stoppage || state == PlayState::offsideCalled || state == PlayState::afterGoal)
        AITASK_set(keeper, Task::stoppageGesture, {.runNow = true});
}

static const TaskRegistration kKeeperAlertTask(Task::keeperAlert, {.run = AITASK_keeperAlert});
