// lab match plays a match without a picture and tells what happens. The computer plays both sides.

#include "lab/audio/match_sound.h"
#include "lab/lab.h"
#include "lab/match/headless_match.h"
#include "lab/match/match_check.h"
#include "lab/match/match_log.h"
#include "lab/match/slow_presentation.h"

namespace
{

int show(const Lab::Arguments& arguments)
{
    constexpr int kStepsBetweenHashes = 60, kOneHour = 60 * 60 * 60;
    std::vector<std::string> settings = {"HALF_SECONDS=60"};
    if (arguments.has("--home"))
        settings.push_back("HOME_TEAM=" + arguments.value("--home"));
    if (arguments.has("--away"))
        settings.push_back("AWAY_TEAM=" + arguments.value("--away"));
    std::ranges::copy(arguments.settings(), std::back_inserter(settings));
    const std::uint32_t seed = std::uint32_t(arguments.number("--seed", 1));
    if (arguments.has("--check"))
        return Lab::checkMatches(settings, seed, arguments.number("--seeds", 60)) ? 0 : 1;

    const auto sides = Lab::SideSetup::parse(arguments);
    if (!sides)
        return Lab::kUsageError;
    if (arguments.has("--slow"))
        Lab::installSlowPresentation(seed);
    const auto match = Lab::HeadlessMatch::enter(
        settings, arguments.has("--shown") ? Lab::Presentation::full : Lab::Presentation::none);
    if (!match)
        return 1;
    match->setUpSides(*sides);
    Lab::listenAndTell();
    const std::string wav = arguments.value("--wav");
    const auto sound = wav.empty() ? nullptr : std::make_unique<Lab::MatchSound>(seed);
    match->start(seed);
    Lab::PlanTeller plans;
    const int steps = arguments.number("--steps", kOneHour);
    for (int step = 1; step <= steps && !match->isOver(); step++)
    {
        match->step();
        if (sound)
            sound->step();
        plans.update();
        if (arguments.has("--slow"))
            Lab::pressSkipAtRandom();
        if (arguments.has("--hash") && step % kStepsBetweenHashes == 0)
            Lab::tellHash();
    }
    Lab::tellStatistics();
    return !sound || Lab::saveWav(sound->room().frames(), wav) ? 0 : 1;
}

const Lab::Subject
    kSubject("match", "a match without a picture, told in lines",
             {{"--steps N", "stops after so many steps of 1/60 s"},
              {"--seed N", "the same seed gives the same match"},
              {"--home N", "the home team's id"},
              {"--away N", "the away team's id"},
              Lab::kLevelsOption,
              Lab::kAttacksOption,
              Lab::kMissingOption,
              {"--slow", "cut-scenes, close-ups and replays take 1 to 200 frames each; some are skipped"},
              {"--shown", "with the game's replays and cut-scenes"},
              {"--wav FILE", "writes what is heard of it"},
              {"--hash", "prints the state's hash every 60 steps"},
              {"--check", "plays many matches, plain, with --slow and with --shown, and checks their course"},
              {"--seeds COUNT", "how many matches the check plays"},
              Lab::kSettingsOption},
             show);

} // namespace
