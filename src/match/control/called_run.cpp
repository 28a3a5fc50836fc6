#include "match/control/called_run.h"

#include "ai/player/move_groups.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/forward_run.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/messages.h"
#include "ai/team/space/space.h"
#include "match/control/control_state.h"
#include "match/control/queries.h"
#include "match/control/stick.h"
#include "match/control/stick_run.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "match/rules/offside.h"
#include "system/settings.h"

PlayerRef ASSIST_pickRunnerByLine(const MatchPlayer& player, float line)
{
    constexpr float leastRunUp = 240;
    const MatchTeam& team = *player.team;
    const bool centralOnly = CONTROL_isInCrossingZone(PLAYER_getPosition(player), team) &&
                             VAR_getint("OPTIONS/CROSSINGMODEL") == 1;
    PlayerRef best;
    float nearest = 2 * match().pitch.halfLength;
    for (const PlayerRef mate : team.onPitch())
    {
        const Vector3 position = PLAYER_getPosition(*mate);
        const float runUp = std::fabs(position.z - line);
        if (mate == player || FIELD_isInPenaltyArea(position, 1 - team.defendedEnd) || runUp <= leastRunUp ||
            runUp >= nearest || (centralOnly && std::fabs(position.x) > PitchModel::kPenaltyAreaHalfWidth))
            continue;
        best = mate;
        nearest = runUp;
    }
    return best;
}

// While his pass is on its way the passer himself runs on, for the return.
static PlayerRef chooseCalledRunner(const MatchPlayer& player)
{
    const BallState& ball = match().ball;
    if (const PlayerRef passer = ball.previousPossessor;
        !ball.possessor && passer && passer->team == player.team &&
        (passer->task == Task::openPlay || passer->task == Task::injuredDown))
        return passer;
    if (const PlayerRef pointedAt = match().state.preferredReceiver;
        pointedAt && pointedAt->team == player.team)
        return pointedAt;
    const float direction = CONTROL_getRunDirection(player.controller).value_or(PLAYER_getFacing(player));
    if (const PlayerRef ahead = PLAYER_pickTeammateByBearing(player, direction, BearingSearch::throughPass))
        return ahead;
    return ASSIST_pickRunnerByLine(player, TEAM_getDefensiveLine(*player.team).value_or(0));
}

static void aimCalledRun(MatchPlayer& runner)
{
    const Vector3 position = PLAYER_getPosition(runner);
    const auto before =
        runner.task == Task::runToPoint ? std::optional(RunStage(runner.runStage)) : std::nullopt;
    const auto aim = [&](RunStage stage, float x)
    {
        runner.runStage = int(stage);
        runner.runTarget = {x, 0, TEAM_attackedGoal(*runner.team).z};
    };
    if (before == RunStage::steered)
        aim(RunStage::straight, std::copysign(match().pitch.halfWidth, position.x));
    else if (before == RunStage::straight)
        aim(RunStage::timed, AISPACE_regionForwardPoint(runner).value_or(position).x);
    else
        aim(RunStage::steered, AISPACE_regionPointNearGoal(runner).value_or(position).x);
}

void ASSIST_callForRun(MatchPlayer& player)
{
    if (match().control.sniper.active || !match().ball.controlPlayer)
        return;
    const PlayerRef runner = chooseCalledRunner(player);
    if (!runner || runner->isKeeper())
        return;
    aimCalledRun(*runner);
    ASSIST_startCalledRun(*runner);
}

void ASSIST_startCalledRun(MatchPlayer& runner)
{
    constexpr int longOnTheGround = 50, lineShownFrames = 90;
    constexpr float blend = 8;
    const bool down = runner.task == Task::knockedDown ||
                      (runner.task == Task::injuredDown && runner.injuryLockFrames >= longOnTheGround);
    if (runner.controller || runner.flags & kPlayerUnavailable || down || runner.task == Task::receiveBall ||
        match().state.playState != PlayState::open)
        return;
    AITASK_reset(runner);
    MOVEGROUP_start(runner, kRunGroup, blend);
    const Vector3 from = PLAYER_getPosition(runner), to = runner.runTarget;
    AIMSG_cancel(runner, AiMessageType::aimLine);
    AIMSG_post(runner, lineShownFrames, AiMessageType::aimLine, from.x, from.z, to.x, to.z);
    AI_setSpeed(runner, AI_maxSpeed(runner));
    runner.runStartFrame = match().state.clock.frame;
    AI_beginRunToPoint(runner);
    EVENT_post(GameEvent::assistedPass, PlayEvent{.player = runner, .team = runner.team->index});
}
