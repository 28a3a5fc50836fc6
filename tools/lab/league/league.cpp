// lab league: plays many matches between computer sides and compares their figures with real football.

#include "lab/lab.h"
#include "lab/league/checks.h"
#include "lab/league/sides.h"

#include <thread>

namespace Lab
{
namespace
{

std::vector<Fixture> fixturesFor(const Arguments& arguments, const SideSetup& sides)
{
    std::vector<std::string> settings = arguments.settings();
    for (const auto& [option, setting] : {std::pair("--home", "HOME_TEAM="), {"--away", "AWAY_TEAM="}})
        if (arguments.has(option))
            settings.push_back(setting + arguments.value(option));
    const int firstSeed = arguments.number("--seed", 1);
    std::vector<Fixture> fixtures(std::size_t(arguments.number("--matches", 400)));
    for (std::size_t i = 0; i < fixtures.size(); i++)
        fixtures[i] = {.settings = settings,
                       .seed = std::uint32_t(firstSeed) + std::uint32_t(i),
                       .sides = sides,
                       .presentation = arguments.has("--shown") ? Presentation::full : Presentation::none};
    const auto namesSide = [](const std::string& setting)
    { return setting.starts_with("HOME_TEAM=") || setting.starts_with("AWAY_TEAM="); };
    if (std::ranges::any_of(settings, namesSide))
        return fixtures;
    const std::vector<int> all = sidesByRank();
    for (Fixture& fixture : fixtures)
        drawSides(fixture.settings, all, fixture.seed);
    return fixtures;
}

int showLeague(const Arguments& arguments)
{
    const int jobs = std::max(1, arguments.number("--jobs", int(std::thread::hardware_concurrency())));
    const auto sides = SideSetup::parse(arguments);
    const auto expectations = Expectations::read();
    if (!sides || !expectations)
        return kUsageError;
    const std::vector<Fixture> fixtures = fixturesFor(arguments, *sides);
    const std::vector<MatchCounts> matches = countMatches(fixtures, jobs);
    const bool inBands = printFigures(fixtures, matches, *expectations);
    std::printf("To watch a match: %s\n", fixtures.front().command().c_str());
    bool good = printFaults(fixtures, matches);
    if (arguments.has("--use"))
        printUse(matches, *expectations);
    if (arguments.has("--png"))
        good &= drawMaps(arguments.value("--png"), matches);
    if (arguments.has("--check"))
        good &= inBands & checkLeague(fixtures, matches, jobs, *expectations);
    return good ? 0 : 1;
}

const Subject
    kSubject("league", "many matches between computer sides, in figures; fails if one stalls or crashes",
             {{"--matches COUNT", "how many (400)"},
              {"--seed N", "of the first match (1)"},
              {"--home TEAM", "the home side's id; without either, each match draws both sides"},
              {"--away TEAM", "the away side's id"},
              kLevelsOption,
              kAttacksOption,
              kMissingOption,
              {"--jobs COUNT", "matches played at once; one for each processor otherwise"},
              {"--png FILE", "where to draw maps of the touches, passes, shots and goals"},
              {"--shown", "with the game's replays and cut-scenes"},
              {"--use", "also prints how often each task, kind of option and family of moves occurs"},
              {"--check", "plays more matches, and fails if anything is not as it should be"},
              kSettingsOption},
             showLeague);

} // namespace
} // namespace Lab
