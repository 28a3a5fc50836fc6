// Leaves every kind of restart waiting for a person, and reads what the HUD tells him, or draws it.

#include "db/database.h"
#include "lab/expect.h"
#include "lab/hud/hud_check.h"
#include "lab/hud/popup_stage.h"
#include "lab/play/trial.h"
#include "lab/view/shown_match.h"
#include "pres/hud/hud.h"
#include "pres/popups/popups.h"
#include "render/frame/renderer.h"

#include <set>

namespace Lab
{
namespace
{

constexpr std::string_view kLanguages[] = {"eng", "ger"};

struct HintedRestart
{
    std::string_view drill; // none for a shoot-out, in which he kicks and keeps in turn
    std::size_t hints;      // how many lines follow each other until the ball is played
};
constexpr HintedRestart kHintedRestarts[] = {
    {"kick-off", 1},        {"throw-in", 1},         {"goal-kick", 1},
    {"short-free-kick", 1}, {"direct-free-kick", 3}, {"corner", 3},
    {"penalty", 1},         {"penalty-save", 1},     {"", 2}};

void watchShootout(Seat& seat, int number)
{
    constexpr int kTwoKicks = 4000; // steps
    seat.start({.device = Device(number % 2), .period = kPeriodAfterExtraTime});
    for (int step = 0; step < kTwoKicks; step++)
        seat.step({});
}

// Lets the restart wait until the match takes it without the person. Returns all that the HUD said meanwhile.
// The functions are called after each step, and when a hint is new.
std::set<std::string> collectHints(Seat& seat, std::string_view drillName, int number,
                                   const std::function<void()>& onStep = {},
                                   const std::function<void()>& onHint = {})
{
    std::set<std::string> hints;
    seat.observer = [&]
    {
        if (onStep)
            onStep();
        if (const std::string hint = HUD_findRestartHint();
            hints.insert(hint).second && !hint.empty() && onHint)
            onHint();
    };
    if (drillName.empty())
        watchShootout(seat, number);
    for (const PlayDrill& drill : restartDrills())
        if (drill.name == drillName)
        {
            Trial trial(seat, number);
            hints.clear();
            drill.run(trial);
        }
    seat.observer = {};
    hints.erase("");
    return hints;
}

constexpr int kIdleByKeys = 4, kIdleByPad = 9; // numbers of trials in which nothing is pressed

} // namespace

bool drawHints(const std::vector<std::string>& settings, const std::string& file)
{
    const std::unique_ptr<Seat> seat = Seat::enter(settings);
    const auto shown = seat ? ShownMatch::show() : nullptr;
    if (!shown)
        return false;
    constexpr int kColumns = 4, kStepsToArrive = 30;
    const int width = SGR_getScreenWidth(), height = SGR_getScreenHeight();
    Forge::Picture sheet{kColumns * width, 0, {}};
    int tile = 0;
    PopupStage popups;
    const auto draw = [&]
    {
        // This picture is thrown away: the free kick's large ball is one picture late, and popups look for
        // the taker in the last one.
        shown->picture();
        // Many restarts are set up while a popup tells of a substitution.
        POPUP_reset();
        POPUP_enqueue(Popup::playerOff, {0, match().teams[0].players[8]->id});
        popups.step(kStepsToArrive);
        if (tile % kColumns == 0)
            sheet.height += height;
        sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
        Forge::pastePicture(sheet, shown->picture(), tile % kColumns * width, sheet.height - height);
        tile++;
    };
    for (const int number : {kIdleByKeys, kIdleByPad})
        for (const HintedRestart& restart : kHintedRestarts)
            collectHints(
                *seat, restart.drill, number, [&] { shown->takeStep(); }, draw);
    return tile > 0 && Forge::writePicture(sheet, file);
}

bool checkHints(const std::vector<std::string>& settings)
{
    const std::unique_ptr<Seat> seat = Seat::enter(settings);
    if (!seat)
        return false;
    int missing = 0;
    for (const std::string_view language : kLanguages)
    {
        DB::SetLanguageDatabase("data/cmn/fe/" + std::string(language) + ".db");
        for (const HintedRestart& restart : kHintedRestarts)
            for (const int number : {kIdleByKeys, kIdleByPad})
            {
                const std::set<std::string> hints = collectHints(*seat, restart.drill, number);
                missing += hints.size() < restart.hints;
                std::printf("  %s, %s:\n", restart.drill.empty() ? "shoot-out" : restart.drill.data(),
                            number == kIdleByKeys ? "keys" : "pad");
                for (const std::string& hint : hints)
                    std::printf("    %s\n", hint.c_str());
            }
    }
    return expectWithin("  restarts that wait for a person without telling him how to play them",
                        float(missing), 0, 0);
}

} // namespace Lab
