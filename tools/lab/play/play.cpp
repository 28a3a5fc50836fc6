// lab play lets a scripted person play drills and whole matches, by keys and by pad.

#include "lab/expect.h"
#include "lab/lab.h"
#include "lab/play/matches.h"
#include "lab/play/trial.h"
#include "lab/shape/shape_picture.h"

namespace Lab
{
namespace
{

constexpr int kPicturedTrials = 6;

// The steered player's path is blue and the ball's black; each press is named where it was made.
void drawTrial(ShapePicture& picture, const Trial& trial, std::string_view name, bool succeeded)
{
    constexpr float longestStep = 100; // a longer one is a change of player or scene
    const auto draw = [&]
    {
        for (std::size_t i = 1; i < trial.trace.size(); i++)
        {
            const Trial::Trace &before = trial.trace[i - 1], &now = trial.trace[i];
            if (VEC3_length(now.steered - before.steered) < longestStep)
                picture.board().line(picture.at(before.steered), picture.at(now.steered), kBlue, 3);
            if (VEC3_length(now.ball - before.ball) < longestStep)
                picture.board().line(picture.at(before.ball), picture.at(now.ball), kBlack, 1);
            if (const int pressed = now.buttons & ~before.buttons)
            {
                picture.board().dot(picture.at(now.steered), kRed);
                picture.board().text(picture.at(now.steered), BUTTONS_name(std::uint16_t(pressed)), kRed);
            }
        }
    };
    const char* const device = trial.seat.setUp().device == Device::keys ? " by keys" : " by pad";
    picture.addDrawn(std::string(name) + device + (succeeded ? "" : ": fails"), draw);
}

bool expectResponse(std::vector<int> frames)
{
    std::ranges::sort(frames);
    const bool good =
        expectWithin("frames from press to kick, median", float(frames[frames.size() / 2]), 0, 30);
    return expectWithin("frames from press to kick, 95 %", float(frames[frames.size() * 95 / 100]), 0, 60) &&
           good;
}

bool runDrills(Seat& seat, const Arguments& arguments, ShapePicture& picture)
{
    const int trials = std::max(arguments.number("--trials", 40), 1);
    const std::vector<std::string>& chosen = arguments.words();
    std::vector<int> responses;
    bool good = true, found = false;
    int pictured = 0;
    for (const auto drills :
         {attackDrills(), receiveDrills(), defenceDrills(), restartDrills(), steeringDrills()})
        for (const PlayDrill& drill : drills)
        {
            if (!chosen.empty() && std::ranges::find(chosen, drill.name) == chosen.end())
                continue;
            found = true;
            std::string outcomes;
            for (int number = 0; number < trials; number++)
            {
                Trial trial(seat, number);
                const bool succeeded = drill.run(trial);
                outcomes += succeeded ? '+' : '-';
                if (trial.responseFrames)
                    responses.push_back(*trial.responseFrames);
                if (number < kPicturedTrials / std::max(std::ssize(chosen), 1L) &&
                    pictured++ < kPicturedTrials)
                    drawTrial(picture, trial, drill.name, succeeded);
            }
            good &= expectWithin((std::string(drill.name) + ", %").c_str(),
                                 100 * float(std::ranges::count(outcomes, '+')) / float(trials),
                                 drill.leastPercent, 100);
            if (!chosen.empty())
                std::printf("    %s\n", outcomes.c_str());
        }
    if (!responses.empty())
        good &= expectResponse(responses);
    if (!found)
        std::puts("lab play: there is no such drill");
    return good && found;
}

int showPlay(const Arguments& arguments)
{
    const bool drills = !arguments.has("--matches") && !arguments.has("--mash");
    std::vector<std::string> settings = arguments.settings();
    if (drills)
        settings.insert(settings.begin(), {"OFFSIDES_OFF=1", "NEVERENDING_GAME=1"});
    std::unique_ptr<Seat> seat = Seat::enter(settings);
    if (!seat)
        return 1;
    ShapePicture picture(kPicturedTrials);
    const int matches = std::max(arguments.number("--matches", 20), 1);
    bool good = drills                    ? runDrills(*seat, arguments, picture)
                : arguments.has("--mash") ? survivesMashing(*seat, matches)
                                          : playLevels(*seat, matches);
    const bool saved = !arguments.has("--png") || picture.save(arguments.value("--png"));
    seat.reset();
    if (drills && arguments.words().empty())
        good &= replaysTheSame(settings);
    return saved && (good || !arguments.has("--check")) ? 0 : 1;
}

const Subject
    kPlaySubject("play", "a scripted person plays drills and matches, by keys and by pad",
                 {{"DRILL ...", "runs only these drills, and shows the outcome of each trial"},
                  {"--trials N", "how often each drill is run (40)"},
                  {"--png FILE", "draws the first six trials, with the presses on the paths"},
                  {"--matches N", "plays that many matches at each level instead"},
                  {"--mash", "lets four controllers press at random through 20 matches, or --matches"},
                  {"--check", "fails if a figure is outside its limits"},
                  kSettingsOption},
                 showPlay);

} // namespace
} // namespace Lab
