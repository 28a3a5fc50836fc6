#include "ai/player/tasks/gestures.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/move_groups.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "match/flow/player_points.h"
#include "system/random.h"

namespace
{

constexpr int kGestureCategory = 12;

// The flags of the gestures in the bank. A gesture fits if it has all the wanted ones.
enum GestureFlags : std::uint32_t
{
    kGestureNone = 0,
    kGestureSides = 0xF, // all four together ask for the side on which `lookAt` lies
    kGestureToRight = 0x1,
    kGestureToLeft = 0x2,
    kGestureBehindRight = 0x4,
    kGestureBehindLeft = 0x8,
    kGestureSprinting = 0x110,
    kGestureRunning = 0x120,
    kGestureJogging = 0x140,
    kGestureJoy = 0x200,
    kGestureMatchWon = 0xA00,
    kGestureMatchLost = 0x1800,
    kGestureScored = 0x40200,
    kGestureScoredAgain = 0x80200,
    kGestureScoredOnceMore = 0x100200,
    kGestureMissed = 0x201000,
    kGestureClaimsThrow = 0x400000,
    kGestureDistantJoy = 0x800000,
    kGestureConceded = 0x1000000,
    kGestureToReferee = 0x2010000,
    kGestureInGoalArea = 0x4000000
};
// When no gesture fits, the wanted flags are given up in this order.
constexpr std::array<std::uint32_t, 6> kDispensableFlags = {0x1C0C00, 0x20E800, 0x20000,
                                                            0xF,      0xF0,     0x4000000};

struct Gesture
{
    std::uint32_t flags = kGestureNone;
    bool announced = false; // the presentation is told when it starts
    Vector3 lookAt;
};

struct GestureTask
{
    int delay; // in frames
    Gesture gesture;
};

enum class GestureStep
{
    choose,
    wait,
    play
};

// Returns what the players react to: during a stoppage, the restart that will follow it.
PlayState gestureOccasion()
{
    const MatchState& state = match().state;
    if (state.clock.flags & kClockResultFinal)
        return state.endState;
    const bool inShootout =
        state.restartKind == PlayState::shootoutKick && state.playState != PlayState::beforePeriod;
    return state.playState == PlayState::stoppage || inShootout ? state.restartKind : state.playState;
}

Gesture scorersGesture(const MatchPlayer& scorer)
{
    constexpr std::array<std::uint32_t, 3> celebrations = {kGestureScored, kGestureScoredAgain,
                                                           kGestureScoredOnceMore};
    if (match().state.ownGoalPlayer == scorer)
        return {kGestureMissed, true};
    std::uint32_t flags = celebrations[STATS_of(scorer).goals > 1 ? RAND_next16() % celebrations.size() : 0];
    if (FIELD_isInGoalArea(PLAYER_getPosition(scorer)))
        flags |= kGestureInGoalArea;
    return {flags, true};
}

Gesture goalGesture(const MatchPlayer& player)
{
    constexpr float nearScorer = 800;
    const MatchState& state = match().state;
    if (!state.scorer)
        return {};
    if (state.scorer == player)
        return scorersGesture(player);
    const bool ownGoal = state.ownGoalPlayer && state.ownGoalPlayer->team == state.scorer->team;
    const bool near = PLAYER_distanceTo(player, PLAYER_getPosition(*state.scorer)) < nearScorer;
    if ((player.team == state.scorer->team) != ownGoal)
        return {near ? kGestureJoy : kGestureDistantJoy};
    return {near ? kGestureConceded : kGestureNone};
}

Gesture finalWhistleGesture(const MatchPlayer& player)
{
    const SheetPlace best = MATCHTRACK_getBestPlayer();
    if (best.team != player.team->index || best.index != player.sheetIndex)
        return {};
    return {player.team->index == match().state.resultTeam ? kGestureMatchWon : kGestureMatchLost, true};
}

Gesture AI_chooseStoppageGesture(const MatchPlayer& player)
{
    constexpr float nearThrowIn = 400;
    const MatchState& state = match().state;
    switch (gestureOccasion())
    {
    case PlayState::throwIn:
        return {PLAYER_distanceTo(player, match().ball.outPoint) < nearThrowIn ? kGestureClaimsThrow
                                                                               : kGestureNone};
    case PlayState::goalKick:
        return match().ball.lastKicker == player ? Gesture{kGestureMissed, true} : Gesture{};
    case PlayState::shootoutKick:
        return {state.playState == PlayState::afterGoal ? kGestureScored : kGestureMissed, true};
    case PlayState::foulCalled:
        if (state.restartTarget != player)
            return {};
        return {kGestureToReferee | kGestureSides, false, ACTOR_ofReferee().getPosition()};
    case PlayState::afterGoal:
        return goalGesture(player);
    case PlayState::fullTimeByGoals:
    case PlayState::fullTimeByRules:
        return finalWhistleGesture(player);
    default:
        return {};
    }
}

// Returns the flags of the move with which a runner eases off; none for one who is slow or runs backwards.
std::uint32_t AI_runningGesture(const MatchPlayer& player)
{
    constexpr float jog = 3, run = 6, sprint = 9;
    const float speed = PLAYER_getSpeed(player);
    if (speed <= jog ||
        MATCHMATH_absWrapTurn(ACTOR_of(player).getNodeFacing() - PLAYER_getFacing(player)) > 0.25f)
        return kGestureNone;
    if (speed > sprint)
        return kGestureSprinting;
    return speed > run ? kGestureRunning : kGestureJogging;
}

std::uint32_t sideFlag(const MatchPlayer& player, Vector3 point)
{
    switch (PLAYER_getFacingDifference(player, point))
    {
    case FacingSector::right:
        return kGestureToRight;
    case FacingSector::left:
        return kGestureToLeft;
    case FacingSector::behind:
        return MATCHMATH_wrapTurn(PLAYER_angleToPoint(player, point) - PLAYER_getFacing(player)) < 0
                   ? kGestureBehindRight
                   : kGestureBehindLeft;
    case FacingSector::ahead:
        break;
    }
    return 0;
}

const Animation::Sequence* AI_pickGestureSequence(const MatchPlayer& player, const Gesture& gesture)
{
    std::uint32_t flags = gesture.flags == kGestureNone ? AI_runningGesture(player) : gesture.flags;
    if ((flags & kGestureSides) == kGestureSides)
        flags = (flags & ~kGestureSides) | sideFlag(player, gesture.lookAt);
    while (flags)
    {
        if (const Animation::Sequence* sequence = MOVEGROUP_pickRandomSequence(kGestureCategory, flags))
            return sequence;
        const auto dispensable =
            std::ranges::find_if(kDispensableFlags, [&](std::uint32_t mask) { return mask & flags; });
        flags = dispensable == kDispensableFlags.end() ? 0 : flags & ~*dispensable;
    }
    return nullptr;
}

// In a shoot-out only the taker reacts. A keeper reacts only to a stoppage, an offside or a goal.
bool AI_gestureMayStart(const MatchPlayer& player)
{
    const MatchState& state = match().state;
    if (state.restartKind == PlayState::shootoutKick)
        return state.marker.taker == player;
    return !player.isKeeper() || state.playState == PlayState::stoppage ||
           state.playState == PlayState::offsideCalled || state.playState == PlayState::afterGoal;
}

void chooseGesture(MatchPlayer& player)
{
    constexpr int leastDelay = 7, delayRange = 45;
    MOVEGROUP_armDown(player);
    GestureTask& task = AITASK_data<GestureTask>(player);
    task.delay = RAND_next16() % delayRange + leastDelay;
    task.gesture = AI_chooseStoppageGesture(player);
    AI_resumeSteering(player);
    AITASK_goToStep(player, GestureStep::wait);
}

void playGesture(MatchPlayer& player)
{
    constexpr float blend = 8;
    const Gesture gesture = AITASK_data<GestureTask>(player).gesture;
    AITASK_goToStep(player, GestureStep::play);
    if (const Animation::Sequence* sequence = AI_pickGestureSequence(player, gesture))
        ACTOR_of(player).playSequence(*sequence, PLAYER_getFacing(player), blend);
    if (gesture.announced)
        EVENT_post(GameEvent::animationCue);
}

void AITASK_stoppageGesture(MatchPlayer& player)
{
    constexpr int gestureFrames = 100;
    const PlayState state = match().state.playState;
    if (player.isKeeper())
        match().keepers[player.team->index].plan.cancel();
    if (state == PlayState::open)
        return AITASK_set(player, Task::openPlay, {.runNow = true});
    if (state == PlayState::goalKick)
        return AITASK_reset(player);
    switch (AITASK_step<GestureStep>(player))
    {
    case GestureStep::choose:
        if (!AI_gestureMayStart(player))
            return AITASK_reset(player);
        return chooseGesture(player);
    case GestureStep::wait:
        if (!AI_isMoveLocked(player) && player.subStateFrames >= AITASK_data<GestureTask>(player).delay)
            playGesture(player);
        return;
    case GestureStep::play:
        if (player.subStateFrames >= gestureFrames)
            AITASK_reset(player);
        return;
    }
}

void AITASK_randomPause(MatchPlayer& player)
{
    enum class Step
    {
        draw,
        wait
    };
    constexpr int longestPause = 74;
    if (AITASK_step<Step>(player) == Step::draw)
    {
        player.taskArguments[0] = RAND_next16() % (longestPause + 1);
        AI_standStill(player);
        AITASK_goToStep(player, Step::wait);
    }
    else if (player.subStateFrames >= player.taskArguments[0] && !AI_isMoveLocked(player))
        AITASK_reset(player);
}

const TaskRegistration kGestureTask(Task::stoppageGesture, {.run = AITASK_stoppageGesture});
const TaskRegistration kRandomPauseTask(Task::randomPause, {.run = AITASK_randomPause});

constexpr float kArmBlend = 20;

} // namespace

void MOVEGROUP_armUpForRun(MatchPlayer& player)
{
    constexpr int armUpFrames = 60;
    const PlayerRef holder = match().ball.possessor;
    if (player.task == Task::receiveBall || !ACTOR_of(player).isInLocomotion() || !holder ||
        holder->team != player.team || MOVEGROUP_isPlaying(player, kArmUpGroup))
        return;
    MOVEGROUP_start(player, kArmUpGroup, kArmBlend);
    PLAYER_setTimedCallback(player, armUpFrames, TimedCallback::armDown);
}

void MOVEGROUP_armDown(MatchPlayer& player)
{
    if (MOVEGROUP_isPlaying(player, kArmUpGroup))
        MOVEGROUP_start(player, kRunGroup, kArmBlend);
}
