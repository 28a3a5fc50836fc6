// The chosen pair of a set play until its contest begins: a person's or the computer's run, and the marker
// who stays between his man and the place where the ball will drop.

#include "ai/player/set_piece/run.h"
#include "ai/player/tackle/duel_moves.h"
#include "anim/actor/linked_sequences.h"
#include "geom2d/geometry.h"
#include "match/control/queries.h"
#include "match/control/stick.h"

namespace
{

constexpr float kRunLookAhead = 160, kRunPitchMargin = 32, kSidestepSpeed = 3;
constexpr float kChargeCone = 0.1527778f, kChargeStick = 0.85f;
constexpr float kFeintDistance = 96; // from the marker

// The cone opens from the run's end towards its start.
Vector3 SETPIECE_keepInRunCone(const MatchPlayer& runner, const SetPlayRun& run, Vector3 point)
{
    constexpr float kHalfAngle = 0.125f;
    const float axis = MATCHMATH_heading(run.endPoint, SETPIECE_positionOf(runner).point);
    const PlaneHeading way = PLANE_distanceheading(point, run.endPoint);
    const float angle = std::clamp(MATCHMATH_wrapTurn(way.heading - axis), -kHalfAngle, kHalfAngle);
    return AI_clampToPitch(PLANE_offset(run.endPoint, way.distance, axis + angle), kRunPitchMargin);
}

bool isChargingMarker(const MatchPlayer& runner, const SetPlayRun& run, float stick)
{
    return run.partner && runner.controller->stickMagnitude > kChargeStick &&
           MATCHMATH_absWrapTurn(stick - DUEL_bearing(runner, *run.partner)) < kChargeCone;
}

void SETPIECE_steeredRun(MatchPlayer& runner, SetPlayRun& run)
{
    constexpr float kSprintSpeed = 4.5f, kArrived = 16, kBlend = 20;
    constexpr int kRest = 40;
    SETPIECE_runInGroup(runner, "PLAYER_MARKING_MG", kBlend);
    if (const auto stick = CONTROL_getStickDirection(runner.controller))
        run.target = SETPIECE_keepInRunCone(runner, run,
                                            PLANE_offset(PLAYER_getPosition(runner), kRunLookAhead, *stick));
    else if (PLAYER_distanceTo(runner, run.target) < kArrived)
    {
        run.restFrames = kRest;
        run.mode = RunMode::computer;
    }
    AI_setSteerTarget(runner, run.target);
    AI_setSpeed(runner, CONTROL_isAction11Active(runner) ? kSprintSpeed : kSidestepSpeed);
    AI_faceToward(runner, run.endPoint);
}

void SETPIECE_chargeRun(MatchPlayer& runner, SetPlayRun& run)
{
    SETPIECE_runInGroup(runner, "PLAYER_MARKING_MG", kDuelBlend);
    ACTOR_of(runner).setMoveTarget(run.endPoint, false);
    AI_setSpeed(runner, SETPIECE_runSpeed(runner));
    AI_faceToward(runner, run.endPoint);
    if (run.partner && DUEL_distance(runner, *run.partner) < kFeintDistance)
        SETPIECE_startFeint(runner);
}

// Returns the last frame in which the runner can start and still feint on his way to the ball.
int SETPLAY_planFinishingRun(MatchPlayer& runner, const SetPlayRun& run)
{
    constexpr int kFramesLostInFeint = 10;
    return run.arrivalFrame - SETPIECE_framesToFinish(runner, PLAYER_getPosition(runner)) -
           kFramesLostInFeint;
}

void SETPLAY_buildRunMove(MatchPlayer& runner, SetPlayRun& run)
{
    if (run.partner && DUEL_distance(runner, *run.partner) > 2 * kFeintDistance)
    {
        const float heading = DUEL_bearing(runner, *run.partner);
        const Vector3 point = PLANE_offset(PLAYER_getPosition(*run.partner), -kFeintDistance, heading);
        if (const auto frames = SETPIECE_markingMove(runner, point, heading, 0))
        {
            run.endFrame = SETPIECE_now() + *frames;
            run.mode = RunMode::approach;
            return;
        }
    }
    if (!SETPIECE_startFeint(runner))
        SETPIECE_startContest(SETPIECE_contestWinner(runner));
}

void SETPIECE_cpuAttackerRun(MatchPlayer& runner, SetPlayRun& run)
{
    constexpr float kSidestep = 79.68f, kBlend = 20;
    constexpr int kFramesForSidestep = 50;
    const float heading = PLAYER_angleToPoint(runner, run.endPoint);
    const int wait = SETPLAY_planFinishingRun(runner, run) - SETPIECE_now();
    if (!runner.controller && wait <= 0)
        return SETPLAY_buildRunMove(runner, run);
    SETPIECE_playStand(runner, SETPIECE_standGroup(run), heading, kBlend);
    if (runner.controller || --run.restFrames > 0 || wait <= kFramesForSidestep || !run.partner)
        return;
    const bool markerOnLeft = MATCHMATH_wrapTurn(DUEL_bearing(runner, *run.partner) - heading) > 0;
    run.target = SETPIECE_keepInRunCone(
        runner, run,
        PLANE_offset(PLAYER_getPosition(runner), kSidestep, heading + (markerOnLeft ? -0.25f : 0.25f)));
    run.mode = RunMode::steered;
}

void startPushOff(MatchPlayer& marker, MatchPlayer& runner)
{
    constexpr float kSlideFrames = 10;
    const float angle = MATCHMATH_wrapTurn(DUEL_bearing(runner, marker) - ACTOR_of(runner).getNodeFacing());
    const Animation::Sequence* const move =
        Animation::ANIM_findSequence(std::fabs(angle) > 0.125f ? "RUN_PUSHOFF_45L" : "RUN_PUSHOFF");
    if (move)
        Animation::ANIM_playLinkedSequences(
            std::array{&ACTOR_of(runner), &ACTOR_of(marker)}, *move,
            {.correctionFrames = kSlideFrames, .blend = kDuelBlend, .mirror = angle < 0});
    for (MatchPlayer* member : {&marker, &runner})
    {
        SetPlayRun& run = SETPIECE_runOf(*member);
        run.pushedOff = true;
        run.mode = RunMode::pushOff;
        run.endFrame = move ? DUEL_endOf(*move) : 0;
    }
}

// Returns the offset to his place on the line from where his man is going to be to the end of the run. The
// farther away his man is, the more he edges towards him.
Vector3 SETPIECE_organicTarget(const MatchPlayer& marker, const SetPlayRun& run)
{
    constexpr float kFramesAhead = 12, kWideGap = 96, kEdging = 6;
    const Vector3 position = PLAYER_getPosition(marker),
                  man = ACTOR_of(*run.partner).predictPosition(kFramesAhead);
    const PlaneHeading gap = PLANE_distanceheading(man, position);
    const Vector3 onLine = AI_projectOnLine(position, man, run.endPoint);
    return AI_diffXZ(PLANE_offset(onLine, std::min(gap.distance / kWideGap, 1.0f) * kEdging, gap.heading),
                     position);
}

MatchPlayer& nearerToEnd(MatchPlayer& player, const SetPlayRun& run)
{
    return PLAYER_distanceTo(*run.partner, run.endPoint) < PLAYER_distanceTo(player, run.endPoint)
               ? *run.partner
               : player;
}

void SETPIECE_organicDefence(MatchPlayer& marker, SetPlayRun& run)
{
    constexpr float kContestDistance = 192, kPushOffDistance = 48, kSpeedPerUnit = 0.12f;
    MatchPlayer& nearer = nearerToEnd(marker, run);
    if (PLAYER_distanceTo(nearer, run.endPoint) < kContestDistance)
        return SETPIECE_startContest(nearer);
    if (DUEL_distance(marker, *run.partner) < kPushOffDistance)
        return startPushOff(marker, *run.partner);
    SETPIECE_runInGroup(marker, "ORGANIC_DEFENSE_MMG", kDuelBlend);
    PlaneHeading way = PLANE_distanceheading(SETPIECE_organicTarget(marker, run));
    float speed = std::min(way.distance * kSpeedPerUnit, SETPIECE_runSpeed(marker));
    if (const auto stick = CONTROL_getStickDirection(marker.controller))
    {
        way.heading = *stick;
        speed = kSidestepSpeed;
    }
    AI_setSteerTarget(marker,
                      AI_clampToPitch(PLANE_offset(PLAYER_getPosition(marker), kRunLookAhead, way.heading),
                                      kRunPitchMargin));
    AI_setSpeed(marker, speed);
    AI_faceToward(marker, PLAYER_getPosition(*run.partner));
}

RunMode SETPIECE_pickRunMode(const MatchPlayer& player, const SetPlayRun& run)
{
    if (run.mode >= RunMode::marking || (run.mode == RunMode::steered && !player.controller))
        return run.mode;
    const auto stick = CONTROL_getStickDirection(player.controller);
    return !stick                                  ? RunMode::computer
           : isChargingMarker(player, run, *stick) ? RunMode::charge
                                                   : RunMode::steered;
}

MatchPlayer& favouredByFeint(MatchPlayer& runner, const SetPlayRun& run)
{
    return run.outcome == FeintOutcome::markerAhead ? *run.partner
           : run.outcome == FeintOutcome::open      ? SETPIECE_contestWinner(runner)
                                                    : runner;
}

} // namespace

void SETPIECE_stepRunMode(MatchPlayer& player)
{
    SetPlayRun& run = SETPIECE_runOf(player);
    const int now = SETPIECE_now();
    run.mode = SETPIECE_pickRunMode(player, run);
    // Whatever a person does or fails to do, the pair leaves for the ball in time.
    if (run.mode <= RunMode::computer &&
        now + SETPIECE_framesToFinish(player, PLAYER_getPosition(player)) >= run.arrivalFrame)
        return SETPIECE_startContest(SETPIECE_contestWinner(player));
    switch (run.mode)
    {
    case RunMode::charge:
        return SETPIECE_chargeRun(player, run);
    case RunMode::steered:
        return SETPIECE_steeredRun(player, run);
    case RunMode::computer:
        return SETPIECE_cpuAttackerRun(player, run);
    case RunMode::marking:
        return SETPIECE_organicDefence(player, run);
    case RunMode::pushOff:
        return now >= run.endFrame ? SETPIECE_startContest(nearerToEnd(player, run)) : void();
    case RunMode::approach:
        if (now >= run.endFrame && !SETPIECE_startFeint(player))
            SETPIECE_startContest(SETPIECE_contestWinner(player));
        return;
    case RunMode::feint:
        return now >= run.endFrame && !run.defender ? SETPIECE_startContest(favouredByFeint(player, run))
                                                    : void();
    case RunMode::contest:
    case RunMode::finish:
        return SETPIECE_waitForBall(player);
    case RunMode::over:
        return;
    }
}
