// Where the ball will be: what everybody asks who plans by it. A frame number counts from now: 1 is the next
// frame. The path grows as far as the question needs, up to 480 frames from the launch.
#pragma once

#include "match/ball/state.h"

enum class Extend : bool
{
    no,
    yes
};

struct BallForecast
{
    Vector3 position;
    std::uint32_t flags = 0; // PathFlag
    bool known = false;      // false: beyond the path, and this is how the ball lies now
};

// Past the moment when the ball comes to rest it stays where it rests.
Vector3 BALL_predictPosition(int framesAhead, Extend extend);
BallForecast BALL_predictPositionEx(int framesAhead, Extend extend);
Vector3 BALL_predictVelocity(int framesAhead, Extend extend);
// The highest point of the flight that it is on then, by formula.
float BALL_predictApexHeight(int framesAhead, Extend extend);
// The height to reckon with from that frame on, until the ball has bounced twice or rolls. Nothing when the
// path ends first.
std::optional<float> BALL_predictPeakHeightFrom(int framesAhead, Extend extend);

// Where it comes down through a height.
std::optional<Vector3> BALL_findDescentThroughHeight(float height);

// An entry by its frame since the launch.
std::optional<BallPathEntry> BALL_getPathEntry(int pathFrame);
// That of the path's next bounce or apex.
std::optional<BallPathEntry> BALL_getNextOf(const PathFrames& frames);
int BALL_countBouncesBefore(int framesAhead); // since the launch

// The first time it comes down through header height, or lands: the frame since the launch, -1 when it never
// does.
enum class PathPoint
{
    header,
    landing
};
int BALL_findPathMark(PathPoint point);
std::optional<Vector3> BALL_getPathMarkPoint(PathPoint point);

// Walks along the path to where it passes a plane, again and again.
class BallPlaneScan
{
public:
    BallPlaneScan(Vector3 normal, Vector3 point);
    explicit BallPlaneScan(float height) : BallPlaneScan({0, 1, 0}, {0, height, 0}) {}

    struct Crossing
    {
        Vector3 position; // the entry nearer to the plane
        std::uint32_t flags;
        int framesAhead;
        bool fromFront; // came from the side that the normal points to
    };
    std::optional<Crossing> next();

private:
    float distance(Vector3 position) const { return VEC3_dot(m_normal, position - m_point); }
    Vector3 m_normal, m_point;
    int m_frame = 0;
};

// The ball in a few words.
float BALL_getMaxHeight(); // of the ball and its present flight
bool BALL_isHighBall();
bool BALL_isFirstPathMarkValid();             // it is on its way out
bool BALL_isSecondPathMarkValid();            // it is on its way into a goal
BallPathEntry BALL_getFirstListedPathEntry(); // where it lands next; where it is when it does not
