#include "ai/team/tactics/tactics.h"

#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/tackle/tactical_foul.h"
#include "ai/team/decide/snapshot.h"
#include "ai/team/formation/slots.h"
#include "ai/team/tactics/attack.h"
#include "ai/team/tactics/human_help.h"
#include "ai/team/tactics/roles.h"
#include "ai/team/tactics/spacing.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/view.h"
#include "match/ball/predict.h"
#include "match/rules/offside.h"
#include "system/settings.h"

void TACTICS_reset()
{
    match().slots = {};
    match().tactics = {.attackingTeam = match().state.restartTeam == 1};
}

void TACTICS_initForMatch()
{
    TacticsState& tactics = match().tactics;
    tactics = {.plans = tactics.plans,
               .attackingTeam = tactics.attackingTeam,
               .attackingSince = tactics.attackingSince,
               .reference = tactics.reference};
    tactics.settings = {
        .press = {VAR_getfloat("MARK_BALL_TARGETDIST_WEIGHT"), VAR_getfloat("MARK_BALL_FORMDIST_WEIGHT")},
        .markNear = {VAR_getfloat("MARK_PLAYER_TARGETDIST_WEIGHT_NEAR"),
                     VAR_getfloat("MARK_PLAYER_FORMDIST_WEIGHT_NEAR")},
        .markFar = {VAR_getfloat("MARK_PLAYER_TARGETDIST_WEIGHT_FAR"),
                    VAR_getfloat("MARK_PLAYER_FORMDIST_WEIGHT_FAR")},
        .marksOffsideLine = VAR_getint("DEFEND_STYLE") == 1,
        .autoSwitchScale = VAR_getfloat("AUTO_SWITCH_SCALE"),
        .supportRuns = VAR_getint("SUPPORT_ATTACK") != 0};
    tactics.level = DIFFICULTY_getLevel();
    TACTICS_loadPositioningTuning();
}

static int findAttackingTeam(PlayState state)
{
    if (const PlayerRef taker = match().state.restartPlayer; taker && state != PlayState::open)
        return taker->team->index;
    if (const PlayerRef owner = TACTICS_ballOwner())
        return owner->team->index;
    const int end = BALL_getFirstListedPathEntry().position.z >= 0;
    return match().teams[0].defendedEnd == end;
}

int TACTICS_updateAttackingTeam(PlayState state)
{
    TacticsState& tactics = match().tactics;
    const int team = findAttackingTeam(state);
    if (std::exchange(tactics.attackingTeam, team) != team)
        tactics.attackingSince = match().state.clock.frame;
    return team;
}

bool TACTICS_isHighPressZone(int team)
{
    const float z = match().ball.position.z;
    return match().tactics.plans[team].defenceSetting == DefenceSetting::standOff &&
           FIELD_getThird(match().teams[team].defendedEnd, z) == Third::attacking &&
           std::fabs(z) <= match().pitch.halfLength;
}

// Players who follow their orders count with their slots, and not at all on the flanks. If one of them or the
// ball is deepest, the line lies halfway to the second deepest.
static float findLastLineDepth(const MatchTeam& team)
{
    const GoalEnd goal = GoalEnd::defendedBy(team);
    float deepest = AI_ballTargetPoint().z, second = deepest;
    bool deepestIsFixed = false;
    for (const PlayerRef player : team.onPitch())
    {
        const bool follows = TACTICS_followsOrders(*player);
        if (follows && LINEUP_isOnFlank(player->positionCode))
            continue;
        const float z = (follows ? TACTICS_ordersOf(*player).formationTarget : PLAYER_getPosition(*player)).z;
        if (goal.depthOf(z) < goal.depthOf(deepest))
        {
            second = std::exchange(deepest, z);
            deepestIsFixed = !follows;
        }
        else if (goal.depthOf(z) < goal.depthOf(second))
            second = z;
    }
    return deepestIsFixed ? deepest : (deepest + second) / 2;
}

// A player far from the ball follows the moves of his slot late.
static void refreshFormationTargets(const MatchTeam& team)
{
    constexpr float framesPerUnit = 0.00625f;
    const int frame = match().state.clock.frame;
    for (const PlayerRef player : TACTICS_outfield(team))
        if (TacticalOrders& orders = TACTICS_ordersOf(*player); frame >= orders.nextRefresh)
        {
            orders.formationTarget = FORMATION_slotPosition(*player);
            orders.nextRefresh = frame + int(TACTICS_ballDistance(*player) * framesPerUnit);
        }
}

static bool practiceAllowsRuns()
{
    constexpr int fewestOpponents = 7;
    const MatchState& state = match().state;
    return !state.isPractice() ||
           (state.practiceMode == PracticeMode::freePlay && state.practiceComputerPlayers >= fewestOpponents);
}

static void updateAttack(const MatchTeam& team)
{
    if (match().tactics.attackPhase == AttackPhase::positions)
    {
        refreshFormationTargets(team);
        TACTICS_holdOnside(team);
        TACTICS_countBeyondBall(team);
        for (const PlayerRef player : TACTICS_outfield(team))
            if (!TACTICS_ordersOf(*player).sentOnRun && player != TACTICS_ballOwner())
                TACTICS_supportPosition(*player);
    }
    else
    {
        for (TacticalOrders& orders : match().tactics.orders)
            orders.sentOnRun = false;
        if (const PlayerRef owner = TACTICS_ballOwner(); owner && practiceAllowsRuns())
        {
            TACTICS_assignSupportPoints(*owner);
            TACTICS_startThroughBallRun(*owner);
            TACTICS_startRun(*owner);
        }
    }
    TACTICS_spaceAttackers(team);
}

// Returns false if the phase must be repeated in the next frame.
static bool updateDefence(const MatchTeam& team)
{
    switch (match().tactics.defencePhase)
    {
    case DefencePhase::build:
        match().tactics.level = DIFFICULTY_getLevel();
        refreshFormationTargets(team);
        TACTICS_buildRoles(team);
        break;
    case DefencePhase::solve:
        return TACTICS_solveRoles();
    case DefencePhase::apply:
        TACTICS_applyRoles(team);
        if (!team.humanControllers && !SETPIECE_isActive())
            CPUAI_tryTacticalFoul();
        break;
    }
    return true;
}

// Lists from before a stoppage may name players who have left, and those from before a turnover the wrong
// team. The defence then starts its cycle again, without roles.
static void dropStaleRoles()
{
    TacticsState& tactics = match().tactics;
    const MatchClock& clock = match().state.clock;
    const bool interrupted = clock.frame - std::exchange(tactics.updateFrame, clock.frame) > 1;
    if (!interrupted && tactics.assignment.team != tactics.attackingTeam)
        return;
    tactics.defencePhase = DefencePhase::build;
    tactics.roles = {};
    for (TacticalOrders& orders : tactics.orders)
        orders.tackleChance = orders.engaged = false;
}

void TACTICS_advancePhases()
{
    TacticsState& tactics = match().tactics;
    tactics.attackPhase =
        tactics.attackPhase == AttackPhase::positions ? AttackPhase::runs : AttackPhase::positions;
    tactics.defencePhase = tactics.defencePhase == DefencePhase::build   ? DefencePhase::solve
                           : tactics.defencePhase == DefencePhase::solve ? DefencePhase::apply
                                                                         : DefencePhase::build;
}

void TACTICS_measureLines()
{
    const MatchTeam& attackers = TACTICS_attackers();
    match().tactics.lastLineDepth = findLastLineDepth(TACTICS_defenders());
    match().tactics.offsideLine = TEAM_getOffsideLine(attackers).value_or(TEAM_attackedGoal(attackers).z);
}

void TACTICS_update()
{
    if (const PlayerRef owner = TACTICS_ballOwner())
        CPUAI_takeSnapshot(*owner);
    const MatchTeam &attackers = TACTICS_attackers(), &defenders = TACTICS_defenders();
    dropStaleRoles();
    TACTICS_measureLines();
    updateAttack(attackers);
    if (!updateDefence(defenders))
        return;
    if (defenders.humanControllers && !SETPIECE_isActive())
        TACTICS_helpHumanDefence(defenders);
    TACTICS_advancePhases();
}
