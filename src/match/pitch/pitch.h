// The dimensions of the pitch and tests of where a point lies. x runs from touch line to touch line, z from
// goal line to goal line, and y upwards; the centre spot is the origin. 16 units are a foot and 48 a yard. An
// `end` is 1 for the goal at +z and 0 for the one at -z.
#pragma once

#include "system/state_hash.h"
#include "system/vector.h"

#include <array>

// Cut-scenes and replays put the ball and everybody whom they don't show at this place.
inline constexpr Vector3 kOutOfSight{14000, 0, 14000};

struct PitchModel
{
    // Around the pitch.
    static constexpr float kSurroundWidthMargin = 2112, kSurroundLengthMargin = 2592;
    static constexpr float kPenaltyAreaDepth = 864, kPenaltyAreaHalfWidth = 1056, kPenaltySpotDistance = 576;
    static constexpr float kGoalAreaDepth = 288, kGoalAreaHalfWidth = 480, kCentreCircleRadius = 480;
    // The posts stand outside the mouth; the bar's centre line is at its height.
    static constexpr float kGoalMouthHalfWidth = 201.408f, kCrossbarHeight = 136.96f;
    static constexpr float kPostThickness = 6, kBarThickness = 6;
    static constexpr float kNetDepthHigh = 128, kNetDepthLow = 128; // behind the goal line
    static constexpr float kNineYards = 432;

    float width = 0, length = 0;
    float halfWidth = 0, halfLength = 0; // where the lines lie
    float surroundWidth = 0, surroundLength = 0;
    float penaltyAreaLine = 0, goalAreaLine = 0; // distances from the halfway line
    float thirdWidth = 0, thirdLength = 0;
    float quarterWidth = 0, quarterLength = 0;
    float fifthWidth = 0, fifthLength = 0;
    std::array<float, 2> goalLineZ{};   // by end
    std::array<float, 2> sixthLength{}; // by end: the middle third's borders
    std::array<Vector3, 2> goalCentres{};
    std::array<Vector3, 2> penaltySpots{};
    std::array<Vector3, 4> sidePoints{}; // beside the +x touch line, where players wait

    // Everything else is derived from these two.
    void addTo(StateHash& hash) const { hash.add(width, length); }
};

// Fills the match's pitch. Called at match entry.
void FIELD_setDimensions(float width, float length);

float FIELD_getDepth(int end, float z); // the distance from that end's goal line
bool FIELD_isInHalf(int end, float z);
// The thirds of the pitch, as seen by the team that defends the given end.
enum class Third
{
    defensive,
    middle,
    attacking
};
Third FIELD_getThird(int end, float z);
bool FIELD_isOnPitch(Vector3 point);                  // the lines count as inside
Vector3 FIELD_clampToPitch(Vector3 point);            // to a foot inside the lines; y is kept
Vector3 AI_clampToPitch(Vector3 point, float margin); // to `margin` inside the lines
bool AI_isInsidePitch(Vector3 point, float margin);   // more than `margin` inside them
bool AI_isWellInsidePitch(Vector3 point);             // more than 200 units inside them
bool FIELD_isInPenaltyArea(Vector3 point, int end);
bool FIELD_isInGoalAreaAtEnd(Vector3 point, int end);
bool FIELD_isInAnyPenaltyArea(
    Vector3 point); // excludes the lines, but includes what lies behind the goal line
bool FIELD_isInGoalArea(Vector3 point);
bool FIELD_isInGoalNet(int end, Vector3 point);

// Return the spot in the quarter of the pitch that contains the point.
Vector3 FIELD_cornerKickSpot(Vector3 near);
Vector3 FIELD_goalKickSpot(Vector3 near);

// Returns the target, changed if necessary so that a player who walks to his restart position goes around the
// penalty area in the ball's half.
Vector3 FIELD_keepOutOfPenaltyArea(Vector3 from, Vector3 target, Vector3 ball);
