/*
 * Turns a planned shot into a kick of the ball. CPUAI_executeShot fills a Strike in a fixed order:
 * direction and loft come first, from the assist for a human or from a fresh aim for the computer,
 * and speed and elevation are then worked out from them. The ball is struck as a collision or,
 * failing that, with a set velocity, and only the second way can curl. The shot target record must
 * hold the turn and touch count beforehand, because they slow the shot and decide the computer's
 * aim.
 */
#include "ai/team/decide/shot_kick.h"

#include "ai/player/situation.h"
#include "ai/team/decide/shot_aim.h"
#include "ai/team/decide/state.h"
#include "match/assist/shot.h"
#include "match/ball/kick.h"
#include "match/ball/predict.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

// The ranges of a shot, by the distance to the goal.
constexpr float kNearShot = 576, kMidShot = 1200, kLongShot = 1920;

// The parts of one shot, gathered before the ball is touched. Speed and elevation stay 0 until
// direction and loft are final. Angles are in turns.
struct Strike
{
    std::uint32_t style = 0; // ShotStyleFlag
    float distance = 0;      // to the goal
    float direction = 0, loft = 0;
    float speed = 0, elevation = 0;
    bool mishit = false;

    Vector3 velocity() const
    {
        const SineCosine rise = MATH_sincos(elevation);
        // Splits the speed into a level and an upward share, so the length of the vector stays
        // equal to `speed`.
        return MATCHMATH_fromHeading(direction, speed * rise.cosine, speed * rise.sine);
    }
};

float skillOf(const MatchPlayer& shooter, Attribute attribute)
{
    return float(PLAYER_getAttribute(shooter, attribute)) / 100;
}

// Tells whether the ball is on its way from a cross.
bool comesFromCross()
{
    return match().ball.lastUnaimedLoftKick == match().ball.kickCount;
}

// The computer aims anew as it strikes the ball, on the side of the goal to which its move is going.
void CPUAI_cpuShotAim(const MatchPlayer& shooter, Strike& strike)
{
    const Vector3 ball = match().ball.position;
    // Once the ball is past the goal line, the planned direction and loft are kept and no miss is
    // rolled.
    if (std::fabs(ball.z) > match().pitch.halfLength)
        return;
    const bool firstTime = match().decision.shotTarget.touchCount <= 1;
    const auto miss = CPUAI_badShotAim(shooter, firstTime);
    const ShotAim aim = miss ? *miss : CPUAI_aimShot(shooter, firstTime);
    const float line = TEAM_attackedGoal(*shooter.team).z;
    // The aim is tried on both sides and the smaller turn from the planned direction wins. With a
    // plan of 0.10 and headings of 0.08 and 0.15 the turns are 0.02 and 0.05, so `one` is taken. A
    // miss is mirrored in the same way.
    const float one = MATCHMATH_heading(ball, {aim.x, 0, line}),
                other = MATCHMATH_heading(ball, {-aim.x, 0, line});
    strike.direction =
        MATCHMATH_absWrapTurn(one - strike.direction) <= MATCHMATH_absWrapTurn(other - strike.direction)
            ? one
            : other;
    // May exceed 1 for an over-hit shot. The speed formulas cap it at 1, but the lift angle gets
    // the full value.
    strike.loft = aim.power;
    strike.mishit = miss.has_value();
}

// Tells whether a human who shoots off balance balloons the ball.
bool CPUAI_lobTestByGrade(const MatchPlayer& shooter)
{
    // Indexed by the grade, which must lie from 0 to 3. The lowest grade near the goal gives 80,
    // the highest far away 10.
    constexpr int percentByGrade[] = {60, 40, 20, 10}, nearGoalExtra = 20;
    const bool nearGoal =
        FIELD_getDepth(1 - shooter.team->defendedEnd, PLAYER_getPosition(shooter).z) < kMidShot;
    return RAND_percent() <= percentByGrade[PLAYER_getAttributeGrade(shooter, Attribute::balance)] +
                                 (nearGoal ? nearGoalExtra : 0);
}

// Returns the speed of a shot from a player who is balanced and unchallenged.
float cleanShotSpeed(const MatchPlayer& shooter, const Strike& strike)
{
    constexpr float slowest = 22, speedPerLoft = 16, unskilledFactor = 0.95f, unloftedFactor = 0.9f;
    // Beyond each of these distances the shot is struck harder, up to a speed that grows with its loft.
    constexpr struct
    {
        float beyond, doublingDistance, fastest, fastestPerLoft;
    } ranges[] = {{kNearShot, 5760, 40, 4}, {kMidShot, 12000, 42, 8}};
    const float loft = std::min(strike.loft, 1.0f);
    const float power = unskilledFactor + skillOf(shooter, Attribute::shotPower) / 10;
    float speed =
        (unskilledFactor + skillOf(shooter, Attribute::shotAccuracy) / 10) * (slowest + speedPerLoft * loft);
    // Beyond kMidShot both entries apply, one after the other. At distance 1440 with loft 1 and
    // both skills at 0.5, the base is 38; the first entry makes it 38 * 1.15 = 43.7, under its
    // limit of 44, and the second 43.7 * 1.02 = 44.6, under 50.
    for (const auto& range : ranges)
        if (strike.distance > range.beyond)
            speed =
                std::min(speed * power * (unloftedFactor + loft * strike.distance / range.doublingDistance),
                         range.fastest + range.fastestPerLoft * loft);
    return speed;
}

// A shot on the turn, with the first touch or under a challenge is slower, the more so with poor balance.
float hinderedShotSpeed(const MatchPlayer& shooter, float speed)
{
    constexpr float onTheTurn = 0.125f, fastestHindered = 35, fastestFirstTime = 38;
    const ShotTargetRecord& shot = match().decision.shotTarget;
    // Grows with the turn and falls with balance: a quarter turn at balance 0.6 gives 0.25 * 0.4 =
    // 0.1, which costs 5 percent below. The three hindrances add up, each working on the speed
    // that the one before has left.
    const float balance = skillOf(shooter, Attribute::balance), lostToTurn = shot.turn * (1 - balance);
    if (shot.turn > onTheTurn)
        speed = std::min(speed * (1 - lostToTurn / 2), fastestHindered);
    if (shot.touchCount <= 1)
        speed = std::min(speed * (1 - lostToTurn * (shot.touchCount == 0 ? 0.5f : 0.2f)), fastestFirstTime);
    if (TEAM_findPlayerInTask(*shooter.team->opponent, Task::tackleJostle))
        speed =
            std::min(speed * (0.95f + balance / 20) * (0.95f + skillOf(shooter, Attribute::strength) / 20),
                     fastestHindered);
    return speed;
}

float CPUAI_shotSpeed(const MatchPlayer& shooter, const Strike& strike)
{
    constexpr float placedShare = 0.8f, fastestPlaced = 35, fastestSoft = 30;
    float speed = hinderedShotSpeed(shooter, cleanShotSpeed(shooter, strike)) *
                  (strike.style & kShotPreferredFoot ? 1.05f : 0.95f);
    // The lower limits come after the hindrances and can lift a slowed shot again: 35 with the
    // preferred foot is 36.75, yet beyond kLongShot it leaves at 42. An assisted or close-range
    // shooter gets the near band at whatever distance.
    if (strike.distance < kNearShot || CPUAI_isAssistedOrCloseRange(shooter))
        speed = std::clamp(speed, 28.0f, 40.0f) * VAR_getfloat("NEAR_SHOT_SPEED_FACTOR");
    else if (strike.distance < kMidShot)
        speed = std::clamp(speed, 33.0f, 44.0f) * VAR_getfloat("MID_SHOT_SPEED_FACTOR");
    else if (strike.distance < kLongShot)
        speed = std::clamp(speed, 38.0f, 46.0f) * VAR_getfloat("LONG_SHOT_SPEED_FACTOR");
    else
        speed = std::clamp(speed, 42.0f, 48.0f);
    // The placed and soft limits come last, so they may go below the minimum of the band.
    if (strike.style & kShotPlaced)
        speed = std::min(speed * placedShare, fastestPlaced);
    return strike.style & kShotSoft ? std::min(speed, fastestSoft) : speed;
}

float CPUAI_volleySpeed(const MatchPlayer& shooter, const Strike& strike)
{
    constexpr float fastest = 33;
    const float loft = std::min(strike.loft, 1.0f);
    // With loft 0.5 and heading 0.5 a driven header gets 18 * 1 * 1.0 = 18, and a cross adds 2 + 2
    // = 4.
    const float own = (15 + 6 * loft) * (strike.style & kShotDrivenHeader ? 1 : 0.9f) *
                      (0.9f + skillOf(shooter, Attribute::heading) / 5);
    return std::min(own + (comesFromCross() ? 2 + 4 * loft : 0), fastest);
}

// Returns the change of elevation for a header: every other one is headed down, and an over-hit one goes up.
float drawHeaderTilt(const Strike& strike)
{
    // A human's shot that balloons has loft 1, so as a header it goes up without a draw.
    if (strike.loft >= 1)
        return MATCHMATH_degreesToTurns(5);
    if (RAND_next16() % 2 == 0)
        return 0;
    return MATCHMATH_degreesToTurns(strike.distance < kNearShot || comesFromCross() ? -20 : -10);
}

// A shot curls fully only within a band of power, which is wider for an accurate shooter.
bool CPUAI_wantsLoft(const MatchPlayer& shooter, float loft)
{
    // The band runs from 0.7 to 0.81 at a skill of 0.4 and to 0.9 at full skill.
    return loft > 0.7f && loft < 0.75f + 0.15f * skillOf(shooter, Attribute::shotAccuracy);
}

float shotSpin(const MatchPlayer& shooter, const Strike& strike)
{
    constexpr float fullSpin = 0.1f, straightShot = 960;
    if (!(strike.style & (kShotSpinPositive | kShotSpinNegative)))
        return 0;
    const float skill = PLAYER_getAttributeGradeFraction(shooter, Attribute::shotAccuracy) * 0.67f +
                        PLAYER_getAttributeGradeFraction(shooter, Attribute::shotPower) * 0.33f;
    const bool central = std::fabs(PLAYER_getPosition(shooter).x) < PitchModel::kGoalMouthHalfWidth;
    // The remaining factors only reduce the spin, so it stays within 0.1 either way while the
    // grade fractions do not exceed 1. If both spin flags are set, the positive one wins. Close
    // shots get half, and for a central shooter "close" reaches out to 960 instead of 576.
    return (strike.style & kShotSpinPositive ? fullSpin : -fullSpin) * skill *
           (strike.style & kShotLessSpin ? 0.67f : 1) * (CPUAI_wantsLoft(shooter, strike.loft) ? 1 : 0.33f) *
           (strike.distance < (central ? straightShot : kNearShot) ? 0.5f : 1);
}

// Strikes the ball as a collision, so that some of its own motion carries over into the shot. Returns false
// if foot and ball would not meet or the shot would be too fast.
bool CPUAI_tryVolleyKick(const MatchPlayer& shooter, Strike strike)
{
    constexpr float lowBall = 16, headHeight = 80, fastest = 48;
    const float height = match().ball.position.y;
    const bool header = strike.style & kShotHeader;
    BodyContact contact{.restitution = 0.1f, .grip = 0.15f};
    if (height > lowBall && header)
    {
        // The floor of 0 cancels a downward tilt. Only the step below, for a ball above head
        // height, can turn the header down again, by 2 degrees at loft 0.5.
        strike.elevation =
            std::max(strike.elevation + MATCHMATH_degreesToTurns(2 * (strike.loft - 0.75f)), 0.0f);
        if (height > headHeight && CPUAI_isAssistedOrCloseRange(shooter))
            strike.elevation -= MATCHMATH_degreesToTurns(2 * (1.5f - strike.loft));
    }
    else if (height > lowBall)
    {
        contact = {.restitution = 0.25f, .grip = 0.4f};
        strike.speed *= 0.8f;
        strike.elevation += MATCHMATH_degreesToTurns(2 + 8 * strike.loft);
        // An accuracy of 90 gives a 30 percent chance of a flatter volley.
        if (RAND_percent() < PLAYER_getAttribute(shooter, Attribute::shotAccuracy) / 3)
            strike.elevation /= 2;
    }
    // Built after the changes to speed and elevation, since the contact takes its motion from
    // them. The normal points the same way, as in a hit through the middle of the ball.
    contact.velocity = strike.velocity();
    contact.normal = VEC3_normalize(contact.velocity);
    const auto kick = BALL_kickFromContact(contact, {});
    // Leaves before the ball is touched. `strike` is a copy, so the caller can still kick with its
    // own unchanged values.
    if (!kick || VEC3_length(kick->velocity) > fastest)
        return false;
    BALL_kickWithVelocity(kick->velocity, shooter, kKickShot, 0, 0);
    MatchState& state = match().state;
    // Bars the next touch for three frames, without shortening a later limit that is already set.
    state.earliestTouchFrame = std::max(state.earliestTouchFrame, state.clock.frame + 3);
    return true;
}

// Bends a shot that is heading for a corner or wide, so that it still crosses the goal line at the same
// point.
void curlShot(const MatchPlayer& shooter, float spin)
{
    constexpr float beforeLine = 16;
    for (int frames = 1; frames < BallPath::kFrames; frames++)
    {
        // Follows the path of the kick just made, so the ball must have been struck first. A path
        // that is unknown or ends in rest before the line leaves the shot straight.
        const BallForecast then = BALL_predictPositionEx(frames, Extend::yes);
        if (!then.known || then.flags & kPathAtRest)
            return;
        if (std::fabs(then.position.z) < match().pitch.halfLength - beforeLine)
            continue;
        // The first point within 16 of the goal line decides. Shots into the middle half of the
        // goal are not bent.
        if (std::fabs(then.position.x) > PitchModel::kGoalMouthHalfWidth / 2)
            BALL_kickWithCurl(then.position, frames, shooter, kKickShot, {.spin = spin, .corrects = true});
        return;
    }
}

std::uint32_t CPUAI_shotRangeClass(const MatchPlayer& shooter)
{
    constexpr float longRange = 2000, tightAngleRange = 800, closeRange = 1000, unpressed = 0.5f;
    const Vector3 goal = TEAM_attackedGoal(*shooter.team);
    const PlaneDifference way = PLANE_difference(goal, PLAYER_getPosition(shooter));
    const float width = std::fabs(way.dx), depth = std::fabs(way.dz);
    // The tests run in this order and at most one flag is returned. With a width of 900 and a
    // depth of 250 the shot is over 800 away and 900 > 750, so it counts as tight although it is
    // within closeRange.
    if (way.length > longRange || (way.length > tightAngleRange && width > 3 * depth))
        return kShotEventLongOrTight;
    if (way.length < closeRange && width < depth)
        return kShotEventClose;
    if (ASSIST_getPressureFactor(shooter, PLAYER_angleToPoint(shooter, goal)) > unpressed)
        return kShotEventUnpressed;
    return 0;
}

} // namespace

void CPUAI_executeShot(MatchPlayer& shooter, float aim, float direction, float loft, std::uint32_t style)
{
    constexpr int firstShots = 2, predictedFrames = 200;
    constexpr float leastSpin = 0.001f;
    ShotTargetRecord& record = match().decision.shotTarget;
    record.shooter = shooter;
    record.placedShot |= bool(style & kShotPlaced);

    Strike strike{
        .style = style,
        .distance =
            PLANE_approxdistance(PLAYER_getPosition(shooter), TEAM_attackedGoal(*shooter.team)).length,
        .direction = direction,
        .loft = loft};
    if (shooter.controller)
    {
        strike.direction = ASSIST_getAimOffset(shooter, aim, direction, loft);
        // Raised only after the direction was found, which therefore still rests on the planned
        // loft.
        if (style & kShotOffBalance && CPUAI_lobTestByGrade(shooter))
            strike.loft = 1;
    }
    else
        CPUAI_cpuShotAim(shooter, strike);
    record.mishit = strike.mishit;
    strike.speed =
        style & kShotHeader ? CPUAI_volleySpeed(shooter, strike) : CPUAI_shotSpeed(shooter, strike);
    strike.elevation = ASSIST_shotLiftAngle(shooter, strike.loft, strike.distance);
    if (style & kShotHeader)
        strike.elevation += drawHeaderTilt(strike);

    // Kept to teams with a human, for first touches and while fewer than two shots have been
    // counted. STATS_recordShot runs at the end, so this shot is not yet in the count.
    const bool asCollision = shooter.team->humanControllers &&
                             (match().statistics.shots.count < firstShots || style & kShotFirstTouch);
    if (!asCollision || !CPUAI_tryVolleyKick(shooter, strike))
    {
        BALL_kickWithVelocity(strike.velocity(), shooter, kKickShot, 0, 0);
        if (const float spin = shotSpin(shooter, strike);
            std::fabs(spin) > leastSpin && !CPUAI_isAssistedOrCloseRange(shooter))
            curlShot(shooter, spin);
    }
    BALL_steerShotToKeeper(shooter, ShotKick::plain, strike.loft, 1);
    // The return value is dropped: the call extends the prediction along the final path before the
    // statistics ask about it.
    BALL_predictPosition(predictedFrames, Extend::yes);
    STATS_recordShot(shooter, BALL_isSecondPathMarkValid());
}

std::uint32_t CPUAI_shotEventFlags(const MatchPlayer& shooter)
{
    std::uint32_t flags = CPUAI_shotRangeClass(shooter);
    // Reading the class resets it to ordinary, so a second call for the same shot would lose the
    // off-frame or far-wide flag.
    const ShotClass shotClass = std::exchange(match().decision.shotClass, ShotClass::ordinary);
    if (shotClass == ShotClass::offFrame)
        flags |= kShotEventOffFrame;
    else if (shotClass == ShotClass::farWide)
        flags |= kShotEventFarWide;
    return flags;
}
