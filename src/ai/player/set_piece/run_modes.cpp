// The chosen pair of a set play until its contest begins: a person's or the computer's run, and the marker
// who stays between his man and the place where the ball will drop.

#include "ai/player/set_piece/run_geometry.h"
#include "ai/player/tackle/duel_moves.h"
#include "anim/actor/linked_sequences.h"
#include "geom2d/geometry.h"
#include "match/control/queries.h"
#include "match/control/stick.h"

namespace
{

constexpr float kRunLookAhead = 160, kRunPitchMargin = 32, kSidestepSpeed = 3;
constexpr int kRestAfterSidestep = 40;

// The cone opens from the run's end towards its start.
Vector3 SETPIECE_keepInRunCone(const MatchPlayer& runner, const SetPlayRun& run, Vector3 point)
{
    constexpr float kHalfAngle = 0.125f;
    const float axis = MATCHMATH_heading(run.endPoint, SETPIECE_positionOf(runner).point);
    const PlaneHeading way = PLANE_distanceheading(point, run.endPoint);
    const float angle = std::clamp(MATCHMATH_wrapTurn(way.heading - axis), -kHalfAngle, kHalfAngle);
    return AI_clampToPitch(PLANE_offset(run.endPoint, way.distance, axis + angle), kRunPitchMargin);
}

bool isStickPushedHard(const MatchPlayer& runner)
{
    constexpr float kHard = 0.85f;
    return runner.controller->stickMagnitude > kHard;
}

bool pointsAtMarker(const MatchPlayer& runner, const SetPlayRun& run, float stick)
{
    constexpr float kHalfAngle = 0.1527778f;
    return MATCHMATH_absWrapTurn(stick - DUEL_bearing(runner, *run.partner)) < kHalfAngle;
}

void SETPIECE_steeredRun(MatchPlayer& runner, SetPlayRun& run)
{
    constexpr float kSprintSpeed = 4.5f, kArrived = 16, kBlend = 20;
    SETPIECE_runInGroup(runner, kMarkingGroup, kBlend);
    const auto stick = CONTROL_getStickDirection(runner.controller);
    if (stick && run.partner && isStickPushedHard(runner) && pointsAtMarker(runner, run, *stick))
    {
        run.mode = RunMode::charge;
        return;
    }
    if (stick)
        run.target = SETPIECE_keepInRunCone(runner, run,
                                            PLANE_offset(PLAYER_getPosition(runner), kRunLookAhead, *stick));
    else if (PLAYER_distanceTo(runner, run.target) < kArrived)
    {
        run.restFrames = kRestAfterSidestep;
        run.mode = RunMode::computer;
    }
    AI_setSteerTarget(runner, run.target);
    AI_setSpeed(runner, CONTROL_isAction11Active(runner) ? kSprintSpeed : kSidestepSpeed);
    AI_faceToward(runner, run.endPoint);
}

void SETPIECE_chargeRun(MatchPlayer& runner, SetPlayRun& run)
{
    // Hysteresis: both conditions start the charge, and either keeps it up.
    if (const auto stick = CONTROL_getStickDirection(runner.controller);
        !stick || !(isStickPushedHard(runner) || pointsAtMarker(runner, run, *stick)))
    {
        run.mode = stick ? RunMode::steered : RunMode::computer;
        return;
    }
    SETPIECE_runInGroup(runner, kMarkingGroup, kDuelBlend);
    ACTOR_of(runner).setMoveTarget(
        SETPIECE_keepInRunCone(runner, run,
                               PLANE_offset(PLAYER_getPosition(runner), kRunLookAhead,
                                            PLAYER_angleToPoint(runner, run.endPoint))),
        false);
    AI_setSpeed(runner, SETPIECE_runSpeed(runner));
    AI_faceToward(runner, run.endPoint);
    if (DUEL_distance(runner, *run.partner) < kFeintDistance && SETPIECE_feintFits(runner))
        SETPIECE_startFeint(runner);
}

void SETPIECE_cpuAttackerRun(MatchPlayer& runner, SetPlayRun& run)
{
    constexpr float kSidestep = 79.68f, kBlend = 20;
    constexpr int kFramesForSidestep = 50;
    const float heading = PLAYER_angleToPoint(runner, run.endPoint);
    const std::optional<int> start = SETPLAY_planFinishingRun(runner);
    const int wait = start ? *start - SETPIECE_now() : 0;
    if (!runner.controller && wait <= 0)
    {
        if (!SETPLAY_buildRunMove(runner))
            run.mode = RunMode::duel;
        return;
    }
    SETPIECE_playStand(runner, SETPIECE_standGroup(run), heading, kBlend);
    if (runner.controller || --run.restFrames > 0 || wait <= kFramesForSidestep || !run.partner)
        return;
    const bool markerOnLeft = MATCHMATH_wrapTurn(DUEL_bearing(runner, *run.partner) - heading) > 0;
    run.target = SETPIECE_keepInRunCone(
        runner, run,
        PLANE_offset(PLAYER_getPosition(runner), kSidestep, heading + (markerOnLeft ? -0.25f : 0.25f)));
    run.mode = RunMode::steered;
}

// Both fight for room. The contest begins in the next frame, and waits for the end of these moves.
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
        SETPIECE_runOf(*member).pushedOff = true;
}

// Returns the offset to his place on the line from where his man is going to be to the end of the run. The
// farther away his man is, the more he edges towards him.
Vector3 SETPIECE_organicTarget(const MatchPlayer& marker, const SetPlayRun& run)
{
    constexpr float kFramesAhead = 12, kWideGap = 96, kEdging = 6;
    const Vector3 position = PLAYER_getPosition(marker),
                  man = SETPIECE_predictPosition(*run.partner, kFramesAhead);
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
    if (run.pushedOff || PLAYER_distanceTo(nearer, run.endPoint) < kContestDistance)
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

// A person's stick decides between steering and waiting. All other modes, and the computer's sidestep, end by
// themselves.
RunMode SETPIECE_pickRunMode(const MatchPlayer& player, const SetPlayRun& run)
{
    if (run.mode == RunMode::charge || run.mode >= RunMode::marking ||
        (run.mode == RunMode::steered && !player.controller))
        return run.mode;
    return CONTROL_getStickDirection(player.controller) ? RunMode::steered : RunMode::computer;
}

} // namespace

void SETPIECE_snapshotActor(MatchPlayer& player)
{
    const Animation::VORNActor& actor = ACTOR_of(player);
    SETPIECE_runOf(player).snapshot = {
        {actor.getFacing(), actor.getNodeFacing(), actor.getPhase(), actor.getSpeed()},
        actor.getPosition(),
        SETPIECE_now()};
}

void SETPIECE_stepRunMode(MatchPlayer& player)
{
    SetPlayRun& run = SETPIECE_runOf(player);
    run.mode = SETPIECE_pickRunMode(player, run);
    if (run.mode <= RunMode::marking)
        SETPIECE_snapshotActor(player);
    // Whatever a person does or fails to do, the pair leaves for the ball in time.
    if (run.mode <= RunMode::computer &&
        SETPIECE_now() + SETPIECE_framesToFinish(player, PLAYER_getPosition(player)) >= run.arrivalFrame)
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
    case RunMode::duel:
        return SETPIECE_duelStep(player);
    case RunMode::waitForBall:
        return SETPIECE_waitForBall(player);
    case RunMode::chooseFinish:
        return SETPIECE_chooseFinish(player);
    case RunMode::finish:
        if (SETPIECE_now() < run.arrivalFrame)
            return;
        run.mode = RunMode::over;
        return run.winner ? SETPIECE_strike(player) : void();
    case RunMode::approach:
    case RunMode::heldUp:
    case RunMode::over:
        return;
    }
}
