// The choices that make up a camera shot. The camera is a pipeline of four stages, each with a mode:
//
//   subject      picks the point of interest: the ball, a player, a spot on the pitch
//   target       turns it into the point to frame, for example by smoothing it
//   placement    computes the shot's own view of that point
//   transition   leads from the previous view to it, and gives the camera its inertia
#pragma once

#include "match/core/refs.h"
#include "pres/camera/library.h"

#include <optional>

// "Positive" and "negative" name the ends by their z; "far" is -x and "near" +x.
enum class SubjectMode : std::uint8_t
{
    none,
    centreSpot,
    positivePenaltySpot,
    negativePenaltySpot,
    positiveGoalAreaFar,
    positiveGoalAreaNear,
    negativeGoalAreaFar,
    negativeGoalAreaNear,
    positiveCornerFar,
    positiveCornerNear,
    negativeCornerFar,
    negativeCornerNear,
    penaltySpotAtBall,
    goalAreaAtRestart,
    cornerAtBall,
    aimPoint,
    ball,
    holderAtBallHeight,
    holder,
    holderOrBall,
    director,
    restartTaker,
    takerAndBall,
    chosenPlayer
};

enum class CameraTargetMode : std::uint8_t
{
    subject = 0, // modes 1 and 2 do the same
    clamped = 3,
    latched = 4, // stops for good where play leaves the pitch
    lazyBox = 5  // moves only when the subject leaves a small box around it
};

enum class PlacementMode : std::uint8_t
{
    blank,
    overhead,
    entry,
    fadeByPossession,   // entry A while the side with the ball defends +z, else entry B
    mirrorByPossession, // entry A, mirrored while that side defends -z
    mirrorByTaker,
    fadeByHalf, // entry A in the +z half, else entry B
    mirrorByHalf,
    timedFadeByHalf,
    byTakersFoot,
    timedFade, // from entry A to entry B
    timedFadeByPossession,
    fadeByParameter,
    director,
    zones,
    closeUpOnTrack,
    closeUp,
    userOrbit,
    sceneTrack,
    highBehindGoal,
    besideGoal,
    facingGoal,
    insideNet,
    abovePenaltySpot,
    closeFromSide = 25,
    closeFromEnd,
    closeFromCorner,
    overShoulder,
    touchLineLow,
    touchLineHigh,
    closeFromGoal,
    orbit,
    throwIn,
    throwInEitherSide,
    demoOrbit,
    hold,
    byButton
};

enum class TransitionMode : std::uint8_t
{
    direct,
    smooth, // exponential smoothing
    chase,  // a filter that keeps the velocity continuous
    holdThenCut,
    followAim,
    wobble
};

struct SubjectChoice
{
    SubjectMode mode = SubjectMode::none;
};

struct TargetChoice
{
    CameraTargetMode mode = CameraTargetMode::subject;
    int margin = 0; // beyond the lines, in units; for the lazy box its half size in feet, 0 for the default
};

struct PlacementChoice
{
    PlacementMode mode = PlacementMode::blank;
    int entryA = kNoPresEntry, entryB = kNoPresEntry;
};

struct TransitionChoice
{
    TransitionMode mode = TransitionMode::chase;
    int a = 0; // smooth: the factor in hundredths; holdThenCut: the frames to hold
    int b = 0; // holdThenCut: the shot that follows

    bool operator==(const TransitionChoice&) const = default;
};

// The stages that a shot sets. A stage without a value stays as it is.
struct CameraOverride
{
    std::optional<SubjectChoice> subject;
    std::optional<TargetChoice> target;
    std::optional<PlacementChoice> placement;
    std::optional<TransitionChoice> transition;
};

// The values through which the game steers the shots. Players are given as PlayerRef::number() + 1.
enum class CameraParam : std::uint8_t
{
    replayPlaying = 0,
    blendTime = 1, // times are tenths of a second
    blendLinear = 2,
    waypointEntry = 3,
    waypointTime = 4,
    waypointLinear = 5,
    fadeDelay = 6,
    fadeTime = 7,
    closeUpSubject = 8,   // a CloseUpSubject
    closeUpClearance = 9, // feet
    closeUpPlayer = 10,
    zoneHoldSeconds = 12,
    wobbleOn = 15,
    wobbleRestart = 16,
    wobbleStrength = 17,
    userAngle = 18, // these three in 65536ths of a turn
    userHeight = 19,
    userZoom = 20,
    possessionFadeSpeed = 21, // thousandths per update
    halfFadeSpeed = 22,
    fadeWeight = 24, // thousandths
    followedPlayer = 25,
    holdSubject = 26
};
inline constexpr int kCameraParams = 27;
