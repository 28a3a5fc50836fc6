/*
 * Simulates the ball one frame at a time and appends the results to a ring that the match plays
 * back later. A frame moves the ball by its velocity, lets the ground and the goal correct
 * position and velocity, and then works out the velocity for the next frame by drag, spin and
 * gravity, or by rolling friction. BALL_extendPath repeats this while the path's budget lasts. The
 * constants come from the settings for the weather; an override of drag and gravity replaces part
 * of them from a launch until the first touch. The small formulas are separate functions because
 * the kick solvers must reckon with the same physics.
 */
#include "match/ball/flight.h"

#include "geom2d/measure.h"
#include "match/ball/goal_frame.h"
#include "match/ball/tables.h"
#include "match/core/match.h"
#include "system/settings.h"

// What a spin of 1 turns the ball, and what a frame leaves of it.
static constexpr float kCurl = 0.152587890625f, kSpinLeft = 0.976f;

// Below this energy the ball does not leave the ground any more.
static constexpr float kBounceEnergy = 4.5f;

// Drag takes a share of the speed, then spin turns it. speedZ is turned with the speedX already
// changed, which keeps the length nearly the same: without drag, a speed of (0, 20) and a spin of
// 1 give (3.05, 19.53).
void BALL_applySpinFriction(float& speedX, float& speedZ, float& spin, float dragXZ, float curlFactor)
{
    speedX -= dragXZ * speedX;
    speedZ -= dragXZ * speedZ;
    // The factor of 0.976 halves a spin in about 29 frames but would never bring it to 0.
    if (std::fabs(spin) <= 0.000001f)
    {
        spin = 0;
        return;
    }
    const float turn = curlFactor * spin * kCurl;
    speedX += turn * speedZ;
    speedZ -= turn * speedX;
    spin *= kSpinLeft;
}

void BALL_dampRolling(float& speedX, float& speedZ, float rolling)
{
    speedX *= rolling;
    speedZ *= rolling;
    // Multiplying never ends at 0 either, and roll() takes only an exact 0 for rest. The limit is
    // a speed of 0.1, whose square is 0.01.
    if (std::fabs(speedX) < 0.1f && std::fabs(speedZ) < 0.1f && speedX * speedX + speedZ * speedZ < 0.01f)
        speedX = speedZ = 0;
}

// A fast ball keeps a greater share the faster it comes: with a damping of 5, a speed of 20 gives
// a ratio of 0.8, a factor of 0.64 and a rebound of 12.8. A slow one keeps a fixed share. Rebounds
// below 0.05 become 0, which ends the bouncing, and so does a speed that already points upwards.
float BALL_getBounceFactor(float verticalSpeed, const BallConstants& constants)
{
    const float speed = std::fabs(verticalSpeed);
    const float ratio = speed / (speed + constants.bounceDamping);
    const float factor = speed > constants.fastBounceSpeed ? ratio * ratio : constants.slowBounceDamping;
    const float after = -verticalSpeed * factor;
    return after < 0.05f ? 0 : after;
}

// Gravity is negative and is added. With a factor of 1 the fall settles at gravity / dragY, where
// drag and gravity cancel out.
float BALL_fallStep(float verticalSpeed, const BallConstants& constants, float gravityFactor)
{
    return verticalSpeed - constants.dragY * verticalSpeed + constants.gravity * gravityFactor;
}

// Goes through the same order as simulateFrame: move, bounce, then fall. Leaves out bumps, windows
// and the goal. The frame in which the ball stops bouncing is not counted.
int BALL_framesToBounces(int bounces, float height, float verticalSpeed)
{
    const BallConstants& constants = match().ball.constants;
    int frames = 0;
    while (bounces > 0)
    {
        height += verticalSpeed;
        if (height < 0)
        {
            height = 0;
            bounces--;
            verticalSpeed = BALL_getBounceFactor(verticalSpeed, constants);
            if (verticalSpeed == 0)
                break;
        }
        frames++;
        verticalSpeed = BALL_fallStep(verticalSpeed, constants);
    }
    return frames;
}

// --- the constants

static void followConstants(BallState& ball)
{
    const BallConstants& c = ball.constants;
    ball.solver = BALL_makeSolver(c.dragY, c.gravity, 1 - c.rolling);
}

// Touches neither drag nor gravity, so an active override survives a change of weather.
void BALL_readWeatherConstants(Weather weather, BallState& ball)
{
    const bool rain = weather == Weather::rain;
    BallConstants& c = ball.constants;
    c.bounceXZ =
        VAR_getfloat(rain ? VAR_name("RAIN_BALL_BOUNCE_COEFF_XZ") : VAR_name("BALL_BOUNCE_COEFF_XZ"));
    c.rolling = VAR_getfloat(rain ? VAR_name("RAIN_BALL_ROLLING_COEFF") : VAR_name("BALL_ROLLING_COEFF"));
    c.bounceDamping =
        VAR_getfloat(rain ? VAR_name("RAIN_BALL_BOUNCE_DAMPING") : VAR_name("BALL_BOUNCE_DAMPING"));
    c.fastBounceSpeed = VAR_getfloat(rain ? VAR_name("RAIN_BALL_NL_BOUNCE_DAMPING_SPEED")
                                          : VAR_name("BALL_NL_BOUNCE_DAMPING_SPEED"));
    c.slowBounceDamping =
        VAR_getfloat(rain ? VAR_name("RAIN_BALL_L_BOUNCE_DAMPING") : VAR_name("BALL_L_BOUNCE_DAMPING"));
    followConstants(ball);
}

void BALL_readFlightConstants()
{
    BallState& ball = match().ball;
    ball.constants.dragXZ = VAR_getfloat("BALL_AIR_RESISTANCE_XZ");
    ball.constants.dragY = VAR_getfloat("BALL_AIR_RESISTANCE_Y");
    ball.constants.gravity = VAR_getfloat("BALL_GRAVITY");
    // The request is left standing: after a touch the settings apply, but the next launch takes up
    // the override again unless it has been ended.
    ball.dragOverride.active = false;
    followConstants(ball);
}

static void applyOverride(BallState& ball)
{
    ball.constants.dragXZ = ball.dragOverride.dragXZ;
    ball.constants.dragY = ball.dragOverride.dragY;
    ball.constants.gravity = ball.dragOverride.gravity;
    ball.dragOverride.active = true;
    followConstants(ball);
}

void BALL_setDrag(float dragY, float dragXZ, float gravity)
{
    BallState& ball = match().ball;
    ball.dragOverride = {dragXZ, dragY, gravity, true, true};
    applyOverride(ball);
}

// Withdraws the request only. The constants return at the next launch or touch, so a flight under
// way is not changed in the air.
void BALL_endDragOverride()
{
    match().ball.dragOverride.requested = false;
}

void BALL_updateDragOverride(BallState& ball)
{
    if (ball.dragOverride.requested && !ball.dragOverride.active)
        applyOverride(ball);
    else if (!ball.dragOverride.requested && ball.dragOverride.active)
        BALL_readFlightConstants();
}

void BALL_setFlightWindows(FlightWindow curl, FlightWindow gravity)
{
    match().ball.curlWindow = curl;
    match().ball.gravityWindow = gravity;
}

void BALL_setExternalPathDriver(bool present)
{
    match().ball.drivenFromOutside = present;
}

// While frozen, the ball passes through ground and boards, and through the goal too unless it is
// under control.
void BALL_freezeCollisions()
{
    match().ball.collisionsFrozen = true;
}

void BALL_unfreezeCollisions()
{
    match().ball.collisionsFrozen = false;
}

// --- one frame

static void noteHeaderHeight(BallState& ball, BallPathEntry& entry)
{
    BallPath& path = ball.path;
    constexpr float height = BallState::kHeaderHeight;
    // The strict comparison on one side makes a ball that stops exactly at the height count once,
    // not again in the next frame.
    const bool rises = path.previous.y < height && path.position.y >= height;
    const bool falls = path.previous.y > height && path.position.y <= height;
    if (!rises && !falls)
        return;
    entry.flags |= kPathHeaderHeight;
    path.crossings.add(path.simFrames);
    // A ball kicked from below falls through the height at its second crossing, one that starts
    // above it at its first. Later falls, after a bounce, do not move the header point.
    if (falls && path.crossings.count <= 2)
    {
        ball.headerPoint = path.position;
        ball.headerFrame = path.simFrames;
    }
}

static void noteFirstBounce(BallState& ball)
{
    BallPath& path = ball.path;
    if (path.marks[PathMark::firstBounce] >= 0)
        return;
    path.marks[PathMark::firstBounce] = path.simFrames;
    if (ball.ballFlags & kBallKeepsLandingPoint)
        return;
    ball.landingPoint = {path.position.x, 0, path.position.z};
    ball.landingFrame = path.simFrames;
    // Measured from where the ball is now, not from where it was launched.
    const float dx = path.position.x - ball.position.x, dz = path.position.z - ball.position.z;
    ball.landingOffset = {MATCHMATH_octagonalDistance(dx, dz), dx, dz};
}

static void bounceOffGround(BallState& ball, BallPathEntry& entry)
{
    BallPath& path = ball.path;
    const BallConstants& constants = ball.constants;
    path.position.y = 0;
    path.velocity.y = BALL_getBounceFactor(path.velocity.y, constants);
    // The limit is for the square, so a rebound of 2.2 (4.84) counts as a bounce and one of 2 (4)
    // does not. Only a real bounce slows the ball along the ground and is recorded.
    if (path.velocity.y * path.velocity.y > kBounceEnergy)
    {
        // Lift costs extra speed at the first bounce only: with a bounceXZ of 0.8 and a lift of
        // 0.25, 0.6 is left. Then lift is 0.
        const float left = constants.bounceXZ * (1 - path.lift);
        path.velocity.x *= left;
        path.velocity.z *= left;
        path.lift = 0;
        entry.flags |= kPathGround;
        path.groundContacts++;
        path.bounces.add(path.simFrames);
        noteFirstBounce(ball);
    }
    else if (path.groundContacts == 0)
    {
        // A ball too slow for a real bounce still reports its first touch of the ground. A rebound
        // of 0 is not counted as a contact.
        entry.flags |= kPathGround;
        path.groundContacts += path.velocity.y != 0;
    }
}

// Bumps lie in a fixed pattern; the ball hops when it rolls over one fast enough.
static bool isBump(float position, int spacing)
{
    // With a spacing of 50 there are bumps at 1, 51, 101 and so on, each one unit wide: 51.7 is
    // cut to 51, which leaves 1. The spacing must not be 0.
    return int(position) % spacing == 1;
}

static void roll(BallState& ball, BallPathEntry& entry)
{
    BallPath& path = ball.path;
    entry.flags |= kPathRolling;
    if (path.velocity.x == 0 && path.velocity.z == 0)
    {
        entry.flags |= kPathAtRest;
        path.marks.once(PathMark::atRest, path.simFrames);
        // A ball that lies still in or near a net gets the flag, but the path does not count as
        // ended.
        path.atRest |= path.netMode == NetMode::free;
        return;
    }
    path.marks.once(PathMark::rolling, path.simFrames);
    BALL_dampRolling(path.velocity.x, path.velocity.z, ball.constants.rolling);
    const BumpyGround& ground = ball.constants.bumps;
    if (std::fabs(path.velocity.x) + std::fabs(path.velocity.z) > ground.minSpeed &&
        (isBump(path.position.x, ground.spacingX) || isBump(path.position.z, ground.spacingZ)))
    {
        // A third of the speed goes upwards, up to the limit: a speed of 12 gives a hop of 4 if
        // maxRise allows it.
        const float speed = MATCHMATH_planarLength(path.velocity);
        path.velocity.y = std::min(speed / 3, ground.maxRise);
        entry.flags |= kPathHopStarts | kPathHop;
    }
}

static void moveAfterContacts(BallState& ball, BallPathEntry& entry)
{
    BallPath& path = ball.path;
    Vector3& v = path.velocity;
    const BallConstants& constants = ball.constants;
    // The windows are given in match frames, while simFrames counts from the launch.
    const int frame = path.launchFrame + path.simFrames; // of the match
    if (path.position.y <= 0 && v.y == 0)
        return roll(ball, entry);
    // The left side is the square of the speed that the ball would have at ground level. A hop off
    // a bump starts with at most maxRise, half of this limit, so it still counts as rolling: it
    // gets rolling friction, and its spin is lost.
    if (v.y * v.y - 2 * constants.gravity * path.position.y <
        2 * constants.bumps.maxRise * constants.bumps.maxRise)
    {
        entry.flags |= kPathRolling;
        v.x *= constants.rolling;
        v.z *= constants.rolling;
        path.spin = 0;
    }
    else
        BALL_applySpinFriction(v.x, v.z, path.spin, constants.dragXZ, ball.curlWindow.at(frame));
    v.y = BALL_fallStep(v.y, constants, ball.gravityWindow.at(frame));
}

// The ball came down from an aimed bounce: it is launched anew so that it is at the target in time.
static void aimAgain(BallState& ball)
{
    BallPath& path = ball.path;
    AimedBounce& aim = ball.aimedBounce;
    // The aim belongs to one kick and one arrival frame, and lapses when either has passed.
    if (aim.kickCount != ball.kickCount || aim.frame <= path.simFrames)
        return;
    // Without a solution the ball keeps the velocity of its bounce. The aim is used up in both
    // cases.
    if (const auto launch = BALL_velocityFromTable(path.position, aim.target, 0, aim.frame - path.simFrames))
        path.velocity = *launch;
    aim.kickCount = 0;
}

static void simulateFrame(BallState& ball)
{
    BallPath& path = ball.path;
    const int slot = (path.ringLast + 1) % BallPath::kFrames;
    BallPathEntry& entry = path.ring[slot];
    const bool airborne = path.position.y > 0 || path.velocity.y != 0;
    // The hop flag is handed from entry to entry while the ball is in the air; slot 0 starts
    // without it.
    entry.flags = airborne && slot > 0 ? path.ring[slot - 1].flags & kPathHop : 0;
    path.ringLast = slot;

    // The goal, boards and header height are tested along the way from here to the new position.
    path.previous = path.position;
    path.position += path.velocity;
    noteHeaderHeight(ball, entry);
    if (path.position.y < 0 && !ball.collisionsFrozen)
        bounceOffGround(ball, entry);
    BALL_testGoalFrame(ball, entry);
    // Read after the contacts and before gravity, so an apex is where gravity ends the rise. A
    // ball that the bar sends down has none.
    const bool rose = path.velocity.y > 0;
    moveAfterContacts(ball, entry);

    if (path.velocity.y <= 0)
    {
        entry.flags |= kPathFalling;
        if (rose)
        {
            entry.flags |= kPathApex;
            path.apexes.add(path.simFrames);
            if (path.apexes.count == 1)
                ball.apexHeight = path.position.y;
        }
    }
    entry.position = path.position;
    path.budget--;
    path.count++;
    path.simFrames++;

    if (entry.flags & kPathEvents)
    {
        // simFrames has already moved on here, so this is one more than a mark set in the same
        // frame.
        if (path.firstEventFrame < 0)
            path.firstEventFrame = path.simFrames;
        // Must precede aimAgain below: a ball that has hit something in this frame is no longer
        // launched at its target.
        ball.aimedBounce.kickCount = 0;
    }
    if (ball.dragOverride.active && entry.flags & (kPathEvents | kPathGround))
        BALL_readFlightConstants();
    if (entry.flags & kPathGround)
        aimAgain(ball);
}

int BALL_extendPath(BallState& ball, int frames)
{
    // The budget can be smaller than the wish, and then the path grows by less.
    const int room = std::min(frames, ball.path.budget);
    for (int i = 0; i < room; i++)
        simulateFrame(ball);
    return std::max(room, 0);
}
