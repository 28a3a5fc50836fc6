#include "ai/player/receive/intent.h"

#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/reception.h"
#include "ai/team/decide/decide.h"
#include "ai/team/decide/shot_target.h"
#include "ai/team/decide/state.h"
#include "match/assist/interception.h"
#include "match/ball/predict.h"
#include "match/control/control_state.h"
#include "match/control/queries.h"
#include "match/control/stick.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"

static constexpr int kReactionFrames = 5;

static bool hasJustFeinted(const MatchPlayer& holder)
{
    constexpr int recent = 10;
    const ReceivePlan* plan = AI_receivePlan(holder);
    const int since = plan ? match().state.clock.frame - plan->kickMoveEndFrame : -1;
    return since >= 0 && since < recent && plan->kickMoveEndFrame > 0 && !AI_isDribbleKicking(holder);
}

// Returns who should go for the ball while it is away from the feet: during a pass, or after a heavy first
// touch or a feint.
static PlayerRef findInterceptor(const ReceivePlan& plan)
{
    constexpr int heavyTouchFrames = 50;
    const PlayerRef holder = match().ball.possessor;
    const auto next = AI_pendingReception();
    const bool afterFeint = holder && hasJustFeinted(*holder);
    const bool heavyTouch =
        plan.touchCount <= 1 && next && next->arrivalFrame - match().state.clock.frame >= heavyTouchFrames;
    if (plan.contestPartner || BALL_framesSinceKick() <= kReactionFrames ||
        (holder && !heavyTouch && !afterFeint))
        return nullptr;
    const PlayerRef interceptor = ASSIST_getPendingReceiver();
    if (!interceptor || interceptor->task == Task::receiveBall ||
        (afterFeint && interceptor->team == holder->team))
        return nullptr;
    return interceptor;
}

// Whoever has just set off keeps going. Two players whom a ball suits equally well would otherwise give way
// to each other in every step, and a person's controller would go back and forth with them.
static bool hasJustSetOff(const MatchPlayer& receiver)
{
    constexpr int settleFrames = 10;
    return match().state.clock.frame - AI_receivePlan(receiver)->entryFrame < settleFrames;
}

// A team sends one player at a time; one who is still running for the ball gives way to a better placed one.
static void sendInterceptor(const ReceivePlan& plan)
{
    const PlayerRef interceptor = findInterceptor(plan);
    const PlayerRef before = interceptor ? AI_teamReceiver(interceptor->team->index) : nullptr;
    if (!interceptor ||
        (before && (ACTOR_of(*before).currentNode().getKind() != Animation::NodeKind::marking ||
                    hasJustSetOff(*before))))
    {
        match().state.interceptedReceiver = nullptr;
        return;
    }
    if (before)
        AI_abortReception(*before);
    AI_startReception(*interceptor);
}

static float topSpeedWithBall(const MatchPlayer& player)
{
    constexpr float shareWithBall = 0.95f;
    return PLAYER_getSprintSpeed(player) *
           (PLAYER_hasTrait(player, Attribute::speedKing) ? 1 : shareWithBall);
}

// Up to his second touch a player sprints for a ball that is away from him, except just before he meets it.
static void sprintToFirstTouch(const MatchPlayer& player, ReceivePlan& plan, int calmFrames, float away)
{
    if (plan.touchCount > 1)
        return;
    const int framesLeft = plan.touchFrame - match().state.clock.frame;
    if (framesLeft >= 0 && framesLeft <= calmFrames)
        plan.sprint = false;
    else if (PLAYER_distanceTo(player, match().ball.position) >= away)
        plan.sprint = true;
}

bool AI_isKeeperHeldBack(const MatchPlayer& player)
{
    constexpr float backwards = 0.3f; // leaves room to run along the goal line
    const std::optional<float> run = CONTROL_getRunDirection(player.controller);
    return run && player.isKeeper() &&
           FIELD_isInPenaltyArea(PLAYER_getPosition(player), player.team->defendedEnd) &&
           MATCHMATH_absWrapTurn(*run - TEAM_attackHeading(*player.team)) > backwards;
}

// Returns the course, or the direction of a line beside the ball if the course would cross that line at a
// small angle. The arrow keys follow the camera, which looks slightly aslant, so nobody can run along a line
// with them.
static float keepInsideLine(const MatchPlayer& player, float course)
{
    constexpr float besideLine = 150, smallAngle = 0.2f; // its sine
    const PitchModel& pitch = match().pitch;
    const Vector3 ball = match().ball.position, way = MATCHMATH_fromHeading(course, 1);
    const auto crosses = [](float line, float place, float speed)
    { return line - std::fabs(place) < besideLine && speed * place > 0 && std::fabs(speed) < smallAngle; };
    if (crosses(pitch.halfWidth, ball.x, way.x))
        return way.z > 0 ? 0 : 0.5f;
    const bool mayScore =
        std::fabs(ball.x) < PitchModel::kGoalMouthHalfWidth && ball.z * TEAM_forwardSign(*player.team) > 0;
    if (crosses(pitch.halfLength, ball.z, way.z) && !mayScore)
        return std::copysign(0.25f, way.x);
    return course;
}

void AI_followController(const MatchPlayer& player, ReceivePlan& plan)
{
    constexpr int calmFrames = 10;
    constexpr float away = 80, pushed = 0.5f, atBall = 0.125f, fastestWhileChoosing = 6;
    const bool isHeldBack = AI_isKeeperHeldBack(player);
    const bool steers = player.controller->stickMagnitude >= pushed && !isHeldBack;
    plan.wantedFacing =
        isHeldBack
            ? TEAM_attackHeading(*player.team)
            : keepInsideLine(player,
                             CONTROL_getRunDirection(player.controller).value_or(PLAYER_getFacing(player)));
    plan.sprint = CONTROL_isAction11Active(player) && !isHeldBack;
    if (!plan.sprint)
        sprintToFirstTouch(player, plan, calmFrames, away);
    plan.wantedSpeed = plan.sprint ? topSpeedWithBall(player) : steers ? kDribbleJogSpeed : 0;
    plan.onCourse = steers && MATCHMATH_absWrapTurn(PLAYER_angleToBall(player) - plan.wantedFacing) < atBall;
    if (match().control.sniper.active && match().ball.controlPlayer == player)
    {
        plan.sprint = false;
        plan.wantedSpeed = std::min(plan.wantedSpeed, fastestWhileChoosing);
    }
}

// The computer weighs up one player's options at a time, over three frames. Two players who wait for the same
// ball therefore take turns, or neither would ever get to the end.
static bool isTurnToDecide(const ReceivePlan& plan)
{
    constexpr int framesOfTurn = 4;
    return !plan.contestPartner || (match().state.clock.frame / framesOfTurn + plan.contestFirst) % 2 == 0;
}

// Before his first touch the computer decides only when the ball is nearly there.
static bool isTimeToDecide(const ReceivePlan& plan)
{
    constexpr int lead = 20, leadInDuel = 40;
    return plan.kick.planned || plan.touchCount > 0 ||
           (!plan.awaitsKick && BALL_framesSinceKick() >= kReactionFrames &&
            plan.touchFrame - match().state.clock.frame <= (plan.contestPartner ? leadInDuel : lead));
}

static void followComputer(MatchPlayer& player, ReceivePlan& plan)
{
    constexpr int calmFrames = 5;
    constexpr float away = 32, lowBall = 10;
    if (!plan.kick.started && match().state.playState == PlayState::open && isTimeToDecide(plan) &&
        isTurnToDecide(plan))
    {
        const bool attacking =
            !plan.kick.planned ||
            FIELD_getThird(player.team->defendedEnd, PLAYER_getPosition(player).z) == Third::attacking;
        if (CPUAI_decide(player, attacking, plan.touchCount, plan.contestPartner) == Decision::dribble)
        {
            plan.kick.planned = false;
            plan.wantedFacing = match().decision.dribble.direction;
        }
        else if (plan.kick.planned)
            plan.wantedFacing = plan.kick.direction;
    }
    plan.onCourse = plan.touchCount == 0 && CPUAI_shotWindowOpen(player, lowBall);
    sprintToFirstTouch(player, plan, calmFrames, away);
    plan.wantedSpeed = plan.sprint ? topSpeedWithBall(player) : kDribbleJogSpeed;
}

// A jostled dribbler turns only away from his opponent, and unless he turns sharply only a little.
static void limitTurnInJostle(const MatchPlayer& player, ReceivePlan& plan)
{
    constexpr float sharp = 68 / 360.0f, slight = 10 / 360.0f, widest = 0.375f, speed = 5;
    float turn = MATCHMATH_wrapTurn(plan.wantedFacing - PLAYER_getFacing(player));
    if (turn != 0 && std::fabs(turn) < sharp)
        turn = std::copysign(slight, turn);
    turn = plan.turnSide >= 0 ? std::clamp(turn, -widest, 0.0f) : std::clamp(turn, 0.0f, widest);
    plan.wantedFacing = MATCHMATH_wrapTurn(PLAYER_getFacing(player) + turn);
    plan.wantedSpeed = speed;
}

bool AI_steerBallHolder(MatchPlayer& player)
{
    if (match().state.playState == PlayState::open)
        sendInterceptor(*AI_receivePlan(player));
    ReceivePlan* plan = AI_receivePlan(player);
    if (!plan)
        return false;
    if (player.controller)
        AI_followController(player, *plan);
    else if (player.team->humanControllers == 0)
        followComputer(player, *plan);
    if (plan->turnMode)
        limitTurnInJostle(player, *plan);
    return player.task == Task::receiveBall;
}
