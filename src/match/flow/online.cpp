#include "match/flow/online.h"

#include "input/input_system.h"
#include "input/machines.h"
#include "input/sides.h"
#include "match/ball/possession.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow.h"
#include "match/flow/flow_state.h"
#include "match/flow/screens.h"
#include "shell/clock.h"
#include "system/print.h"
#include "system/settings.h"

#include <atomic>

// Set by the link, possibly on a thread of its own.
static std::atomic<bool> g_peerLost, g_outOfSync;

void FLOW_watchLink()
{
    g_peerLost = g_outOfSync = false;
    MATCH_hooks.link.watch([] { g_peerLost = true; }, [] { g_outOfSync = true; });
}

bool FLOW_isOnline()
{
    return VAR_getint("IS_ONLINE_FLOW") || VAR_getint("FORCE_ONLINE_BE_MODE");
}

// Tells whether somebody presses one of the buttons on that machine in this frame.
static bool isPressed(int machine, int buttons)
{
    return std::ranges::any_of(INPUTSYS_getframe().machines[std::size_t(machine)].pads,
                               [&](const PadBlock& pad) { return (pad.buttons & buttons) != 0; });
}

// Returns the machine on which somebody presses the pause button in this frame.
static int findPausingMachine()
{
    for (int machine = 0; machine < kMachines; ++machine)
        if (isPressed(machine, Button::start))
            return machine;
    return FE_menuMachine; // a pad was pulled out
}

std::optional<ScreenEvent> FLOW_requestPause()
{
    FlowState& flow = match().flow;
    const int machine = findPausingMachine();
    const bool limited = MATCH_hooks.link.isOnlineMatch() || VAR_getint("FORCE_ONLINE_BE_MODE");
    const InputSide common = limited ? INPUTSYS_getcommonside(machine) : InputSide::none;
    ScreenEvent pause{MatchScreen::pause, 0, FlowState::kPausesPerSide};
    if (const int side = int(common); common != InputSide::none)
    {
        if (flow.pausesUsed[side] == FlowState::kPausesPerSide)
        {
            flow.online.refusedFrame = match().state.clock.frame;
            return {};
        }
        if (BALL_getPossessingTeam() != side)
        {
            flow.online.waitingSide = side;
            return {};
        }
        pause.pauses = ++flow.pausesUsed[side];
    }
    flow.online.waitingSide = {};
    FE_menuMachine = machine;
    return pause;
}

static constexpr int kScreenFrames = 1500;

void FLOW_limitScreenTime(MatchScreen screen)
{
    constexpr int kMostScreenFrames = 3 * kScreenFrames;
    const bool limited = screen == MatchScreen::pause || screen == MatchScreen::periodBreak ||
                         screen == MatchScreen::shootoutOrder;
    match().flow.online.screenFrames = limited ? kScreenFrames : 0;
    match().flow.online.extraScreenFrames = limited ? kMostScreenFrames - kScreenFrames : 0;
}

// Each press of whoever has the screen begins its time anew, or a first substitution would hardly be
// possible.
static void countScreenTime(FlowState& flow)
{
    OnlineState& online = flow.online;
    if (online.screenFrames == 0)
        return;
    const std::uint32_t pointer = INPUTSYS_getframe().machines[FE_menuMachine].pointer;
    if (isPressed(FE_menuMachine, ~0) || InputPointer::unpack(pointer).change != InputPointer::none)
    {
        const int more = std::min(kScreenFrames - online.screenFrames, online.extraScreenFrames);
        online.screenFrames += more;
        online.extraScreenFrames -= more;
    }
    if (--online.screenFrames == 0)
    {
        EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{flow.screen.value_or(MatchScreen::pause)});
        MATCH_hooks.link.endPause();
    }
}

int FLOW_getOnlineMessageSeconds()
{
    return (match().flow.online.screenFrames + kLinkedStepsPerSecond - 1) / kLinkedStepsPerSecond;
}

std::optional<PauseNotice> FLOW_getPauseNotice()
{
    constexpr int kNoPausesLeftText = 10077, kNeedsBallText = 10078;
    const OnlineState& online = match().flow.online;
    if (online.padMissing || (!online.refusedFrame && !online.waitingSide))
        return {};
    return PauseNotice{online.refusedFrame ? kNoPausesLeftText : kNeedsBallText, FlowState::kPausesPerSide};
}

static void reportLinkFailure(bool& handled, const char* message, MatchScreen screen)
{
    if (handled || !FLOW_isSceneShown())
        return;
    handled = true;
    MATCH_hooks.link.stop();
    FE_menuMachine = MATCH_hooks.link.localMachine();
    PRINT_message("%s", message);
    if (match().state.flags & kMatchHalted)
        EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{MatchScreen::pause});
    EVENT_post(GameEvent::matchScreenShown, ScreenEvent{screen});
}

// A notice about a refused pause goes after three seconds, or when the waiting side has the ball.
static void refreshPauseNotice(OnlineState& online)
{
    constexpr int kNoticeFrames = 180;
    if (online.refusedFrame && match().state.clock.frame - *online.refusedFrame > kNoticeFrames)
        online.refusedFrame = {};
    if (online.waitingSide == BALL_getPossessingTeam())
        online.waitingSide = {};
    online.padMissing = FLOW_isPadMissing();
}

void FLOW_onOnlineCheck()
{
    FlowState& flow = match().flow;
    OnlineState& online = flow.online;
    if (FLOW_isOnline() || MATCH_hooks.link.isActive())
        countScreenTime(flow);
    else
        online.screenFrames = 0;
    if (!FLOW_isOnline())
        return;
    if (g_peerLost)
        reportLinkFailure(online.disconnectHandled, ">>> DISCONNECT DETECTED <<<\n",
                          MatchScreen::disconnected);
    else if (g_outOfSync)
        reportLinkFailure(online.outOfSyncHandled, ">>> OOS DETECTED <<<\n", MatchScreen::outOfSync);
    else
        refreshPauseNotice(online);
}
