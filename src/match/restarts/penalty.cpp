#include "match/restarts/penalty.h"

#include "ai/player/move_groups.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "anim/actor/locomotion_tables.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/control/aim.h"
#include "match/control/controllers.h"
#include "match/control/cues.h"
#include "match/control/restart_aim.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/restarts/penalty_save.h"
#include "match/rules/state.h"
#include "system/random.h"
#include "system/settings.h"

std::optional<PenaltyDirection> CONTROL_getThrowDirection(const MatchPlayer& player)
{
    constexpr float leastPush = 0.5f, middleWidth = 0.05f;
    const std::optional<StickPolar> aim = CONTROL_getAim(player.controller);
    if (!aim || aim->magnitude < leastPush)
        return {};
    const float fromUp = MATCHMATH_wrapTurn(aim->angle - 0.25f);
    if (std::fabs(fromUp) < middleWidth || std::fabs(fromUp) > 0.5f - middleWidth)
        return PenaltyDirection::middle;
    const bool low = std::fabs(fromUp) > 0.25f;
    if (fromUp > 0)
        return low ? PenaltyDirection::lowLeft : PenaltyDirection::highLeft;
    return low ? PenaltyDirection::lowRight : PenaltyDirection::highRight;
}

// Returns the outcome for a value that rises with the strength of the kick.
static PenaltyOutcome outcomeBetween(float value, float leastHard, float leastUnstoppable)
{
    if (value < leastHard)
        return PenaltyOutcome::soft;
    return value < leastUnstoppable ? PenaltyOutcome::hard : PenaltyOutcome::unstoppable;
}

PenaltyOutcome PENALTY_chooseOutcome(const MatchPlayer& taker, PlayerRef keeper)
{
    if (VAR_exists("PK_RESULT"))
        return PenaltyOutcome(std::clamp(VAR_getint("PK_RESULT"), 0, int(PenaltyOutcome::offTarget)));
    const float reflexes = keeper ? PLAYER_getAttributeGradeFraction(*keeper, Attribute::reflexes) : 0;
    const float accuracy = PLAYER_getAttributeGradeFraction(taker, Attribute::shotAccuracy);
    const float advantage =
        accuracy + PLAYER_getAttributeGradeFraction(taker, Attribute::shotPower) - reflexes;
    if (taker.controller)
    {
        constexpr float fullGauge = 0.99999f;
        const float power = match().gauges[taker.team->index].value;
        if (power >= fullGauge)
            return PenaltyOutcome::offTarget;
        return outcomeBetween(power, 0.85f - (accuracy - reflexes) * 0.1f, 0.97f - advantage * 0.03f);
    }
    const float percentOnTarget = 88.5f + accuracy * 10;
    if (float(RAND_next16() % 101) > percentOnTarget)
        return PenaltyOutcome::offTarget;
    return outcomeBetween(float(RAND_next16() % 85) * 0.01f + advantage * 0.08f, 0.5f, 0.95f);
}

bool PENALTY_isTense(const MatchPlayer& taker)
{
    if (taker.task == Task::shootoutKick)
        return match().shootout.winsIfScored || match().shootout.losesIfMissed;
    const MatchClock& clock = match().state.clock;
    const auto& teams = match().statistics.teams;
    const int deficit = teams[1 - taker.team->index].goals - teams[taker.team->index].goals;
    const bool late = clock.period >= kFirstExtraHalf ||
                      (clock.period == kFirstHalf && clock.periodTime * 3 > clock.periodLength * 2);
    return late && (deficit == 0 || deficit == 1);
}

namespace
{

enum class PenaltyStep
{
    takePlace,
    waitForWhistle,
    waitForKeeper,
    aim,
    runUp
};

struct PenaltyTask
{
    int framesSinceButton; // since a person has let go of it
    int strikeFrame;       // of the run-up
};

PlayerRef opposingKeeper(const MatchPlayer& taker)
{
    return TEAM_getGoalkeeper(taker.team->opponent->index);
}

// In a shoot-out both teams defend the same goal, so the ball tells which goal is meant.
float headingToGoal()
{
    return match().ball.restartSpot.z > 0 ? 0 : -0.5f;
}

void placePenaltyTaker(MatchPlayer& taker)
{
    const auto* runUp = Animation::ANIM_findSequence("PK_SOFT_LF_L");
    const PlaneHeading way =
        runUp ? runUp->getDisplacement(0, runUp->length(), 0, !PLAYER_isLeftFooted(taker)) : PlaneHeading{};
    const float heading = headingToGoal() + way.heading;
    AI_placeStanding(taker, PLANE_offset(match().ball.restartSpot, -way.distance, heading),
                     MATCHMATH_wrapTurn(heading));
}

void beginPenalty(MatchPlayer& taker)
{
    MatchState& state = match().state;
    match().penalty = {};
    // Somebody else may have touched the ball after the whistle. A goal would count as his, then.
    if (const PlayerRef possessor = match().ball.possessor)
        BALL_clearPossessor(*possessor);
    state.marker.taker = state.penaltyTaker = state.restartPlayer = taker;
    if (state.clock.kind == PeriodKind::shootout && PENALTY_isTense(taker) && !taker.isKeeper())
        EVENT_post(GameEvent::tensePenalty);
    placePenaltyTaker(taker);
    state.focus = {.player = taker};
    MATCH_hooks.camera.setShot({.shot = CameraShot::penalty});
    if (!taker.controller)
        CONTROL_switchToTeamController(taker, ++taker.team->restartController);
    taker.flags &= ~kPlayerNotInPlace;
}

bool isReadyToRunUp(const MatchPlayer& taker)
{
    constexpr int humanPatience = 1500, computerPause = 51;
    if (!taker.controller)
        return taker.subStateFrames >= computerPause;
    return !match().state.restartWaiting || taker.subStateFrames >= humanPatience;
}

// Many people push the stick only as they let go of the button.
bool waitsForLateStick(MatchPlayer& taker)
{
    if (!taker.controller || match().state.restartWaiting)
        return false;
    CONTROL_holdAim(*taker.controller);
    return AITASK_data<PenaltyTask>(taker).framesSinceButton++ < kLateStickFrames;
}

// The moves are made for the left foot, to either side. A right-footed taker mirrors the other side's.
std::string_view runUpMoveOf(const PenaltyState& penalty, bool leftFooted)
{
    const bool toRight = penalty.shotDirection == PenaltyDirection::middle
                             ? !leftFooted
                             : penalty.shotDirection > PenaltyDirection::middle;
    const bool plainRight = toRight == leftFooted;
    if (penalty.outcome == PenaltyOutcome::soft)
        return plainRight ? "PK_SOFT_LF_R" : "PK_SOFT_LF_L";
    return plainRight ? "PK_HARD_LF_R" : "PK_HARD_LF_L";
}

// The taker walks on after the kick and watches it.
void TASK_startWalkCallback(Animation::Actor&, Animation::NodeChange& next, int)
{
    constexpr float blend = 10;
    next.node =
        Animation::ANIM_allocNode<Animation::MoveGroupNode>(*Animation::ANIM_getLocomotionTables().walkGroup);
    next.blend = blend;
}

// Returns the frames until the ball is struck.
int playRunUp(const MatchPlayer& taker)
{
    constexpr float blend = 8;
    const bool mirror = !PLAYER_isLeftFooted(taker);
    const auto* runUp = Animation::ANIM_findSequence(runUpMoveOf(match().penalty, !mirror));
    const auto* contact = runUp ? runUp->findEvent(Animation::EventKind::ballContact) : nullptr;
    if (!contact)
        return 0;
    const float facing =
        PLAYER_angleToBall(taker) - (mirror ? -contact->contact.angle : contact->contact.angle);
    const int frames = AI_playKickOntoBall(taker, *runUp, MATCHMATH_wrapTurn(facing), blend, mirror);
    ACTOR_of(taker).setFollowUp({TASK_startWalkCallback});
    return frames;
}

// Somebody who lets his time run out without a push of the stick gets a direction by chance: two idle people
// would otherwise shoot at each other's standing keeper for ever.
PenaltyDirection chooseDirection(const MatchPlayer& taker, bool timeRanOut)
{
    const std::optional<PenaltyDirection> aimed = CONTROL_getThrowDirection(taker);
    if (aimed || (taker.controller && !timeRanOut))
        return aimed.value_or(PenaltyDirection::middle);
    return PenaltyDirection(RAND_next16() % kPenaltyDirections);
}

void startRunUp(MatchPlayer& taker)
{
    PenaltyState& penalty = match().penalty;
    const PlayerRef keeper = opposingKeeper(taker);
    penalty.shotDirection = chooseDirection(taker, std::exchange(match().state.restartWaiting, false));
    penalty.outcome = PENALTY_chooseOutcome(taker, keeper);
    AITASK_data<PenaltyTask>(taker).strikeFrame = playRunUp(taker);
    PENALTY_startSave(keeper);
}

void strikePenalty(MatchPlayer& taker)
{
    constexpr int touchPause = 2;
    MatchState& state = match().state;
    BallState& ball = match().ball;
    const PenaltyState& penalty = match().penalty;
    BALL_kickWithCurl(penalty.target, std::max(penalty.targetFrame - state.clock.frame, 1), taker, kKickShot,
                      {});
    STATS_recordShot(taker, BALL_isSecondPathMarkValid());
    taker.struckKickCount = ball.kickCount;
    ball.controlPlayer = nullptr;
    state.earliestTouchFrame = state.clock.frame + touchPause;
    match().gauges[taker.team->index] = {};
    const PlayEvent kick = {.player = taker,
                            .subKind = int(KickKind::shot),
                            .value = std::min(int(VEC3_length(ball.path.launchVelocity) * 2), 100),
                            .team = taker.team->index,
                            .position = ball.position};
    EVENT_post(GameEvent::kickMade, kick);
    EVENT_post(state.playState == PlayState::shootoutKick ? GameEvent::shootoutKickTaken
                                                          : GameEvent::restartTaken);
    EVENT_post(GameEvent::penaltyStruck, kick);
    AITASK_finish(taker);
}

void AITASK_penaltyKick(MatchPlayer& taker)
{
    constexpr int leastWait = 50;
    MatchState& state = match().state;
    if (state.playState != PlayState::penaltyKick && state.playState != PlayState::shootoutKick)
        return AITASK_reset(taker);
    switch (AITASK_step<PenaltyStep>(taker))
    {
    case PenaltyStep::takePlace:
        beginPenalty(taker);
        return AITASK_goToStep(taker, PenaltyStep::waitForWhistle);
    case PenaltyStep::waitForWhistle:
        if (state.flags & kMatchRefereeBusy || taker.subStateFrames < leastWait)
            return;
        EVENT_post(GameEvent::penaltyRunUp, PlayEvent{.player = taker, .team = taker.team->index});
        return AITASK_goToStep(taker, PenaltyStep::waitForKeeper);
    case PenaltyStep::waitForKeeper:
        if (const PlayerRef keeper = opposingKeeper(taker); keeper && keeper->flags & kPlayerNotInPlace)
            return;
        // A keeper who takes the kick has lost his controller when they were dealt out for the restart.
        if (!taker.controller)
            CONTROL_switchToTeamController(taker, taker.team->restartController);
        state.restartWaiting = true;
        return AITASK_goToStep(taker, PenaltyStep::aim);
    case PenaltyStep::aim:
        if (!isReadyToRunUp(taker) || waitsForLateStick(taker))
            return;
        startRunUp(taker);
        return AITASK_goToStep(taker, PenaltyStep::runUp);
    case PenaltyStep::runUp:
        if (taker.subStateFrames >= AITASK_data<PenaltyTask>(taker).strikeFrame)
            strikePenalty(taker);
        return;
    }
}

const TaskRegistration kPenaltyTask(Task::penaltyKick, {.run = AITASK_penaltyKick});
const TaskRegistration kShootoutKickTask(Task::shootoutKick, {.run = AITASK_penaltyKick});

} // namespace
