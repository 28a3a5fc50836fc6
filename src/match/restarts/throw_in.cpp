// Task::throwIn: the taker stands at the touch line with the ball in his hands, turns to his receiver or to
// the marker that a human moves, and throws.

#include "ai/player/move_groups.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "geom2d/geometry.h"
#include "match/ball/possession.h"
#include "match/control/restart_aim.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/restarts/patience.h"
#include "system/random.h"

namespace
{

enum class ThrowStep
{
    takeBall,
    waitForReferee,
    aim,
    swing,
    followThrough
};

struct ThrowTask
{
    int waitFrames;   // after which he throws without being told
    int releaseFrame; // of the move
    PlayerRef receiver;
};

constexpr std::string_view kHoldingMove = "M_STAND_WBALL";

// Returns the heading straight into the pitch from the taker's touch line.
float inwardHeading()
{
    return match().ball.restartSpot.x > 0 ? -0.25f : 0.25f;
}

// Keeps a throw 15 degrees off the touch line at least, so that the ball enters the pitch.
float clampThrowHeading(float heading)
{
    constexpr float widest = 75.0f / 360;
    return inwardHeading() + std::clamp(MATCHMATH_wrapTurn(heading - inwardHeading()), -widest, widest);
}

void takeBall(MatchPlayer& taker)
{
    MatchState& state = match().state;
    AI_placeStanding(taker, match().ball.restartSpot, inwardHeading());
    if (const auto* holding = Animation::ANIM_findSequence(kHoldingMove))
        ACTOR_of(taker).playSequence(*holding, inwardHeading(), 0);
    BALL_setPossessor(taker, Touch::controlled);
    match().ball.holder = state.restartPlayer = taker;
    taker.flags &= ~kPlayerNotInPlace;
    state.marker.point = FIELD_clampToPitch(match().ball.restartSpot);
    CONTROL_setUpHumanRestart(taker, inwardHeading(), Announce::yes);
    AITASK_data<ThrowTask>(taker) = {};
}

void beginAiming(MatchPlayer& taker)
{
    constexpr int computerPause = 90, humanPatience = 500, leastExtra = 30, extraRange = 30;
    // The controllers have been dealt out anew for the restart meanwhile.
    CONTROL_setUpHumanRestart(taker, PLAYER_getFacing(taker), Announce::no);
    match().state.restartWaiting = true;
    AITASK_data<ThrowTask>(taker).waitFrames =
        taker.controller ? TASK_humanPatience(humanPatience) + leastExtra + RAND_next16() % extraRange
                         : computerPause;
}

// The computer, and a human who has not moved the marker, throws to the nearest team-mate. After a short push
// of the stick, that is the team-mate in its direction, and after a longer one the team-mate nearest to the
// marker. He comes to meet the ball, since a throw into space would mostly be the opponents'. Only a marker
// that has been driven far away, to where nobody stands and a team-mate is the first to come, means that
// spot. Nobody is returned then.
PlayerRef TASK_throwInTarget(const MatchPlayer& taker)
{
    constexpr float usualThrow = 720, farAway = 960, atMarker = 384;
    const MarkerCursor& marker = match().state.marker;
    if (marker.driven && marker.receiver)
        return marker.receiver;
    Vector3 point = marker.driven ? marker.point : PLAYER_getPosition(taker);
    if (const std::optional<float> push = CONTROL_getMarkerPush())
        point = PLANE_offset(PLAYER_getPosition(taker), usualThrow, *push);
    const NearestPlayer mate =
        TEAM_findNearestPlayer(taker.team->index, point, {.except = taker, .position = kKeeperPosition});
    const NearestPlayer opponent = TEAM_findNearestPlayer(taker.team->opponent->index, point);
    const bool isFarAway = marker.driven && PLAYER_distanceTo(taker, marker.point) > farAway;
    const bool isSpotMeant = isFarAway && mate.distance > atMarker && mate.distance < opponent.distance;
    return isSpotMeant ? nullptr : mate.player;
}

Vector3 aimPointOf(const MatchPlayer& taker, PlayerRef receiver)
{
    constexpr float intoSpace = 384;
    if (receiver)
        return FIELD_clampToPitch(PLAYER_getPosition(*receiver));
    if (match().state.marker.driven)
        return match().state.marker.point;
    return PLANE_offset(PLAYER_getPosition(taker), intoSpace, inwardHeading());
}

// The actor does not steer during a sequence, so the task turns him.
void turnTowards(const MatchPlayer& taker, Vector3 point)
{
    constexpr float turnRate = 0.008f;
    const float facing = PLAYER_getFacing(taker);
    const float turn = MATCHMATH_wrapTurn(clampThrowHeading(PLAYER_angleToPoint(taker, point)) - facing);
    ACTOR_of(taker).setFacing(facing + std::clamp(turn, -turnRate, turnRate));
}

bool wantsToThrow(const MatchPlayer& taker, const ThrowTask& task)
{
    constexpr float receiverInRange = 1920;
    constexpr int longestWaitForReceiver = 250;
    if (taker.controller && !match().state.restartWaiting)
        return true;
    if (taker.subStateFrames < task.waitFrames)
        return false;
    return taker.subStateFrames >= longestWaitForReceiver ||
           (task.receiver && PLAYER_distanceTo(taker, PLAYER_getPosition(*task.receiver)) < receiverInRange);
}

void startThrow(MatchPlayer& taker, ThrowTask& task)
{
    constexpr int noOffsideFrames = 50;
    constexpr float blend = 6;
    MatchState& state = match().state;
    state.restartWaiting = false;
    state.restartTarget = task.receiver;
    state.marker.controller = nullptr; // from now on the marker stays where it is
    state.clock.countdown = noOffsideFrames;
    if (const auto* move = Animation::ANIM_findSequence("KI_THROW_IN"))
    {
        ACTOR_of(taker).playSequence(*move, PLAYER_getFacing(taker), blend);
        const auto* release = move->findEvent(Animation::EventKind::ballRelease);
        task.releaseFrame = release ? release->frame : 0;
    }
    AITASK_goToStep(taker, ThrowStep::swing);
    EVENT_post(GameEvent::throwInTaken, PlayEvent{.player = taker, .team = taker.team->index});
}

void aim(MatchPlayer& taker, ThrowTask& task)
{
    const MarkerCursor& marker = match().state.marker;
    if (marker.driven != bool(taker.controller)) // a human has joined or left
        CONTROL_setUpHumanRestart(taker, PLAYER_getFacing(taker), Announce::no);
    if (marker.phase == MarkerPhase::computerChose)
        CONTROL_updateRestartAim(taker);
    task.receiver = TASK_throwInTarget(taker);
    if (task.receiver)
        taker.team->nearestToTarget = task.receiver;
    const bool aimsAtMarker = marker.driven && !marker.receiver && !CONTROL_getMarkerPush();
    turnTowards(taker, aimsAtMarker ? marker.point : aimPointOf(taker, task.receiver));
    if (wantsToThrow(taker, task))
        startThrow(taker, task);
}

// A throw to a team-mate or to the marker is a lob. If there is neither, it is short and flat.
void releaseBall(MatchPlayer& taker, PlayerRef receiver)
{
    constexpr float longestThrow = 1440, longestIntoSpace = 384, leastApex = 100, apexPerUnit = 0.06f;
    constexpr float leastFrames = 8, framesPerUnit = 0.04f;
    const Vector3 from = match().ball.position;
    const PlaneHeading way = PLANE_distanceheading(aimPointOf(taker, receiver), from);
    const bool isLob = receiver || match().state.marker.driven;
    const float distance = std::min(way.distance, isLob ? longestThrow : longestIntoSpace);
    const Vector3 target =
        FIELD_clampToPitch(PLANE_offset({from.x, 0, from.z}, distance, clampThrowHeading(way.heading)));
    const int frames = isLob ? BALL_framesForLob(from, target, leastApex + distance * apexPerUnit)
                             : int(leastFrames + distance * framesPerUnit);
    AI_startFirstTouch(taker, target, frames, receiver, KickKind::lofted);
    match().state.lastRestartTaker = taker;
    match().state.marker.driven = false;
}

// Play resumes once the ball is over the pitch: before that it would be judged out again.
void resumePlay(MatchPlayer& taker)
{
    constexpr int longestWait = 30;
    if (match().state.playState == PlayState::throwIn)
    {
        if (!FIELD_isOnPitch(match().ball.position) && taker.subStateFrames < longestWait)
            return;
        EVENT_post(GameEvent::restartTaken);
    }
    AITASK_finish(taker);
    EVENT_post(GameEvent::throwInReleased, PlayEvent{.player = taker, .team = taker.team->index});
}

void AITASK_throwIn(MatchPlayer& taker)
{
    const MatchState& state = match().state;
    if ((state.playState != PlayState::throwIn && state.playState != PlayState::open) ||
        state.flags & kMatchThrowInEnds)
        return AITASK_reset(taker);
    ThrowTask& task = AITASK_data<ThrowTask>(taker);
    switch (AITASK_step<ThrowStep>(taker))
    {
    case ThrowStep::takeBall:
        takeBall(taker);
        return AITASK_goToStep(taker, ThrowStep::waitForReferee);
    case ThrowStep::waitForReferee:
        if (state.flags & kMatchRefereeBusy)
            return;
        beginAiming(taker);
        return AITASK_goToStep(taker, ThrowStep::aim);
    case ThrowStep::aim:
        return aim(taker, task);
    case ThrowStep::swing:
        turnTowards(taker, aimPointOf(taker, task.receiver));
        if (taker.subStateFrames < task.releaseFrame)
            return;
        releaseBall(taker, task.receiver);
        return AITASK_goToStep(taker, ThrowStep::followThrough);
    case ThrowStep::followThrough:
        return resumePlay(taker);
    }
}

// A throw-in that is broken off must not leave the ball in his hands, nor him in the endless holding move.
void abandonThrow(MatchPlayer& taker)
{
    match().state.marker.driven = false;
    if (match().ball.holder != taker)
        return;
    BALL_clearPossessor(taker);
    ACTOR_of(taker).returnToLocomotion();
}

const TaskRegistration kThrowInTask(Task::throwIn, {.run = AITASK_throwIn, .leave = abandonThrow});

} // namespace
