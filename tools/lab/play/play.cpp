// lab play lets a scripted person play drills and whole matches, by keys and by pad.

#include "lab/choice.h"
#include "lab/expect.h"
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

std::vector<PlayDrill> chooseDrills(const std::vector<std::string>& names)
{
    std::vector<PlayDrill> drills;
    for (const auto more : {attackDrills(), receiveDrills(), wonBallDrills(), defenceDrills(),
                            restartDrills(), steeringDrills()})
        drills.insert(drills.end(), more.begin(), more.end());
    return chooseByName(std::move(drills), &PlayDrill::name, names);
}

bool runDrills(Seat& seat, const std::vector<PlayDrill>& drills, const Arguments& arguments,
               ShapePicture& picture)
{
    const int trials = arguments.number("--trials", 40);
    const std::size_t named = arguments.words().size();
    std::vector<int> responses;
    bool good = true;
    int pictured = 0;
    for (const PlayDrill& drill : drills)
    {
        std::string outcomes;
        for (int number = 0; number < trials; number++)
        {
            Trial trial(seat, number);
            const bool succeeded = drill.run(trial);
            outcomes += succeeded ? '+' : '-';
            if (trial.responseFrames)
                responses.push_back(*trial.responseFrames);
            if (number < kPicturedTrials / std::max(int(named), 1) && pictured++ < kPicturedTrials)
                drawTrial(picture, trial, drill.name, succeeded);
        }
        good &= expectWithin((std::string(drill.name) + ", %").c_str(),
                             100 * float(std::ranges::count(outcomes, '+')) / float(trials),
                             drill.leastPercent, 100);
        if (named > 0)
            std::printf("    %s\n", outcomes.c_str());
    }
    if (!responses.empty())
        good &= expectResponse(responses);
    return good;
}

int showPlay(const Arguments& arguments)
{
    const bool playsDrills = !arguments.has("--matches") && !arguments.has("--mash");
    const std::vector<PlayDrill> drills = chooseDrills(arguments.words());
    std::vector<std::string> settings = arguments.settings();
    if (playsDrills)
        settings.insert(settings.begin(), {"OFFSIDES_OFF=1", "NEVERENDING_GAME=1"});
    std::unique_ptr<Seat> seat = Seat::enter(settings);
    if (!seat)
        return 1;
    ShapePicture picture(kPicturedTrials);
    const int matches = arguments.number("--matches", 20);
    bool good = playsDrills               ? runDrills(*seat, drills, arguments, picture)
                : arguments.has("--mash") ? survivesMashing(*seat, matches)
                                          : playLevels(*seat, matches);
    const bool saved = !arguments.has("--png") || picture.save(arguments.value("--png"));
    seat.reset();
    if (playsDrills && arguments.words().empty())
        good &= replaysTheSame(settings);
    return saved && (good || !arguments.has("--check")) ? 0 : 1;
}

const Subject
    kPlaySubject("play", "a scripted person plays drills and matches, by keys and by pad",
                 {{"DRILL ...", "runs only these drills, and shows the outcome of each trial"},
                  {"--trials COUNT", "how often each drill is run (40)"},
                  {"--png FILE", "draws the first six trials, with the presses on the paths"},
                  {"--matches COUNT", "plays that many matches at each level instead"},
                  {"--mash", "lets four controllers press at random through 20 matches, or --matches"},
                  {"--check", "fails if a figure is outside its limits"},
                  kSettingsOption},
                 showPlay);

} // namespace
} // namespace Lab
