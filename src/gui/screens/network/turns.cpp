// Who has the menus that linked machines share. Each machine sees the same screens, but only one at a time
// has the keys and the pointer; the others read whose turn it is.

#include "comm/control.h"
#include "comm/lobby/lobby_match.h"
#include "db/texts.h"
#include "gui/host/pad_input.h"
#include "gui/screens/match/match_menu.h"
#include "gui/screens/network/session.h"
#include "gui/screens/online/front_end_state.h"
#include "gui/screens/online/match_making.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "input/sides.h"
#include "kiv/host/player.h"
#include "match/core/hash.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/flow/online.h"
#include "pres/hud/button_names.h"
#include "shell/clock.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/settings.h"

namespace GUI
{
namespace
{

bool isOnSide(int machine, InputSide side)
{
    for (int pad = 0; pad < kPadsOfMachine; ++pad)
        if (INPUTSYS_getside(machine, pad) == side)
            return true;
    return false;
}

// Returns the machine that chooses for that side: the first one whose people all play for it, or else one
// with somebody on it. If people of both sides share machines, the visitors' is another one than the home
// side's where that is possible. A side without people is the host's.
int machineOf(InputSide side)
{
    enum Claim
    {
        nobody,
        someOfHomesMachine,
        some,
        all
    };
    const auto claimOf = [&](int machine)
    {
        return !isOnSide(machine, side)                                           ? nobody
               : INPUTSYS_getcommonside(machine) == side                          ? all
               : side == InputSide::away && machine == machineOf(InputSide::home) ? someOfHomesMachine
                                                                                  : some;
    };
    int chosen = Comm::kHostId;
    for (int machine = 0; machine < kMachines; ++machine)
        if (claimOf(machine) > claimOf(chosen))
            chosen = machine;
    return chosen;
}

// In a match that counts, people at one machine play together. Otherwise one of them could join the
// opponent's team and play against it.
void keepMachinesTogether()
{
    if (!NETWORK_isGameShared() || !NETWORK_isReported())
        return;
    for (int machine = 0; machine < kMachines; ++machine)
    {
        InputSide first = InputSide::none;
        for (int pad = 0; pad < kPadsOfMachine; ++pad)
            if (const InputSide side = INPUTSYS_getside(machine, pad); first == InputSide::none)
                first = side;
            else if (side != first)
                INPUTSYS_assignside(machine, InputSide::none, pad);
    }
}

// ---- A break in the match: home changes its team first, then away

bool takesTurns(MatchScreen screen)
{
    return screen == MatchScreen::periodBreak || screen == MatchScreen::shootoutOrder;
}

// ---- What the others read

enum class Notice
{
    none,
    strip, // in place of the hints
    cover  // over the whole menu
};

Notice noticeNow()
{
    if (!NETWORK_isGameShared() || FE_menuMachine == INPUTSYS_thisMachine ||
        !COMM_control(COMM_MSG_ISCONNECTED) || !(FE_inFrontEnd || FE_matchMenu.isOpen))
        return Notice::none;
    if (FE_inFrontEnd || VAR_getint("ONLINE_ALWAYS_SHOW_PAUSE"))
        return Notice::strip;
    // Whoever plays against them doesn't see their plans.
    const InputSide own = INPUTSYS_getcommonside(INPUTSYS_thisMachine);
    return own != InputSide::none && own == INPUTSYS_getcommonside(FE_menuMachine) ? Notice::strip
                                                                                   : Notice::cover;
}

FeReply answerTurn(const FeArgs&)
{
    constexpr TextId kChooses{90001670}, kChooseSides{90001677}, kHasPaused{90001671}, kChangesTeam{90001672},
        kHowToLeave{90001673}, kHowToGiveUp{90001680}, kSeconds{90001679};
    const Notice notice = noticeNow();
    const TextId text = FE_choosingSides                ? kChooseSides // which all do at once
                        : FE_inFrontEnd                 ? kChooses
                        : takesTurns(FE_matchMenu.kind) ? kChangesTeam
                                                        : kHasPaused;
    const int seconds = FE_inFrontEnd || !NETWORK_isGameShared() ? 0 : FLOW_getOnlineMessageSeconds();
    FeReply reply;
    FEREPLY_addInt(reply, "turnNotice", int(notice));
    FEREPLY_addPlainText(reply, "turnText",
                         notice == Notice::none ? std::string()
                                                : FEFMT_lang(text, NETWORK_nameOf(FE_menuMachine)));
    const TextId hint = !FE_inFrontEnd && NETWORK_isReported() ? kHowToGiveUp : kHowToLeave;
    const std::string button = HUD_nameButtonInUse(Button::start);
    FEREPLY_addString(reply, "turnHint",
                      notice == Notice::none ? std::string() : FEFMT_lang(hint, std::string_view(button)));
    FEREPLY_addString(reply, "turnSeconds", seconds > 0 ? FEFMT_lang(kSeconds, seconds) : "");
    return reply;
}

// Returns whose team the menus over a match show first.
InputSide sideToShow()
{
    const int machine = FE_menuMachine, pressed = FE_matchMenu.controller;
    if (const InputSide common = INPUTSYS_getcommonside(machine); common != InputSide::none)
        return common;
    if (takesTurns(FE_matchMenu.kind))
        return machine == machineOf(InputSide::home) ? InputSide::home : InputSide::away;
    const InputSide side = pressed < 0 ? InputSide::none : INPUTSYS_getside(machine, pressed);
    return side == InputSide::away ? InputSide::away : InputSide::home;
}

// The same on all machines, so that scripts may go by it.
FeReply answerSides(const FeArgs&)
{
    const bool shared = NETWORK_isGameShared();
    FeReply reply;
    FEREPLY_addBool(reply, "isLinked", shared);
    FEREPLY_addInt(reply, "hostMachine", Comm::kHostId + 1);
    FEREPLY_addInt(reply, "homeMachine", machineOf(InputSide::home) + 1);
    FEREPLY_addInt(reply, "awayMachine", machineOf(InputSide::away) + 1);
    FEREPLY_addString(reply, "returnScreen", NETWORK_returnScreen());
    FEREPLY_addBool(reply, "isReported", NETWORK_isReported());
    FEREPLY_addInt(reply, "turnSide", int(INPUTSYS_getcommonside(FE_menuMachine))); // 2 for both or neither
    FEREPLY_addInt(reply, "shownSide", int(sideToShow()));
    FEREPLY_addBool(reply, "choosesHome", FE_menuMachine == machineOf(InputSide::home));
    FEREPLY_addBool(reply, "choosesAway", FE_menuMachine == machineOf(InputSide::away));
    return reply;
}

void switchControl(const FeArgs& arguments)
{
    const int machine = FEARGS_getInt(arguments, "machineToControl") - 1;
    if (!NETWORK_isGameShared() || machine < 0 || machine >= kMachines)
        return;
    FE_menuMachine = machine;
    PRINT_message("Switching control - machine index is %d\n", machine);
}

FeReply answerMachine(const FeArgs&)
{
    const int machine = INPUTSYS_thisMachine + 1;
    PRINT_message("data_09_whichMachineAmI - I believe you are %d\n", machine);
    return FEREPLY_withInt("data_09_machineID", machine);
}

void waitForOthers(const FeArgs&)
{
    COMM_control(COMM_MSG_SYNCHRONISE);
}

// The time for the home side's changes is over: its menu begins again for the away side.
void watchTime()
{
    constexpr int kLastFrame = 1;
    if (FE_matchMenu.isOpen && match().flow.online.screenFrames == kLastFrame &&
        NETWORK_passTurn(FE_matchMenu.kind))
        FE_restartMatchMenu();
}

bool s_leaves = false; // at the end of this frame

void leaveNow()
{
    NETWORK_leaveGame();
    FE_inFrontEnd ? void(OLFE_onServerDisconnect()) : FE_closePauseMenu();
}

// Whoever only looks on has no menu to leave by, and neither has a player whose request for a pause waits or
// was refused. Both leave by holding the pause button, so that nobody does it by mistake.
bool isHoldingToLeave()
{
    constexpr int kHeldFrames = 3 * kLinkedStepsPerSecond;
    static int s_framesHeld = 0;
    static bool s_looksOn = false, s_isOldPress = false;
    int held = 0;
    for (int pad = 0; pad < kPadsOfMachine; ++pad)
        held |= INPUTSYS_readpad(pad, INPUTSYS_thisMachine);
    const bool isHeld = held & Button::start;
    const bool lookedOn = std::exchange(s_looksOn, noticeNow() != Notice::none);
    // A press that began before the other machine's menu opened over the match was meant for the match.
    s_isOldPress = isHeld && (s_isOldPress || (!FE_inFrontEnd && s_looksOn && !lookedOn));
    const bool waitsForPause = !FE_inFrontEnd && !FE_matchMenu.isOpen && FLOW_getPauseNotice();
    // Before a match, another machine may pass the turn to this one while the button is held. That must not
    // stop whoever is leaving.
    const bool hasBegunToLeave = s_framesHeld > 0 && FE_inFrontEnd && NETWORK_isGameShared();
    const bool counts = s_looksOn || waitsForPause || hasBegunToLeave;
    s_framesHeld = isHeld && !s_isOldPress && counts ? s_framesHeld + 1 : 0;
    return s_framesHeld == kHeldFrames;
}

void watchForLeaving()
{
    if (std::exchange(s_leaves, false) || isHoldingToLeave())
        leaveNow();
}

// From the menus before a match. Whoever else is there stays, unless the host leaves.
void leaveByMenu(const FeArgs&)
{
    if (NETWORK_isGameShared() && FE_inFrontEnd && FE_menuMachine == INPUTSYS_thisMachine)
        s_leaves = true;
}

const DataHandler kTurn("data_link_turn", answerTurn);
const DataHandler kSides("data_link_sides", answerSides);
const DataHandler kMachine("data_09_whichMachineAmI", answerMachine);
const CommandHandler kLeaveByMenu("data_link_leave", leaveByMenu);
const CommandHandler kSwitch("data_09_switchWhoHasControl", switchControl);
const CommandHandler kWait("wait_for_other_machine", waitForOthers);
const CommandHandler kWaitToo("game_94_58", waitForOthers);
const ShellStep kTogether(FrontEndStep::afterMenus, "sides of machines", keepMachinesTogether);
const ShellStep kLeaving(FrontEndStep::afterMenus, "network", watchForLeaving);
const ShellStep kLeavingMatch(MatchStep::menus, "network", watchForLeaving);
const ShellStep kTime(MatchStep::menus, "network", watchTime);

} // namespace

bool NETWORK_isReported()
{
    return LOBBYMATCH_isRanked() || MM_status == MatchMakingStatus::linked;
}

void NETWORK_openMatchMenu(MatchScreen screen)
{
    if (!NETWORK_isGameShared())
        return;
    const bool endsLink = screen == MatchScreen::fullTime || screen == MatchScreen::disconnected ||
                          screen == MatchScreen::outOfSync;
    if (!endsLink && COMM_control(COMM_MSG_ISCONNECTED))
    {
        if (takesTurns(screen)) // a pause is that of the machine that has asked for it
            FE_menuMachine = machineOf(InputSide::home);
        return;
    }
    if (screen == MatchScreen::disconnected)
        NETWORK_noteLoss();
    if (screen == MatchScreen::fullTime)
    {
        // Nobody is lost any more: whoever is here has played the match to its end.
        COMM_setCallback(COMM_CB_MACHINELOST, [](CommEvent, int) { return 0; });
        COMM_control(COMM_MSG_SYNCHRONISE);
        PRINT_message("NETWORK - full time %d:%d with MATCH_hash %016llx\n",
                      match().statistics.teams[0].goals, match().statistics.teams[1].goals,
                      static_cast<unsigned long long>(MATCH_hash()));
    }
    COMM_control(COMM_MSG_STOP);
    FE_menuMachine = INPUTSYS_thisMachine;
}

bool NETWORK_passTurn(MatchScreen screen)
{
    const int next = machineOf(InputSide::away);
    if (!NETWORK_isGameShared() || !COMM_control(COMM_MSG_ISCONNECTED) || !takesTurns(screen) ||
        !isOnSide(next, InputSide::away) || FE_menuMachine != machineOf(InputSide::home) ||
        next == FE_menuMachine)
        return false;
    FE_menuMachine = next;
    FLOW_limitScreenTime(screen);
    return true;
}

} // namespace GUI
