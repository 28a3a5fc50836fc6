// The challenger's half of shielding: he leans on the holder's back, works his way round him, and pokes at
// the ball until the holder's strength gives out.
#include "ai/player/defence/organic.h"
#include "ai/player/defence/organic_steering.h"
#include "ai/player/steering.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/leaning.h"
#include "ai/player/tackle/shield_state.h"
#include "ai/player/tasks/tasks.h"
#include "match/ball/possession.h"
#include "match/control/queries.h"
#include "match/core/attributes.h"
#include "system/random.h"

namespace
{

void scheduleShieldTackle(ShieldState& state)
{
    constexpr int kShortestWait = 50;
    state.tackleFrame = DUEL_now() + kShortestWait + RAND_next16() % kShortestWait;
}

// The challenger steps round the holder and pokes the ball away.
void winShieldedBall(MatchPlayer& challenger, ShieldState& state, const Animation::Sequence& move,
                     const Animation::Sequence& reaction)
{
    MatchPlayer& holder = *state.opponent;
    state.moveFacing = PLAYER_angleToBall(challenger);
    DUEL_playOut(holder, reaction, PLAYER_getFacing(holder), Task::injuredDown);
    holder.struckKickCount = challenger.struckKickCount = match().ball.kickCount;
    match().ball.controlPlayer = challenger;
    state.move = &move;
    state.kickCount = match().ball.kickCount;
    state.nextTouchFrame =
        DUEL_now() + AI_playKickOntoBall(challenger, move, state.moveFacing, kDuelBlend, false);
    AITASK_goToStep(challenger, ChallengerStep::winBall);
}

// The stronger the holder is, the more attempts fail first.
void AI_shieldTackle(MatchPlayer& challenger, ShieldState& state)
{
    constexpr int kFailuresBetweenEquals = 3;
    MatchPlayer& holder = *state.opponent;
    const bool wins = state.failedTackles >= kFailuresBetweenEquals +
                                                 PLAYER_getAttributeGrade(holder, Attribute::strength) -
                                                 PLAYER_getAttributeGrade(challenger, Attribute::strength);
    const Animation::Sequence* const move =
        Animation::ANIM_findSequence(wins ? "SHIELD_TACKLE_5" : "SHIELD_TACKLE_FAIL");
    const Animation::Sequence* const reaction = move ? DUEL_chainEntry(*move, 1) : nullptr;
    if (!reaction)
        return;
    if (wins)
        return winShieldedBall(challenger, state, *move, *reaction);
    state.failedTackles++;
    state.moveEndFrame = DUEL_endOf(*move);
    LEAN_playMove(challenger, *move, PLAYER_getFacing(challenger));
    AITASK_goToStep(challenger, ChallengerStep::failTackle);
    AITASK_data<ShieldState>(holder).moveEndFrame = DUEL_endOf(*reaction);
    LEAN_playMove(holder, *reaction, PLAYER_getFacing(holder));
    AITASK_goToStep(holder, HolderStep::resistTackle);
}

void pokeBallAway(MatchPlayer& challenger, const ShieldState& state)
{
    const Animation::SequenceEvent* const kick =
        DUEL_asSequence(state.move.get())->findEvent(Animation::EventKind::ballKick);
    const bool reaches = kick && state.kickCount == match().ball.kickCount;
    if (reaches)
    {
        DUEL_knockBall(challenger, *kick, state.moveFacing);
        state.opponent->struckKickCount = challenger.struckKickCount = match().ball.kickCount;
    }
    AITASK_start(challenger, Task::openPlay);
    if (reaches)
    {
        BALL_setPossessor(challenger, Touch::plain);
        BALL_clearPossessor(challenger);
    }
}

void closeInOnHolder(MatchPlayer& challenger, ShieldState& state)
{
    constexpr float kSpeed = 4, kBlend = 20;
    const MatchPlayer& holder = *state.opponent;
    ACTOR_of(challenger).setMoveTarget(PLAYER_getPosition(holder), false);
    AI_setSpeed(challenger, kSpeed);
    AI_faceToward(challenger, PLAYER_getPosition(holder));
    if (DUEL_distance(challenger, holder) > kLeaningDistance)
        return;
    state.push = kEvenPush;
    LEAN_start(challenger, DUEL_bearing(challenger, holder), kEvenPush, kBlend);
    const Vector3 way =
        PLANE_offset(PLAYER_getPosition(holder), -kLeaningDistance, PLAYER_getFacing(holder)) -
        PLAYER_getPosition(challenger);
    ACTOR_of(challenger).setPositionCorrection(way.x, way.z, kBlend);
    AITASK_goToStep(challenger, ChallengerStep::push);
}

void pushHolder(MatchPlayer& challenger, ShieldState& state)
{
    MatchPlayer& holder = *state.opponent;
    if (!AI_organicDefenceBehindTest(holder, challenger))
    {
        AITASK_start(challenger, Task::openPlay);
        AI_organicDefenceCheck(challenger);
        return;
    }
    LEAN_workRound(challenger, holder);
    LEAN_push(challenger, DUEL_bearing(challenger, holder), DUEL_bearing(challenger, holder), state.push);
    const bool tries = challenger.controller ? CONTROL_isActionHeld(challenger, PadAction::circle)
                                             : DUEL_now() >= state.tackleFrame;
    if (tries && AITASK_step<HolderStep>(holder) == HolderStep::jostle)
        AI_shieldTackle(challenger, state);
}

} // namespace

void SHIELD_stepChallenger(MatchPlayer& challenger)
{
    auto& state = AITASK_data<ShieldState>(challenger);
    const ChallengerStep step = AITASK_step<ChallengerStep>(challenger);
    if (step != ChallengerStep::winBall)
    {
        state.opponent = match().ball.possessor;
        if (!state.opponent || !AI_isShieldHolder(*state.opponent))
            return AITASK_start(challenger, Task::openPlay);
        // A computer player pushes evenly, as he would against his equal.
        state.push =
            LEAN_adjustPush(state.push, challenger, challenger.controller ? *state.opponent : challenger);
        AITASK_data<ShieldState>(*state.opponent).push = kWholePush - state.push;
    }
    switch (step)
    {
    case ChallengerStep::begin:
        scheduleShieldTackle(state);
        return AITASK_goToStep(challenger, ChallengerStep::closeIn);
    case ChallengerStep::closeIn:
        return closeInOnHolder(challenger, state);
    case ChallengerStep::push:
        return pushHolder(challenger, state);
    case ChallengerStep::winBall:
        if (DUEL_now() >= state.nextTouchFrame)
            pokeBallAway(challenger, state);
        return;
    case ChallengerStep::failTackle:
        if (DUEL_now() >= state.moveEndFrame)
            AITASK_goToStep(challenger, ChallengerStep::push);
        return;
    }
}
