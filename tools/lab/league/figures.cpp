#include "lab/league/figures.h"

#include "forge/text/words.h"
#include "shell/clock.h"
#include "system/number.h"

#include <fstream>
#include <numeric>

namespace Lab
{
namespace
{

constexpr const char* kBandsFile = "tools/lab/league/bands.txt";
constexpr double kPercent = 100, kPerMinute = 60 * kFramesPerSecond;

// The ratio of two counts, each summed over all matches.
struct Figure
{
    const char* name;
    Count numerator, denominator = Count::matches;
    double scale = 1;
};

constexpr Figure kFigures[] = {
    {"goals", Count::goals},
    {"goalless%", Count::goalless, Count::matches, kPercent},
    {"over-six-goals%", Count::overSixGoals, Count::matches, kPercent},
    {"shots", Count::shots},
    {"on-target%", Count::shotsOnTarget, Count::shots, kPercent},
    {"from-the-area%", Count::shotsFromArea, Count::shots, kPercent},
    {"passes/minute", Count::passes, Count::openSteps, kPerMinute},
    {"completed%", Count::completedPasses, Count::passes, kPercent},
    {"forward%", Count::forwardPasses, Count::passes, kPercent},
    {"on-the-ground%", Count::groundPasses, Count::passes, kPercent},
    {"lobs%", Count::lobs, Count::passes, kPercent},
    {"through-balls%", Count::throughBalls, Count::passes, kPercent},
    {"crosses%", Count::crosses, Count::passes, kPercent},
    {"clearances%", Count::clearances, Count::passes, kPercent},
    {"passes/possession", Count::completedPasses, Count::possessions},
    {"seconds-on-the-ball", Count::spellSteps, Count::spells, 1.0 / kFramesPerSecond},
    {"tackles-won/minute", Count::tacklesWon, Count::openSteps, kPerMinute},
    {"own-third%", Count::ownThirdSteps, Count::heldSteps, kPercent},
    {"middle-third%", Count::middleThirdSteps, Count::heldSteps, kPercent},
    {"last-third%", Count::lastThirdSteps, Count::heldSteps, kPercent},
    {"middle-lane%", Count::middleLaneSteps, Count::heldSteps, kPercent},
    {"team-length", Count::teamLength, Count::heldSteps},
    {"width-with-ball", Count::widthWithBall, Count::heldSteps},
    {"narrower-without-ball", Count::narrowerWithoutBall, Count::heldSteps},
    {"open-play%", Count::openSteps, Count::steps, kPercent},
    {"scrambles%", Count::scrambles, Count::matches, kPercent},
    {"home-wins%", Count::homeWins, Count::matches, kPercent},
    {"draws%", Count::draws, Count::matches, kPercent},
    {"home-goals%", Count::homeGoals, Count::goals, kPercent},
    {"goals-at-+z%", Count::goalsAtPositiveEnd, Count::goals, kPercent},
    {"headed-goals%", Count::headedGoals, Count::goals, kPercent},
    {"own-goals%", Count::ownGoals, Count::goals, kPercent},
    {"set-piece-goals%", Count::setPieceGoals, Count::goals, kPercent},
    {"blocked-shots%", Count::shotsBlocked, Count::shots, kPercent},
    {"saves", Count::saves},
    {"tackles/minute", Count::tackles, Count::openSteps, kPerMinute},
    {"deflections", Count::rebounds},
    {"fouls", Count::fouls},
    {"cards", Count::cards},
    {"penalties", Count::penalties},
    {"injuries", Count::injuries},
    {"offsides", Count::offsides},
    {"corners", Count::corners},
    {"throw-ins", Count::throwIns},
    {"substitutions", Count::substitutions},
    {"metres/player/minute", Count::metresRun, Count::openSteps, kPerMinute / 20}};

// Ends a figure's line with its band, if it has one. Returns false if the value lies outside.
bool printBand(const Expectations& expectations, const std::string& name, double value)
{
    const auto band = expectations.bands.find(name);
    const bool inside =
        band == expectations.bands.end() || (value >= band->second.least && value <= band->second.most);
    if (band != expectations.bands.end())
        std::printf("  %g to %g%s", band->second.least, band->second.most, inside ? "" : "  OUTSIDE");
    std::printf("\n");
    return inside;
}

bool printFigure(const Figure& figure, std::span<const Fixture> fixtures,
                 std::span<const MatchCounts> matches, const Expectations& expectations)
{
    const double ratio = ratioOf(matches, figure.numerator, figure.denominator),
                 below = sumOf(matches, figure.denominator);
    double squares = 0, farthest = 0;
    std::uint32_t worstSeed = fixtures.front().seed;
    for (std::size_t i = 0; i < matches.size(); i++)
    {
        const double deviation =
            std::fabs(matches[i][figure.numerator] - ratio * matches[i][figure.denominator]);
        squares += deviation * deviation;
        if (deviation > farthest)
            std::tie(farthest, worstSeed) = std::pair(deviation, fixtures[i].seed);
    }
    std::printf("%-22s %8.2f %6.2f %6u", figure.name, ratio * figure.scale,
                below > 0 ? std::sqrt(squares) / below * figure.scale : 0, worstSeed);
    return printBand(expectations, figure.name, ratio * figure.scale);
}

bool printMedianPass(std::span<const MatchCounts> matches, const Expectations& expectations)
{
    std::array<int, MatchCounts::kLongestPass + 1> upTo{};
    for (const MatchCounts& counts : matches)
        std::ranges::transform(upTo, counts.passLengths, upTo.begin(), std::plus());
    std::partial_sum(upTo.begin(), upTo.end(), upTo.begin());
    const double metres = double(std::ranges::lower_bound(upTo, upTo.back() / 2) - upTo.begin()) + 0.5;
    std::printf("%-22s %8.2f %13s", "median-pass", metres, "");
    return printBand(expectations, "median-pass", metres);
}

} // namespace

std::optional<Expectations> Expectations::read()
{
    Expectations expectations;
    std::ifstream file(kBandsFile);
    if (!file)
        return std::printf("lab league needs %s\n", kBandsFile), std::nullopt;
    int number = 0;
    for (std::string line; std::getline(file, line);)
    {
        const std::vector<std::string> words = Forge::splitWords(line);
        const auto bound = [&](std::size_t word)
        { return words.size() == 3 ? NUMBER_read<double>(words[word]) : std::nullopt; };
        number++;
        if (words.size() == 2 && words[0] == "unused")
            expectations.unused.insert(words[1]);
        else if (const auto least = bound(1), most = bound(2); least && most)
            expectations.bands[words[0]] = {*least, *most};
        else if (!words.empty())
            return std::printf("%s:%d: neither a band nor an unused thing\n", kBandsFile, number),
                   std::nullopt;
    }
    return expectations;
}

double sumOf(std::span<const MatchCounts> matches, Count count)
{
    double sum = 0;
    for (const MatchCounts& counts : matches)
        sum += counts[count];
    return sum;
}

double ratioOf(std::span<const MatchCounts> matches, Count count, Count of)
{
    const double whole = sumOf(matches, of);
    return whole > 0 ? sumOf(matches, count) / whole : 0;
}

bool printFigures(std::span<const Fixture> fixtures, std::span<const MatchCounts> matches,
                  const Expectations& expectations)
{
    std::printf("%-22s %8s %6s %6s  band\n", "figure", "value", "error", "worst");
    bool inBands = printMedianPass(matches, expectations);
    for (const Figure& figure : kFigures)
        inBands &= printFigure(figure, fixtures, matches, expectations);
    return inBands;
}

bool printFaults(std::span<const Fixture> fixtures, std::span<const MatchCounts> matches)
{
    bool sound = true;
    for (std::size_t i = 0; i < matches.size(); i++)
        if (matches[i].fault[0])
        {
            std::printf("FAULT in seed %u, %s: %s\n", fixtures[i].seed, matches[i].fault.data(),
                        fixtures[i].command().c_str());
            sound = false;
        }
    return sound;
}

bool printUse(std::span<const MatchCounts> matches, const Expectations& expectations)
{
    constexpr int kColumns = 4;
    bool complete = true;
    int column = 0;
    for (std::size_t use = 0; use < kUses; use++)
    {
        const std::string& name = useNames()[use];
        int entries = 0;
        for (const MatchCounts& counts : matches)
            entries += counts.use.entries[use];
        if (entries > 0)
            std::printf("%-25s %8.2f%s", name.c_str(), entries / double(matches.size()),
                        ++column % kColumns ? "   " : "\n");
        complete &= entries > 0 || expectations.unused.contains(name);
    }
    std::printf("\n");
    for (std::size_t use = 0; use < kUses; use++)
        if (const std::string& name = useNames()[use];
            !expectations.unused.contains(name) &&
            std::ranges::none_of(matches, [&](const auto& counts) { return counts.use.entries[use] > 0; }))
            std::printf("NEVER USED: %s\n", name.c_str());
    return complete;
}

} // namespace Lab
