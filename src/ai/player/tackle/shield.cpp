// The holder's half of shielding. The ball is only ever moved by the touches of his moves.
#include "ai/player/defence/organic.h"
#include "ai/player/defence/organic_steering.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/receive/intent.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/reception.h"
#include "ai/player/situation.h"
#include "ai/player/steering.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/leaning.h"
#include "ai/player/tackle/shield_state.h"
#include "ai/player/tackle/side_jostle.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/decide/decide.h"
#include "ai/team/decide/state.h"
#include "ai/team/space/space.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/control/stick.h"
#include "match/core/attributes.h"
#include "match/core/search.h"

namespace
{

using Animation::EventKind;

constexpr int kCategoryShieldStep = 29, kCategoryShieldTurn = 30;

bool isInShieldMove(const MatchPlayer& holder)
{
    const HolderStep step = AITASK_step<HolderStep>(holder);
    return step == HolderStep::touchBall || step == HolderStep::finishMove || step == HolderStep::turnAway;
}

PlayerRef challengerOf(const MatchPlayer& holder)
{
    const PlayerRef opponent = TEAM_findPlayerInTask(*holder.team->opponent, Task::shield);
    return opponent && !AI_isShieldHolder(*opponent) ? opponent : nullptr;
}

void dribbleOutOfShield(MatchPlayer& holder)
{
    AI_startDribble(holder, PLAYER_getSpeed(holder), ACTOR_of(holder).getPhase(), false);
}

// --- Moves

// An opponent who rushes head-on into the holder's way stumbles past him.
void wrongFootOpponent(const MatchPlayer& holder, const Animation::Sequence& move, float facing)
{
    constexpr float kNear = 80, kInTheWay = 25.0f / 360, kLeastSpeed = 1;
    const float direction = facing + move.getTurn(false, 0, move.length());
    const NearestPlayer nearest = TEAM_findNearestPlayer(
        holder.team->opponent->index, PLAYER_getPosition(holder) + DUEL_travel(move, facing));
    if (!nearest || nearest.distance >= kNear)
        return;
    MatchPlayer& opponent = *nearest.player;
    if (MATCHMATH_absWrapTurn(DUEL_bearing(holder, opponent) - direction) >= kInTheWay ||
        MATCHMATH_absWrapTurn(ACTOR_of(opponent).getNodeFacing() - direction) <= 0.25f ||
        MATCHMATH_absWrapTurn(PLAYER_getFacing(opponent) - direction) <= 5.0f / 12 ||
        PLAYER_getSpeed(opponent) <= kLeastSpeed)
        return;
    const Animation::Sequence* const stumble = DUEL_chooseFall(opponent, holder, kFallStumble);
    if (stumble && opponent.task == Task::organicDefence)
        AI_organicDefenceReact(opponent, *stumble, holder, PLAYER_getFacing(opponent), kDuelBlend, false);
    else if (stumble && !opponent.isKeeper())
        DUEL_playOut(opponent, *stumble, PLAYER_getFacing(opponent), Task::injuredDown);
}

// Starts the move, slid so that its first touch meets the ball. Returns false if the ball is too far for it.
bool AI_shieldMoveStart(MatchPlayer& holder, ShieldState& state, const Animation::Sequence& move)
{
    constexpr float kFarthestSlide = 48;
    const float facing = PLAYER_getFacing(holder);
    const Animation::SequenceEvent* const touch = move.findEvent(EventKind::ballContact);
    Vector3 slide;
    if (touch)
        slide = DUEL_gapToBall(holder, *touch, facing);
    if (MATCHMATH_planarLength(slide) >= kFarthestSlide)
        return false;
    ACTOR_of(holder).playSequence(move, facing, kDuelBlend);
    ACTOR_of(holder).setPositionCorrection(slide.x, slide.z, touch ? touch->frame : 0);
    state.move = &move;
    state.moveStart = PLAYER_getPosition(holder) + Vector3{slide.x, 0, slide.z};
    state.moveFacing = facing;
    state.moveStartFrame = DUEL_now();
    state.nextTouchFrame = DUEL_now() + (touch ? touch->frame : 0);
    state.moveEndFrame = DUEL_endOf(move);
    state.input.clear();
    AITASK_goToStep(holder, touch ? HolderStep::touchBall : HolderStep::finishMove);
    wrongFootOpponent(holder, move, facing);
    return true;
}

// Plays the ball to the move's next touch or, after the last one, to where it lies before him at the end.
void touchShieldedBall(MatchPlayer& holder, ShieldState& state)
{
    if (const ShieldPass pass = state.pass; pass.move)
        return AI_startFirstTouch(holder, pass.target, pass.frames, pass.receiver, KickKind::groundPass);
    const Animation::Sequence& move = *DUEL_asSequence(state.move.get());
    const int time = DUEL_now() - state.moveStartFrame;
    const Animation::SequenceEvent* const next = move.findEventAfter(EventKind::ballContact, float(time));
    const Vector3 target =
        next ? state.moveStart + AI_contactOffset(*next, state.moveFacing, false)
             : PLANE_offset(state.moveStart + DUEL_travel(move, state.moveFacing), kLeaningDistance,
                            state.moveFacing + move.getTurn(false, 0, move.length()));
    const int frames = std::max((next ? next->frame : int(move.length())) - time, 1);
    BALL_kickToTarget(target, frames, holder, 0);
    AI_announceReception(holder, DUEL_now() + frames, target);
    state.kickCount = match().ball.kickCount;
    state.touchCount++;
    if (next)
        state.nextTouchFrame = state.moveStartFrame + next->frame;
    else
        AITASK_goToStep(holder,
                        move.category == kCategoryShieldTurn ? HolderStep::turnAway : HolderStep::finishMove);
}

// Keeps the move whose stick pattern began earliest.
struct PatternSearch
{
    const ShieldInput& input;
    const Animation::Sequence* move = nullptr;
    int began = 0;

    void consider(const Animation::Sequence& candidate)
    {
        if (const std::optional<int> frame = input.match(candidate); frame && (!move || *frame < began))
        {
            move = &candidate;
            began = *frame;
        }
    }
};

// At the frame of its own pattern event a move may hand over to one of its exits.
void AI_shieldInputCheck(MatchPlayer& holder, ShieldState& state)
{
    const Animation::Sequence& move = *DUEL_asSequence(state.move.get());
    const Animation::SequenceEvent* const check = move.findEvent(EventKind::stickPattern);
    if (!holder.controller || !check || DUEL_now() != state.moveStartFrame + check->frame)
        return;
    PatternSearch search{state.input};
    for (const Animation::ItemLink& link : DUEL_exitLinks(move))
        if (const Animation::Sequence* next = DUEL_asSequence(link.target.item))
            search.consider(*next);
    if (search.move)
        AI_shieldMoveStart(holder, state, *search.move);
}

const Animation::Sequence* AI_pickShieldSequence(const MatchPlayer& holder, float direction)
{
    const Animation::Sequence* best = nullptr;
    float smallest = 1;
    DUEL_forEachSequence({.category = kCategoryShieldTurn},
                         [&](const Animation::Sequence& turn)
                         {
                             const float facing =
                                 PLAYER_getFacing(holder) + turn.getTurn(false, 0, turn.length());
                             if (MATCHMATH_absWrapTurn(facing - direction) < smallest)
                             {
                                 smallest = MATCHMATH_absWrapTurn(facing - direction);
                                 best = &turn;
                             }
                         });
    return best;
}

// --- Between moves

void AI_shieldPosition(const MatchPlayer& holder, PlayerRef opponent)
{
    constexpr float kClosingSpeed = 7, kSteerAhead = 160;
    const BallState& ball = match().ball;
    const float toBall = PLAYER_angleToBall(holder),
                toGoal = PLAYER_angleToPoint(holder, TEAM_attackedGoal(*holder.team));
    const float facing = !opponent && MATCHMATH_absWrapTurn(toBall - toGoal) < 0.125f ? toGoal : toBall;
    const PlaneHeading run =
        AI_closingVelocity(holder, PLANE_offset(ball.position, -kLeaningDistance, facing),
                           MATCHMATH_fromHeading(ball.heading, ball.horizontalSpeed), kClosingSpeed);
    ACTOR_of(holder).setMoveTarget(PLANE_offset(PLAYER_getPosition(holder), kSteerAhead, run.heading), false);
    AI_setSpeed(holder, run.distance);
    AI_setHeadingValue(holder, facing);
}

void controlShieldedBall(MatchPlayer& holder, ShieldState& state, std::optional<float> wanted)
{
    constexpr int kNextTouch = 8;
    constexpr float kFastestTurn = 4, kFarthestBall = 64, kEngageDistance = 48;
    const Vector3 ball = match().ball.position;
    AI_announceReception(holder, DUEL_now() + kNextTouch, ball);
    if (!MOVEGROUP_isPlaying(holder, "SHIELD_MG") && !AI_isMoveLocked(holder))
        MOVEGROUP_start(holder, "SHIELD_MG", kDuelBlend);
    AI_shieldPosition(holder, state.opponent);
    if (wanted)
    {
        const bool canTurn =
            PLAYER_getSpeed(holder) <= kFastestTurn && PLAYER_distanceTo(holder, ball) <= kFarthestBall;
        const Animation::Sequence* const turn = canTurn ? AI_pickShieldSequence(holder, *wanted) : nullptr;
        if (!turn || !AI_shieldMoveStart(holder, state, *turn))
            dribbleOutOfShield(holder);
    }
    else if (const PlayerRef opponent = state.opponent;
             opponent && opponent->task == Task::organicDefence &&
             MATCHMATH_octagonalDistance(PLAYER_getPosition(holder), PLAYER_getPosition(*opponent)) <=
                 kEngageDistance &&
             AI_organicDefenceBehindTest(holder, *opponent))
        AITASK_goToStep(holder, HolderStep::engage);
}

void engageChallenger(MatchPlayer& holder, ShieldState& state)
{
    if (!state.opponent || state.opponent->task != Task::organicDefence)
        return AITASK_goToStep(holder, HolderStep::control);
    state.push = kEvenPush;
    LEAN_start(holder, PLAYER_angleToBall(holder) + 0.5f, kEvenPush, kDuelBlend);
    AITASK_goToStep(holder, HolderStep::jostle);
    AI_startShield(*state.opponent, ShieldMode::challenger);
}

void holdOffChallenger(MatchPlayer& holder, ShieldState& state, std::optional<float> wanted)
{
    constexpr float kRadialStep = 0.2f, kTurnStep = 0.005f, kBreakAwayAngle = 1.0f / 6;
    const PlayerRef challenger = challengerOf(holder);
    if (!challenger)
        return AITASK_goToStep(holder, HolderStep::begin);
    const Vector3 ball = match().ball.position;
    LEAN_circle(holder, ball, MATCHMATH_heading(ball, PLAYER_getPosition(*challenger)), kRadialStep,
                kTurnStep);
    LEAN_push(holder, PLAYER_angleToBall(holder), DUEL_bearing(holder, *challenger), state.push);
    if (!wanted || MATCHMATH_absWrapTurn(*wanted - PLAYER_getFacing(holder)) >= kBreakAwayAngle)
        return;
    if (AITASK_step<ChallengerStep>(*challenger) != ChallengerStep::push)
        return AITASK_goToStep(holder, HolderStep::begin);
    dribbleOutOfShield(holder);
    AITASK_startTackleJostle(*challenger, holder);
}

// Returns the direction in which the holder wants to go. A computer player may also start a kick.
std::optional<float> askWantedDirection(MatchPlayer& holder, ShieldState& state)
{
    if (holder.controller)
    {
        state.input.addFrame(DUEL_now());
        return AI_isKeeperHeldBack(holder) ? std::nullopt : CONTROL_getRunDirection(holder.controller);
    }
    if (isInShieldMove(holder) || CPUAI_decide(holder, true, state.touchCount, nullptr) != Decision::dribble)
        return {};
    return match().decision.dribble.direction;
}

void stepShieldHolder(MatchPlayer& holder, ShieldState& state)
{
    const BallState& ball = match().ball;
    if (AITASK_step<HolderStep>(holder) != HolderStep::begin &&
        (state.kickCount != ball.kickCount || ball.possessor != holder))
        return AITASK_start(holder, Task::openPlay);
    const std::optional<float> wanted = askWantedDirection(holder, state);
    if (holder.task != Task::shield)
        return;
    state.opponent = AISPACE_ownerAtPlayer(holder);
    if (isInShieldMove(holder))
        AI_shieldInputCheck(holder, state);

    const bool moveEnded = DUEL_now() >= state.moveEndFrame;
    switch (AITASK_step<HolderStep>(holder))
    {
    case HolderStep::begin:
        state.kickCount = ball.kickCount;
        MOVEGROUP_start(holder, "SHIELD_MG", kDuelBlend);
        AI_standStill(holder);
        return AITASK_goToStep(holder, HolderStep::control);
    case HolderStep::touchBall:
        if (DUEL_now() >= state.nextTouchFrame)
            touchShieldedBall(holder, state);
        return;
    case HolderStep::finishMove:
        if (!moveEnded)
            return;
        state.input.clear();
        AITASK_goToStep(holder, HolderStep::control);
        [[fallthrough]];
    case HolderStep::control:
        return controlShieldedBall(holder, state, wanted);
    case HolderStep::engage:
        return engageChallenger(holder, state);
    case HolderStep::jostle:
        return holdOffChallenger(holder, state, wanted);
    case HolderStep::resistTackle:
        if (moveEnded)
            AITASK_goToStep(holder, HolderStep::jostle);
        return;
    case HolderStep::turnAway:
        if (moveEnded)
            DUEL_goOnAfter(holder, *DUEL_asSequence(state.move.get()));
        return;
    }
}

void AITASK_shield(MatchPlayer& player)
{
    if (AI_isShieldHolder(player))
        stepShieldHolder(player, AITASK_data<ShieldState>(player));
    else
        SHIELD_stepChallenger(player);
}

void leaveShield(MatchPlayer& player)
{
    if (!player.jostleHandOver)
        MOVEGROUP_startPhase(player);
}

const TaskRegistration kShieldTask(Task::shield, {.run = AITASK_shield, .leave = leaveShield});

} // namespace

bool SHIELD_enter(MatchPlayer& player, ShieldMode mode)
{
    AITASK_set(player, Task::shield, {.force = true});
    if (player.task != Task::shield)
        return false;
    AITASK_data<ShieldState>(player) = {.mode = mode, .kickCount = match().ball.kickCount};
    if (mode == ShieldMode::holder)
        BALL_setPossessor(player, Touch::plain);
    return player.task == Task::shield;
}

void AI_startShield(MatchPlayer& player, ShieldMode mode)
{
    if (SHIELD_enter(player, mode))
        AITASK_shield(player);
}

bool AI_isShieldHolder(const MatchPlayer& player)
{
    return player.task == Task::shield && player.taskScratch.as<ShieldState>().mode == ShieldMode::holder;
}

bool AI_isPassingFromShield(const MatchPlayer& player)
{
    return AI_isShieldHolder(player) ? bool(player.taskScratch.as<ShieldState>().pass.move)
                                     : JOSTLE_isPassing(player);
}

void AI_shieldTurnFromStick(MatchPlayer& player)
{
    const std::optional<float> stick = CONTROL_getRunDirection(player.controller);
    if (!stick || !AI_isShieldHolder(player))
        return;
    auto& state = AITASK_data<ShieldState>(player);
    state.input.setDirection(DUEL_now(), *stick - PLAYER_getFacing(player));
    if (isInShieldMove(player) || AITASK_step<HolderStep>(player) == HolderStep::resistTackle)
        return;
    PatternSearch search{state.input};
    DUEL_forEachSequence({.category = kCategoryShieldStep,
                          .flags = 1 << PLAYER_getAttributeGrade(player, Attribute::dribbling)},
                         [&search](const Animation::Sequence& move) { search.consider(move); });
    if (search.move)
        AI_shieldMoveStart(player, state, *search.move);
}

Vector3 AI_getShieldTrapPoint(const MatchPlayer& player)
{
    const Animation::Sequence* const trap = Animation::ANIM_findSequence("SHIELD_TRAP");
    const Animation::SequenceEvent* const touch = trap ? trap->findEvent(EventKind::ballContact) : nullptr;
    return PLAYER_getPosition(player) +
           (touch ? AI_contactOffset(*touch, PLAYER_getFacing(player), false) : Vector3{});
}

ShieldPass SHIELD_planPass(const MatchPlayer& holder, Vector3 target, int frames, PlayerRef receiver)
{
    constexpr float kBackwards = 157.0f / 360, kBackHeelLength = 450;
    constexpr int kBackHeelFrames = 60;
    const float direction = PLAYER_angleToPoint(holder, target);
    const float turn = MATCHMATH_wrapTurn(direction - PLAYER_angleToBall(holder));
    if (std::fabs(turn) > kBackwards)
        return {Animation::ANIM_findSequence("SHIELD_PASS_BACK"),
                PLANE_offset(PLAYER_getPosition(holder), kBackHeelLength, direction), kBackHeelFrames,
                receiver, true};
    const std::string_view name = std::fabs(turn) < 0.125f ? "SHIELD_PASS_FWD"
                                  : turn < 0               ? "SHIELD_PASS_RIGHT"
                                                           : "SHIELD_PASS_LEFT";
    return {Animation::ANIM_findSequence(name), target, frames, receiver, false};
}

bool AI_startShieldPass(MatchPlayer& holder, Vector3 target, int frames, PlayerRef receiver)
{
    if (match().ball.possessor != holder)
        return true; // there is nothing to pass
    if (AI_isShieldHolder(holder))
    {
        auto& state = AITASK_data<ShieldState>(holder);
        if (state.pass.move)
            return true;
        const ShieldPass pass = SHIELD_planPass(holder, target, frames, receiver);
        const Animation::Sequence* const move = DUEL_asSequence(pass.move.get());
        const HolderStep step = AITASK_step<HolderStep>(holder);
        if (move && step == HolderStep::jostle && challengerOf(holder))
        {
            JOSTLE_startPass(holder, *challengerOf(holder), pass);
            return true;
        }
        if (move && step == HolderStep::control && AI_shieldMoveStart(holder, state, *move))
        {
            state.pass = pass;
            return true;
        }
    }
    dribbleOutOfShield(holder);
    return false;
}
