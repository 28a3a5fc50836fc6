// Lines, circles and angles on the ground, for whoever plans a way. Heights play no part and come back as 0.
// Where a result is said to be whole, its coordinates are cut towards 0.
#pragma once

#include "system/vector.h"

#include <array>
#include <optional>

constexpr float AI_dotXZ(Vector3 u, Vector3 v)
{
    return u.x * v.x + u.z * v.z;
}
constexpr Vector3 AI_diffXZ(Vector3 a, Vector3 b)
{
    return {a.x - b.x, 0, a.z - b.z};
}
// The height stays. A vector without a direction gets the diagonal's.
Vector3 AI_setLengthXZ(Vector3 vector, float length);

// Lines, each through two points.
std::optional<Vector3> AI_intersectLines(Vector3 a1, Vector3 b1, Vector3 a2, Vector3 b2); // unless parallel
// Parallel ones give the height 666.
Vector3 AI_intersectLinesOr666(Vector3 a1, Vector3 b1, Vector3 a2, Vector3 b2);
Vector3 AI_projectOnLine(Vector3 point, Vector3 a, Vector3 b);
Vector3 AI_linePointAtZ(Vector3 a, Vector3 b, float z);
Vector3 AI_lerpPointTruncated(Vector3 a, Vector3 b, float fraction); // a whole way from a

// Segments.
Vector3 AI_projectOnSegmentBox(Vector3 a, Vector3 b, Vector3 point);      // its nearest point
bool AI_segmentsCrossInX(Vector3 p1, Vector3 q1, Vector3 p2, Vector3 q2); // strictly between their ends' x
struct SegmentEnd
{
    Vector3 point;
    int distance;
};
// For a point that lies beyond the segment's ends, and not within `radius` of one.
std::optional<SegmentEnd> AI_segmentEndNearest(Vector3 a, Vector3 b, Vector3 point, int radius);

// Circles. The points are whole.
struct GroundHits
{
    int count = 0;
    std::array<Vector3, 2> points{};

    void add(Vector3 point) { points[std::size_t(count++)] = point; }
};
GroundHits AI_circleCircleHit(Vector3 centreA, Vector3 centreB, float radiusA, float radiusB);
// The one nearer to the end first. A line that only touches the circle counts beyond its ends, too.
GroundHits AI_segmentCircleHit(Vector3 start, Vector3 end, Vector3 centre, int radius);

// Angles; these are radians. A vector without length makes the cosine or the angle 0.
float AI_cosAngleXZ(Vector3 u, Vector3 v);
float AI_angleBetween(Vector3 u, Vector3 v);
float AI_angleBetweenHalfTurns(Vector3 u, Vector3 v); // 0..1
float AI_angleDifference(float a, float b);           // the shorter way round; both within half a turn of 0
bool AI_angleAtBelow(Vector3 apex, Vector3 b, Vector3 c, float limit);
// A point more than `limit` off the way from the apex to b goes to the nearer of the two lines that leave the
// apex at 45 degrees to it.
Vector3 AI_clampToAngleLines(Vector3 point, Vector3 apex, Vector3 b, float limit);
