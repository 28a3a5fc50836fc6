#include "match/restarts/penalty_save.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/move_groups.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "geom2d/geometry.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "match/restarts/penalty.h"
#include "match/restarts/penalty_save_table.h"
#include "match/restarts/penalty_state.h"
#include "system/random.h"

namespace
{

constexpr int kBallArrivalFrame = 75; // from the start of the run-up, where the keeper's move does not say

bool isHigh(PenaltyDirection direction)
{
    return direction == PenaltyDirection::highLeft || direction == PenaltyDirection::highRight;
}

Vector3 penaltyGoalCentre()
{
    return match().pitch.goalCentres[match().ball.restartSpot.z > 0];
}

// Looks the move up, and notes what it does to the ball.
const Animation::Sequence* lookUpSave(PenaltyState& penalty)
{
    constexpr int noSave = 13;
    const PenaltyPairing& pairing = kPenaltyPairings[int(penalty.shotDirection)][int(penalty.diveDirection)];
    const bool offTarget = penalty.outcome == PenaltyOutcome::offTarget;
    const PenaltyBlock block = offTarget ? PenaltyBlock{} : pairing.blocks[std::size_t(penalty.outcome)];
    const bool saved = !block.move.empty();
    penalty.saveValue = saved ? block.saveValue : noSave;
    penalty.saveType = offTarget ? PenaltySaveType::offTarget : PenaltySaveType::pastKeeper;
    if (saved)
        penalty.saveType = PenaltySaveType::saved;
    return Animation::ANIM_findSequence(saved ? block.move : pairing.miss);
}

void aimOffTarget(PenaltyState& penalty)
{
    constexpr float overBar = 160, besidePost = 32;
    constexpr int lowRange = 32, leastHigh = 96, highRange = 80;
    penalty.targetFrame = penalty.saveStartFrame + kBallArrivalFrame;
    penalty.target = penaltyGoalCentre();
    if (penalty.shotDirection == PenaltyDirection::middle)
    {
        penalty.target.y = overBar;
        return;
    }
    const bool towardsPlusX = (penalty.shotDirection < PenaltyDirection::middle) == (penalty.target.z > 0);
    penalty.target.x = (PitchModel::kGoalMouthHalfWidth + besidePost) * (towardsPlusX ? 1.0f : -1.0f);
    penalty.target.y = float(isHigh(penalty.shotDirection) ? leastHigh + RAND_next16() % highRange
                                                           : RAND_next16() % lowRange);
}

// `origin` is where the keeper's move starts.
void aimAtMove(PenaltyState& penalty, const Animation::Sequence* move, Vector3 origin)
{
    constexpr int softDelay = 10;
    constexpr float highLift = 80;
    const bool saved = penalty.saveType == PenaltySaveType::saved;
    const auto* event =
        move ? move->findEvent(saved ? Animation::EventKind::ballPath : Animation::EventKind::ballContact)
             : nullptr;
    penalty.targetFrame = penalty.saveStartFrame + (event ? event->frame : kBallArrivalFrame);
    penalty.target = event ? origin + AI_contactOffset(*event, penalty.saveFacing, false) : origin;
    if (saved)
        return;
    if (penalty.outcome == PenaltyOutcome::soft)
        penalty.targetFrame += softDelay;
    if (isHigh(penalty.shotDirection))
        penalty.target.y += highLift;
}

void PENALTY_chooseSave(PlayerRef keeper)
{
    constexpr float blend = 5;
    PenaltyState& penalty = match().penalty;
    const Animation::Sequence* move = lookUpSave(penalty);
    const Vector3 origin = penaltyGoalCentre();
    if (keeper && move)
    {
        // A keeper who changes his mind joins the new move where it would have taken him by now.
        const float elapsed = float(match().state.clock.frame - penalty.saveStartFrame);
        const Vector3 gap = origin + AI_rotateXZ(move->getRootPosition(elapsed, false), -penalty.saveFacing) -
                            PLAYER_getPosition(*keeper);
        penalty.saveId = move->id;
        ACTOR_of(*keeper).playSequence(*move, penalty.saveFacing + move->getTurn(false, 0, elapsed), blend,
                                       {.start = elapsed});
        ACTOR_of(*keeper).setPositionCorrection(gap.x, gap.z, blend);
    }
    if (penalty.saveType == PenaltySaveType::offTarget)
        aimOffTarget(penalty);
    else
        aimAtMove(penalty, move, origin);
}

// A human may change his dive on every tenth frame until the ball is on its way. His last push counts, even
// if he has let go of the stick since.
void reconsiderDive(MatchPlayer& keeper)
{
    constexpr int interval = 10, lastFrame = 60;
    constexpr float ballAtRest = 5;
    if (!keeper.controller || keeper.subStateFrames > lastFrame || match().ball.horizontalSpeed >= ballAtRest)
        return;
    PenaltyDirection& choice = match().keepers[keeper.team->index].penaltyDiveChoice;
    choice = CONTROL_getThrowDirection(keeper).value_or(choice);
    if (keeper.subStateFrames % interval == 0 &&
        std::exchange(match().penalty.diveDirection, choice) != choice)
        PENALTY_chooseSave(keeper);
}

void parryPenalty(MatchPlayer& keeper)
{
    constexpr std::uint32_t ofPenalty = 0x2000;
    const PenaltyState& penalty = match().penalty;
    const auto* move = dynamic_cast<const Animation::Sequence*>(Animation::ANIM_getItem(penalty.saveId));
    const auto* event = move ? move->findEvent(Animation::EventKind::ballPath) : nullptr;
    if (!event)
        return;
    const PlayerRef taker = match().ball.lastKicker;
    const std::uint32_t kickFlags = match().ball.kickFlags;
    BALL_kickComputed(keeper, AI_bodyContactOf(*event), {.turn = -penalty.saveFacing});
    // For a moment he is the ball's possessor, so that the rules know who touched it last.
    BALL_setPossessor(keeper, Touch::plain);
    BALL_clearPossessor(keeper);
    if (taker && taker->team != keeper.team) // or else the ball has struck his body before, which was a save
        STATS_countSave(keeper, *taker, kickFlags);
    const PlayEvent save = {.player = keeper,
                            .subKind = penalty.saveValue,
                            .value = penalty.outcome == PenaltyOutcome::soft ? 0 : 2,
                            .flags = ofPenalty | (penalty.diveDirection > PenaltyDirection::middle),
                            .team = keeper.team->index,
                            .position = match().ball.position,
                            .speed = match().ball.horizontalSpeed};
    EVENT_post(GameEvent::keeperContest, save);
    EVENT_post(GameEvent::keeperContestAgain, save);
}

void AITASK_penaltySave(MatchPlayer& keeper)
{
    const MatchState& state = match().state;
    const PenaltyState& penalty = match().penalty;
    if (state.playState != PlayState::penaltyKick && state.playState != PlayState::shootoutKick &&
        state.playState != PlayState::shootoutKickInPlay && state.playState != PlayState::open)
        return AITASK_reset(keeper);
    if (state.clock.frame < penalty.targetFrame)
        return reconsiderDive(keeper);
    if (penalty.saveType == PenaltySaveType::saved)
        parryPenalty(keeper);
    AITASK_reset(keeper);
}

const TaskRegistration kPenaltySaveTask(Task::restartWait, {.run = AITASK_penaltySave});

} // namespace

void PENALTY_startSave(PlayerRef keeper)
{
    PenaltyState& penalty = match().penalty;
    penalty.saveStartFrame = match().state.clock.frame;
    penalty.saveFacing = MATCHMATH_heading(penaltyGoalCentre(), match().ball.position);
    if (keeper)
    {
        penalty.diveDirection = match().keepers[keeper->team->index].penaltyDiveChoice;
        AITASK_start(*keeper, Task::restartWait);
    }
    PENALTY_chooseSave(keeper);
}
