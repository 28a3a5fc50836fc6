// Queries on the ball's predicted path. `framesAhead` counts from now, so 1 is the next frame. With
// Extend::yes the path is simulated as far as the query needs, up to 480 frames after the launch.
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
    // False if the path does not reach that far; the ball's current state is given instead.
    bool known = false;
};

// Beyond the frame in which the ball comes to rest, these return its resting state.
Vector3 BALL_predictPosition(int framesAhead, Extend extend);
BallForecast BALL_predictPositionEx(int framesAhead, Extend extend);
Vector3 BALL_predictVelocity(int framesAhead, Extend extend);
// Returns the apex height of the arc that the ball is on in that frame, computed in closed form.
float BALL_predictApexHeight(int framesAhead, Extend extend);
// Returns the height of the next apex from that frame on, or the ball's height in that frame if that is
// greater, or if the ball rolls or bounces twice first. Returns nothing if the path ends before that.
std::optional<float> BALL_predictPeakHeightFrom(int framesAhead, Extend extend);

// Returns where the ball next falls through this height.
std::optional<Vector3> BALL_findDescentThroughHeight(float height);

// Returns the path's entry for a frame counted from the launch, unless that frame is past or not yet
// simulated.
std::optional<BallPathEntry> BALL_getPathEntry(int pathFrame);
// Returns the entry of the next event in the list, such as BallPath::bounces or BallPath::apexes.
std::optional<BallPathEntry> BALL_getNextOf(const PathFrames& frames);
int BALL_countBouncesBefore(int framesAhead); // since the launch

// The first point at which the ball falls through header height, or lands. BALL_findPathMark returns its
// frame since the launch, or -1 if there is none.
enum class PathPoint
{
    header,
    landing
};
int BALL_findPathMark(PathPoint point);
std::optional<Vector3> BALL_getPathMarkPoint(PathPoint point);

// Finds the successive points at which the path crosses a plane.
class BallPlaneScan
{
public:
    BallPlaneScan(Vector3 normal, Vector3 point);
    explicit BallPlaneScan(float height) : BallPlaneScan({0, 1, 0}, {0, height, 0}) {}

    struct Crossing
    {
        Vector3 position; // of the path entry nearer to the plane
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

int BALL_framesSinceKick(); // since the last launch, also while the ball lies still
float BALL_getMaxHeight();  // the greater of the ball's height and its flight's apex
bool BALL_isHighBall();
bool BALL_isFirstPathMarkValid();  // the ball is going to leave the pitch
bool BALL_isSecondPathMarkValid(); // the ball is going to enter a goal
// Returns the entry of the next bounce, or the ball's current state if it will not bounce.
BallPathEntry BALL_getFirstListedPathEntry();
