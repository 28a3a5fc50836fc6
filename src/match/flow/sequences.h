// The flow's sequences: fixed lists of steps, each for one occasion in a match.
#pragma once

#include "match/flow/steps.h"

#include <span>

// No event queues 0, 1, 2, 6, 8, 36 and 56 at present.
enum class FlowSequence : std::uint8_t
{
    // Line-ups.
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
    // The ball has left the pitch.
    beforeThrowIn = 10,
    throwInFar = 11,
    throwInNear = 12,
    goalKick = 13,
    corner = 14,
    freeKickSetPlay = 15,
    // A practice repeats its restart.
    practiceKickOff = 16,
    practiceCorner = 17,
    practiceFreeKick = 18,
    practiceSetPlay = 19,
    practiceRestart = 20,
    practiceFoul = 21,
    // Chances.
    nearMissReaction = 22,
    nearMissReplay = 23,
    afterNearMiss = 24,
    cornerAfterSave = 25,
    captureWoodwork = 26,
    captureHeader = 27,
    // Between the kicks of a shoot-out.
    shootoutGoalScene = 28,
    shootoutGoal = 29,
    shootoutMissScene = 30,
    shootoutMiss = 31,
    tenseShootoutKick = 32,
    // From the shot of a restart back to that of open play.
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
    // Goals: a celebration, then the replay that ends the presentation.
    practiceGoal = 43,
    goalPopup = 44,
    bigGoal = 45,
    bigGoalReplay = 46,
    normalGoal = 47,
    normalGoalReplay = 48,
    smallGoal = 49,
    smallGoalReplay = 50,
    goldenGoal = 51,
    // Fouls, injuries and offsides.
    seriousFoul = 52,
    seriousFoulReplay = 53,
    booking = 54,
    bookingReplay = 55,
    fouledPlayerCloseUp = 56,
    foulReplay = 57,
    injury = 58,
    offside = 59,
    // The start of a period.
    walkOut = 60,
    practiceMenu = 61,
    practiceIntroduction = 62,
    extraTimeStart = 63,
    scorePopup = 64,
    periodStart = 65,
    savedReplayStart = 66,
    cameraAfterKickOff = 67,
    shootoutStart = 68,
    // The end of a period. Each ends with a screen.
    periodBreak = 69,
    fullTime = 70,
    demoEnd = 71,
    abandoned = 72,
    drawChoice = 73,
    // Small pieces that others are combined with, and answers to the menus.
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
using FlowSteps = std::span<const FlowStep>;

FlowSteps FLOW_getSequence(FlowSequence sequence);
// Tells whether the match depends on the sequence: it leads to a restart or a screen, or puts the players or
// the camera back. Any other only presents or records something, and can be left out.
bool FLOW_isNeeded(FlowSequence sequence);
