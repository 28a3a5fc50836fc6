// The flow's sequences: fixed lists of steps, each for one occasion in a match.
#pragma once

#include "match/flow/steps.h"

#include <span>

enum class Sequence : std::uint8_t
{
    spareIntermission = 0,
    intermission = 1,
    setUpRestartAgain = 2,
    substitutionProtest = 3,
    substitutionFarewell = 4,
    pendingSubstitutions = 5,
    resumeAfterLineUps = 6,
    kickOffAfterLineUps = 7,
    blankScreen = 8,
    resumeAfterBlankScreen = 9,
    beforeThrowIn = 10,
    throwInFar = 11,
    throwInNear = 12,
    goalKick = 13,
    corner = 14,
    freeKickSetPlay = 15,
    practiceKickOff = 16,
    practiceCorner = 17,
    practiceFreeKick = 18,
    practiceSetPlay = 19,
    practiceRestart = 20,
    practiceFoul = 21,
    nearMissReaction = 22,
    nearMissReplay = 23,
    afterNearMiss = 24,
    cornerAfterSave = 25,
    captureWoodwork = 26,
    captureHeader = 27,
    shootoutGoalScene = 28,
    shootoutGoal = 29,
    shootoutMissScene = 30,
    shootoutMiss = 31,
    tenseShootoutKick = 32,
    cameraBack = 33,
    cameraBackLate = 34,
    cameraBackSoon = 35,
    cameraBackQuietly = 36,
    cameraBlendBackLate = 37,
    cameraBackAtOnce = 38,
    cameraBlendBack = 39,
    cameraBackAfterShot = 40,
    cameraBackAfterKick = 41,
    cameraBackAfterContest = 42,
    practiceGoal = 43,
    goalPopup = 44,
    bigGoal = 45,
    bigGoalReplay = 46,
    normalGoal = 47,
    normalGoalReplay = 48,
    smallGoal = 49,
    smallGoalReplay = 50,
    goldenGoal = 51,
    seriousFoul = 52,
    seriousFoulReplay = 53,
    booking = 54,
    bookingReplay = 55,
    fouledPlayerCloseUp = 56,
    foulReplay = 57,
    injury = 58,
    offside = 59,
    walkOut = 60,
    practiceMenu = 61,
    practiceIntroduction = 62,
    extraTimeStart = 63,
    scorePopup = 64,
    periodStart = 65,
    savedReplayStart = 66,
    cameraAfterKickOff = 67,
    shootoutStart = 68,
    periodBreak = 69,
    fullTime = 70,
    demoEnd = 71,
    abandoned = 72,
    drawChoice = 73,
    resumePlay = 74,
    practicePause = 75,
    fullTimeScreen = 76,
    highlightsBehindScreen = 77,
    closePopup = 78,
    highlightsAfterViewer = 79,
    replayViewer = 80,
    kickerCloseUp = 81,
    scorerCloseUp = 82
};
inline constexpr int kSequences = 83;

struct FlowStep
{
    bool (*handler)(const StepCall& call) = nullptr;
    int param1 = 0, param2 = 0;
    bool passSkip = false; // the user may skip it
};
using FlowSequence = std::span<const FlowStep>;

FlowSequence FLOW_getSequence(Sequence sequence);
