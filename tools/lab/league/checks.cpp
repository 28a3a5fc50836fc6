#include "lab/league/checks.h"

#include "file/config.h"
#include "lab/expect.h"
#include "lab/league/sides.h"
#include "system/settings.h"

namespace Lab
{
namespace
{

constexpr float kPercentage = 100;

struct Played
{
    std::vector<Fixture> fixtures;
    std::vector<MatchCounts> matches;
};

// Plays the matches of the checks and keeps them all for the last ones.
class LeagueChecks
{
public:
    LeagueChecks(std::span<const Fixture> league, int jobs, const Expectations& expectations)
        : m_league(league), m_jobs(jobs), m_expectations(expectations),
          m_nextSeed(league.front().seed + kApart)
    {
    }

    bool strength();
    bool levels();
    bool bias();
    bool styles();
    bool hardships();
    bool presentation();

    Played all;

private:
    // Returns that share of the league's fixtures, on seeds that no other check has used.
    std::vector<Fixture> draw(double share);
    std::vector<MatchCounts> play(const std::vector<Fixture>& fixtures);

    // Keeps the checks' seeds apart from those of the league.
    static constexpr std::uint32_t kApart = 100000;

    std::span<const Fixture> m_league;
    int m_jobs;
    const Expectations& m_expectations;
    std::uint32_t m_nextSeed;
};

std::vector<Fixture> LeagueChecks::draw(double share)
{
    constexpr double kFewest = 8;
    std::vector<Fixture> fixtures(std::size_t(std::max(share * double(m_league.size()), kFewest)));
    for (std::size_t i = 0; i < fixtures.size(); i++)
        fixtures[i] = {.settings = m_league[i % m_league.size()].settings, .seed = m_nextSeed++};
    return fixtures;
}

std::vector<MatchCounts> LeagueChecks::play(const std::vector<Fixture>& fixtures)
{
    std::vector<MatchCounts> matches = countMatches(fixtures, m_jobs);
    std::ranges::copy(fixtures, std::back_inserter(all.fixtures));
    std::ranges::copy(matches, std::back_inserter(all.matches));
    return matches;
}

// Both sides have the same players.
void makeEqual(std::vector<Fixture>& fixtures)
{
    for (Fixture& fixture : fixtures)
    {
        CONFIG_load(fixture.settings);
        const int home = VAR_getint("HOME_TEAM");
        setSides(fixture.settings, home, home);
    }
}

// The five best sides play the five worst, at home and away.
bool LeagueChecks::strength()
{
    constexpr std::size_t kSides = 5;
    const std::vector<int> sides = sidesByRank();
    std::vector<Fixture> fixtures = draw(0.5);
    const auto isBestAtHome = [](std::size_t match) { return match % 2 == 0; };
    for (std::size_t i = 0; i < fixtures.size(); i++)
    {
        const int best = sides[i / 2 % kSides], worst = sides[sides.size() - 1 - i / 2 / kSides % kSides];
        isBestAtHome(i) ? setSides(fixtures[i].settings, best, worst)
                        : setSides(fixtures[i].settings, worst, best);
    }
    const std::vector<MatchCounts> matches = play(fixtures);
    int won = 0, lost = 0;
    for (std::size_t i = 0; i < matches.size(); i++)
    {
        const bool draws = matches[i][Count::draws] > 0, homeWins = matches[i][Count::homeWins] > 0;
        won += !draws && homeWins == isBestAtHome(i);
        lost += !draws && homeWins != isBestAtHome(i);
    }
    const float share = kPercentage / float(matches.size());
    const bool good =
        expectWithin("the five best sides beat the five worst, % of matches", float(won) * share, 70, 95);
    return expectWithin("they lose, %", float(lost) * share, 0.1f, 30) && good;
}

bool LeagueChecks::levels()
{
    constexpr int kLevels = 4, kForWin = 3;
    bool good = true;
    for (int level = 0; level < kLevels; level++)
    {
        std::vector<Fixture> fixtures = draw(0.2);
        makeEqual(fixtures);
        for (Fixture& fixture : fixtures)
            fixture.sides.levels = {level, level};
        char what[80];
        std::snprintf(what, sizeof what, "goals a match at level %d", level);
        good &= expectWithin(what, float(ratioOf(play(fixtures), Count::goals)), 1.5f, 4.5f);
    }
    // Neighbouring levels share the points about 64 to 36. The share's standard error over 240 matches is 3.
    for (int level = 1; level < kLevels; level++)
    {
        std::vector<Fixture> fixtures = draw(1);
        makeEqual(fixtures);
        for (std::size_t i = 0; i < fixtures.size(); i++)
            fixtures[i].sides.levels = i % 2 ? std::array{level - 1, level} : std::array{level, level - 1};
        const std::vector<MatchCounts> matches = play(fixtures);
        int taken = 0, onOffer = 0;
        for (std::size_t i = 0; i < matches.size(); i++)
        {
            const bool draws = matches[i][Count::draws] > 0,
                       higherWins = !draws && (matches[i][Count::homeWins] > 0) == (i % 2 == 0);
            taken += draws ? 1 : higherWins ? kForWin : 0;
            onOffer += draws ? 2 : kForWin;
        }
        char what[80];
        std::snprintf(what, sizeof what, "points that level %d takes from level %d, %%", level, level - 1);
        good &= expectWithin(what, kPercentage * float(taken) / float(onOffer), 55, 100);
    }
    return good;
}

bool LeagueChecks::bias()
{
    std::vector<Fixture> fixtures = draw(0.75);
    makeEqual(fixtures);
    const std::vector<MatchCounts> matches = play(fixtures);
    const auto percent = [&](Count count, Count of)
    { return kPercentage * float(ratioOf(matches, count, of)); };
    bool good = true;
    good &= expectWithin("a side against itself: goals at the end at +z, %",
                         percent(Count::goalsAtPositiveEnd, Count::goals), 45, 55);
    good &= expectWithin("crosses from the near side of the pitch, %",
                         percent(Count::crossesFromNearWing, Count::crosses), 40, 60);
    good &= expectWithin("crosses from the side's right wing, %",
                         percent(Count::crossesFromRight, Count::crosses), 40, 60);
    good &= expectWithin("goals of the home side, %", percent(Count::homeGoals, Count::goals), 45, 58);
    return good;
}

// One side plays itself, with different ways to attack.
bool LeagueChecks::styles()
{
    constexpr std::array<const char*, 3> kAttacks = {"the dribbling", "the long-ball", "the passing"};
    std::vector<Fixture> fixtures = draw(0.25);
    makeEqual(fixtures);
    for (std::size_t i = 0; i < fixtures.size(); i++)
        fixtures[i].sides.attacks = {int(i % 3), int((i + 1 + i / 3 % 2) % 3)};
    std::array<AttackCounts, 3> sums;
    for (const MatchCounts& match : play(fixtures))
        for (std::size_t attack = 0; attack < sums.size(); attack++)
        {
            const AttackCounts& from = match.byAttack[attack];
            AttackCounts& to = sums[attack];
            for (const auto field :
                 {&AttackCounts::passes, &AttackCounts::completedPasses, &AttackCounts::longPasses,
                  &AttackCounts::possessions, &AttackCounts::spells, &AttackCounts::spellSteps})
                to.*field += from.*field;
        }
    bool good = true;
    const auto expectLead = [&](const char* figure, std::size_t leader, auto value)
    {
        double best = 0;
        for (std::size_t attack = 0; attack < sums.size(); attack++)
        {
            std::printf("%s side: %.3f %s\n", kAttacks[attack], value(sums[attack]), figure);
            if (attack != leader)
                best = std::max(best, value(sums[attack]));
        }
        char what[80];
        std::snprintf(what, sizeof what, "%s side's lead in it", kAttacks[leader]);
        good &= expectWithin(what, float(value(sums[leader]) / std::max(best, 0.001)), 1.01f, 10);
    };
    expectLead("steps on the ball", 0, [](const AttackCounts& of) { return of.spellSteps / of.spells; });
    expectLead("of its passes over 30 m", 1,
               [](const AttackCounts& of) { return of.longPasses / of.passes; });
    expectLead("completed passes in a possession", 2,
               [](const AttackCounts& of) { return of.completedPasses / of.possessions; });
    return good;
}

// Matches that are decided on the day, in rain, against eight men.
bool LeagueChecks::hardships()
{
    constexpr int kEightMen = 3;
    std::vector<Fixture> fixtures = draw(0.1);
    for (std::size_t i = 0; i < fixtures.size(); i++)
    {
        fixtures[i].settings.push_back("OPTIONS/TIEMODE=" + std::to_string(1 + i % 3));
        fixtures[i].settings.push_back("OPTIONS/WEATHER=" + std::to_string(i / 3 % 2));
        fixtures[i].sides.missing = i / 6 % 2 ? kEightMen : 0;
    }
    const std::vector<MatchCounts> matches = play(fixtures);
    const auto ended =
        std::ranges::count_if(matches, [](const MatchCounts& match) { return match[Count::matches] > 0; });
    return expectWithin("matches with extra time, penalties, rain or eight men that end, %",
                        kPercentage * float(ended) / float(matches.size()), 100, 100);
}

// People see their matches with cut-scenes and replays, which must not change how the match is played.
bool LeagueChecks::presentation()
{
    std::vector<Fixture> fixtures = draw(0.5);
    for (Fixture& fixture : fixtures)
        fixture.presentation = Presentation::full;
    const std::vector<MatchCounts> matches = play(fixtures);
    std::printf("with cut-scenes and replays:\n");
    return printFigures(fixtures, matches, m_expectations);
}

// The defence setting changes during a match, so it is judged over all of them.
bool checkDefence(std::span<const MatchCounts> matches)
{
    std::array<BallWins, 3> wins;
    for (const MatchCounts& match : matches)
        for (std::size_t setting = 0; setting < wins.size(); setting++)
        {
            wins[setting].count += match.byDefence[setting].count;
            wins[setting].height += match.byDefence[setting].height;
        }
    const auto height = [&](int setting)
    { return wins[setting].height / std::max(wins[setting].count, 1.0); };
    std::printf("metres from its own goal line at which a side wins the ball: %.1f, %.1f, %.1f by setting\n",
                height(0), height(1), height(2));
    return expectWithin("setting 2 wins it higher up than setting 0, by metres", float(height(2) - height(0)),
                        0.5f, 100);
}

bool checkMoves(std::span<const MatchCounts> matches)
{
    double kicks = 0, kicksFailed = 0, saves = 0, savesFailed = 0;
    for (const MatchCounts& match : matches)
    {
        kicks += match.use.plannedKicks;
        kicksFailed += match.use.kicksWithoutMove;
        saves += match.use.decidedSaves;
        savesFailed += match.use.savesWithoutMove;
    }
    const bool good = expectWithin("planned kicks that find no move, %",
                                   kPercentage * float(kicksFailed / std::max(kicks, 1.0)), 0, 5);
    return expectWithin("decided saves that find no move, %",
                        kPercentage * float(savesFailed / std::max(saves, 1.0)), 0, 5) &&
           good;
}

} // namespace

bool checkLeague(std::span<const Fixture> fixtures, std::span<const MatchCounts> matches, int jobs,
                 const Expectations& expectations)
{
    LeagueChecks checks(fixtures, jobs, expectations);
    bool good = checks.strength();
    good &= checks.levels();
    good &= checks.bias();
    good &= checks.styles();
    good &= checks.hardships();
    good &= checks.presentation();
    good &= printFaults(checks.all.fixtures, checks.all.matches);
    std::ranges::copy(matches, std::back_inserter(checks.all.matches));
    good &= checkDefence(checks.all.matches);
    good &= checkMoves(checks.all.matches);
    return printUse(checks.all.matches, expectations) && good;
}

} // namespace Lab
