// The kinds of game that the simulation can play. The values are those of the settings named here.
#pragma once

#include <cstdint>

// OPTIONS/GAMEMODE. Other values only concern the presentation.
enum class GameMode : std::uint8_t
{
    normal = 0,
    attract = 1,
    noAddedTime = 2,
    replayViewer = 4,
    penaltyPractice = 15
};

// OPTIONS/TIEMODE: what happens when a match is level after 90 minutes.
enum class TieMode : std::uint8_t
{
    drawStands = 0,
    extraTime = 1,
    shootout = 2,
    askForDecider = 3, // a menu offers extra time or a shoot-out
    twoLegs = 4,       // the goals of both legs count; if they are equal, MATCH_setup.afterTwoLegs
    drawMayStand = 5,  // the match ends level, as with drawStands
    goldenGoal = 6,
    silverGoal = 7
};

// FRIENDLY_MODE.
enum class MatchMode : std::uint8_t
{
    ordinary = 0,
    practice = 1,
    situation = 2, // starts in the middle of a match, with a given score and cards
    shootoutOnly = 3,
    twoLegs = 4,
    dreamMatch = 5,
    cooperative = 6
};

// PRACTICE_MODE. Free kicks are practised from six areas of the pitch, alone or with a rehearsed set play.
enum class PracticeMode : std::uint8_t
{
    none = 0,
    freePlay = 1,
    timed = 2, // four minutes against the keeper alone
    leftCorner = 3,
    rightCorner = 4,
    firstFreeKick = 5,
    lastFreeKick = 10,
    firstSetPlay = 11,
    lastSetPlay = 16
};

constexpr bool PRACTICE_isOpenPlay(PracticeMode mode)
{
    return mode == PracticeMode::freePlay || mode == PracticeMode::timed;
}
constexpr bool PRACTICE_isCorner(PracticeMode mode)
{
    return mode == PracticeMode::leftCorner || mode == PracticeMode::rightCorner;
}
// Tells whether free kicks are practised, with or without a set play.
constexpr bool PRACTICE_isFreeKick(PracticeMode mode)
{
    return mode >= PracticeMode::firstFreeKick && mode <= PracticeMode::lastSetPlay;
}
constexpr bool PRACTICE_isSetPlay(PracticeMode mode)
{
    return mode >= PracticeMode::firstSetPlay && mode <= PracticeMode::lastSetPlay;
}
// Tells whether one restart is repeated over and over: a corner or a free kick.
constexpr bool PRACTICE_isSetPiece(PracticeMode mode)
{
    return mode >= PracticeMode::leftCorner;
}
