#include "ai/team/tactics/tactics.h"

#include "ai/player/steering.h"
#include "match/ball/predict.h"
#include "match/control/handover.h"
#include "match/core/match.h"
#include "match/core/movement.h"
#include "match/rules/offside.h"

void TACTICS_reset()
{
    match().slots = {};
    match().tactics = {.attackingTeam = match().state.restartTeam == 1};
}

// Stand-in: waits for the team tactics.
void TACTICS_initForMatch() {}

// Stand-in: waits for the team tactics.
void TACTICS_update() {}

// Stand-in: waits for the team tactics.
void TACTICS_roleBehaviour(MatchPlayer&) {}

// Stand-in: waits for the computer's manager, who also changes the plan and replaces tired players.
void TEAM_updateManagement()
{
    for (const MatchTeam& team : match().teams)
        if (!team.humanControllers)
            SUBST_replaceInjured(team.index);
}

// Stand-in: waits for the team tactics. Everybody goes to his place in the formation, faster the farther it
// is.
PositionOrder TACTICS_positionOrder(const MatchPlayer& player)
{
    constexpr float walk = 1.5f, speedPerUnit = 0.01f, watchBallWithin = 192;
    const Vector3 point = TEAM_keepTargetOnside(player, FORMATION_slotPosition(player));
    const float distance = PLAYER_distanceTo(player, point);
    return {point, distance < watchBallWithin ? match().ball.position : point, walk + distance * speedPerUnit,
            kUsualAcceleration};
}

// Stand-in: waits for the team tactics, which weigh the defenders' roles.
bool TACTICS_autoSwitch(MatchPlayer& player)
{
    const PlayerRef next = CONTROL_findSwitchTargetOrNearest(player.team->index, kNoPosition);
    if (next)
        CONTROL_transferControl(*player.controller, *next);
    return bool(next);
}

// Stand-in: waits for the computer's manager.
void TEAMMGR_reapplyFormation(int) {}

static int findAttackingTeam(PlayState state)
{
    const BallState& ball = match().ball;
    if (const PlayerRef taker = match().state.restartPlayer; taker && state != PlayState::open)
        return taker->team->index;
    if (const PlayerRef owner = ball.possessor ? ball.possessor : ball.controlPlayer)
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
