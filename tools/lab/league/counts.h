// What lab league counts in one match.
#pragma once

#include <array>
#include <cstdint>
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
    crossesFromNearWing,
    clearances,
    possessions,
    spells, // of one player on the ball
    spellSteps,
    tackles,
    tacklesWon,
    rebounds,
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

// Plain data, since it travels between processes.
struct MatchCounts
{
    static constexpr int kLongestPass = 80; // metres

    std::array<double, std::size_t(Count::count)> values{};
    std::array<int, kLongestPass + 1> passLengths{};
    std::array<char, 96> fault{}; // the first thing that must never happen, or empty

    double& operator[](Count count) { return values[std::size_t(count)]; }
    double operator[](Count count) const { return values[std::size_t(count)]; }
};

// Plays a whole match between two computer sides.
MatchCounts countMatch(const std::vector<std::string>& settings, std::uint32_t seed);

} // namespace Lab
