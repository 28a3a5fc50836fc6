#include "ai/player/keeper/charge.h"

#include "ai/player/keeper/interception.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/keeper/pick_up.h"
#include "ai/player/keeper/stance.h"
#include "ai/player/move_groups.h"
#include "ai/player/receive/receive_plan.h"
#include "ai/player/receive/reception.h"
#include "ai/player/steering.h"
#include "ai/player/tackle/slide.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/levels.h"
#include "ai/team/space/space.h"
#include "match/core/attributes.h"

// Tells whether the player is through on goal alone: much of the goal line is nearer to him than to any other
// outfield player, and little of it to a team-mate beside him.
static bool GOALIE_isPrimaryThreat(const MatchPlayer& player)
{
    const KeeperTuning& tuning = GOALIE_tuning();
    if (AISPACE_goalLineShare(player, tuning.threatWidth) <= tuning.primaryThreatWidth)
        return false;
    const auto isSecondThreat = [&](PlayerRef mate)
    {
        return mate != player && AISPACE_regionsTouch(Partition::combinedOutfield, player, *mate) &&
               AISPACE_goalLineShare(*mate, tuning.threatWidth) > tuning.secondaryThreatWidth;
    };
    return tuning.secondaryThreatWidth <= 0 || std::ranges::none_of(player.team->onPitch(), isSecondThreat);
}

static bool winsRaceToPass(const MatchPlayer& keeper, const ExpectedReception& pass, float scale)
{
    constexpr float besidePost = 48, speed = 8;
    if (!FIELD_isInAnyPenaltyArea(pass.point) &&
        std::fabs(pass.point.x) >= PitchModel::kGoalMouthHalfWidth + besidePost)
        return false;
    return PLAYER_distanceTo(keeper, pass.point) <
           scale * speed * float(pass.arrivalFrame - match().state.clock.frame);
}

static bool facesAwayFrom(const MatchPlayer& player, const MatchPlayer& keeper)
{
    return MATCHMATH_absWrapTurn(PLAYER_getFacing(player) - PLAYER_getFacing(keeper)) < 0.25f;
}

bool GOALIE_shouldCharge(const MatchPlayer& keeper, const KeeperThreat& threat, float scale)
{
    constexpr float running = 3;
    const KeeperTuning& tuning = GOALIE_tuning();
    const BallState& ball = match().ball;
    if (const auto pass = AI_pendingReception();
        pass && ball.controlPlayer && PLAYER_getSpeed(*threat.player) >= running)
        return winsRaceToPass(keeper, *pass, scale);
    if (match().state.practiceMode == PracticeMode::freePlay && ball.possessor && ball.velocity.y == 0 &&
        facesAwayFrom(*ball.possessor, keeper))
        return false;
    const float boldness = 1 + float(PLAYER_getAttribute(keeper, Attribute::aggression)) * 0.002f;
    const auto isIn = [&](float width, float depth) {
        return GOALIE_inGoalBox(keeper.team->defendedEnd, threat.point, {width * scale, depth * scale});
    };
    if (isIn(tuning.alwaysBox.width * boldness, tuning.alwaysBox.depth))
        return true;
    if (isIn(tuning.maxBox.width, tuning.maxBox.depth * boldness) &&
        tuning.chargeRange * scale > PLAYER_distanceTo(keeper, ball.position))
        return true;
    return isIn(tuning.maxBox.width, tuning.maxBox.depth) && GOALIE_isPrimaryThreat(*threat.player);
}

// --- The task

// His reach is longer when the opponent has begun a shot, or a kick that comes his way.
static bool isWithinChallengeRange(const MatchPlayer& keeper)
{
    constexpr float blockingRange = 160, towardsHim = 0.125f;
    const BallState& ball = match().ball;
    const float distance = PLAYER_distanceTo(keeper, ball.position);
    if (distance <
        (1 + float(PLAYER_getAttribute(keeper, Attribute::rushing)) * 0.01f) * GOALIE_tuning().stripRange)
        return true;
    const auto touch = ball.controlPlayer ? AI_plannedTouch(*ball.controlPlayer) : std::nullopt;
    if (!touch || distance >= blockingRange)
        return false;
    const float toKeeper = PLAYER_angleToPoint(*ball.controlPlayer, PLAYER_getPosition(keeper));
    return touch->kind == KickKind::shot || MATCHMATH_absWrapTurn(touch->direction - toKeeper) < towardsHim;
}

// Returns whether an opponent stands between the keeper and the ball with his back to him: trying for the
// ball would then be a foul.
static bool isBallShielded(const MatchPlayer& keeper, const MatchPlayer& opponent)
{
    const Vector3 ball = match().ball.position;
    return MATCHMATH_absWrapTurn(PLAYER_getFacing(opponent) - PLAYER_getFacing(keeper)) <
               GOALIE_tuning().stripAngle &&
           PLAYER_distanceTo(opponent, ball) <= PLAYER_distanceTo(keeper, ball);
}

// Starts a strip, a slide or a pick-up, and tells whether it did.
static bool challengeForBall(MatchPlayer& keeper)
{
    constexpr float lowBall = 48, atHisFeet = 96, highestPickUp = 160;
    const KeeperTuning& tuning = GOALIE_tuning();
    const BallState& ball = match().ball;
    const PlayerRef player = ball.controlPlayer;
    const bool isOpponent = player && player->team != keeper.team;
    const bool hasIt = player && PLAYER_distanceTo(*player, ball.position) < atHisFeet;
    if (isOpponent && ball.position.y < lowBall && !GOALIE_isBackPass(keeper) &&
        GOALIE_inGoalBox(keeper.team->defendedEnd, ball.position, tuning.stripBox))
    {
        if (!isBallShielded(keeper, *player) && AI_startTackleAttempt(keeper, TackleAttempt::strip))
            return true;
    }
    else if (isOpponent && hasIt &&
             MATCHMATH_absWrapTurn(PLAYER_angleToPoint(*player, PLAYER_getPosition(keeper)) -
                                   PLAYER_getFacing(*player)) < tuning.tackleHalfAngle)
        return AI_startTackleAttempt(keeper, TackleAttempt::slide);
    const bool isFree = !player || ((isOpponent || !ball.possessor) && !hasIt);
    return isFree && ball.position.y < highestPickUp && GOALIE_tryPickUp(keeper);
}

// Tells whether the keeper stands on the line between the other player and the middle of the goal.
static bool GOALIE_coversGoal(const MatchPlayer& keeper, const MatchPlayer& other)
{
    constexpr float onLine = 1.0f / 72;
    return !GOALIE_isBeaten(keeper, other) &&
           MATCHMATH_absWrapTurn(PLAYER_angleToPoint(other, PLAYER_getPosition(keeper)) -
                                 PLAYER_angleToPoint(other, GOALIE_goalCentre(keeper))) < onLine;
}

// He makes himself low and wide as he closes in on the holder.
static KeeperStance chargeStance(const MatchPlayer& keeper, const KeeperThreat& threat, Vector3 target)
{
    constexpr float close = 160, near = 320;
    const float distance = PLAYER_distanceTo(keeper, target), facing = PLAYER_getFacing(keeper);
    if (!threat.player || threat.player != match().ball.possessor ||
        GOALIE_isBeaten(keeper, *threat.player) || distance >= near)
        return KeeperStance::relaxed;
    const bool square =
        MATCHMATH_absWrapTurn(facing - MATCHMATH_heading(GOALIE_goalCentre(keeper), target)) < 1.0f / 8 &&
        MATCHMATH_absWrapTurn(ACTOR_of(keeper).getNodeFacing() - facing) < 1.0f / 16;
    return distance < close && square && GOALIE_coversGoal(keeper, *threat.player) ? KeeperStance::set
                                                                                   : KeeperStance::aggressive;
}

// A charge that he has begun by himself goes on for a while after the reason has gone. The task's arguments
// are the gait with which it began and the frames since.
static KeeperTarget committedTarget(MatchPlayer& keeper, const KeeperThreat& threat, KeeperTarget target)
{
    auto& [reason, frames] = keeper.taskArguments;
    if (target.gait == KeeperGait::charge)
        reason = int(KeeperGait::charge);
    frames = KeeperGait(reason) == KeeperGait::charge ? frames + 1 : 0;
    if (frames == 0 || target.gait == KeeperGait::charge || frames >= GOALIE_tuning().commitFrames)
        return target;
    return {GOALIE_anticipate(threat, keeper, GOALIE_tuning().targetAnticipation), KeeperGait::charge};
}

static void runAtThreat(MatchPlayer& keeper, Vector3 target)
{
    constexpr float speedByLevel[] = {6, 7.5f, 8, 9}, goalSideShare = 0.2f, moving = 0.75f;
    const KeeperTuning& tuning = GOALIE_tuning();
    const BallState& ball = match().ball;
    if (ball.possessor && facesAwayFrom(*ball.possessor, keeper))
        target = PLANE_offset(target, tuning.stripRange * goalSideShare,
                              MATCHMATH_heading(ball.position, GOALIE_goalCentre(keeper)));
    const bool there = PLAYER_distanceTo(keeper, target) < tuning.stopRange;
    const bool mustTurn = PLAYER_getSpeed(keeper) > moving &&
                          MATCHMATH_absWrapTurn(PLAYER_angleToPoint(keeper, target) -
                                                ACTOR_of(keeper).getNodeFacing()) > 3.0f / 8;
    const int level = keeper.team->humanControllers > 0 ? DifficultyState::kLevels - 1
                                                        : DIFFICULTY_getLevel(keeper.team->index);
    ACTOR_of(keeper).setMoveTarget(target, there);
    AI_setSpeed(keeper, there || mustTurn ? 0 : speedByLevel[level]);
    AI_faceBall(keeper);
    GOALIE_stateOf(keeper).facingToThreat = PLAYER_angleToBall(keeper);
    MOVEGROUP_keeperUpdate(keeper, StanceChange::enter);
}

static void AITASK_keeperCharge(MatchPlayer& keeper)
{
    KeeperState& state = GOALIE_stateOf(keeper);
    GOALIE_noteStepDirection(keeper, StepDirection::forward);
    AI_resumeSteering(keeper);
    if (!GOALIE_isBallInPlay())
        return AITASK_set(keeper, Task::keeperAlert);
    if (state.plan.savePending || match().ball.possessor == keeper)
        return AITASK_set(keeper, Task::keeperAlert, {.runNow = true});
    state.chargeKick = kNoKick;
    if (!AI_isMoveLocked(keeper))
    {
        if (isWithinChallengeRange(keeper) && challengeForBall(keeper))
            return;
        if (match().state.clock.frame > state.holdUntilFrame)
            GOALIE_planInterception(keeper);
        if (state.plan.interceptArmed)
            return AITASK_set(keeper, Task::keeperSave, {.runNow = true});
    }
    const KeeperThreat threat = GOALIE_buildThreat(keeper);
    if (threat.player && threat.player->team == keeper.team)
        return AITASK_set(keeper, Task::keeperAlert, {.runNow = true});
    const KeeperTarget wanted = GOALIE_chooseTarget(keeper, threat);
    state.shotWarned = false;
    keeper.keeperStance = chargeStance(keeper, threat, wanted.point);
    const KeeperTarget target = committedTarget(keeper, threat, wanted);
    runAtThreat(keeper, target.point);
    if (target.gait != KeeperGait::charge && target.gait != KeeperGait::calledOut)
        AITASK_set(keeper, Task::keeperAlert, {.runNow = true});
}

static const TaskRegistration kKeeperChargeTask(Task::keeperCharge, {.run = AITASK_keeperCharge});
