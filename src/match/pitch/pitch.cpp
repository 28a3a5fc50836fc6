#include "match/pitch/pitch.h"

#include "geom2d/measure.h"
#include "match/core/match.h"

static float signOf(float value)
{
    return value < 0 ? -1.0f : 1.0f;
}

void FIELD_setDimensions(float width, float length)
{
    PitchModel& p = match().pitch;
    p.width = width;
    p.length = length;
    p.halfWidth = width * 0.5f;
    p.halfLength = length * 0.5f;
    p.surroundWidth = width + PitchModel::kSurroundWidthMargin;
    p.surroundLength = length + PitchModel::kSurroundLengthMargin;
    p.penaltyAreaLine = p.halfLength - PitchModel::kPenaltyAreaDepth;
    p.goalAreaLine = p.halfLength - PitchModel::kGoalAreaDepth;
    p.thirdWidth = width * 0.33333334f;
    p.thirdLength = length * 0.33333334f;
    p.quarterWidth = width * 0.25f;
    p.quarterLength = length * 0.25f;
    p.fifthWidth = width * 0.2f;
    p.fifthLength = length * 0.2f;
    for (int end = 0; end < 2; end++)
    {
        const float side = end ? 1.0f : -1.0f;
        const std::size_t i = std::size_t(end);
        p.goalLineZ[i] = side * p.halfLength;
        p.sixthLength[i] = side * length * 0.16666667f;
        p.goalCentres[i] = {0, 0, side * p.halfLength};
        p.penaltySpots[i] = {0, 0, side * (p.halfLength - PitchModel::kPenaltySpotDistance)};
        p.sidePoints[i] = {p.halfWidth + 720, 0, side * 80};
        p.sidePoints[i + 2] = {p.halfWidth + 240, 0, side * 112};
    }
}

float FIELD_getDepth(int end, float z)
{
    return std::fabs(z - match().pitch.goalLineZ[end]);
}

bool FIELD_isInHalf(int end, float z)
{
    return FIELD_getDepth(end, z) <= match().pitch.halfLength;
}

bool FIELD_isOnPitch(Vector3 point)
{
    return std::fabs(point.x) <= match().pitch.halfWidth && std::fabs(point.z) <= match().pitch.halfLength;
}

Vector3 AI_clampToPitch(Vector3 point, float margin)
{
    const float x = match().pitch.halfWidth - margin, z = match().pitch.halfLength - margin;
    return {std::clamp(point.x, -x, x), point.y, std::clamp(point.z, -z, z)};
}

Vector3 FIELD_clampToPitch(Vector3 point)
{
    return AI_clampToPitch(point, 16);
}

bool AI_isInsidePitch(Vector3 point, float margin)
{
    const PitchModel& pitch = match().pitch;
    return std::fabs(point.x) < pitch.halfWidth - margin && std::fabs(point.z) < pitch.halfLength - margin;
}

bool AI_isWellInsidePitch(Vector3 point)
{
    return AI_isInsidePitch(point, 200);
}

Third FIELD_getThird(int end, float z)
{
    const auto& borders = match().pitch.sixthLength;
    if (z >= borders[0] && z < borders[1])
        return Third::middle;
    return (z > 0) == (end == 1) ? Third::defensive : Third::attacking;
}

// An area is as deep as from its line to the goal line.
static bool isInArea(Vector3 point, int end, float halfWidth, float line)
{
    const float depth = end == 1 ? point.z : -point.z;
    return std::fabs(point.x) <= halfWidth && depth >= line && depth <= match().pitch.halfLength;
}

bool FIELD_isInPenaltyArea(Vector3 point, int end)
{
    return isInArea(point, end, PitchModel::kPenaltyAreaHalfWidth, match().pitch.penaltyAreaLine);
}

bool FIELD_isInGoalAreaAtEnd(Vector3 point, int end)
{
    return isInArea(point, end, PitchModel::kGoalAreaHalfWidth, match().pitch.goalAreaLine);
}

bool FIELD_isInAnyPenaltyArea(Vector3 point)
{
    return std::fabs(point.z) > match().pitch.penaltyAreaLine &&
           std::fabs(point.x) < PitchModel::kPenaltyAreaHalfWidth;
}

bool FIELD_isInGoalArea(Vector3 point)
{
    return std::fabs(point.z) < match().pitch.halfLength && FIELD_isInGoalAreaAtEnd(point, point.z > 0);
}

bool FIELD_isInGoalNet(int end, Vector3 point)
{
    const float behind = std::fabs(point.z) - match().pitch.halfLength;
    return std::fabs(point.x) <= PitchModel::kGoalMouthHalfWidth && point.y <= PitchModel::kCrossbarHeight &&
           behind >= 0 && behind <= PitchModel::kNetDepthHigh && (point.z > 0) == (end == 1);
}

Vector3 FIELD_cornerKickSpot(Vector3 near)
{
    return {signOf(near.x) * (match().pitch.halfWidth - 16), 0,
            signOf(near.z) * (match().pitch.halfLength - 28)};
}

Vector3 FIELD_goalKickSpot(Vector3 near)
{
    return {signOf(near.x) * (PitchModel::kGoalAreaHalfWidth - 16), 0,
            signOf(near.z) * (match().pitch.goalAreaLine + 32)};
}

Vector3 FIELD_keepOutOfPenaltyArea(Vector3 from, Vector3 target, Vector3 ball)
{
    const float line = match().pitch.penaltyAreaLine - 32;
    const float side = PitchModel::kPenaltyAreaHalfWidth + 32;
    if (std::fabs(from.z) < line - 112 || from.z * ball.z < 0)
        return target;
    const Vector3 ahead = from + MATCHMATH_fromHeading(MATCHMATH_heading(from, target), 32);
    if (std::fabs(ahead.z) <= line || std::fabs(ahead.x) >= side)
        return target;
    if (std::fabs(from.x) >= PitchModel::kPenaltyAreaHalfWidth)
        target.x = signOf(ahead.x) * side;
    else if ((ahead.z > 0) == (ball.z > 0))
        target.z = signOf(ahead.z) * line;
    return target;
}
