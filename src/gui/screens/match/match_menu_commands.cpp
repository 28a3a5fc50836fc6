// What people choose in the menus over a match: go on, restart, leave, decide a draw. And what these menus
// ask of the match: scores, camera, practice.

#include "db/texts.h"
#include "gui/screens/match/match_menu.h"
#include "gui/screens/match/practice_menu.h"
#include "gui/screens/network/session.h"
#include "input/machines.h"
#include "input/sides.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/modes.h"
#include "match/core/periods.h"
#include "match/line_up/sheet.h"
#include "match/rules/result.h"
#include "match/rules/state.h"
#include "pres/camera/camera.h"
#include "shell/clock.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/bridge/competition_result.h"
#include "tm/bridge/results.h"
#include "tm/control/control.h"
#include "tm/modes/friendly_mode.h"

namespace
{

constexpr int kHighestCameraLevel = 10, kMenuStepsOfLevel = 10; // the menus count levels in tens

bool isChoice(const FeArgs& arguments, const char* name, const char* choice)
{
    const char* const text = FEARGS_getString(arguments, name);
    return text && strcasecmp(text, choice) == 0;
}

// ---- Leaving the menu

void restartMatch(const FeArgs&)
{
    if (GUI::NETWORK_isGameShared())
        return;
    if (TM::CompetitionControl::get().definition().definition == TM::kMatchWithoutSeason)
        MATCH_setTieMode(TieMode::askForDecider);
    FE_resumeMatch();
    BE_exitReason = ExitReason::playAgain;
}

void resumeMatch(const FeArgs& arguments)
{
    if (GUI::NETWORK_passTurn(FE_matchMenu.kind))
        return FE_restartMatchMenu();
    const bool beginsAgain = FE_changePractice(arguments);
    FE_resumeMatch();
    if (beginsAgain)
        BE_exitReason = ExitReason::playAgain;
}

// Whoever quits leaves alone: on the other machines the match goes on.
void quitMatch(const FeArgs& arguments)
{
    if (FE_menuMachine != INPUTSYS_thisMachine)
        return FE_resumeMatch();
    TM::exitSide = FEARGS_getInt(arguments, "exitSide");
    FE_closePauseMenu();
}

// The periods of such a match go on with a golden goal unless a shoot-out takes their place.
void decideDraw(const FeArgs& arguments)
{
    if (isChoice(arguments, "game_draw", "shootout"))
        BESIM_addShootout();
    FE_resumeMatch();
}

void leaveFinalScreen(const FeArgs& arguments)
{
    if (isChoice(arguments, "game_final", "replaymatch"))
    {
        if (!GUI::NETWORK_isGameShared())
            TM::recordBeforePlayingAgain();
        return restartMatch(arguments);
    }
    if (!isChoice(arguments, "game_final", "continue"))
        return;
    BE_exitReason = ExitReason::matchOver;
    FE_resumeMatch();
}

// How a draw goes on. The periods are laid out anew for it.
void setExtraTime(const FeArgs& arguments)
{
    constexpr TieMode kModes[] = {TieMode::extraTime, TieMode::silverGoal, TieMode::goldenGoal};
    const int format = FEARGS_getIntOr(arguments, "overtimeformat", -1);
    if (format >= 0 && format < int(std::size(kModes)))
    {
        MATCH_setTieMode(kModes[format]);
        BESIM_setMatchLength();
    }
    else if (format == std::ssize(kModes))
        BESIM_addShootout();
}

// ---- The camera

// By their places in a menu of five cameras. The options screen offers all styles and changes the setting
// itself, without this command.
constexpr CameraStyle kStylesInMenu[] = {CameraStyle::tele, CameraStyle::action, CameraStyle::endToEnd,
                                         CameraStyle::broadcast, CameraStyle::side};

void setCamera(const FeArgs& arguments)
{
    const auto choice = std::size_t(FEARGS_getIntOr(arguments, "game_camera", -1));
    if (choice >= std::size(kStylesInMenu) || FE_menuMachine != INPUTSYS_thisMachine)
        return;
    const auto levelOf = [&](const char* name)
    { return std::clamp(FEARGS_getInt(arguments, name) / kMenuStepsOfLevel, 0, kHighestCameraLevel); };
    VAR_setint("OPTIONS/CAMERA", int(kStylesInMenu[choice]));
    VAR_setint("OPTIONS/CAMERA_HEIGHT", levelOf("height"));
    VAR_setint("OPTIONS/CAMERA_ZOOM", levelOf("zoom"));
    CAMERA_applyOptions();
}

void addCamera(FeReply& reply)
{
    constexpr int kMenuPlaces[] = {0, 3, 2, 0, 0, 1, 0, 0, 0, 0, 0, 0}; // by style
    const std::optional<CameraStyle> style = CAMERA_getStyle();
    const auto place = style ? std::size_t(*style) : std::size(kMenuPlaces);
    FEREPLY_addInt(reply, "game_camera", place < std::size(kMenuPlaces) ? kMenuPlaces[place] : 0);
    FEREPLY_addInt(reply, "camera_height", style ? CAMERA_getStyleLevelB(*style) * kMenuStepsOfLevel : 0);
    FEREPLY_addInt(reply, "camera_zoom", style ? CAMERA_getStyleLevelA(*style) * kMenuStepsOfLevel : 0);
}

// ---- What the screens show

// 1 or 2 in a tie over two legs, 0 in any other match.
int legOfTie()
{
    constexpr int kSecondLeg = 1;
    const int leg = VAR_getint("OPTIONS/LEG");
    return TM::CompetitionControl::get().hasSeason() && leg <= kSecondLeg ? leg + 1 : 0;
}

// Tells whether a leg was left early. Whoever does that loses the tie, and the other leg isn't played any
// more.
bool isTieGivenUp()
{
    return legOfTie() > 0 && BE_exitReason == ExitReason::frontEnd;
}

// Tells whether the next period is a shoot-out.
bool doesShootoutFollow()
{
    const MatchState& state = match().state;
    return state.nextPeriod < kPeriods && state.periods[state.nextPeriod].kind == PeriodKind::shootout;
}

// Returns the side that leads over both legs, or kNeitherTeam.
int winnerOfTie()
{
    if (isTieGivenUp())
        return 1 - TM::exitSide;
    const auto [home, away] = RULES_getTieScores();
    return home == away ? kNeitherTeam : int(away > home);
}

FeReply answerPauseTitle(const FeArgs&)
{
    const TeamSheet &home = TEAMSHEET_get(0), &away = TEAMSHEET_get(1);
    FeReply reply;
    FEREPLY_addString(reply, "home_name", home.name5);
    FEREPLY_addString(reply, "away_name", away.name5);
    FEREPLY_addString(reply, "home_full_name", home.name15);
    FEREPLY_addString(reply, "away_full_name", away.name15);
    const bool onlyPenalties = match().state.matchMode == MatchMode::shootoutOnly;
    const std::array goals = onlyPenalties    ? match().shootout.goals
                             : isTieGivenUp() ? TM::goalsAfterForfeit(TM::exitSide)
                                              : RULES_getGoalsInPlay();
    FEREPLY_addInt(reply, "home_score", goals[0]);
    FEREPLY_addInt(reply, "away_score", goals[1]);
    if (match().statistics.shootoutKicks.count > 0 && !onlyPenalties)
    {
        FEREPLY_addInt(reply, "home_penalties", match().shootout.goals[0]);
        FEREPLY_addInt(reply, "away_penalties", match().shootout.goals[1]);
    }
    FEREPLY_addInt(reply, "period", match().state.clock.period);
    FEREPLY_addBool(reply, "shootout_follows", doesShootoutFollow());
    FEREPLY_addInt(reply, "match_leg", legOfTie());
    FEREPLY_addBool(reply, "tie_given_up", isTieGivenUp());
    if (legOfTie() == 2 || isTieGivenUp())
        FEREPLY_addInt(reply, "tie_winner", winnerOfTie());
    if (legOfTie() == 2)
    {
        FEREPLY_addInt(reply, "home_first_leg", home.firstLegGoals);
        FEREPLY_addInt(reply, "away_first_leg", away.firstLegGoals);
    }
    addCamera(reply);
    FE_addPractice(reply);
    return reply;
}

// The kinds of screens between which the movies choose, as "quor_get_game_mode" numbers them.
enum class ScreenFamily
{
    frontEnd = 10,
    championship = 11,
    tournament = 12,
    pause = 20,
    practice = 21,
    draw = 22,
    fullTime = 24,
    fullTimeOfCompetition = 25,
    periodBreak = 26,
    shootoutOrder = 30,
    link = 40
};

bool isUsersCompetition()
{
    const CompetitionMode mode = TM::CompetitionControl::get().mode();
    return mode == CompetitionMode::custom || mode == CompetitionMode::quor;
}

ScreenFamily TMFE_getBackEndMode()
{
    switch (FE_matchMenu.kind)
    {
    case MatchScreen::pause:
    case MatchScreen::padMissing:
        return VAR_getint("PRACTICE_MODE") ? ScreenFamily::practice : ScreenFamily::pause;
    case MatchScreen::periodBreak:
        return ScreenFamily::periodBreak;
    case MatchScreen::draw:
        return ScreenFamily::draw;
    case MatchScreen::fullTime:
        return isUsersCompetition() ? ScreenFamily::fullTimeOfCompetition : ScreenFamily::fullTime;
    case MatchScreen::disconnected:
    case MatchScreen::outOfSync:
        return ScreenFamily::link;
    case MatchScreen::shootoutOrder:
        return ScreenFamily::shootoutOrder;
    default:
        return ScreenFamily::pause;
    }
}

ScreenFamily TMFE_frontEndGameMode()
{
    switch (TM::CompetitionControl::get().mode())
    {
    case CompetitionMode::custom:
        return ScreenFamily::tournament;
    case CompetitionMode::quor:
        return ScreenFamily::championship;
    default:
        return ScreenFamily::frontEnd;
    }
}

FeReply answerGameMode(const FeArgs&)
{
    static bool introductionDue = true; // the answer to the first call is always 0
    const ScreenFamily family = FE_inFrontEnd ? TMFE_frontEndGameMode() : TMFE_getBackEndMode();
    return FEREPLY_withInt("currentGameMode", std::exchange(introductionDue, false) ? 0 : int(family));
}

FeReply answerPauseController(const FeArgs&)
{
    return FEREPLY_withInt("ControllerThatPaused", FE_matchMenu.controller);
}

// Returns the number of the controller whose loss has paused the match, or 0 once it is back.
int findMissingController()
{
    const int number = FE_matchMenu.pulledController;
    return number > 0 && INPUTSYS_ismissing(FE_menuMachine * kPadsOfMachine + number - 1) ? number : 0;
}

FeReply answerPulledController(const FeArgs&)
{
    constexpr TextId kUnplugged{90000001};
    const int controller = findMissingController();
    FeReply reply;
    // The first controller is the keyboard, so all menus call the second one "Pad 1".
    if (controller > 0)
        FEREPLY_addString(reply, "txt", FEFMT_langIntInt(kUnplugged, 0, controller - 1));
    FEREPLY_addInt(reply, "pulled_controller_num", controller);
    return reply;
}

// Returns the side that people lead, if the computer leads the other one in a competition: then they may not
// change that one. Otherwise returns kNeitherTeam.
int onlySideOfPeople()
{
    const auto isOfPeople = [](int side)
    { return MATCH_hooks.competition.isUserTeam(TEAMSHEET_get(side).teamId); };
    if (!MATCH_hooks.isPartOfSeason() || isOfPeople(0) == isOfPeople(1))
        return kNeitherTeam;
    return isOfPeople(1);
}

FeReply answerCompetitionMode(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addInt(reply, "global_mode", int(TM::CompetitionControl::get().mode()));
    FEREPLY_addInt(reply, "linked", MATCH_hooks.link.isActive());
    FEREPLY_addInt(reply, "peoplesSide", onlySideOfPeople());
    FEREPLY_addBool(reply, "onlyShootout", match().state.matchMode == MatchMode::shootoutOnly);
    return reply;
}

const DataHandler kPulledController("get_unplugged_controller_string", answerPulledController);
const DataHandler kPulledNumber("get_unplugged_controller", [](const FeArgs&)
                                { return FeReply(std::to_string(findMissingController())); });
const DataHandler kResumeCheck("game_resume_check_unplug",
                               [](const FeArgs&) { return FEREPLY_withInt("worked", 1); });
// For commands that do nothing while no menu is open over a match.
template<void (*run)(const FeArgs&)>
void inMenu(const FeArgs& arguments)
{
    if (FE_matchMenu.isOpen)
        run(arguments);
}

const CommandHandler kResume("game_resume", inMenu<resumeMatch>);
const CommandHandler kRestart("game_restart", inMenu<restartMatch>);
const CommandHandler kQuit("game_quit", inMenu<quitMatch>);
const CommandHandler kDraw("game_draw", inMenu<decideDraw>);
const CommandHandler kExtraTime("quor_game_set_overtime", inMenu<setExtraTime>);
const CommandHandler kFinal("game_final", inMenu<leaveFinalScreen>);
const CommandHandler kCamera("game_camera", setCamera);
const CommandHandler kForgetController("reset_pause_controller",
                                       [](const FeArgs&) { FE_matchMenu.controller = -1; });
const DataHandler kPauseTitle("data_pause_title", answerPauseTitle);
const DataHandler kGameMode("quor_get_game_mode", answerGameMode);
const DataHandler kPauseController("get_pause_controller", answerPauseController);
const DataHandler kIsPaused("quor_is_in_pause_menu", [](const FeArgs&)
                            { return FEREPLY_withInt("inPauseMenu", FE_matchMenu.isOpen); });
const DataHandler kCompetitionMode("data_ingame_mode", answerCompetitionMode);

} // namespace
