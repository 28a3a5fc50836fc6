/*
 * Answers questions about the ball's future from the simulated path in match().ball.path.
 * Forecasts go through forecast, which lets reach lengthen the path if allowed and falls back to
 * the current state if the frame cannot be had. Two counts are in use: framesAhead starts from
 * now, path frames start from the launch, and pathBase converts between them. The path is shared,
 * so an extension made for one query also serves later ones.
 */
#include "match/ball/predict.h"

#include "match/ball/flight.h"
#include "match/core/match.h"

namespace
{

BallPathEntry now()
{
    const BallState& ball = match().ball;
    return {ball.position, ball.currentFlags};
}

// Makes the path reach that far; false when it cannot.
bool reach(int framesAhead, Extend extend)
{
    BallState& ball = match().ball;
    if (framesAhead <= ball.path.count)
        return true;
    if (framesAhead > BallPath::kFrames || extend == Extend::no)
        return false;
    BALL_extendPath(ball, framesAhead - ball.path.count);
    // The extension may stop short of what was asked, so the count is tested again.
    return framesAhead <= ball.path.count;
}

// The ball as it is now, or as the path has it.
BallPathEntry entryAt(int framesAhead)
{
    // Entry 1 lies at ringStart: with ringStart 5, framesAhead 3 reads slot 7, wrapping at the end
    // of the ring. Nothing here checks path.count, so the caller must have made sure that the
    // frame is simulated.
    const BallPath& path = match().ball.path;
    return framesAhead <= 0 ? now()
                            : path.ring[std::size_t(path.ringStart + framesAhead - 1) % BallPath::kFrames];
}

// A ball at rest has no future worth asking for.
int untilRest(int framesAhead)
{
    const BallState& ball = match().ball;
    const BallPath& path = ball.path;
    const bool rests =
        path.marks[PathMark::atRest] >= 0 && path.marks[PathMark::atRest] <= ball.pathBase + path.count;
    const bool lies = ball.velocity == Vector3{} && ball.position.y == 0;
    // Clamping to the simulated part keeps the query from extending the path: with 40 frames
    // simulated, a request for 100 becomes 39. An empty path gives 0, the current state.
    return rests || lies ? std::min(framesAhead, std::max(path.count - 1, 0)) : framesAhead;
}

BallForecast forecast(int framesAhead, Extend extend)
{
    // A negative frame counts as unknown; 0 is known and means the ball as it is now.
    const bool known = framesAhead >= 0 && reach(framesAhead, extend);
    const BallPathEntry entry = entryAt(known ? framesAhead : 0);
    return {entry.position, entry.flags, known};
}

bool isAhead(int pathFrame)
{
    const BallState& ball = match().ball;
    // With pathBase 10 and 5 entries, path frames 10 to 14 are ahead.
    return pathFrame >= ball.pathBase && pathFrame - ball.pathBase < ball.path.count;
}

} // namespace

BallForecast BALL_predictPositionEx(int framesAhead, Extend extend)
{
    return forecast(untilRest(framesAhead), extend);
}

Vector3 BALL_predictPosition(int framesAhead, Extend extend)
{
    return BALL_predictPositionEx(framesAhead, extend).position;
}

Vector3 BALL_predictVelocity(int framesAhead, Extend extend)
{
    const int frame = untilRest(framesAhead);
    const BallForecast then = forecast(frame, extend);
    // The velocity is the step between two neighbouring entries, in units per frame. Frame 0 and
    // unknown frames have no such pair and use the current velocity.
    return !then.known || frame <= 0 ? match().ball.velocity : then.position - entryAt(frame - 1).position;
}

float BALL_predictApexHeight(int framesAhead, Extend extend)
{
    const int frame = untilRest(framesAhead);
    const BallForecast then = forecast(frame, extend);
    // A falling ball gives a negative rise and so negative frames to the apex, which leads back to
    // the top that the arc has already passed.
    const float rise = BALL_predictVelocity(frame, extend).y;
    return BALL_apexHeightFrom(then.position.y, BALL_framesToApex(rise));
}

std::optional<float> BALL_predictPeakHeightFrom(int framesAhead, Extend extend)
{
    const float height = forecast(framesAhead, extend).position.y;
    int touches = 0;
    for (int frame = framesAhead; frame < BallPath::kFrames; frame++)
    {
        const BallForecast then = forecast(frame, extend);
        if (!then.known)
            return {};
        if (then.flags & kPathApex)
            return std::max(height, then.position.y);
        // Rolling counts as two touches and ends the search at once; a bounce counts as one, so
        // the search goes on through the first bounce.
        touches += then.flags & kPathRolling ? 2 : then.flags & kPathGround ? 1 : 0;
        if (touches >= 2)
            return height;
    }
    return {};
}

std::optional<Vector3> BALL_findDescentThroughHeight(float height)
{
    // Saves simulating the path when neither the current height nor the apex reaches the level.
    if (BALL_getMaxHeight() < height)
        return {};
    for (int frame = 1; frame < BallPath::kFrames; frame++)
    {
        const BallForecast then = forecast(frame, Extend::yes);
        if (!then.known)
            return {};
        // Only a step from above to at or below counts, so a rising ball is passed over until it
        // comes down again.
        if (then.position.y <= height && entryAt(frame - 1).position.y > height)
            return then.position;
    }
    return {};
}

std::optional<BallPathEntry> BALL_getPathEntry(int pathFrame)
{
    if (!isAhead(pathFrame))
        return {};
    // The entry at pathBase is one frame ahead, hence the 1: with pathBase 10, path frame 12 is
    // entry 3.
    return entryAt(pathFrame - match().ball.pathBase + 1);
}

std::optional<BallPathEntry> BALL_getNextOf(const PathFrames& frames)
{
    return frames.count ? BALL_getPathEntry(frames.frames[0]) : std::nullopt;
}

int BALL_countBouncesBefore(int framesAhead)
{
    const BallState& ball = match().ball;
    const auto& bounces = ball.path.bounces;
    // Adds the bounces already dropped from the list to those listed. With pathBase 10 and
    // framesAhead 5, listed bounces up to path frame 14 count, which is entry 5. The path is not
    // extended for this.
    return ball.bouncesConsumed +
           int(std::count_if(bounces.frames.begin(), bounces.frames.begin() + bounces.count,
                             [&](int frame) { return frame < ball.pathBase + framesAhead; }));
}

int BALL_findPathMark(PathPoint point)
{
    BallState& ball = match().ball;
    // A reference, not a copy: BALL_extendPath sets the field in the ball, and the loop has to see
    // it. The loop also ends when fewer than 15 frames could be added, as the path can then go no
    // further.
    const int& mark = point == PathPoint::header ? ball.headerFrame : ball.landingFrame;
    constexpr int step = 15;
    while (mark < 0 && BALL_extendPath(ball, step) == step)
        ;
    return mark;
}

std::optional<Vector3> BALL_getPathMarkPoint(PathPoint point)
{
    // The search comes first because it may extend the path and so fill in the point read below.
    if (BALL_findPathMark(point) < 0)
        return {};
    return point == PathPoint::header ? match().ball.headerPoint : match().ball.landingPoint;
}

BallPlaneScan::BallPlaneScan(Vector3 normal, Vector3 point) : m_normal(normal), m_point(point) {}

std::optional<BallPlaneScan::Crossing> BallPlaneScan::next()
{
    // m_frame persists between calls, so each call resumes after the last crossing. It counts from
    // now, so a scan must be finished before the path moves on. The path is not extended.
    while (m_frame < match().ball.path.count)
    {
        const float before = distance(entryAt(m_frame).position);
        const BallPathEntry entry = entryAt(++m_frame);
        const float after = distance(entry.position);
        if ((before < 0) == (after < 0))
            continue;
        // Picks the entry closer to the plane, the later one on a tie: distances 3 and then -1
        // give the later entry with fromFront true. Only signs and relative sizes matter, so the
        // normal need not have unit length.
        const bool later = std::fabs(after) <= std::fabs(before);
        const BallPathEntry nearer = later ? entry : entryAt(m_frame - 1);
        return Crossing{nearer.position, nearer.flags, later ? m_frame : m_frame - 1, before >= 0};
    }
    return {};
}

int BALL_framesSinceKick()
{
    return match().state.clock.frame - match().ball.path.launchFrame;
}

float BALL_getMaxHeight()
{
    return std::max(match().ball.position.y, match().ball.apexHeight);
}

bool BALL_isHighBall()
{
    const BallState& ball = match().ball;
    // A ball below 32 counts as high only while it is still rising towards an apex above 32; once
    // it drops below 32 it does not.
    return ball.position.y > 32 || (BALL_getMaxHeight() > 32 && ball.velocity.y > 0);
}

bool BALL_isFirstPathMarkValid()
{
    return isAhead(match().ball.path.marks[PathMark::leftPitch]);
}

bool BALL_isSecondPathMarkValid()
{
    return isAhead(match().ball.path.marks[PathMark::enteredNet]);
}

BallPathEntry BALL_getFirstListedPathEntry()
{
    return BALL_getNextOf(match().ball.path.bounces).value_or(now());
}
