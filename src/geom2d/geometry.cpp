/*
 * Computes intersections, projections and angles from the x and z of its vectors. Positions on a
 * line are expressed as a fraction of the way from a to b, which fractionOfFoot or a quadratic
 * equation yields and along turns back into a point. Circle hits are truncated to whole units at
 * the end by whole. Angles come from MATH_atan2 in turns and are scaled to radians by kHalfTurn.
 */
#include "geom2d/geometry.h"

#include "geom2d/measure.h"

static constexpr float kHalfTurn = kRadiansPerTurn / 2;

// Truncation is towards zero: -2.7 becomes -2, not -3.
static Vector3 whole(Vector3 point)
{
    return {std::trunc(point.x), 0, std::trunc(point.z)};
}

// The fraction is not clamped, so values below 0 or above 1 give points on the line beyond a or b.
static Vector3 along(Vector3 a, Vector3 b, float fraction)
{
    return {a.x + (b.x - a.x) * fraction, 0, a.z + (b.z - a.z) * fraction};
}

// Turns +x towards -z, the same as AI_rotateXZ by -0.25 turns, and keeps the length.
static Vector3 turnedAQuarter(Vector3 v)
{
    return {v.z, 0, -v.x};
}

// Where the point's foot lies on the line: 0 at a, 1 at b.
static float fractionOfFoot(Vector3 point, Vector3 a, Vector3 b)
{
    const float square = AI_dotXZ(b - a, b - a);
    // If a and b coincide there is no direction to measure along; 0 makes the projection return a.
    return square == 0 ? 0 : AI_dotXZ(b - a, point - a) / square;
}

Vector3 AI_rotateXZ(Vector3 vector, float turns)
{
    const auto [sine, cosine] = MATH_sincos(turns);
    return {cosine * vector.x - sine * vector.z, vector.y, sine * vector.x + cosine * vector.z};
}

Vector3 AI_setLengthXZ(Vector3 vector, float length)
{
    // Any equal, positive pair would do: it only avoids a division by zero, and the scaling below
    // cancels its size.
    if (vector.x == 0 && vector.z == 0)
        vector.x = vector.z = 5;
    const float factor = length / MATCHMATH_planarLength(vector);
    return {vector.x * factor, vector.y, vector.z * factor};
}

std::optional<Vector3> AI_intersectLines(Vector3 a1, Vector3 b1, Vector3 a2, Vector3 b2)
{
    // In homogeneous coordinates the cross product of two points is their line, and that of two
    // lines is their common point. The lines z = 0 and x = 2, given by (0, 0), (1, 0) and (2, 0),
    // (2, 1), yield (2, 0, 1), which is the point (2, 0).
    const auto line = [](Vector3 a, Vector3 b) { return VEC3_cross({a.x, a.z, 1}, {b.x, b.z, 1}); };
    const auto [x, z, w] = VEC3_cross(line(a1, b1), line(a2, b2));
    if (w == 0)
        return {};
    return Vector3{x / w, 0, z / w};
}

Vector3 AI_intersectLinesOr666(Vector3 a1, Vector3 b1, Vector3 a2, Vector3 b2)
{
    return AI_intersectLines(a1, b1, a2, b2).value_or(Vector3{0, 666, 0});
}

Vector3 AI_projectOnLine(Vector3 point, Vector3 a, Vector3 b)
{
    return along(a, b, fractionOfFoot(point, a, b));
}

Vector3 AI_linePointAtZ(Vector3 a, Vector3 b, float z)
{
    // The ends must differ in z, as their difference is the divisor.
    return along(a, b, (z - a.z) / (b.z - a.z));
}

Vector3 AI_lerpPointTruncated(Vector3 a, Vector3 b, float fraction)
{
    // Only the offset is truncated: a quarter of the way from x = 0.5 to x = 10.5 gives 0.5 + 2 =
    // 2.5.
    return Vector3{a.x, 0, a.z} + whole((b - a) * fraction);
}

Vector3 AI_projectOnSegmentBox(Vector3 a, Vector3 b, Vector3 point)
{
    const Vector3 foot = AI_projectOnLine(point, a, b);
    // A foot beyond an end lies past it in both coordinates, so clamping each on its own lands on
    // that end.
    return {std::clamp(foot.x, std::min(a.x, b.x), std::max(a.x, b.x)), 0,
            std::clamp(foot.z, std::min(a.z, b.z), std::max(a.z, b.z))};
}

bool AI_segmentsCrossInX(Vector3 p1, Vector3 q1, Vector3 p2, Vector3 q2)
{
    const auto crossing = AI_intersectLines(p1, q1, p2, q2);
    const auto isBetween = [&](float a, float b)
    { return std::min(a, b) < crossing->x && crossing->x < std::max(a, b); };
    // The crossing must be tested first, because isBetween dereferences it.
    return crossing && isBetween(p1.x, q1.x) && isBetween(p2.x, q2.x);
}

std::optional<SegmentEnd> AI_segmentEndNearest(Vector3 a, Vector3 b, Vector3 point, int radius)
{
    const int toA = int(MATCHMATH_planarDistance(point, a)), toB = int(MATCHMATH_planarDistance(point, b));
    const float fraction = fractionOfFoot(point, a, b);
    if (std::min(toA, toB) < radius || (fraction >= 0 && fraction <= 1))
        return {};
    // The distances are whole numbers by now, so 10.9 to a and 10.2 to b are a tie, which goes to
    // a.
    return toB < toA ? SegmentEnd{b, toB} : SegmentEnd{a, toA};
}

GroundHits AI_circleCircleHit(Vector3 centreA, Vector3 centreB, float radiusA, float radiusB)
{
    const float distance = MATCHMATH_planarDistance(centreA, centreB);
    // Rejects circles with a common centre, too far apart, or one inside the other. Equal centres
    // must go here, as the distance is a divisor below.
    if (distance == 0 || distance > radiusA + radiusB || distance < std::fabs(radiusA - radiusB))
        return {};
    // Distance from centreA to the chord through both hits. With radii of 5 and centres 6 apart it
    // is 36 / 12 = 3, which leaves sqrt(25 - 9) = 4 to either side.
    const float toChord = (radiusA * radiusA - radiusB * radiusB + distance * distance) / (2 * distance);
    const Vector3 direction = AI_diffXZ(centreB, centreA) / distance;
    const Vector3 middle = whole(centreA + direction * toChord);
    if (distance == radiusA + radiusB)
        return {1, {middle}};
    // Rounding can push the difference slightly below 0, which sqrt must not see. Circles that
    // touch from inside arrive here too and give the same point twice.
    const Vector3 aside =
        turnedAQuarter(direction) * std::sqrt(std::max(radiusA * radiusA - toChord * toChord, 0.0f));
    return {2, {whole(middle + aside), whole(middle - aside)}};
}

GroundHits AI_segmentCircleHit(Vector3 start, Vector3 end, Vector3 centre, int radius)
{
    const Vector3 way = end - start, offset = start - centre;
    // Solves a * t * t + b * t + c = 0 for the fraction t. From x = 0 to 10 with a circle of
    // radius 3 around x = 5, a = 100, b = -100 and c = 16, so t is 0.8 and 0.2.
    const float a = AI_dotXZ(way, way), b = 2 * AI_dotXZ(offset, way);
    const float c = AI_dotXZ(offset, offset) - float(radius) * float(radius);
    const float discriminant = b * b - 4 * a * c;
    if (a == 0 || discriminant < 0)
        return {};
    if (discriminant == 0)
        return {1, {whole(along(start, end, -b / (2 * a)))}};
    GroundHits hits;
    for (const float root : {std::sqrt(discriminant), -std::sqrt(discriminant)})
        if (const float fraction = (root - b) / (2 * a); fraction >= 0 && fraction <= 1)
            hits.add(whole(along(start, end, fraction)));
    return hits;
}

float AI_cosAngleXZ(Vector3 u, Vector3 v)
{
    const float lengths = MATCHMATH_planarLength(u) * MATCHMATH_planarLength(v);
    return lengths == 0 ? 0 : AI_dotXZ(u, v) / lengths;
}

float AI_angleBetweenHalfTurns(Vector3 u, Vector3 v)
{
    // The first argument is the cross product and the second the dot product, so neither vector
    // needs a length of 1. A right angle is 0.25 turns and gives 0.5.
    return 2 * std::fabs(MATH_atan2(AI_dotXZ(turnedAQuarter(u), v), AI_dotXZ(u, v)));
}

float AI_angleBetween(Vector3 u, Vector3 v)
{
    return AI_angleBetweenHalfTurns(u, v) * kHalfTurn;
}

float AI_angleDifference(float a, float b)
{
    const float difference = a - b;
    // One full turn is enough, as the inputs lie within pi of 0. For 3 and -3 the difference 6
    // becomes about -0.28.
    return std::fabs(difference) > kHalfTurn ? difference - std::copysign(kRadiansPerTurn, difference)
                                             : difference;
}

bool AI_angleAtBelow(Vector3 apex, Vector3 b, Vector3 c, float limit)
{
    return AI_angleBetween(c - apex, b - apex) < limit;
}

Vector3 AI_clampToAngleLines(Vector3 point, Vector3 apex, Vector3 b, float limit)
{
    if (AI_angleBetween(b - apex, point - apex) <= limit)
        return point;
    // The sideways vector is as long as b - apex before truncation, which is what puts the two
    // lines at 45 degrees. The limit only decides whether the point moves.
    const Vector3 aside = whole(turnedAQuarter(b - apex));
    const Vector3 one = AI_projectOnLine(point, apex, b + aside),
                  other = AI_projectOnLine(point, apex, b - aside);
    return MATCHMATH_planarDistance(one, point) < MATCHMATH_planarDistance(other, point) ? one : other;
}
