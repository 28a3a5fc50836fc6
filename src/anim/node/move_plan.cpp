/*
 * Finds a route first and its timing second. ANIM_planMove() takes a straight line or the cheapest
 * circle-tangent-circle route, then fits three ramps to the length of the line, as fast as
 * possible or to a given time. Turns keep their speed, so their duration is known before the ramps
 * are chosen; the phase drift comes last because it needs all durations. MovePlan::at() walks the
 * parts in the order of travel.
 */
#include "anim/node/move_plan.h"

namespace Animation
{

namespace
{

constexpr float kPlanAcceleration = 0.4f; // units per frame per frame

using SpeedProfile = std::array<MovePlan::Ramp, 3>;

float signOfSide(TurnSide side)
{
    return side == TurnSide::left ? 1 : -1;
}

// Returns the circle, without its sweep, that a runner at this point follows when he turns to that side.
MovePlan::Turn circleThrough(Vector3 point, const LocomotionState& state, TurnSide side)
{
    // A full turn at speed 4 covers 4 / 0.06 = 66.7 units, a radius of 10.6; just above 4 the
    // lower turn rate makes that 31.8. Standing gives 0, a turn on the spot.
    const float radius = state.speed / (kRadiansPerTurn * ANIM_turnRate(state.speed));
    return {.centre = PLANE_offset(point, radius, state.moveDirection + signOfSide(side) * 0.25f),
            .side = side,
            .radius = radius,
            .speed = state.speed,
            .startDirection = state.moveDirection};
}

void sweepBetween(MovePlan::Turn& turn, float fromDirection, float toDirection)
{
    const float sign = signOfSide(turn.side);
    turn.startDirection = fromDirection;
    // Wrapping with the sign applied keeps the turn on its side even when that is the long way:
    // from 0.1 to 0.3 is 0.2 to the left but -0.8 to the right.
    turn.sweep = sign * ANIM_wrapPhase(sign * (toDirection - fromDirection));
}

MovePlan straightPath(const MoveRequest& request)
{
    MovePlan plan{.runHeading = request.heading,
                  .runLength = request.distance,
                  .start = request.start,
                  .end = request.end};
    if (plan.end.speed == 0)
        plan.end.moveDirection = request.heading;
    plan.firstTurn = {.speed = plan.start.speed, .startDirection = plan.start.moveDirection};
    // Without a sweep this turn takes no time, but at() still returns its centre, the target, once
    // the run is over.
    plan.lastTurn = {.centre = MATCHMATH_fromHeading(request.heading, request.distance),
                     .speed = plan.end.speed,
                     .startDirection = plan.end.moveDirection};
    return plan;
}

// Joins the two circles by the tangent that follows their turning senses. There is none when they overlap.
std::optional<MovePlan> tangentPath(const MoveRequest& request, TurnSide firstSide, TurnSide lastSide)
{
    MovePlan plan{.start = request.start, .end = request.end};
    MovePlan::Turn &first = plan.firstTurn, &last = plan.lastTurn;
    first = circleThrough({}, plan.start, firstSide);
    last = circleThrough(MATCHMATH_fromHeading(request.heading, request.distance), plan.end, lastSide);

    const PlaneHeading centres = PLANE_distanceheading(last.centre, first.centre);
    // How far the last centre lies to the left of the first, seen along the run. With radii of 10,
    // left then right, it is -20: centres 25 apart leave a run of 15, and below 20 there is no
    // tangent.
    const float sideways = signOfSide(lastSide) * last.radius - signOfSide(firstSide) * first.radius;
    if (centres.distance < std::fabs(sideways))
        return {};
    plan.runLength = std::sqrt(centres.distance * centres.distance - sideways * sideways);
    plan.runHeading = MATCHMATH_wrapTurn(centres.heading - MATH_atan2(sideways, plan.runLength));
    plan.runStart = PLANE_offset(first.centre, first.radius, plan.runHeading - signOfSide(firstSide) * 0.25f);
    // Who stops gets the direction in which he arrives. Set before the last sweep, which would
    // otherwise spin him at the target.
    if (last.radius == 0)
        plan.end.moveDirection = plan.runHeading;
    sweepBetween(first, plan.start.moveDirection, plan.runHeading);
    sweepBetween(last, plan.runHeading, plan.end.moveDirection);
    return plan;
}

std::optional<MovePlan> shortestPath(const MoveRequest& request, std::optional<TurnSide> firstSide)
{
    // A turn on the spot has no length to either side: then the smaller sweep decides, or who starts from
    // rest would often spin round once.
    const auto cost = [](const MovePlan& plan)
    {
        return std::pair(plan.firstTurn.length() + plan.runLength + plan.lastTurn.length(),
                         std::fabs(plan.firstTurn.sweep));
    };
    std::optional<MovePlan> best;
    for (const TurnSide first : {TurnSide::left, TurnSide::right})
        for (const TurnSide last : {TurnSide::left, TurnSide::right})
            if (firstSide.value_or(first) == first)
                if (const auto path = tangentPath(request, first, last);
                    path && (!best || cost(*path) < cost(*best)))
                    best = path;
    // When the fixed side has no path, one more search with both sides free decides.
    return best || !firstSide ? best : shortestPath(request, {});
}

MovePlan::Ramp rampBetween(float from, float to)
{
    return {std::fabs(to - from) / kPlanAcceleration, from,
            to > from ? kPlanAcceleration : -kPlanAcceleration};
}

float lengthOfRamp(const MovePlan::Ramp& ramp)
{
    return ramp.distanceAt(ramp.duration);
}

// `cap` must be above 0, since the cruise time is divided by it. The normal ramp from 0 to 6 takes
// 15 frames and 45 units; a run of only 30 units does it in 10 frames at 0.6.
SpeedProfile fastestProfile(float from, float to, float length, float cap)
{
    if (length == 0)
        return {};
    // A run that is too short to reach the end speed accelerates harder.
    if (lengthOfRamp(rampBetween(from, to)) > length)
        return {{{2 * length / (from + to), from, (to * to - from * from) / (2 * length)}, {0, to}, {0, to}}};

    constexpr float kRounding = 0.001f;
    const MovePlan::Ramp toCap = rampBetween(from, cap), fromCap = rampBetween(cap, to);
    const float cruise = length - lengthOfRamp(toCap) - lengthOfRamp(fromCap);
    if (cruise >= -kRounding)
        return {{toCap, {std::max(cruise, 0.0f) / cap, cap}, fromCap}};
    // The cap is out of reach, so two ramps meet at a lower peak. Over 40 units from rest to rest
    // it is sqrt(0.4 * 40) = 4, with 10 frames and 20 units on each side.
    const float peak = std::sqrt(std::max(toCap.acceleration * length + (from * from + to * to) / 2, 0.0f));
    return {{rampBetween(from, peak), {0, peak}, rampBetween(peak, to)}};
}

// Finds the peak speed at which the run takes exactly that time. The unknown is the last ramp's duration.
std::optional<SpeedProfile> timedProfile(float from, float to, float length, float cap, float time)
{
    const float gain = to - from;
    for (const float first : {-kPlanAcceleration, kPlanAcceleration})
        for (const float last : {-kPlanAcceleration, kPlanAcceleration})
        {
            // Setting the distance of the three parts equal to `length` gives this equation; with
            // equal signs it is linear. For 40 units in 25 frames from rest to rest, speeding up
            // and then slowing down, the roots are 20 and 5. The first would need a cruise of -15
            // frames and is rejected; the second peaks at 2 and cruises for 15.
            const QuadraticRoots roots =
                ANIM_solveQuadratic(last * first - last * last, 2 * last * (gain - time * first),
                                    2 * first * (time * to - length) - gain * gain);
            for (const float lastTime : std::span(roots.values).first(roots.count))
            {
                const float peak = to - last * lastTime;
                const float firstTime = (peak - from) / first, cruiseTime = time - firstTime - lastTime;
                if (firstTime >= 0 && cruiseTime >= 0 && lastTime > 0 && peak >= 0 && peak <= cap)
                    return SpeedProfile{
                        {{firstTime, from, first}, {cruiseTime, peak}, {lastTime, peak, last}}};
            }
        }
    return {};
}

float phaseDriftOf(const MovePlan& plan, const MoveGroup& group)
{
    if (plan.duration == 0)
        return 0;
    float cycles = 0;
    for (const MovePlan::Turn& turn : {plan.firstTurn, plan.lastTurn})
        cycles += turn.duration() / MOVEGROUP_getCycleLength(group, 0, turn.speed);
    for (const MovePlan::Ramp& ramp : plan.ramps)
        cycles += ramp.acceleration == 0
                      ? ramp.duration / MOVEGROUP_getCycleLength(group, 0, ramp.startSpeed)
                      : MOVEGROUP_getPhaseDifference(group, ramp.startSpeed, ramp.speedAt(ramp.duration));

    // Shorter steps look better than longer ones, so the drift is more often forwards.
    constexpr float kMostBackwards = -0.35f;
    // Whole cycles drop out, only the fraction counts. A drift of -0.3 stays, while -0.4 becomes
    // 0.6 forwards, which over 30 frames adds 0.02 to each.
    const float drift = MATCHMATH_wrapTurn(plan.end.phase - ANIM_wrapPhase(cycles + plan.start.phase));
    return (drift < kMostBackwards ? drift + 1 : drift) / plan.duration;
}

} // namespace

MovePlan::Point MovePlan::Turn::at(float time) const
{
    const float total = duration();
    // A time past the end is held at the full sweep, so a finished plan keeps returning its
    // arrival point. An empty turn has no duration to divide by.
    const float direction = startDirection + (total > 0 ? std::min(time / total, 1.0f) * sweep : 0);
    return {PLANE_offset(centre, radius, direction - signOfSide(side) * 0.25f), MATCHMATH_wrapTurn(direction),
            speed};
}

MovePlan::Point MovePlan::at(float time) const
{
    if (time < firstTurn.duration())
        return firstTurn.at(time);
    time -= firstTurn.duration();
    float distance = 0;
    for (const Ramp& ramp : ramps)
    {
        if (time < ramp.duration)
            return {PLANE_offset(runStart, distance + ramp.distanceAt(time), runHeading), runHeading,
                    std::max(ramp.speedAt(time), 0.0f)};
        time -= ramp.duration;
        distance += lengthOfRamp(ramp);
    }
    return lastTurn.at(time);
}

std::optional<MovePlan> ANIM_planMove(const MoveGroup& group, const MoveRequest& request, float speedCap,
                                      std::optional<TurnSide> firstSide)
{
    constexpr float kShortestCurvedPath = 10;
    const float from = request.start.speed, to = request.end.speed;
    const bool straight = request.distance < kShortestCurvedPath || (from == 0 && to == 0);
    std::optional<MovePlan> plan = straight ? straightPath(request) : shortestPath(request, firstSide);
    if (!plan)
        return {};

    // Read from the plan, as the path may have replaced the requested end direction.
    const float cap = std::min(MOVEGROUP_getTopSpeed(group, plan->end.bodyAngle()), speedCap);
    if (cap <= 0)
        return {};
    // A timed run gets what the turns leave: of 60 frames with 8 spent turning, 52. When too
    // little is left, no profile fits and there is no plan.
    plan->duration = plan->firstTurn.duration() + plan->lastTurn.duration();
    const std::optional<SpeedProfile> profile =
        request.duration > 0 ? timedProfile(from, to, plan->runLength, cap, request.duration - plan->duration)
                             : fastestProfile(from, to, plan->runLength, cap);
    if (!profile)
        return {};
    plan->ramps = *profile;
    for (const MovePlan::Ramp& ramp : plan->ramps)
        plan->duration += ramp.duration;
    plan->phaseDrift = phaseDriftOf(*plan, group);
    return plan;
}

QuadraticRoots ANIM_solveQuadratic(float a, float b, float c)
{
    if (a == 0)
        return b == 0 ? QuadraticRoots{} : QuadraticRoots{1, {-c / b}};
    const float discriminant = b * b - 4 * a * c;
    if (discriminant < 0)
        return {};
    // This form never subtracts two nearly equal numbers.
    const float q = -b - std::copysign(std::sqrt(discriminant), b);
    // For -0.32, 8 and -32, q is -12.8 and the roots are 20 and 5. A q of 0 must not reach the
    // division below.
    if (discriminant == 0 || q == 0)
        return {1, {q / (2 * a)}};
    return {2, {q / (2 * a), 2 * c / q}};
}

} // namespace Animation
