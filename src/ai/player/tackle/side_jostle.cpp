#include "ai/player/tackle/side_jostle.h"

#include "ai/player/defence/organic_steering.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/steering.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/table_tackle.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/control/queries.h"
#include "match/core/attributes.h"

namespace
{

enum class SideJostleStep
{
    jostle,
    win // the move that takes the ball runs
};

struct SideJostleState
{
    PlayerRef target;
    bool sideJostling; // the two are shoulder to shoulder
    int side;          // where the tackler runs: 1 on the target's left, -1 on his right
    float angleToGo;   // from the target's direction to the ball round to the tackler's place
    MoveRef winMove;
    int moveEndFrame;
    bool tackleRequested, aggressive;
    int startFrame;
};

void releaseJostledDribbler(MatchPlayer& tackler)
{
    const auto& state = AITASK_data<SideJostleState>(tackler);
    if (state.target && state.sideJostling)
        AI_setTurnMode(*state.target, false, 0);
    MOVEGROUP_startPhase(tackler);
}

void readTackleButtons(const MatchPlayer& tackler, SideJostleState& state)
{
    const bool conservative = CONTROL_isAction7OrRecent(tackler);
    if (conservative || CONTROL_isActionHeld(tackler, PadAction::square))
    {
        state.tackleRequested = true;
        state.aggressive = !conservative;
    }
}

// The computer's player loses patience with a dribbler who always turns away from him.
void requestTackleInTime(const MatchPlayer& tackler, SideJostleState& state)
{
    constexpr int kLongestJostle = 240; // frames
    if (!tackler.controller && DUEL_now() - state.startFrame > kLongestJostle)
        state.tackleRequested = true;
}

// A tackle is clean if the tackler is far enough round for his skill, and his foot can get to the ball.
TacklePair AI_chooseJostleTackle(const MatchPlayer& tackler, const SideJostleState& state)
{
    static constexpr std::string_view kMoves[2][2][2] = {
        {{"JOSTLE_CONS_TACKLE_LEFT", "JOSTLE_CONS_TACKLE_FOUL_LEFT"},
         {"JOSTLE_CONS_TACKLE_RIGHT", "JOSTLE_CONS_TACKLE_FOUL_RIGHT"}},
        {{"JOSTLE_AGGR_TACKLE_LEFT", "JOSTLE_AGGR_TACKLE_FOUL_LEFT"},
         {"JOSTLE_AGGR_TACKLE_RIGHT", "JOSTLE_AGGR_TACKLE_FOUL_RIGHT"}}};
    static constexpr float kCleanDegrees[] = {60, 70, 80, 100}; // by the grade of his tackling
    constexpr float kFastestSlide = 3;
    const auto [cleanName, foulName] = kMoves[state.aggressive][state.side < 0];
    const Animation::Sequence* move = Animation::ANIM_findSequence(cleanName);
    const Animation::SequenceEvent* const contact =
        move ? move->findEvent(Animation::EventKind::ballContact) : nullptr;
    if (!contact)
        return {};
    const float gap = MATCHMATH_planarLength(DUEL_gapToBall(tackler, *contact, PLAYER_getFacing(tackler)));
    const float cleanAngle =
        MATCHMATH_degreesToTurns(kCleanDegrees[PLAYER_getAttributeGrade(tackler, Attribute::tackling)]);
    if (std::fabs(DUEL_angleFromBall(tackler, *state.target)) >= cleanAngle ||
        gap >= kFastestSlide * float(contact->frame))
        move = Animation::ANIM_findSequence(foulName);
    return {move, move ? DUEL_chainEntry(*move, 1) : nullptr};
}

// Returns whether a tackle has started.
bool tackleOnRequest(MatchPlayer& tackler, const SideJostleState& state)
{
    if (!state.sideJostling && AI_keeperInPossession(tackler))
    {
        AI_resolveTackle(tackler);
        return true;
    }
    return AI_startJostleTackle(tackler, state.target, AI_chooseJostleTackle(tackler, state),
                                state.aggressive ? TackleAttempt::hard : TackleAttempt::plain);
}

// Returns the turn that the tackler gains in a frame: a degree, and more if he is the stronger one.
float AI_jostleWinDecrement(const MatchPlayer& tackler, const MatchPlayer& target)
{
    const int advantage =
        PLAYER_getAttribute(tackler, Attribute::strength) - PLAYER_getAttribute(target, Attribute::strength);
    return 1.0f / 360 + float(advantage) / 72000;
}

// The tackler steps across the target and takes the ball along.
void winShoulderDuel(MatchPlayer& tackler, SideJostleState& state)
{
    constexpr float kBallAhead = 48;
    const Animation::Sequence* const move = Animation::ANIM_findSequence("JOSTLE_AUTO_TACKLE_RIGHT_EVEN");
    const Animation::Sequence* const reaction =
        Animation::ANIM_findSequence("JOSTLE_AUTO_TACKLE_RIGHT_EVEN_2");
    if (!move || !reaction)
        return AITASK_finish(tackler);
    MatchPlayer& target = *state.target;
    const bool mirror = state.side > 0;
    const float facing = PLAYER_getFacing(tackler);
    DUEL_playOut(target, *reaction, PLAYER_getFacing(target), Task::knockedDown, mirror);
    ACTOR_of(tackler).playSequence(*move, facing, kDuelBlend, {.mirror = mirror});
    state.winMove = move;
    state.moveEndFrame = DUEL_endOf(*move);
    AITASK_goToStep(tackler, SideJostleStep::win);

    const int frames = int(move->length());
    const Vector3 start = PLAYER_getPosition(tackler);
    const Vector3 carryPoint = PLANE_offset(start + DUEL_travel(*move, facing, mirror), kBallAhead, facing);
    const Vector3 ball = BALL_predictPosition(frames, Extend::yes);
    const bool comesToHim =
        MATCHMATH_planarDistance(start, ball) <= MATCHMATH_planarDistance(start, carryPoint) &&
        MATCHMATH_absWrapTurn(MATCHMATH_heading(carryPoint, ball) - facing) <= 0.25f;
    if (!comesToHim)
        BALL_kickByFlightTime(carryPoint, frames, tackler, 0, 0);
    BALL_setPossessor(tackler, Touch::plain);
}

bool isRunningWithBall(const MatchPlayer& player)
{
    const Animation::VORNActor& actor = ACTOR_of(player);
    return actor.isDribbling() && actor.currentNode().getItem()->type == Animation::ItemType::moveGroup;
}

// The tackler matches the target's velocity and closes on his place at the target's shoulder.
void runToShoulder(MatchPlayer& tackler, SideJostleState& state)
{
    constexpr float kClosingSpeed = 8, kSteerAhead = 160, kAligned = MATCHMATH_degreesToTurns(22);
    MatchPlayer& target = *state.target;
    const Vector3 place = AI_jostlePoint(target, tackler, state.angleToGo);
    const PlaneHeading run =
        AI_closingVelocity(tackler, place, ACTOR_of(target).computeVelocity(), kClosingSpeed);
    const Vector3 ahead = PLANE_offset(PLAYER_getPosition(tackler), kSteerAhead, run.heading);
    ACTOR_of(tackler).setMoveTarget(ahead, false);
    AI_setSpeed(tackler, run.distance);
    AI_faceToward(tackler, ahead);

    const float misalignment =
        MATCHMATH_absWrapTurn(ACTOR_of(target).getNodeFacing() - ACTOR_of(tackler).getNodeFacing());
    if (state.sideJostling || misalignment >= kAligned ||
        PLAYER_distanceTo(tackler, place) >= kAtJostlePoint || !isRunningWithBall(target) ||
        !AI_setTurnMode(target, true, state.side))
        return;
    state.sideJostling = true;
    MOVEGROUP_start(tackler, state.side > 0 ? "TACKLE_JOSTLE_RIGHT_MG" : "TACKLE_JOSTLE_LEFT_MG", kDuelBlend);
}

void AITASK_tackleJostle(MatchPlayer& tackler)
{
    constexpr float kWinningAngle = 0.125f, kAheadOfShoulder = 1.0f / 6;
    auto& state = AITASK_data<SideJostleState>(tackler);
    if (AITASK_step<SideJostleStep>(tackler) == SideJostleStep::win)
    {
        if (DUEL_now() >= state.moveEndFrame)
            DUEL_goOnAfter(tackler, *DUEL_asSequence(state.winMove.get()), state.side > 0);
        return;
    }
    const MatchPlayer& target = *state.target;
    if (match().ball.controlPlayer != target)
        return AITASK_finish(tackler);
    const float angle = DUEL_angleFromBall(tackler, target);
    state.side = (angle > 0) - (angle < 0);
    readTackleButtons(tackler, state);
    requestTackleInTime(tackler, state);
    if (state.tackleRequested && tackleOnRequest(tackler, state))
        return;
    if (state.sideJostling)
        state.angleToGo -= AI_jostleWinDecrement(tackler, target);
    if (tackler.controller && !CONTROL_isAction10Requested(tackler))
        return AITASK_finish(tackler);
    if (state.angleToGo < kWinningAngle && std::fabs(angle) < kAheadOfShoulder)
        return winShoulderDuel(tackler, state);
    state.angleToGo = std::max(state.angleToGo, kWinningAngle);
    if (AI_organicDefenceJostleTest(target, tackler, state.angleToGo + kWideJostle))
        runToShoulder(tackler, state);
    else
        AITASK_finish(tackler);
}

const TaskRegistration kSideJostleTask(Task::tackleJostle, {.run = AITASK_tackleJostle,
                                                            .leave = releaseJostledDribbler,
                                                            .reset = releaseJostledDribbler});

} // namespace

void AITASK_startTackleJostle(MatchPlayer& tackler, MatchPlayer& target)
{
    AITASK_start(tackler, Task::tackleJostle);
    AITASK_data<SideJostleState>(tackler) = {
        .target = target, .angleToGo = kJostleStartAngle, .startFrame = DUEL_now()};
    MOVEGROUP_startPhase(tackler);
    AITASK_tackleJostle(tackler);
}

void AI_startContestFall(MatchPlayer& player, const Animation::Sequence& sequence)
{
    // Ending his reception also releases his partner in the contest.
    if (const Animation::Sequence* fall = DUEL_chainEntry(sequence, 1))
        DUEL_playOut(player, *fall, PLAYER_getFacing(player), Task::injuredDown);
    else
        AITASK_reset(player);
}
