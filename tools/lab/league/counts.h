// Plays one match of lab league and counts what happens in it.
#pragma once

#include "lab/league/maps.h"
#include "lab/league/use.h"
#include "lab/match/headless_match.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace Lab
{

enum class Count
{
    matches,
    steps,
    openSteps,
    goals,
    goalless,
    overSixGoals,
    homeGoals,
    homeWins,
    draws,
    goalsAtPositiveEnd,
    headedGoals,
    ownGoals,
    setPieceGoals,
    shots,
    shotsOnTarget,
    shotsBlocked,
    shotsFromArea,
    saves,
    passes, // in open play, clearances included
    completedPasses,
    forwardPasses,
    groundPasses,
    lobs,
    throughBalls,
    crosses,
    crossesFromNearWing, // that of the main camera
    crossesFromRight,
    clearances,
    possessions,
    spells, // of one player on the ball
    spellSteps,
    tackles,
    tacklesWon,
    rebounds,
    scrambles,     // 1 if the ball has changed sides six times in 3 s
    heldSteps,     // in open play, once somebody has played the ball
    ownThirdSteps, // these four of them, seen from the side that has the ball
    middleThirdSteps,
    lastThirdSteps,
    middleLaneSteps,
    teamLength, // in metres, summed over the held steps
    widthWithBall,
    narrowerWithoutBall,
    fouls,
    cards,
    penalties,
    injuries,
    offsides,
    corners,
    throwIns,
    substitutions,
    metresRun,
    count
};

// What shows a side's way to attack.
struct AttackCounts
{
    double passes = 0, completedPasses = 0, longPasses = 0, possessions = 0, spells = 0, spellSteps = 0;
};
// Where a side wins the ball, in metres from its own goal line.
struct BallWins
{
    double count = 0, height = 0;
};

// Plain data, since it travels between processes.
struct MatchCounts
{
    static constexpr int kLongestPass = 80; // metres

    std::array<double, std::size_t(Count::count)> values{};
    std::array<int, kLongestPass + 1> passLengths{};
    std::array<AttackCounts, 3> byAttack{}; // by SideSetup::attacks
    std::array<BallWins, 3> byDefence{};    // by DefenceSetting
    UseCounts use;
    MatchMap map;
    std::array<char, 96> fault{}; // the first thing that must never happen, or empty

    double& operator[](Count count) { return values[std::size_t(count)]; }
    double operator[](Count count) const { return values[std::size_t(count)]; }
};

struct Fixture
{
    std::vector<std::string> settings; // SETTING=VALUE
    std::uint32_t seed = 1;
    SideSetup sides;
    Presentation presentation = Presentation::none;

    // Returns the command that shows the match.
    std::string command() const;
};
MatchCounts countMatch(const Fixture& fixture);
// Plays the matches, so many at a time, each in a process of its own: a crash or a hang costs only that
// match.
std::vector<MatchCounts> countMatches(std::span<const Fixture> fixtures, int jobs);

} // namespace Lab
