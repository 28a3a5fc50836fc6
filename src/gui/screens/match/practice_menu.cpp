#include "gui/screens/match/practice_menu.h"

#include "match/core/hooks.h"
#include "match/core/modes.h"
#include "match/flow/screens.h"
#include "shell/requests/arguments.h"
#include "system/settings.h"

namespace
{

// Of a side, with the goalkeeper. Those who practise need somebody to kick off.
constexpr int kMostPlayers = 11, kFewestOpponents = 1, kFewestWhoPractise = 2;
constexpr int kAreas = int(PracticeMode::lastFreeKick) - int(PracticeMode::firstFreeKick) + 1;

// The drills by the numbers that the menu gets, and by the labels that it sends back.
enum Drill
{
    freePlay,
    corners,
    freeKicks,
    setPlays
};
constexpr std::string_view kDrillLabels[] = {"$9831", "$10976", "$10977", "$12077"};
constexpr std::string_view kFromTheRight = "$12416";

struct PracticeChoice
{
    Drill drill = freePlay;
    int otherSide = 0; // of a corner
    int area = 1;      // of a free kick, from 1
};

PracticeChoice describePractice(PracticeMode mode)
{
    if (PRACTICE_isCorner(mode))
        return {corners, mode == PracticeMode::rightCorner};
    if (PRACTICE_isSetPlay(mode))
        return {setPlays, 0, int(mode) - int(PracticeMode::firstSetPlay) + 1};
    if (PRACTICE_isFreeKick(mode))
        return {freeKicks, 0, int(mode) - int(PracticeMode::firstFreeKick) + 1};
    return {};
}

// Empty for a drill or an area that doesn't exist.
std::optional<PracticeMode> chosenMode(const FeArgs& arguments)
{
    const auto drill = std::ranges::find(kDrillLabels, FEARGS_getText(arguments, "mode"));
    const int area = FEARGS_getInt(arguments, "location2") - 1;
    const bool areaExists = area >= 0 && area < kAreas;
    switch (drill - std::begin(kDrillLabels))
    {
    case freePlay:
        return PracticeMode::freePlay;
    case corners:
        return FEARGS_getText(arguments, "location") == kFromTheRight ? PracticeMode::rightCorner
                                                                      : PracticeMode::leftCorner;
    case freeKicks:
        return areaExists ? std::optional(PracticeMode(int(PracticeMode::firstFreeKick) + area))
                          : std::nullopt;
    case setPlays:
        return areaExists ? std::optional(PracticeMode(int(PracticeMode::firstSetPlay) + area))
                          : std::nullopt;
    default:
        return {};
    }
}

void setPlayers(std::string_view setting, int count, int fewest)
{
    if (count >= fewest && count <= kMostPlayers)
        VAR_setint(setting, count - 1);
}

} // namespace

void FE_addPractice(FeReply& reply)
{
    const PracticeChoice practice = describePractice(PracticeMode(VAR_getint("PRACTICE_MODE")));
    FEREPLY_addInt(reply, "practice_mode", practice.drill);
    FEREPLY_addInt(reply, "practice_user_count", VAR_getint("PRACTICE_PLAYERS") + 1);
    FEREPLY_addInt(reply, "practice_cpu_count", VAR_getint("PRACTICE_PLAYERS_CPU") + 1);
    FEREPLY_addInt(reply, "practice_location", practice.otherSide);
    FEREPLY_addInt(reply, "practice_location2", practice.area);
}

bool FE_changePractice(const FeArgs& arguments)
{
    if (!VAR_getint("PRACTICE_MODE") || !FEARGS_getInt(arguments, "has_changed"))
        return false;
    MATCH_hooks.cutScenes.stop(); // the introduction, which repeats behind the first menu
    setPlayers("PRACTICE_PLAYERS", FEARGS_getInt(arguments, "user_count"), kFewestWhoPractise);
    setPlayers("PRACTICE_PLAYERS_CPU", FEARGS_getInt(arguments, "cpu_count"), kFewestOpponents);
    if (const auto mode = chosenMode(arguments))
        VAR_setint("PRACTICE_MODE", int(*mode));
    VAR_setint("PRACTICEMODEFIRSTTIME", int(PracticeVisit::running));
    return true;
}
