#include "ai/player/keeper/save_phase.h"

#include "ai/player/keeper/keeper.h"
#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/keeper/placement.h"
#include "ai/player/keeper/save_log.h"
#include "ai/player/keeper/stance.h"
#include "ai/player/move_groups.h"
#include "ai/player/receive/reach.h"
#include "ai/player/receive/reception.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "geom2d/geometry.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/control/handover.h"
#include "match/core/events.h"
#include "match/rules/practice.h"
#include "match/rules/state.h"

namespace
{

constexpr float kSaveBlend = 10;

const KeeperMove& plannedMove(const SavePlan& plan)
{
    return GOALIE_moves().all[plan.saveMove];
}

bool isPlayingSaveMove(const MatchPlayer& keeper, const SavePlan& plan)
{
    return plan.saveMove >= 0 && &ACTOR_of(keeper).getCurrentSequence() == plannedMove(plan).sequence;
}

// --- Starting

void GOALIE_saveMoveEnd(Animation::Actor&, Animation::NodeChange& next, int number)
{
    MatchPlayer& keeper = *PlayerRef::fromNumber(number);
    if (match().ball.possessor == keeper)
    {
        CONTROL_giveControlToPlayer(keeper);
        AITASK_set(keeper, Task::keeperWithBall, {.force = true});
    }
    // A catch that comes too late is replaced, because the move would go on as if he held the ball.
    else if (const Animation::MoveGroup* group = Animation::ANIM_findMoveGroup("KEEPER_NO_BALL_MG");
             group && GOALIE_stateOf(keeper).plan.saveKind == SaveKind::caught)
        next.node = Animation::ANIM_allocNode<Animation::MoveGroupNode>(*group);
}

void GOALIE_preMoveEnd(Animation::Actor&, Animation::NodeChange& next, int number)
{
    SavePlan& plan = GOALIE_stateOf(*PlayerRef::fromNumber(number)).plan;
    if (!plan.preMoveRunning || plan.plannedKick != match().ball.kickCount)
        return plan.cancel();
    plan.preMoveRunning = false;
    next.node = Animation::ANIM_allocNode<Animation::SequenceInstance>(*plannedMove(plan).sequence);
    next.facing = plan.moveHeading;
    next.followUp = {GOALIE_saveMoveEnd, number};
}

// --- The contact

void GOALIE_parry(MatchPlayer& keeper, const SavePlan& plan)
{
    constexpr float accuracy = 0.125f, anyDirection = 1, mostRise = 30;
    constexpr int assistedPercent = 80, untouchableFrames = 2;
    const Animation::SequenceEvent* event =
        plannedMove(plan).sequence->findEvent(Animation::EventKind::ballPath);
    if (!event)
        return;
    const GoalMouth mouth = AI_goalMouthAngles(keeper);
    BallState& ball = match().ball;
    ball.kickContext = kKickContextParry;
    BALL_kickAssisted(keeper, AI_bodyContactOf(*event), {.turn = -plan.moveHeading},
                      {.accuracy = accuracy,
                       .tolerance = anyDirection,
                       .otherHeading = mouth.direction,
                       .otherTolerance = mouth.halfOpening,
                       .maxRise = mostRise,
                       .percent = assistedPercent});
    keeper.struckKickCount = ball.kickCount;
    keeper.noStrikeFrame = match().state.clock.frame + untouchableFrames;
}

void playBallAtContact(MatchPlayer& keeper, const SavePlan& plan)
{
    AI_claimBall(keeper);
    if (plan.saveKind == SaveKind::parried || plan.saveKind == SaveKind::punched)
    {
        // For a moment he is the ball's possessor, so that the rules know who touched it last.
        BALL_setPossessor(keeper, Touch::controlled);
        BALL_clearPossessor(keeper);
        return GOALIE_parry(keeper, plan);
    }
    BALL_reset(match().ball.position, KeepHolder::no);
    if (plan.saveKind == SaveKind::caught)
        GOALIE_takeBallInHands(keeper);
    else
        BALL_setPossessor(keeper, Touch::plain);
}

void announceSave(const MatchPlayer& keeper, StopKind kind, float ballSpeed, bool wasShot)
{
    constexpr int goodSave = 20, greatSave = 50;
    constexpr std::uint32_t ofPenalty = 0x2000;
    const int difficulty = wasShot ? GOALIE_stateOf(keeper).saveDifficulty : 0;
    const SaveQuality quality = difficulty >= greatSave  ? SaveQuality::great
                                : difficulty >= goodSave ? SaveQuality::good
                                                         : SaveQuality::easy;
    const PlayEvent save = {.player = keeper,
                            .subKind = int(kind),
                            .value = int(quality),
                            .flags = match().state.playState == PlayState::open ? 0 : ofPenalty,
                            .team = keeper.team->index,
                            .position = match().ball.position,
                            .speed = ballSpeed};
    EVENT_post(GameEvent::keeperContest, save);
    EVENT_post(GameEvent::keeperContestAgain, save);
}

// An attempt at a practised set piece is over when the keeper has the ball.
void endPractisedAttempt()
{
    const PracticeMode mode = match().state.practiceMode;
    if (PRACTICE_isCorner(mode) && !(match().ball.ballFlags & kBallOut))
        RULES_setUpPracticeCorner(true);
    else if (PRACTICE_isFreeKick(mode))
        RULES_setUpPracticeFreeKick(true);
}

void meetPlannedBall(MatchPlayer& keeper, const SavePlan& plan)
{
    constexpr float withinHands = 24; // somebody may have touched the ball since the plan was made
    const BallState& ball = match().ball;
    if (plan.saveKind == SaveKind::missed || !GOALIE_isBallInPlay() || !isPlayingSaveMove(keeper, plan) ||
        VEC3_distance(ball.position, plan.contactPoint) > withinHands)
        return;
    const PlayerRef last = ball.possessor ? ball.possessor : ball.lastKicker;
    const std::uint32_t kickFlags = ball.kickFlags;
    // A cross that he catches is no save, even if it would have gone in.
    const bool isShot = kickFlags & kKickShot && (plan.savePending || BALL_isSecondPathMarkValid());
    const float speed = ball.horizontalSpeed;
    GOALIE_logSaved();
    EVENT_post(GameEvent::keeperStruck, PlayEvent{.player = keeper, .other = last});
    playBallAtContact(keeper, plan);
    if (isShot && last && last->team != keeper.team && !BALL_isSecondPathMarkValid())
        STATS_countSave(keeper, *last, kickFlags);
    announceSave(keeper, plannedMove(plan).stopKind, speed, plan.savePending);
    if (ball.possessor == keeper)
        endPractisedAttempt();
}

// --- Getting up

std::string_view turnSuffixTo(const MatchPlayer& keeper, Vector3 point)
{
    constexpr std::string_view suffixes[] = {"STAND_180", "STAND_135R", "STAND_90R",  "STAND_45R", "STAND",
                                             "STAND_45L", "STAND_90L",  "STAND_135L", "STAND_180"};
    const float turn = MATCHMATH_wrapTurn(PLAYER_angleToPoint(keeper, point) - PLAYER_getFacing(keeper));
    return suffixes[std::lround(turn * 8) + 4];
}

std::string_view getUpSuffix(const MatchPlayer& keeper)
{
    constexpr int goesOutNow = 2, goesOutSoon = 30, lookAhead = 40; // frames
    if (match().state.playState == PlayState::afterGoal)
        return "UPSET";
    if (match().referee.behaviour == RefereeBehaviour::afterGoal)
        return "CELEB";
    if (!GOALIE_isBallInPlay())
        return "STAND_RELAX";
    if (const auto out = GOALIE_framesUntil(PathMark::leftPitch);
        out && *out <= goesOutSoon && !match().ball.possessor)
        return *out <= goesOutNow ? "UPSET" : "STAND";
    return turnSuffixTo(keeper, BALL_predictPosition(lookAhead, Extend::yes));
}

void getUpFromSave(MatchPlayer& keeper, LyingSide side)
{
    constexpr std::string_view sides[] = {"STANDING", "ON_LEFTSIDE", "ON_RIGHTSIDE",
                                          "ALLFOURS"}; // by LyingSide
    std::array<char, 48> name{};
    std::snprintf(name.data(), name.size(), "GETUP_%s_%s", sides[std::size_t(side)].data(),
                  getUpSuffix(keeper).data());
    if (const Animation::Sequence* move = Animation::ANIM_findSequence(name.data()))
        ACTOR_of(keeper).playSequence(*move, PLAYER_getFacing(keeper), kSaveBlend);
    AITASK_set(keeper, Task::keeperBackToAlert, {.runNow = true});
}

// --- The tasks

// A team-mate who waits for the ball where the keeper will take it leaves it to him.
void GOALIE_cancelReceiver(const MatchPlayer& keeper)
{
    constexpr float near = 48;
    const auto pass = AI_pendingReception();
    if (pass && pass->receiver->team == keeper.team &&
        MATCHMATH_planarDistance(pass->point, GOALIE_stateOf(keeper).plan.contactPoint) < near)
        AI_abortReception(*pass->receiver);
}

// Drops a plan whose ball has been played elsewhere. An interception that has only just begun is broken off.
bool dropStalePlan(MatchPlayer& keeper, SavePlan& plan)
{
    constexpr float stillNear = 80, blend = 8;
    const BallState& ball = match().ball;
    if (plan.plannedKick == ball.kickCount || VEC3_distance(ball.position, plan.contactPoint) < stillNear)
        return false;
    plan.cancel();
    const Animation::Sequence* stand = Animation::ANIM_findSequence("G_STAND");
    if (keeper.task == Task::keeperRecover && stand &&
        2 * AI_moveProgress(keeper) < float(plannedMove(plan).leadFrames))
    {
        ACTOR_of(keeper).playSequence(*stand, PLAYER_getFacing(keeper), blend);
        ACTOR_of(keeper).setPositionCorrection(0, 0, 0);
    }
    return true;
}

void GOALIE_savePhaseStep(MatchPlayer& keeper)
{
    KeeperState& state = GOALIE_stateOf(keeper);
    SavePlan& plan = state.plan;
    const BallState& ball = match().ball;
    state.shotWarned = false;
    AI_setSteerTarget(keeper, GOALIE_chooseTarget(keeper, {nullptr, ball.position}).point);
    if (!ball.possessor)
        AI_faceBall(keeper);
    if (isPlayingSaveMove(keeper, plan) && !state.ballInHands && plannedMove(plan).getUpFrame > 0 &&
        AI_moveProgress(keeper) >= float(plannedMove(plan).getUpFrame))
    {
        plan.cancel();
        return getUpFromSave(keeper, plannedMove(plan).lyingSide);
    }
    if (!plan.saveStarted)
    {
        if (!AI_isMoveLocked(keeper))
            AITASK_set(keeper, Task::keeperAlert, {.runNow = true});
        return;
    }
    if (dropStalePlan(keeper, plan))
        return;
    if (plan.interceptArmed)
    {
        GOALIE_cancelReceiver(keeper);
        return AITASK_set(keeper, Task::keeperSave, {.runNow = true});
    }
    if (match().state.clock.frame < plan.meetingFrame())
        return;
    const SavePlan met = plan;
    plan.cancel();
    meetPlannedBall(keeper, met);
}

// Waits while the step before a save plays.
void AITASK_keeperTask16(MatchPlayer& keeper)
{
    SavePlan& plan = GOALIE_stateOf(keeper).plan;
    GOALIE_stateOf(keeper).shotWarned = false;
    if (!GOALIE_isBallInPlay())
        AITASK_set(keeper, Task::keeperAlert);
    else if (plan.plannedKick != match().ball.kickCount || !AI_isMoveLocked(keeper))
    {
        plan.cancel();
        ACTOR_of(keeper).returnToLocomotion();
        ACTOR_of(keeper).setPositionCorrection(0, 0, 0);
        AITASK_set(keeper, Task::keeperAlert, {.runNow = true});
    }
    else if (!plan.preMoveRunning)
        AITASK_set(keeper, Task::keeperStepToTarget, {.runNow = true});
}

void AITASK_keeperBackToAlert(MatchPlayer& keeper)
{
    if (!AI_isMoveLocked(keeper))
        AITASK_set(keeper, Task::keeperAlert, {.runNow = true});
}

void AITASK_keeperLeavePhase(MatchPlayer& keeper)
{
    AI_startReception(keeper);
}

const TaskRegistration kKeeperSaveTasks[] = {{Task::keeperPrepare, {.run = AITASK_keeperTask16}},
                                             {Task::keeperStepToTarget, {.run = GOALIE_savePhaseStep}},
                                             {Task::keeperRecover, {.run = GOALIE_savePhaseStep}},
                                             {Task::unused20, {.run = GOALIE_savePhaseStep}},
                                             {Task::unused21, {.run = GOALIE_savePhaseStep}},
                                             {Task::keeperBackToAlert, {.run = AITASK_keeperBackToAlert}},
                                             {Task::keeperLeavePhase, {.run = AITASK_keeperLeavePhase}}};

} // namespace

void GOALIE_startSaveMove(MatchPlayer& keeper, Vector3 origin)
{
    SavePlan& plan = GOALIE_stateOf(keeper).plan;
    Animation::VORNActor& actor = ACTOR_of(keeper);
    plan.saveStarted = true;
    plan.preMoveRunning = plan.preMove >= 0;
    const KeeperMove& first = GOALIE_moves().all[plan.preMoveRunning ? plan.preMove : plan.saveMove];
    const float frames = float(std::max(plan.meetingFrame() - match().state.clock.frame, 1));
    // With too little time left he joins the move after its start.
    const float late = plan.preMoveRunning ? 0 : std::max(float(first.leadFrames) - frames, 0.0f);
    actor.playSequence(
        *first.sequence, plan.moveHeading, std::min(frames, kSaveBlend), {.start = late},
        {plan.preMoveRunning ? GOALIE_preMoveEnd : GOALIE_saveMoveEnd, PlayerRef(keeper).number()});
    const Vector3 gap = origin +
                        AI_rotateXZ(first.sequence->getRootPosition(late, false), -plan.moveHeading) -
                        actor.getPosition();
    actor.setPositionCorrection(gap.x, gap.z, frames);
    // The ball must not bounce off his arms on its way into his hands.
    if (plan.saveKind != SaveKind::missed)
        keeper.noStrikeFrame = plan.meetingFrame() + 1;
}

bool GOALIE_awaitPlannedSave(MatchPlayer& keeper)
{
    KeeperState& state = GOALIE_stateOf(keeper);
    SavePlan& plan = state.plan;
    const int now = match().state.clock.frame;
    if (plan.plannedKick != match().ball.kickCount || match().ball.possessor)
    {
        plan.cancel();
        return false;
    }
    if (plan.delayedStartArmed)
    {
        if (now < plan.delayedStartFrame)
            return false;
        plan.delayedStartArmed = false;
        plan.moveHeading = PLAYER_getFacing(keeper);
        plan.contactFrame = now + plannedMove(plan).leadFrames;
        GOALIE_startSaveMove(keeper, PLAYER_getPosition(keeper));
    }
    else if (now < state.holdUntilFrame)
    {
        keeper.keeperStance = KeeperStance::set;
        MOVEGROUP_keeperUpdate(keeper, StanceChange::enter);
        AI_setSteerTarget(keeper, plan.holdPosition);
        ACTOR_of(keeper).setPosition(plan.holdPosition);
    }
    else
        GOALIE_startSaveMove(keeper, plan.runTarget);
    return true;
}
