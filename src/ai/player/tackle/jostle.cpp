#include "ai/player/tackle/jostle.h"

#include "ai/player/receive/kick_starters.h"
#include "ai/player/situation.h"
#include "ai/player/steering.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/leaning.h"
#include "ai/player/tackle/shield_state.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/space/space.h"
#include "ai/team/tactics/state.h"
#include "match/ball/kick.h"
#include "match/ball/predict.h"
#include "match/control/handover.h"
#include "match/control/sniper.h"
#include "match/control/stick.h"
#include "match/rules/offside.h"

namespace
{

enum class ContactStep
{
    approach,
    lock,
    jostle,
    awaitTrap,
    touchBall,
    handOver, // to shielding, when the move ends
    lockAgain // after a pass
};

struct ContactState
{
    bool playsBall; // or, away from the ball, has started the contact
    PlayerRef partner;
    float push;
    int kickCount; // the ball's, when the touch was prepared
    int touchStartFrame, touchFrame, moveEndFrame;
    ShieldPass pass;
};

void AITASK_jostleTest(MatchPlayer& player);

// Keeps the player's node and his possession of the ball.
ContactState& enterContact(MatchPlayer& player, const ContactState& state, ContactStep step)
{
    player.jostleHandOver = true;
    AITASK_set(player, Task::jostleTest, {.force = true});
    player.jostleHandOver = false;
    AITASK_goToStep(player, step);
    return AITASK_data<ContactState>(player) = state;
}

bool isPairedWith(const MatchPlayer& player, const MatchPlayer& partner)
{
    return player.task == Task::jostleTest && player.taskScratch.as<ContactState>().partner == partner;
}

const MatchTeam& sideInPossession()
{
    return match().teams[match().tactics.attackingTeam];
}

float distanceFromOffsideLine(const MatchPlayer& player)
{
    return std::fabs(PLAYER_getPosition(player).z - TEAM_getOffsideLine(sideInPossession()).value_or(0));
}

// Returns the angle, as the player sees it, between the ball and the goal that the team attacks.
float angleBetweenBallAndGoal(const MatchPlayer& player, const MatchTeam& attackers)
{
    return MATCHMATH_absWrapTurn(PLAYER_angleToPoint(player, AI_ballTargetPoint()) -
                                 PLAYER_angleToPoint(player, TEAM_attackedGoal(attackers)));
}

// Goes from 0 at the ball to 1 at 480 units from it.
float remotenessFromBall(const MatchPlayer& player)
{
    return std::min(PLAYER_distanceTo(player, match().ball.position) / 480, 1.0f);
}

bool pullsAwayFrom(const MatchPlayer& player, const MatchPlayer& other)
{
    const std::optional<float> stick = CONTROL_getRunDirection(player.controller);
    return stick && MATCHMATH_absWrapTurn(*stick - DUEL_bearing(player, other)) > 0.25f;
}

// If the two are to part, returns for how many frames the player must not be paired again.
std::optional<int> AI_jostleEndTest(const MatchPlayer& player, const MatchPlayer& partner)
{
    constexpr int kShortest = 25, kLongest = 100; // frames of jostling
    constexpr int kPauseNewMarker = 200, kPauseOutOfPlace = 750, kPauseWornOut = 1500;
    constexpr float kAtTheLine = 80, kFarFromLine = 960, kFarFromBall = 2400;
    if (!match().ball.controlPlayer || pullsAwayFrom(player, partner) || pullsAwayFrom(partner, player))
        return 0;
    const PlayerRef paired = player.team == sideInPossession() ? player.marker : player.markingTarget;
    if (paired && paired != partner)
        return kPauseNewMarker;
    if (player.subStateFrames < kShortest)
        return {};
    const float fromLine = distanceFromOffsideLine(player);
    if (fromLine < kAtTheLine || fromLine > kFarFromLine ||
        PLAYER_distanceTo(player, match().ball.position) > kFarFromBall)
        return kPauseOutOfPlace;
    if (angleBetweenBallAndGoal(player, sideInPossession()) <
        MATCHMATH_degreesToTurns(180 - 60 * remotenessFromBall(player)))
        return 0;
    return player.subStateFrames > kLongest ? std::optional(kPauseWornOut) : std::nullopt;
}

bool isContactOver(MatchPlayer& player, const ContactState& state)
{
    const BallState& ball = match().ball;
    const ContactStep step = AITASK_step<ContactStep>(player);
    if (match().state.playState != PlayState::open ||
        (!state.playsBall && ball.possessor && ball.possessor->team == player.team))
        return true;
    if (state.playsBall && step >= ContactStep::awaitTrap && step <= ContactStep::handOver)
        return ball.kickCount != state.kickCount;
    if (!isPairedWith(*state.partner, player))
        return true;
    if (!AI_isLockedInJostle(player) || !AI_isLockedInJostle(*state.partner))
        return false;
    const std::optional<int> pause = AI_jostleEndTest(player, *state.partner);
    if (pause.value_or(0) > 0)
        player.noPairingFrame = DUEL_now() + *pause;
    return pause.has_value();
}

void approachPartner(MatchPlayer& player, const ContactState& state)
{
    constexpr float kSpeed = 5, kLockDistance = 48;
    constexpr int kLongestApproach = 60, kPauseNotMet = 200; // frames
    if (player.subStateFrames > kLongestApproach)            // they run round each other
    {
        player.noPairingFrame = DUEL_now() + kPauseNotMet;
        return AI_endContact(player);
    }
    const Vector3 partner = PLAYER_getPosition(*state.partner);
    ACTOR_of(player).setMoveTarget(partner, false);
    AI_setSpeed(player, kSpeed);
    AI_faceToward(player, partner);
    if (MATCHMATH_octagonalDistance(PLAYER_getPosition(player), partner) <= kLockDistance)
        AITASK_goToStep(player, ContactStep::lock);
}

void lockWithPartner(MatchPlayer& player, ContactState& state)
{
    constexpr float kBlend = 20;
    state.push = state.playsBall ? kWholePush : 0;
    LEAN_start(player, DUEL_bearing(player, *state.partner), state.push, kBlend);
    AITASK_goToStep(player, ContactStep::jostle);
}

void leanOnPartner(MatchPlayer& player, ContactState& state)
{
    MatchPlayer& partner = *state.partner;
    state.push = LEAN_adjustPush(state.push, player, partner);
    if (isPairedWith(partner, player))
        AITASK_data<ContactState>(partner).push = kWholePush - state.push;
    if (!state.playsBall)
        LEAN_workRound(player, partner);
    LEAN_push(player, PLAYER_angleToBall(player), DUEL_bearing(player, partner), state.push);
}

// Plays the move with which the player meets the ball, and his partner's part of it. Ends the contact if the
// ball will not come within his reach.
void startTouchMove(MatchPlayer& player, ContactState& state, const Animation::Sequence* move)
{
    constexpr float kFarthestSlide = 48;
    const Animation::SequenceEvent* const touch =
        move ? move->findEvent(Animation::EventKind::ballContact) : nullptr;
    if (!touch)
        return AI_endContact(player);
    const float facing = PLAYER_getFacing(player);
    const Vector3 slide = DUEL_gapToBall(player, *touch, facing);
    if (VEC3_length(slide) > kFarthestSlide)
        return AI_endContact(player);
    LEAN_playMove(player, *move, facing);
    ACTOR_of(player).setPositionCorrection(slide.x, slide.z, touch->frame);
    player.struckKickCount = state.kickCount = match().ball.kickCount;
    state.touchFrame = DUEL_now() + touch->frame;
    state.moveEndFrame = DUEL_endOf(*move);
    AITASK_goToStep(player, ContactStep::touchBall);

    MatchPlayer& partner = *state.partner;
    if (!isPairedWith(partner, player))
        return;
    if (const Animation::Sequence* reaction = DUEL_chainEntry(*move, 1))
        LEAN_playMove(partner, *reaction, PLAYER_getFacing(partner));
    ACTOR_of(partner).setPositionCorrection(slide.x, slide.z, touch->frame);
    AITASK_goToStep(partner, ContactStep::handOver);
}

void passOutOfContact(MatchPlayer& player, const ContactState state)
{
    MatchPlayer& partner = *state.partner;
    const bool paired = isPairedWith(partner, player);
    AI_startFirstTouch(player, state.pass.target, state.pass.frames, state.pass.receiver,
                       KickKind::groundPass);
    if (!paired || !isPairedWith(partner, player))
        return;
    if (state.pass.endsContact)
    {
        for (MatchPlayer* each : {&partner, &player})
        {
            AITASK_start(*each, Task::injuredDown, {.arguments = {state.moveEndFrame - DUEL_now()}});
            each->struckKickCount = match().ball.kickCount;
        }
        return;
    }
    AITASK_reset(player);
    enterContact(player, state, ContactStep::lockAgain).pass = {};
    AITASK_data<ContactState>(partner).moveEndFrame = state.moveEndFrame;
    AITASK_goToStep(partner, ContactStep::lockAgain);
}

void trapInContact(MatchPlayer& player, ContactState& state)
{
    const Vector3 ball = match().ball.position;
    BALL_kickToTarget({ball.x, 0, ball.z}, 1, player, 0);
    player.struckKickCount = state.partner->struckKickCount = state.kickCount = match().ball.kickCount;
    AITASK_goToStep(player, ContactStep::handOver);
}

void handOverToShield(MatchPlayer& holder, MatchPlayer& challenger)
{
    const bool paired = isPairedWith(challenger, holder);
    holder.jostleHandOver = challenger.jostleHandOver = true;
    if (SHIELD_enter(holder, ShieldMode::holder) && paired &&
        SHIELD_enter(challenger, ShieldMode::challenger))
    {
        AITASK_goToStep(holder, HolderStep::jostle);
        AITASK_data<ShieldState>(challenger).push = kWholePush;
        AITASK_goToStep(challenger, ChallengerStep::push);
    }
    holder.jostleHandOver = challenger.jostleHandOver = false;
}

void AITASK_jostleTest(MatchPlayer& player)
{
    auto& state = AITASK_data<ContactState>(player);
    if (isContactOver(player, state))
        return AI_endContact(player);
    switch (AITASK_step<ContactStep>(player))
    {
    case ContactStep::approach:
        return approachPartner(player, state);
    case ContactStep::lock:
        return lockWithPartner(player, state);
    case ContactStep::jostle:
        return LEAN_isLeaning(player) ? leanOnPartner(player, state)
                                      : AITASK_goToStep(player, ContactStep::lock);
    case ContactStep::awaitTrap:
        leanOnPartner(player, state);
        if (DUEL_now() >= state.touchStartFrame)
            startTouchMove(player, state, Animation::ANIM_findSequence("SHIELD_TRAP"));
        return;
    case ContactStep::touchBall:
        if (DUEL_now() < state.touchFrame)
            return;
        return state.pass.move ? passOutOfContact(player, state) : trapInContact(player, state);
    case ContactStep::handOver:
        if (state.playsBall && DUEL_now() >= state.moveEndFrame)
            handOverToShield(player, *state.partner);
        return;
    case ContactStep::lockAgain:
        if (DUEL_now() >= state.moveEndFrame - 1)
            AITASK_goToStep(player, ContactStep::lock);
        return;
    }
}

void leaveContact(MatchPlayer& player)
{
    if (!player.jostleHandOver)
        MOVEGROUP_startPhase(player);
}

const TaskRegistration kJostleTask(Task::jostleTest, {.run = AITASK_jostleTest, .leave = leaveContact});

} // namespace

bool AI_canStartJostleTest(const MatchPlayer& player)
{
    constexpr float kNearLine = 640, kNearestBall = 320, kFarthestBall = 1600, kNearMarker = 160;
    constexpr float kFastest = 3, kFastestMarker = 3.5f;
    const PlayerRef marker = player.marker;
    if (!marker || marker->task != Task::openPlay || player.controller || marker->controller ||
        !match().ball.controlPlayer || match().state.playState != PlayState::open ||
        std::max(player.noPairingFrame, marker->noPairingFrame) > DUEL_now() ||
        PLAYER_getSpeed(player) > kFastest || PLAYER_getSpeed(*marker) > kFastestMarker ||
        MATCHMATH_octagonalDistance(PLAYER_getPosition(player), PLAYER_getPosition(*marker)) > kNearMarker)
        return false;
    const float toBall = PLAYER_distanceTo(player, match().ball.position);
    const PlayerRef aimedAt = SNIPER_chosenCandidate();
    return toBall >= kNearestBall && toBall <= kFarthestBall && aimedAt != player && aimedAt != marker &&
           !AI_firstJostlingPlayer(*player.team) && distanceFromOffsideLine(player) <= kNearLine &&
           AISPACE_ownerAtPlayer(player) == marker &&
           angleBetweenBallAndGoal(player, *player.team) >=
               MATCHMATH_degreesToTurns(90 - 45 * remotenessFromBall(player));
}

void AI_startJostleTest(MatchPlayer& player, MatchPlayer& marker)
{
    AITASK_reset(player);
    AITASK_reset(marker);
    enterContact(player, {.playsBall = true, .partner = marker}, ContactStep::approach);
    enterContact(marker, {.partner = player}, ContactStep::approach);
    AITASK_jostleTest(player);
    if (marker.task == Task::jostleTest)
        AITASK_jostleTest(marker);
}

bool AI_isLockedInJostle(const MatchPlayer& player)
{
    return player.task == Task::jostleTest && AITASK_step<ContactStep>(player) == ContactStep::jostle;
}

void AI_startShieldTrap(MatchPlayer& player, int arrivalFrames)
{
    const Animation::Sequence* const trap = Animation::ANIM_findSequence("SHIELD_TRAP");
    const Animation::SequenceEvent* const touch =
        trap ? trap->findEvent(Animation::EventKind::ballContact) : nullptr;
    if (player.task != Task::jostleTest)
        return;
    if (!touch)
        return AI_endContact(player);
    auto& state = AITASK_data<ContactState>(player);
    if (!LEAN_isLeaning(player))
        lockWithPartner(player, state);
    if (isPairedWith(*state.partner, player))
        AITASK_data<ContactState>(*state.partner).playsBall = false;
    state.playsBall = true;
    state.touchStartFrame = DUEL_now() + arrivalFrames - touch->frame;
    state.kickCount = match().ball.kickCount;
    match().ball.controlPlayer = player;
    AITASK_goToStep(player, ContactStep::awaitTrap);
    CONTROL_giveControlToPlayer(player);
}

bool JOSTLE_isPassing(const MatchPlayer& player)
{
    return player.task == Task::jostleTest && player.taskScratch.as<ContactState>().pass.move;
}

void JOSTLE_startPass(MatchPlayer& holder, MatchPlayer& challenger, const ShieldPass& pass)
{
    enterContact(challenger, {.partner = holder}, ContactStep::handOver);
    ContactState& state = enterContact(holder, {.playsBall = true, .partner = challenger, .pass = pass},
                                       ContactStep::touchBall);
    startTouchMove(holder, state, DUEL_asSequence(pass.move.get()));
}

void AI_endContact(MatchPlayer& player)
{
    if (match().ball.controlPlayer == player && match().ball.possessor != player)
        match().ball.controlPlayer = nullptr;
    AITASK_start(player, Task::openPlay);
}
