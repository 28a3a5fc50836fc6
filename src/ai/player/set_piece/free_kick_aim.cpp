/*
 * Turns the aim of a direct free kick into the velocity and spin of the ball.
 * SETPIECE_resetFreeKickAim has to come first, since it fills match().freeKickAim, the record that
 * the later steps share. A person then moves the aim and runs the meter frame by frame, while the
 * computer fills the record in one call. SETPIECE_freeKickPower judges the record as a strike, and
 * SETPIECE_freeKickVelocity joins strike, aim point and flight constants into the launch.
 */
#include "ai/player/set_piece/free_kick_aim.h"

#include "ai/team/levels.h"
#include "match/ball/tables.h"
#include "match/control/stick.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/restarts/kick_displays.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

constexpr float kFullMeter = 100, kCurlRadius = 100;
constexpr float kBarHeight = PitchModel::kCrossbarHeight, kPostX = PitchModel::kGoalMouthHalfWidth;

void moveAimBySticks(const MatchController& controller, FreeKickAim& aim)
{
    constexpr float kAimSpeed = 5, kCurlDeadZone = 50, kCurlSpeed = 0.02f;
    const SineCosine stick = MATH_sincos(controller.stickAngle);
    // The sign depends on the half in which the ball lies, so the same push of the stick moves the
    // aim in opposite x directions at the two ends.
    const float step = kAimSpeed * controller.stickMagnitude,
                rightwards = match().ball.position.z > 0 ? -1 : 1;
    aim.aimPoint.x = std::clamp(aim.aimPoint.x + rightwards * step * stick.cosine, -kPostX, kPostX);
    aim.aimPoint.y = std::clamp(aim.aimPoint.y + step * stick.sine, 0.0f, kBarHeight);
    aim.distance = VEC3_length(aim.aimPoint - match().ball.position);

    const StickVector second = CONTROL_getActionPair(controller);
    // Inside the dead zone the curl keeps its last value instead of going back to zero, so it
    // survives letting go of the stick.
    if (MATCHMATH_planarLength({float(second.x), 0, float(second.y)}) <= kCurlDeadZone)
        return;
    const Vector3 curl = {aim.curlX + kCurlSpeed * float(second.x), 0,
                          std::max(aim.curlY - kCurlSpeed * float(second.y), 0.0f)};
    // Pulls the curl back onto a circle of radius 100 without turning it: (120, 90) has length
    // 150, so (80, 60) remains. The inner maximum leaves shorter curls as they are and prevents a
    // division by zero.
    const float share = kCurlRadius / std::max(MATCHMATH_planarLength(curl), kCurlRadius);
    aim.curlX = curl.x * share;
    aim.curlY = curl.z * share;
}

void SETPIECE_computerFreeKickMiss(int power, int accuracy, Vector3& aim)
{
    constexpr int kMostFeet = 6;
    // With power and accuracy both 80 this is (100 - 40 - 40) / 3 + 40 = 46 in whole numbers; with
    // both 100 it is still 40.
    const int missPercent = std::clamp((100 - power / 2 - accuracy / 2) / 3 + 40, 10, 80);
    if (const int draw = RAND_percent(); draw < missPercent)
    {
        aim.x = std::copysign(kPostX + MATCHMATH_feetToUnits(float(RAND_next16() % kMostFeet)), aim.x);
        // The draw that decided on a miss also picks its kind: multiples of 3 go wide at the aimed
        // height, the others are lifted to the bar or above as well.
        if (draw % 3 != 0)
            aim.y = kBarHeight + MATCHMATH_feetToUnits(float(RAND_next16() % kMostFeet));
        return;
    }
    // Accuracy narrows the spread: 80 gives 50 plus 0 to 46, 100 gives 70 plus 0 to 30. The
    // divisor of the remainder must stay above zero; at 100 it is 31.
    const int quality = std::clamp(accuracy - 30 + RAND_next16() % (accuracy / 5 - accuracy + 111), 5, 100);
    // A shot that does not miss is still drawn towards the foot of the goal's middle, by 19
    // percent at the lowest quality of 5 and not at all at 100.
    const float share = 0.8f + 0.002f * float(quality);
    aim.x *= share;
    aim.y *= share;
}

float computerPowerFactor(const MatchPlayer& taker)
{
    const float skill =
        float(PLAYER_meanAttribute(taker, Attribute::shotPower, Attribute::shotAccuracy)) * 0.005f +
        0.5f * DIFFICULTY_leadScaledFactor(taker);
    // Skill raises the base and shrinks the random part: before the clamp, skill 0 spans about 0.5
    // to 1.25 and skill 1 about 0.9 to 1.05. The lower bound also keeps the result off 0, which
    // aimFreeKick reads as "not aimed yet".
    return std::clamp(0.5f + 0.4f * skill + (0.75f - 0.6f * skill) * float(RAND_percent()) * 0.01f, 0.75f,
                      1.25f);
}

// Returns 0 to 2, where 1 is the ideal power. If the last press stopped the meter in the sweet zone, the
// locked power is first moved a little towards the ideal.
float meterPowerFactor(const FreeKickAim& aim, float ideal)
{
    constexpr float kForgiven = 7.5f;
    const float overLowMark = aim.accuracyMark - aim.lowMark, weakest = aim.sweetWidth + aim.lowMark;
    const float forgiven = overLowMark > 0 && overLowMark < aim.sweetWidth ? kForgiven : 0;
    const float power = aim.lockedPower + std::clamp(ideal - aim.lockedPower, -forgiven, forgiven);
    // With an ideal of 95 and a weakest of 15, a power of 55 gives 40 / 80 = 0.5. At or below the
    // weakest the result is 0.
    if (power <= ideal)
        return std::max((power - weakest) / (ideal - weakest), 0.0f);
    // The division is reached only with ideal < power <= targetPower, so its divisor is positive
    // even for takers whose target lies below the ideal.
    return power > aim.targetPower ? 2 : 1 + (power - ideal) / (aim.targetPower - ideal);
}

// The ball's tables are made for the usual drag. Returns the factor on the horizontal speed that brings the
// ball to the goal in the same time under the free kick's own.
float dragMakeUp(const FreeKickFlight& flight, float distance)
{
    const float usualDrag = VAR_getfloat("BALL_AIR_RESISTANCE_XZ");
    float usualWay = 0, way = 0;
    for (int frame = BALL_findTrajectoryIndex(distance, flight.speed); frame > 0; frame--)
    {
        // Adds up the way of a ball that starts at speed 1 and loses a share of it each frame.
        // With drags of 0.1 and 0.2 over two frames the ways are 1.71 and 1.44, a factor of
        // 1.1875.
        usualWay = (usualWay + 1) * (1 - usualDrag);
        way = (way + 1) * (1 - flight.dragXZ);
    }
    return usualWay / way;
}

} // namespace

// The rows follow the field order: dragXZ, dragY, gravity, spin, speed. Horizontal drag is the
// same in each row.
FreeKickFlight SETPIECE_freeKickFlight(int location)
{
    constexpr float kDragXZ = 0.007037f;
    switch (location)
    {
    case 7:
    case 8:
        return {kDragXZ, 0.008f, -0.55f, 0.06f, 35};
    case 0:
    case 4:
    case 5:
        return {kDragXZ, 0.008f, -0.45f, 0.05f, 40};
    case 9:
    case 10:
        return {kDragXZ, 0.002f, -0.5f, 0.05f, 40};
    case 3:
        return {kDragXZ, 0.006f, -0.45f, 0.05f, 50};
    default:
        return {kDragXZ, 0.006f, -0.45f, 0.05f, 45};
    }
}

void SETPIECE_resetFreeKickAim(const MatchPlayer& taker)
{
    const Vector3 aimPoint = {0, 48, TEAM_attackedGoal(*taker.team).z};
    // Assigning a whole record also puts the fields not named here, such as curl and locked power,
    // back to their defaults. The phase depends on taker.controller, so the controller has to be
    // assigned before.
    match().freeKickAim = {
        .phase = taker.controller ? MeterPhase::aiming : MeterPhase::none,
        .team = taker.team->index,
        .aimPoint = aimPoint,
        .lowMark = 5,
        .sweetWidth = (PLAYER_getAttributeGradeFraction(taker, Attribute::shotAccuracy) + 1) * 5,
        .targetPower = PLAYER_getAttributeGradeFraction(taker, Attribute::shotPower) * 30 + 70,
        .opacity = 1,
        .distance = VEC3_length(aimPoint - match().ball.position)};
}

// Each stop of the meter moves on one phase, and MeterPhase::done is reported by the next call,
// not by the one that reaches it. A phase of none is handled like aiming, so a taker who gets a
// controller late can still aim.
bool SETPIECE_freeKickAimStep(const MatchPlayer& taker, bool pressed)
{
    constexpr std::array kMeterRates = {2.5f, 3.2f, 3.3f, 3.4f}; // by level of difficulty
    const float rate = kMeterRates[DIFFICULTY_getLevel()];
    FreeKickAim& aim = match().freeKickAim;
    switch (aim.phase)
    {
    case MeterPhase::none:
    case MeterPhase::aiming:
        moveAimBySticks(*taker.controller, aim);
        aim.phase = pressed ? MeterPhase::rising : MeterPhase::aiming;
        break;
    case MeterPhase::rising:
        aim.power = std::min(aim.power + rate, kFullMeter);
        // The clamp above makes the exact comparison reliable. At a rate of 2.5 the meter fills in
        // 40 frames if nobody presses.
        if (pressed || aim.power == kFullMeter)
        {
            aim.lockedPower = aim.power;
            aim.phase = MeterPhase::falling;
        }
        break;
    case MeterPhase::falling:
        aim.power = std::max(aim.power - rate, 0.0f);
        if (pressed || aim.power == 0)
        {
            // A meter that runs out leaves a mark of 0, which SETPIECE_freeKickPower counts as
            // overpowered.
            aim.accuracyMark = aim.power;
            aim.phase = MeterPhase::done;
        }
        break;
    case MeterPhase::done:
        return true;
    }
    return false;
}

void SETPIECE_computerFreeKickAim(const MatchPlayer& taker)
{
    constexpr int kLowShotPercent = 10;
    constexpr float kNearFrame = 0.94f, kStrongCurl = 90;
    FreeKickAim& aim = match().freeKickAim;
    const PlayerRef keeper = TEAM_getGoalkeeper(taker.team->opponent->index);
    const int power = PLAYER_getAttribute(taker, Attribute::shotPower);
    const int accuracy = PLAYER_getAttribute(taker, Attribute::shotAccuracy);
    const bool low = RAND_percent() < kLowShotPercent;
    // Aims just inside the post away from the keeper's side; without a keeper, or with one at x =
    // 0, the positive side is taken.
    aim.aimPoint.x = (keeper && PLAYER_getPosition(*keeper).x > 0 ? -kPostX : kPostX) * kNearFrame;
    aim.aimPoint.y = low ? 0 : kBarHeight * kNearFrame;
    SETPIECE_computerFreeKickMiss(power, accuracy, aim.aimPoint);
    aim.lockedPower = float(power);
    aim.accuracyMark = float(accuracy);
    // These signs select the inside of the foot for either kind of taker, so the spin is not
    // halved later.
    aim.curlX = PLAYER_isLeftFooted(taker) ? -kStrongCurl : kStrongCurl;
    aim.curlY = low ? 10 : 50;
}

FreeKickStrike SETPIECE_freeKickPower(const MatchPlayer& taker, bool human)
{
    constexpr float kStraight = 33, kUnderBall = 50;
    // For a ball struck at its middle or under it: with the outside of the foot, the instep and the inside.
    constexpr float kIdealPowers[2][3] = {{80, 95, 80}, {75, 85, 70}};
    const FreeKickAim& aim = match().freeKickAim;
    // A right-footed taker with curlX 60 and curlY 70 gets curl 1 and strikes under the ball,
    // which selects the ideal power 70. For a left-footed one the curl is negated to find the
    // column.
    const int curl = (aim.curlX > kStraight) - (aim.curlX < -kStraight);
    if (!human)
        return {.curl = curl,
                .overpowered = false,
                .wrongHeight = true,
                .powerFactor = computerPowerFactor(taker)};
    const bool under = aim.curlY > kUnderBall;
    return {.curl = curl,
            .overpowered = aim.lockedPower >= aim.targetPower || aim.accuracyMark == 0,
            .wrongHeight =
                under ? aim.aimPoint.y < kBarHeight * 0.333f : aim.aimPoint.y > kBarHeight * 0.666f,
            .powerFactor =
                meterPowerFactor(aim, kIdealPowers[under][1 + (PLAYER_isLeftFooted(taker) ? -curl : curl)])};
}

FreeKickLaunch SETPIECE_freeKickVelocity(const MatchPlayer& taker, const FreeKickStrike& strike,
                                         const FreeKickFlight& flight)
{
    constexpr float kOverhit = 1.5f, kOverBar = 32, kSpinOfOverhit = 0.02f;
    const BallState& ball = match().ball;
    const bool outsideOfFoot = (strike.curl > 0) == PLAYER_isLeftFooted(taker);
    const float spin = float(strike.curl) * flight.spin * (outsideOfFoot ? 0.5f : 1);
    const float power = strike.overpowered ? kOverhit : strike.powerFactor;
    Vector3 target = match().freeKickAim.aimPoint;
    // An overpowered shot is aimed 32 above the bar, whatever height was chosen.
    if (strike.overpowered)
        target.y = kBarHeight + kOverBar;
    // Without a solution the velocity is zero.
    Vector3 velocity =
        BALL_solveTrajectory(ball.position, target, spin, flight.speed, ball.constants.maxSpeedY)
            .value_or(Trajectory{})
            .velocity;
    // Only the horizontal parts are scaled: the flight time stays the same, so the vertical speed
    // still fits.
    const float makeUp = dragMakeUp(flight, MATCHMATH_planarDistance(ball.position, target));
    velocity = {velocity.x * makeUp, velocity.y, velocity.z * makeUp};
    if (power < 1)
        return {velocity * (0.5f + 0.5f * power), spin * (1.1f - 0.1f * power)};
    // Overhitting brings the spin down towards 0.02: a spin of 0.06 at power 1.5 loses 0.04 * 0.5
    // and keeps 0.04, while the velocity grows by a fifth.
    const float lostSpin = std::max(std::fabs(spin) - kSpinOfOverhit, 0.0f) * (power - 1);
    return {velocity * (1 + 0.4f * (power - 1)), spin - std::copysign(lostSpin, spin)};
}
