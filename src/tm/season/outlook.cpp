#include "tm/season/outlook.h"

#include <algorithm>
#include <limits>
#include <vector>

namespace TM
{

namespace
{

constexpr int kPointsForWin = 3;

// The points that the two teams of a match get for its result.
struct Result
{
    int team, opponent;
};
constexpr Result kWin{kPointsForWin, 0}, kDraw{1, 1}, kDefeat{0, kPointsForWin};
constexpr Result kResults[] = {kWin, kDraw, kDefeat};

struct PointRange
{
    int least, most;

    bool isWithin(const PointRange& other) const { return least >= other.least && most <= other.most; }
    bool overlaps(const PointRange& other) const { return least <= other.most && most >= other.least; }
};

// For each team, by slot: the points with which it can still finish.
using FinalPoints = std::vector<PointRange>;

// `matches` are those that are still to be played, and `points` the present points.
FinalPoints finalPointsBefore(std::span<const Pairing> matches, std::span<const int> points)
{
    FinalPoints teams;
    for (const int present : points)
        teams.push_back({present, present});
    for (const Pairing& match : matches)
        for (const std::size_t slot : {match.team, match.opponent})
            teams[slot].most += kPointsForWin;
    return teams;
}

// Narrows the ranges of both teams: the match is no longer open.
void enterResult(FinalPoints& teams, const Pairing& match, const Result& result)
{
    const auto enter = [&](std::size_t slot, int points)
    {
        teams[slot].least += points;
        teams[slot].most -= kPointsForWin - points;
    };
    enter(match.team, result.team);
    enter(match.opponent, result.opponent);
}

// Returns how many teams can finish within the wanted range at the same time. The range has no upper or no
// lower limit. So either every team that isn't sure to get there needs points, or every one must avoid them.
// Two such teams can't both have their best result in a match against each other, so all three results are
// tried. After `depth` of these matches the others aren't considered, and the number may be too high.
int countWithin(const PointRange& wanted, const FinalPoints& teams, std::span<const Pairing> matches,
                int depth)
{
    const auto canGetThere = [&](const PointRange& team) { return team.overlaps(wanted); };
    const auto isUndecided = [&](std::size_t slot)
    { return canGetThere(teams[slot]) && !teams[slot].isWithin(wanted); };
    const int limit = int(std::ranges::count_if(teams, canGetThere));
    const auto contested =
        std::ranges::find_if(matches, [&](const Pairing& match)
                             { return isUndecided(match.team) && isUndecided(match.opponent); });
    if (contested == matches.end() || depth == 0)
        return limit;
    int most = 0;
    for (const Result& result : kResults)
    {
        FinalPoints after = teams;
        enterResult(after, *contested, result);
        most = std::max(most, countWithin(wanted, after, {contested + 1, matches.end()}, depth - 1));
        if (most == limit)
            break;
    }
    return most;
}

enum class Course
{
    best, // the team wins all its matches, and the others finish below it or level with it if they can
    worst // the team loses them all, and the others finish above it or level with it if they can
};

// Returns how many of the other teams can finish at the same time where this course of the group wants them.
int countOthers(Course course, FinalPoints teams, std::size_t team, std::span<const Pairing> matches)
{
    constexpr int kMostTried = 8; // that is, 6561 combinations of results: a few milliseconds
    const bool wins = course == Course::best;
    for (const Pairing& match : matches)
        if (match.team == team)
            enterResult(teams, match, wins ? kWin : kDefeat);
        else if (match.opponent == team)
            enterResult(teams, match, wins ? kDefeat : kWin);
    const int own = teams[team].least;
    const PointRange wanted = wins ? PointRange{0, own} : PointRange{own, std::numeric_limits<int>::max()};
    return countWithin(wanted, teams, matches, kMostTried) - 1; // without the team itself
}

} // namespace

std::array<int, 6> groupOutlook(std::span<const int> points, Pairing next, std::span<const Pairing> later)
{
    std::vector<Pairing> matches(later.begin(), later.end());
    matches.push_back(next);
    const FinalPoints before = finalPointsBefore(matches, points);
    const int others = int(points.size()) - 1;
    std::array<int, 6> above{};
    for (std::size_t i = 0; i < std::size(kResults); i++)
    {
        FinalPoints after = before;
        enterResult(after, next, kResults[i]);
        above[i] = others - countOthers(Course::best, after, next.team, later);
        above[i + 3] = countOthers(Course::worst, after, next.team, later);
    }
    return above;
}

} // namespace TM
