// Lines, segments, circles and angles on the ground plane (x, z), used by the AI to plan runs and passes.
// Heights are ignored, and results have y = 0 unless a comment says otherwise. Unlike geom2d/measure.h, this
// file measures angles in radians.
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
// Rotates (x, z) by an angle in turns, from +x towards +z, and keeps y.
Vector3 AI_rotateXZ(Vector3 vector, float turns);
// Scales x and z to this length and keeps y. A zero vector is given the direction of the diagonal.
Vector3 AI_setLengthXZ(Vector3 vector, float length);

// Returns where the line through a1 and b1 meets the line through a2 and b2, or nothing if they are parallel.
std::optional<Vector3> AI_intersectLines(Vector3 a1, Vector3 b1, Vector3 a2, Vector3 b2);
// As AI_intersectLines, but parallel lines give a point whose y is 666.
Vector3 AI_intersectLinesOr666(Vector3 a1, Vector3 b1, Vector3 a2, Vector3 b2);
Vector3 AI_projectOnLine(Vector3 point, Vector3 a, Vector3 b);
Vector3 AI_linePointAtZ(Vector3 a, Vector3 b, float z);
// Interpolates from a towards b; the offset from a is truncated to whole units.
Vector3 AI_lerpPointTruncated(Vector3 a, Vector3 b, float fraction);

// Returns the point of the segment from a to b that is nearest to `point`.
Vector3 AI_projectOnSegmentBox(Vector3 a, Vector3 b, Vector3 point);
// Tells whether the two lines meet at an x strictly between the ends of both segments.
bool AI_segmentsCrossInX(Vector3 p1, Vector3 q1, Vector3 p2, Vector3 q2);
struct SegmentEnd
{
    Vector3 point;
    int distance;
};
// Returns the nearer end of the segment if the point lies beyond the ends and not within `radius` of one.
std::optional<SegmentEnd> AI_segmentEndNearest(Vector3 a, Vector3 b, Vector3 point, int radius);

// Up to two points of intersection, with coordinates truncated to whole units.
struct GroundHits
{
    int count = 0;
    std::array<Vector3, 2> points{};

    void add(Vector3 point) { points[count++] = point; }
};
GroundHits AI_circleCircleHit(Vector3 centreA, Vector3 centreB, float radiusA, float radiusB);
// The hit nearer to `end` comes first. A tangent counts even if it touches beyond the segment's ends.
GroundHits AI_segmentCircleHit(Vector3 start, Vector3 end, Vector3 centre, int radius);

// Angles and limits are in radians. A zero vector makes the cosine or the angle 0.
float AI_cosAngleXZ(Vector3 u, Vector3 v);
float AI_angleBetween(Vector3 u, Vector3 v);
float AI_angleBetweenHalfTurns(Vector3 u, Vector3 v); // in half turns, 0 to 1
float AI_angleDifference(float a, float b);           // the shorter way round; a and b within -pi to pi
bool AI_angleAtBelow(Vector3 apex, Vector3 b, Vector3 c, float limit);
// If the point lies more than `limit` radians off the direction from the apex to b, moves it to the nearer of
// the two lines that leave the apex at 45 degrees to that direction.
Vector3 AI_clampToAngleLines(Vector3 point, Vector3 apex, Vector3 b, float limit);
