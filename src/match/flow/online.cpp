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

static bool arePausesLimited()
{
    return MATCH_hooks.link.isOnlineMatch() || VAR_getint("FORCE_ONLINE_BE_MODE");
}

static ScreenEvent openPause(int machine, int pauses)
{
    FE_menuMachine = machine;
    return {MatchScreen::pause, pauses, FlowState::kPausesPerSide};
}

// Before a restart, its team has the ball, although nobody has touched it yet.
static int findSideWithBall()
{
    const MatchState& state = match().state;
    return state.playState <= PlayState::shootoutKick ? state.restartTeam : BALL_getPossessingTeam();
}

// Returns the pause of a side that has asked for one and has the ball.
static std::optional<ScreenEvent> takeRequestedPause()
{
    FlowState& flow = match().flow;
    const int side = findSideWithBall();
    if (side == kNeitherTeam || !flow.pauseRequests[side])
        return {};
    return openPause(*std::exchange(flow.pauseRequests[side], {}), ++flow.pausesUsed[side]);
}

std::optional<ScreenEvent> FLOW_requestPause()
{
    FlowState& flow = match().flow;
    const int machine = findPausingMachine();
    const InputSide side = arePausesLimited() ? INPUTSYS_getcommonside(machine) : InputSide::none;
    if (side == InputSide::none)
        return openPause(machine, 0);
    if (flow.pausesUsed[int(side)] < FlowState::kPausesPerSide)
    {
        flow.pauseRequests[int(side)] = machine;
        return takeRequestedPause();
    }
    if (machine == MATCH_hooks.link.localMachine())
        flow.online.refusedFrame = match().state.clock.frame;
    return {};
}

static constexpr int kScreenFrames = 1500;

void FLOW_limitScreenTime(MatchScreen screen)
{
    constexpr int kMostScreenFrames = 3 * kScreenFrames;
    if (screen != MatchScreen::pause)
        match().flow.pauseRequests = {}; // in a break, both sides can change their teams anyway
    const bool limited = screen == MatchScreen::pause || screen == MatchScreen::periodBreak ||
                         screen == MatchScreen::shootoutOrder;
    match().flow.online.screenFrames = limited ? kScreenFrames : 0;
    match().flow.online.extraScreenFrames = limited ? kMostScreenFrames - kScreenFrames : 0;
}

// Tells whether the menus get a press from that machine's pads and keys in this frame. A push of the stick is
// one.
static bool isMenuPressed(int machine)
{
    return std::ranges::any_of(std::views::iota(0, kPadsOfMachine),
                               [&](int pad) { return INPUTSYS_getcontrol(machine, pad).buttons != 0; });
}

// Each press of whoever has the screen begins its time anew, or a first substitution would hardly be
// possible.
static void countScreenTime(FlowState& flow)
{
    OnlineState& online = flow.online;
    if (online.screenFrames == 0)
        return;
    const std::uint32_t pointer = INPUTSYS_getframe().machines[FE_menuMachine].pointer;
    if (isMenuPressed(FE_menuMachine) || InputPointer::unpack(pointer).change != InputPointer::none)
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

std::optional<int> FLOW_getPauseNotice()
{
    constexpr int kNoPausesLeftText = 10077, kNeedsBallText = 10078;
    const FlowState& flow = match().flow;
    if (match().state.clock.flags & kClockResultFinal || FLOW_isChannel0Active())
        return {}; // the button skips what is presented
    if (flow.online.refusedFrame)
        return kNoPausesLeftText;
    const std::optional own = MATCH_hooks.link.localMachine();
    return std::ranges::count(flow.pauseRequests, own) ? std::optional(kNeedsBallText) : std::nullopt;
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

static void endPauseNotice(OnlineState& online)
{
    constexpr int kNoticeFrames = 180;
    if (online.refusedFrame && match().state.clock.frame - *online.refusedFrame > kNoticeFrames)
        online.refusedFrame = {};
}

// A side that has asked for a pause without the ball gets it as soon as it has the ball.
static void grantWaitingPause(FlowState& flow)
{
    const MatchState& state = match().state;
    if (state.flags & kMatchHalted || state.clock.flags & kClockResultFinal || FLOW_isChannel0Active() ||
        !arePausesLimited())
        return;
    if (const std::optional<ScreenEvent> pause = takeRequestedPause())
    {
        EVENT_post(GameEvent::matchScreenShown, *pause);
        flow.idleFrames = 0;
    }
}

void FLOW_onOnlineCheck()
{
    FlowState& flow = match().flow;
    OnlineState& online = flow.online;
    if (FLOW_isOnline() || MATCH_hooks.link.isActive())
        countScreenTime(flow);
    else
        online.screenFrames = 0;
    endPauseNotice(online);
    grantWaitingPause(flow);
    if (!FLOW_isOnline())
        return;
    if (g_peerLost)
        reportLinkFailure(online.disconnectHandled, ">>> DISCONNECT DETECTED <<<\n",
                          MatchScreen::disconnected);
    else if (g_outOfSync)
        reportLinkFailure(online.outOfSyncHandled, ">>> OOS DETECTED <<<\n", MatchScreen::outOfSync);
}
