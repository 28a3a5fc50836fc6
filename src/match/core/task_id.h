// The tasks that a player can be in. ai/player/tasks/ holds their handlers and switches between them.
#pragma once

#include <cstdint>

// Tasks marked "unused" keep their number, but nothing switches a player into them.
enum class Task : std::uint8_t
{
    stoppageIdle = 0,
    watchBall = 1,
    runToPoint = 2,
    restartPosition = 3, // served by openPlay
    openPlay = 4,
    cpuOffsideRun = 5, // unused
    waitInjured = 6,
    injuryStoppage = 7,
    injuredDown = 8,
    knockedDown = 9, // as injuredDown, but the tactics give him no role
    kickOff = 10,
    kickOffPartner = 11,
    throwIn = 12,
    penaltyKick = 13,
    shootoutKick = 14,
    keeperAlert = 15,
    keeperPrepare = 16, // waits for a preparatory step to end
    keeperSave = 17,
    keeperStepToTarget = 18,
    keeperRecover = 19,
    unused20 = 20,
    unused21 = 21,
    keeperWithBall = 22,
    keeperCharge = 23,
    keeperDistribute = 24,
    keeperBackToAlert = 25,
    keeperLeavePhase = 26, // unused
    restartWait = 27,
    markingPosition = 28, // served by openPlay
    takePossession = 29,  // unused
    tackleContact = 30,
    unused31 = 31,
    attackingRun = 32, // served by openPlay
    stoppageGesture = 33,
    runTackle = 34, // unused
    receiveBall = 35,
    challengeHolder = 36, // unused
    genericJostle = 37,   // unused
    testHarness = 38,     // unused
    unused39 = 39,
    unused40 = 40,
    unused41 = 41,
    organicDefence = 42,
    tackle = 43,
    tacklerFall = 44,
    consJostleTackle = 45,
    tackleJostle = 46,
    shield = 47,
    jostleTest = 48,
    supportRun = 49,
    shortFreeKick = 50,
    freeKickTaker = 51,
    setPieceTaker = 52,
    setPieceReceiver = 53,
    setPiecePhase = 54,
    setPieceStand = 55,
    cornerStand = 56,
    setPlayRun = 57,
    randomPause = 58
};
inline constexpr int kTasks = 59;
