#include "comm/linked_game.h"

#include "comm/control.h"
#include "comm/front_end_control.h"
#include "comm/front_end_link.h"
#include "comm/match_setup_block.h"
#include "comm/net/sock.h"
#include "comm/shared_settings.h"
#include "comm/waiting_notice.h"
#include "db/texts.h"
#include "gui/host/pad_input.h"
#include "input/controllers.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "input/sides.h"
#include "match/core/commands.h"
#include "match/core/events.h"
#include "match/core/hash.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "platform/clock.h"
#include "render/match/driver.h"
#include "shell/clock.h"
#include "shell/focus.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/random.h"
#include "system/settings.h"
#include "system/shutdown.h"
#include "system/timer.h"

namespace
{

struct LinkedGame
{
    FrameClock clock{kLinkedStepsPerSecond}; // of this machine's own input records
    int machine = Comm::kHostId;             // this one, also after the others have left
    std::uint8_t presentMask = 0;
    std::optional<int> nextMenuMachine; // gets the menus in the next step, because their machine has left
    std::array<int, kMachines> replacedPads{}; // the one for which each machine's keyboard plays, 0 for none
};
std::optional<LinkedGame> s_game;
Comm::Core* s_core;

// ---- Waiting for others

bool isEscapeHeld()
{
    constexpr int kEscape = 1; // its scan code
    CONTROLLERS_read();
    return KEYBOARD_getstate()[kEscape];
}

bool isProgramEnding()
{
    return FE_quitRequested || BE_exitReason == ExitReason::quit;
}

// Without menus of its own, a linked match goes on against the computer.
void giveUp(std::uint8_t machines)
{
    constexpr TextId kLinkEnded{90001905};
    PRINT_message("COMM - the player no longer waits for %s\n", COMM_listMachines(machines).c_str());
    s_core->giveUp(machines);
    if (!s_core->isConnected() && !VAR_getint("IS_ONLINE_FLOW"))
        COMM_showMessage(DB::GetLocalizedText(kLinkEnded));
}

// Escape belongs to the match, and a short wait ends by itself.
bool watchWaiting(const Comm::Waiting& waiting)
{
    constexpr int kReportAfter = TIMER_getfrequency();
    static int s_lastReport = 0;
    if (waiting.ticks < kReportAfter)
    {
        s_lastReport = 0;
        return true;
    }
    if (const int seconds = waiting.ticks / TIMER_getfrequency();
        seconds != std::exchange(s_lastReport, seconds))
    {
        PRINT_message("COMM - waiting %s: %d s for %s%s\n", waiting.reason, seconds,
                      COMM_listMachines(waiting.machines).c_str(),
                      waiting.isEndless() ? "; Escape ends the link" : "");
        COMM_showWaiting(waiting);
    }
    if (isEscapeHeld() && waiting.isEndless())
        giveUp(waiting.machines);
    return !isProgramEnding();
}

// ---- Input

// Returns who gets the menus of a machine that has left: somebody who plays for the same side, or else the
// host.
int findNextMenuMachine(std::uint8_t presentMask, InputSide side)
{
    const auto find = [&](const auto& isWanted)
    {
        int machine = 0;
        while (machine < kMachines && !(presentMask >> machine & 1 && isWanted(machine)))
            ++machine;
        return machine;
    };
    const int mate =
        find([&](int machine) { return side != InputSide::none && INPUTSYS_getcommonside(machine) == side; });
    return mate < kMachines ? mate : find([](int) { return true; });
}

// The menus' scripts handle a press one step after it has come. So a machine that has left keeps the menus
// for one more step: otherwise its last press, which may have been the one to leave the match, would count as
// the next machine's.
void passMenus(std::uint8_t presentMask)
{
    const std::optional<int> next = std::exchange(s_game->nextMenuMachine, std::nullopt);
    if (presentMask >> FE_menuMachine & 1)
        return;
    if (next)
        FE_menuMachine = *next;
    else
        s_game->nextMenuMachine = findNextMenuMachine(presentMask, INPUTSYS_getcommonside(FE_menuMachine));
}

// A machine that has left presses nothing any more, and the computer plays its men. Without any others, a
// screen says how the game ends.
void noticeLeavers(std::uint8_t presentMask)
{
    constexpr TextId kHasLeft{90001661};
    const int left = s_game->presentMask & ~presentMask;
    s_game->presentMask = presentMask;
    if (left && presentMask & ~(1 << s_game->machine))
        COMM_showMessage(FEFMT_lang(kHasLeft, std::string_view(COMM_listMachines(std::uint8_t(left)))));
    passMenus(presentMask);
    for (int machine = 0; machine < kMachines; ++machine)
        if (left >> machine & 1)
        {
            PRINT_message("COMM - machine %d has left\n", machine);
            FECOMM_control(FECOMM_MSG_APPLYEVENT, nullptr,
                           FECOMM_event(FeCommEvent::machineLeft, std::uint16_t(machine)));
        }
    if (!left || FE_inFrontEnd)
        return;
    AICMD_recordSides();
    AICMD_endFrame(); // must run before the match's flow finds a player without a controller
}

// A record travels with the number of the match frame in which it was read, or rather with that number's low
// 16 bits. Its age follows from that once it is played, and is the same on all machines.
std::uint16_t currentMatchFrame()
{
    return std::uint16_t(match().state.clock.frame);
}

void replaceFramesByAges(InputFrame& input)
{
    for (MachineBlock& block : input.machines)
        block.age = std::uint16_t(currentMatchFrame() - block.age);
}

MachineBlock readForAll(MachineBlock (*readOwn)())
{
    MachineBlock block = readOwn();
    block.age = currentMatchFrame();
    block.pointer = FE_pointerOnStage(InputPointer::unpack(block.pointer)).packed();
    return block;
}

std::optional<InputFrame> exchangeInput(MachineBlock (*readOwn)())
{
    // After a slow picture, several records are sent at once, but after a longer standstill the missed ones
    // are dropped.
    constexpr int kMostAtOnce = 5;
    LinkedGame& game = *s_game;
    Comm::Core& core = COMM_get();
    game.clock.advance(PLATFORM_nanoseconds(), !APP_focusLost);
    while (game.clock.due() > kMostAtOnce)
        game.clock.take();

    std::optional<InputFrame> frame;
    if (core.isConnected() && !core.hasBacklog())
        for (const int dueAtOnce = game.clock.due(); game.clock.due(); game.clock.take())
        {
            if (!core.mustWait(dueAtOnce))
                core.sendInput(readForAll(readOwn));
        }
    if (std::optional<Comm::Frame> arrived = core.takeFrame())
    {
        replaceFramesByAges(arrived->input);
        noticeLeavers(arrived->presentMask);
        FECOMM_control(FECOMM_MSG_FRAMEDONE);
        return arrived->input;
    }
    if (const std::optional<Comm::Waiting> stall = core.findStall(); stall && !core.onWaiting(*stall))
        core.stop();
    if (core.isConnected() || !game.clock.due())
        return {};
    // The others have left, and this machine plays on alone in its place.
    game.clock.take();
    noticeLeavers(std::uint8_t(1 << game.machine));
    frame.emplace();
    frame->machines[std::size_t(game.machine)] = readOwn();
    return frame;
}

// ---- The match

// The game may have been linked for a while, and the host may have changed its options since.
void enterMatch()
{
    if (!s_game)
        return;
    auto seed = RAND_next();
    s_game->replacedPads = {};
    COMM_get().synchronise();
    SHAREDSETTINGS_exchange();
    FECOMM_exchangeValue(seed);
    RAND_seed(seed);
    RAND_seed16(seed);
}

void shareMatchSetup()
{
    if (!s_game)
        return;
    COMM_get().synchronise(); // machines that load faster wait here for the others
    auto seed = RAND_next();
    std::vector<std::byte> setup = MATCHSETUP_pack(MATCH_setup);
    FECOMM_exchangeInfo(setup);
    if (!MATCHSETUP_unpack(setup, MATCH_setup))
        PRINT_message("COMM - the host's set-up of the match is damaged\n");
    FECOMM_exchangeValue(seed);
    RAND_seed(seed);
}

constexpr TextId kDifferentMatches{90001902};

// Not all of what a match is made of is exchanged: the teams come from each machine's own database.
void compareMatches()
{
    if (!s_game || !COMM_get().isConnected() || FECOMM_agree(std::to_string(MATCH_hash()), kDifferentMatches))
        return;
    // A disagreement stops the link, and so does the end of this program. It stays started if the others have
    // left.
    if (!COMM_get().isStarted() && !isProgramEnding())
        COMM_get().noteOutOfSync();
    if (BE_exitReason == ExitReason::none)
        BE_exitReason = ExitReason::frontEnd;
}

// Matches with menus of their own for it show a screen instead (match/flow/online.cpp).
void endDifferentMatches()
{
    Comm::Core& core = COMM_get();
    if (!core.isOutOfSync() || !core.isConnected() || VAR_getint("IS_ONLINE_FLOW"))
        return;
    core.stop();
    COMM_showMessage(DB::GetLocalizedText(kDifferentMatches));
}

// Moves a side from one of a machine's devices to another one that has none, if that one presses something.
bool handOver(int machine, int from, int to)
{
    const InputSide side = INPUTSYS_getside(machine, from);
    if (side == InputSide::none || INPUTSYS_getside(machine, to) != InputSide::none ||
        !INPUTSYS_getframe().machines[std::size_t(machine)].pads[std::size_t(to)].buttons)
        return false;
    INPUTSYS_assignside(machine, InputSide::none, from);
    INPUTSYS_assignside(machine, side, to);
    for (const int pad : {to, from})
        AICMD_record(CMD_CONTROLLER_SELECT,
                     ControllerSelect{machine * kPadsOfMachine + pad, int(INPUTSYS_getside(machine, pad))});
    return true;
}

// The others don't wait for somebody whose pad is unplugged, and their pauses can't change who plays with
// what. So he may go on with the keyboard, unless somebody else plays with it, until he presses the pad
// again.
void replaceMissingPads()
{
    if (!s_game || match().state.flags & kMatchHalted)
        return;
    for (int machine = 0; machine < kMachines; ++machine)
    {
        constexpr int kKeyboard = 0;
        int& replaced = s_game->replacedPads[std::size_t(machine)];
        if (replaced && handOver(machine, kKeyboard, replaced))
            replaced = 0;
        for (int pad = 1; pad < kPadsOfMachine && !replaced; ++pad)
            if (INPUTSYS_ismissing(machine * kPadsOfMachine + pad) && handOver(machine, pad, kKeyboard))
                replaced = pad;
    }
}

// The machines compare this checksum, so it must include everything that determines how the match goes on.
void noteStep()
{
    if (!s_game)
        return;
    endDifferentMatches();
    StateHash hash;
    hash.add(match().ball.position);
    RAND_addTo(hash);
    FECOMM_control(FECOMM_MSG_SETCHECKBYTE, nullptr, std::uint8_t(hash.result()));
}

void leaveMatch()
{
    if (!s_game)
        return;
    // A faster machine must stay until the others have received the last frames.
    if (BE_exitReason != ExitReason::quit)
        COMM_get().synchronise();
    PRINT_message("COMM - machine %d ends the match after %d frames with MATCH_hash %016llx\n",
                  s_game->machine, match().state.clock.frame, static_cast<unsigned long long>(MATCH_hash()));
}

// After a cut-scene and before a menu, the machines wait for each other, since a short delay isn't noticed
// there.
void watchPauses()
{
    for (const GameEvent event : {GameEvent::cutSceneStopped, GameEvent::matchScreenShown})
        EVENT_register(event,
                       [](GameEvent, const EventPayload&)
                       {
                           if (s_game)
                               COMM_control(COMM_MSG_SYNCHRONISE);
                       });
}

// A linked game goes on in the menus as long as anybody else is there.
void enterMenus()
{
    if (s_game && !COMM_get().isConnected())
        COMM_endLinkedGame();
    FE_menuMachine = Comm::kHostId;
}

void watchLink(void (*onDisconnect)(), void (*onOutOfSync)())
{
    const auto call = [](void (*report)())
    {
        return [report](CommEvent, int)
        {
            report();
            return 0;
        };
    };
    COMM_setCallback(COMM_CB_MACHINELOST, call(onDisconnect));
    COMM_setCallback(COMM_CB_OUTOFSYNCH, call(onOutOfSync));
    if (s_game && !s_core->isConnected()) // the others have left while this machine loaded
        onDisconnect();
}

bool isLinked()
{
    return s_core && s_core->isConnected();
}

void stopLink()
{
    if (s_core)
        s_core->stop();
}

// ---- The start

void joinMatch()
{
    MATCH_hooks.link = {.isActive = isLinked,
                        .isOnlineMatch = [] { return isLinked() && s_core->mode() == Comm::Mode::peers; },
                        .localMachine = [] { return s_game ? s_game->machine : Comm::kHostId; },
                        .watch = watchLink,
                        .stop = stopLink,
                        .endPause = MATCH_hooks.link.endPause};
    gLinkFiguresHook = []
    {
        const bool linked = isLinked();
        const LinkStatus status = linked ? s_core->links().figures() : LinkStatus();
        return linked ? std::optional(RMLinkFigures{status.latency, status.peerLatencyHalf,
                                                    int(status.packetsPerSecond)})
                      : std::nullopt;
    };
    if (VAR_getint("COMM_DIRECT_CONNECT"))
        COMM_control(COMM_MSG_AUTOSTART);
}

const ShellStep kStart(StartUp::link, "link", joinMatch);
const ShellStep kMenus(FrontEndEntry::menus, "link", enterMenus);
const ShellStep kEnter(MatchEntry::enter, "link", enterMatch);
const ShellStep kShare(MatchStart::seed, "link", shareMatchSetup);
const ShellStep kWatch(MatchEntry::finished, "link", watchPauses);
const ShellStep kCompare(MatchStart::audio, "link", compareMatches);
const ShellStep kStep(MatchStep::link, "link", noteStep);
const ShellStep kPads(MatchStep::period, "link", replaceMissingPads);
const ShellStep kLeave(MatchEnd::poses, "link", leaveMatch);

} // namespace

Comm::Core& COMM_get()
{
    if (s_core)
        return *s_core;
    NET_startup();
    s_core = new Comm::Core;
    s_core->onWaiting = watchWaiting;
    COMM_watchEvents(*s_core);
    TIMER_addcallback([] { s_core->tick(); });
    // A host whose window has lost the focus halts the other machines.
    APP_focusCallbacks.push_back([](bool hasFocus) { s_core->pauseOthers(!hasFocus); });
    SHUTDOWN_add(
        []
        {
            COMM_endLinkedGame();
            s_core->stop();
        });
    return *s_core;
}

bool COMM_isUsed()
{
    return s_core != nullptr;
}

void COMM_beginLinkedGame()
{
    s_game.emplace();
    s_game->machine = s_core->id();
    s_game->presentMask = s_core->presentMask();
    INPUTSYS_thisMachine = s_game->machine;
    FE_menuMachine = Comm::kHostId;
    FECOMM_control(FECOMM_MSG_SETCHECKBYTE, nullptr, 0);
    if (APP_focusLost)
        s_core->pauseOthers(true);
    INPUTSYS_setexchange(exchangeInput);
    CLOCK_setlinked(true);
}

void COMM_endLinkedGame()
{
    if (!s_game)
        return;
    INPUTSYS_thisMachine = FE_menuMachine = Comm::kHostId;
    INPUTSYS_setexchange(nullptr);
    CLOCK_setlinked(false);
    SHAREDSETTINGS_restore();
    s_game.reset();
}

bool COMM_isInLinkedGame()
{
    return s_game.has_value();
}

bool COMM_isWaitingEnded()
{
    return isEscapeHeld() || isProgramEnding();
}
