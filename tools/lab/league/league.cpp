// lab league: plays many matches between computer sides and compares their figures with real football.

#include "forge/text/words.h"
#include "lab/lab.h"
#include "lab/league/counts.h"
#include "shell/clock.h"
#include "system/number.h"
#include "system/print.h"

#include <fstream>
#include <numeric>
#include <sys/mman.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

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
    {"home-goals%", Count::homeGoals, Count::goals, kPercent},
    {"goals-at-+z%", Count::goalsAtPositiveEnd, Count::goals, kPercent},
    {"crosses-from-+x%", Count::crossesFromNearWing, Count::crosses, kPercent},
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

struct Band
{
    double least = 0, most = 0;
};
using Bands = std::map<std::string, Band>;

Bands readBands()
{
    Bands bands;
    std::ifstream file(kBandsFile);
    for (std::string line; std::getline(file, line);)
        if (const auto words = Forge::splitWords(line); words.size() == 3)
            bands[words[0]] = {NUMBER_read<double>(words[1]).value_or(0),
                               NUMBER_read<double>(words[2]).value_or(0)};
    return bands;
}

// Each match runs in a process of its own, so that a crash or a hang costs only that match.
std::vector<MatchCounts> playMatches(const std::vector<std::string>& settings, int firstSeed, int count,
                                     int jobs)
{
    constexpr unsigned kLongestSeconds = 240;
    const std::size_t bytes = std::size_t(count) * sizeof(MatchCounts);
    auto* const shared = static_cast<MatchCounts*>(
        mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    std::fflush(stdout);
    for (int i = 0; i < count; i++)
    {
        if (i >= jobs)
            wait(nullptr);
        std::ranges::copy("the process crashed or hung", shared[i].fault.begin());
        if (fork() == 0)
        {
            alarm(kLongestSeconds);
            PRINT_enablechannel(PrintChannel::general, false);
            shared[i] = countMatch(settings, std::uint32_t(firstSeed + i));
            _exit(0);
        }
    }
    while (wait(nullptr) > 0)
        continue;
    const std::vector<MatchCounts> results(shared, shared + count);
    munmap(shared, bytes);
    return results;
}

// Ends a figure's line with its band, if it has one. Returns false if the value lies outside.
bool printBand(const Bands& bands, const std::string& name, double value)
{
    const auto band = bands.find(name);
    const bool inside = band == bands.end() || (value >= band->second.least && value <= band->second.most);
    if (band != bands.end())
        std::printf("  %g to %g%s", band->second.least, band->second.most, inside ? "" : "  OUTSIDE");
    std::printf("\n");
    return inside;
}

bool printFigure(const Figure& figure, const std::vector<MatchCounts>& matches, int firstSeed,
                 const Bands& bands)
{
    double above = 0, below = 0, squares = 0, worst = 0;
    for (const MatchCounts& counts : matches)
    {
        above += counts[figure.numerator];
        below += counts[figure.denominator];
    }
    const double ratio = below > 0 ? above / below : 0;
    int worstSeed = firstSeed;
    for (int seed = firstSeed; const MatchCounts& counts : matches)
    {
        const double deviation = std::fabs(counts[figure.numerator] - ratio * counts[figure.denominator]);
        squares += deviation * deviation;
        if (deviation > worst)
            std::tie(worst, worstSeed) = std::pair(deviation, seed);
        seed++;
    }
    std::printf("%-22s %8.2f %6.2f %6d", figure.name, ratio * figure.scale,
                below > 0 ? std::sqrt(squares) / below * figure.scale : 0, worstSeed);
    return printBand(bands, figure.name, ratio * figure.scale);
}

bool printMedianPass(const std::vector<MatchCounts>& matches, const Bands& bands)
{
    std::array<int, MatchCounts::kLongestPass + 1> upTo{};
    for (const MatchCounts& counts : matches)
        std::ranges::transform(upTo, counts.passLengths, upTo.begin(), std::plus());
    std::partial_sum(upTo.begin(), upTo.end(), upTo.begin());
    const double metres = double(std::ranges::lower_bound(upTo, upTo.back() / 2) - upTo.begin()) + 0.5;
    std::printf("%-22s %8.2f %13s", "median-pass", metres, "");
    return printBand(bands, "median-pass", metres);
}

int showLeague(const Arguments& arguments)
{
    const int firstSeed = arguments.number("--seed", 1), count = arguments.number("--matches", 400);
    const int jobs = arguments.number("--jobs", int(std::thread::hardware_concurrency()));
    const Bands bands = readBands();
    if (count < 1 || jobs < 1 || (arguments.has("--check") && bands.empty()))
        return std::printf("lab league needs a match, a job and, for --check, %s\n", kBandsFile), kUsageError;
    std::vector<std::string> settings = arguments.settings();
    for (const auto& [option, setting] : {std::pair("--home", "HOME_TEAM="), {"--away", "AWAY_TEAM="}})
        if (arguments.has(option))
            settings.push_back(setting + arguments.value(option));

    const std::vector<MatchCounts> matches = playMatches(settings, firstSeed, count, jobs);
    std::printf("%-22s %8s %6s %6s  band\n", "figure", "value", "error", "worst");
    bool inBands = printMedianPass(matches, bands), sound = true;
    for (const Figure& figure : kFigures)
        inBands &= printFigure(figure, matches, firstSeed, bands);
    for (int i = 0; i < count; i++)
        if (matches[i].fault[0])
        {
            std::printf("FAULT in seed %d, %s\n", firstSeed + i, matches[i].fault.data());
            sound = false;
        }
    return sound && (inBands || !arguments.has("--check")) ? 0 : 1;
}

const Subject kSubject("league",
                       "many matches between computer sides, in figures; fails if one stalls or crashes",
                       {{"--matches N", "how many (400)"},
                        {"--seed N", "of the first match (1)"},
                        {"--home TEAM", "the home side's id"},
                        {"--away TEAM", "the away side's id"},
                        {"--jobs N", "matches played at once; one for each processor otherwise"},
                        {"--check", "also fails if a figure lies outside its band"},
                        kSettingsOption},
                       showLeague);

} // namespace
} // namespace Lab
