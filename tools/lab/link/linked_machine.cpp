// One machine of a linked match: the whole game in a process of its own.

#include "app/game.h"
#include "comm/front_end_link.h"
#include "comm/linked_game.h"
#include "file/loader.h"
#include "gui/host/integration.h"
#include "input/controllers.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "lab/fake_device.h"
#include "lab/link/linked_match.h"
#include "lab/soak/restless_player.h"
#include "match/core/hash.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "platform/clock.h"
#include "platform/window.h"
#include "save/store.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/random.h"
#include "system/shutdown.h"
#include "system/threads.h"

#include <csignal>
#include <cstdio>

namespace Lab
{
namespace
{

constexpr double kNanosecondsOfMillisecond = 1e6;

struct LinkedMachine
{
    LinkedMachine(const LinkedMatch& match, int number, LinkedMachineReport& to)
        : linked(match), machine(number), player(match.seed * 100 + std::uint32_t(number)), report(to)
    {
        random.seed(match.seed + std::uint32_t(number));
    }

    const LinkedMatch& linked;
    int machine;

    RestlessPlayer player;
    Random32 random;
    LinkedMachineReport& report;
    // Each record of this machine carries a number in place of a typed sign, by which its frame is known.
    std::array<std::uint64_t, 4096> pressed{}; // when, by that number; 0 for no press
    std::uint32_t records = 0;
    std::uint64_t lastRecord = 0, lastStep = 0;
    bool wasInPlay = false;
};
LinkedMachine* s_machine;

constexpr std::uint32_t kFirstSign = 0x1000;

const DeviceState& press()
{
    LinkedMachine& machine = *s_machine;
    const auto place = match().flow.screen ? RestlessPlayer::Place::overMatch : RestlessPlayer::Place::match;
    static DeviceState devices;
    // Over a match the player is in a hurry, or most matches would be left in their first minutes.
    devices = machine.player.advance(place, place == RestlessPlayer::Place::overMatch);
    if (machine.linked.keyboardsOnly)
        devices.pads.clear();
    // The press came at some moment since the last record. After a slow picture, several records are read at
    // once; whatever was pressed meanwhile is in the first one, so the others have no press to measure.
    constexpr std::uint64_t kAtOnce = 1'000'000, kLongest = 100'000'000; // nanoseconds
    const std::uint64_t now = PLATFORM_nanoseconds(), since = std::min(now - machine.lastRecord, kLongest);
    const std::uint32_t number = machine.records++ % machine.pressed.size();
    machine.pressed[number] = since < kAtOnce ? 0 : now - machine.random.next() % since;
    machine.lastRecord = now;
    devices.typed = char32_t(kFirstSign + number);
    return devices;
}

bool isInPlay()
{
    return match().state.playState == PlayState::open && !match().flow.screen;
}

void watchFrame(const InputFrame& frame)
{
    LinkedMachine& machine = *s_machine;
    const std::uint32_t number = frame.machines[INPUTSYS_thisMachine].typed - kFirstSign;
    if (FE_inFrontEnd || !isInPlay() || number >= machine.pressed.size() || !machine.pressed[number])
        return;
    const double delay = double(PLATFORM_nanoseconds() - machine.pressed[number]) / kNanosecondsOfMillisecond;
    LinkedMachineReport& report = machine.report;
    if (const int index = report.delayCount; index < LinkedMachineReport::kMostDelays)
    {
        report.delays[index] = std::uint16_t(std::min(delay, 65535.0));
        report.delayCount = index + 1;
    }
}

void beginIncident()
{
    constexpr int kStandstill = 3000; // milliseconds
    LinkedMachine& machine = *s_machine;
    machine.report.incidentStep = int(machine.report.steps);
    if (machine.machine != machine.linked.machines - 1)
        return;
    switch (machine.linked.incident)
    {
    case Incident::standsStill:
        return THREAD_sleep(kStandstill);
    case Incident::isKilled:
        raise(SIGKILL);
        break;
    case Incident::drawsRandomNumber:
        RAND_next();
        break;
    case Incident::none:
        break;
    }
}

void watchIncident(double secondsSinceLastStep)
{
    constexpr int kStepsInPlayBefore = 200, kStepsToSettle = 250;
    LinkedMachineReport& report = s_machine->report;
    const int steps = report.steps, begun = report.incidentStep;
    if (begun)
        report.longestStall = std::max(report.longestStall, secondsSinceLastStep);
    if (begun && steps == begun + kStepsToSettle)
        report.delayCount = 0;
    if (!begun && report.stepsInPlay == kStepsInPlayBefore)
        beginIncident();
}

void noteHash()
{
    LinkedMachineReport& report = s_machine->report;
    const int index = report.hashCount;
    if (report.steps % LinkedMachineReport::kStepsBetweenHashes != 0 ||
        index == LinkedMachineReport::kMostHashes)
        return;
    report.hashes[index] = MATCH_hash();
    report.hashCount = index + 1;
}

void endStep()
{
    if (!s_machine)
        return;
    const LinkedMatch& linked = s_machine->linked;
    LinkedMachineReport& report = s_machine->report;
    if (report.stop)
        return APP_quitGame();
    // Whoever chooses to leave the match or to begin it anew thinks better of it.
    if (BE_exitReason == ExitReason::frontEnd || BE_exitReason == ExitReason::playAgain)
        BE_exitReason =
            match().state.clock.flags & kClockResultFinal ? ExitReason::matchOver : ExitReason::none;
    if (linked.incident == Incident::drawsRandomNumber && report.incidentStep && !MATCH_hooks.link.isActive())
    {
        // The machines have parted, since one of them noticed that their matches differ.
        report.differenceNoticed = COMM_get().isOutOfSync() ? int(report.steps) : 0;
        report.finished = true;
        return APP_quitGame();
    }
    if (!MATCH_hooks.link.isActive())
        return; // after a match, each machine shows its own screens
    const std::uint64_t now = PLATFORM_nanoseconds();
    const double seconds = double(now - std::exchange(s_machine->lastStep, now)) * 1e-9;
    const bool inPlay = isInPlay();
    if (std::exchange(s_machine->wasInPlay, inPlay) && inPlay)
    {
        report.secondsInPlay += seconds;
        ++report.stepsInPlay;
    }
    ++report.steps;
    noteHash();
    if (linked.incident != Incident::none)
        watchIncident(seconds);
    if (linked.stepsInPlay && report.stepsInPlay == linked.stepsInPlay)
    {
        report.finished = true;
        COMM_get().synchronise(); // or a slower machine would miss the last frames
        APP_quitGame();
    }
}

void endMatch()
{
    if (!s_machine)
        return;
    const auto& teams = match().statistics.teams;
    LinkedMachineReport& report = s_machine->report;
    report.goals = {teams[0].goals, teams[1].goals};
    report.finished = report.finished || BE_exitReason == ExitReason::matchOver;
    std::printf("match ends %d:%d after %d steps, reason %d\n", teams[0].goals, teams[1].goals,
                int(report.steps), int(BE_exitReason));
}

void leaveGame()
{
    if (s_machine)
        APP_quitGame(); // one match is enough
}

void showSlowly()
{
    if (s_machine && s_machine->linked.slowMachine == s_machine->machine)
        THREAD_sleep(s_machine->linked.slowPicture);
}

const ShellStep kPicture(Picture::menus, "lab link", showSlowly);
const ShellStep kStep(MatchStep::period, "lab link", endStep);
const ShellStep kEnd(MatchEnd::poses, "lab link", endMatch);
const ShellStep kLeave(MatchEnd::menus, "lab link", leaveGame);

} // namespace

void runLinkedMachine(const LinkedMatch& linked, int machine, std::vector<std::unique_ptr<Transport>> links,
                      const std::string& saveFolder, LinkedMachineReport& report, Lockstep& lockstep)
{
    LinkedMachine own(linked, machine, report);
    std::vector<std::string> settings{"SAVE_FOLDER=" + saveFolder, "SOUND_DEVICE=0", "SKIP_FE=1"};
    if (machine == 0 || !linked.differentSettings)
        settings.insert(settings.end(), linked.settings.begin(), linked.settings.end());
    else
    {
        // None of these may count on a guest, except the last one between peers, where it counts on both.
        static const std::vector<std::string> kOthers = {"OPTIONS/HALF_LENGTH=9",
                                                         "OPTIONS/CLOCK=1",
                                                         "OPTIONS/GAME_SPEED=3",
                                                         "BALL_GRAVITY=-0.3",
                                                         "HOME_TEAM=1335",
                                                         "STADIUM=3",
                                                         "PAD_STYLE=1",
                                                         "OPTIONS/TEXT_LANGUAGE=ger",
                                                         "OPTIONS/AWAY_AUTO_SWITCH_LEVEL=2"};
        constexpr int kCameras[] = {2, 0, 5}; // end to end, player, action
        settings.insert(settings.end(), kOthers.begin(), kOthers.end());
        settings.push_back("OPTIONS/CAMERA=" + std::to_string(kCameras[machine - 1]));
    }
    if (machine == linked.machines - 1)
        settings.insert(settings.end(), linked.lastSettings.begin(), linked.lastSettings.end());
    WINDOW_useNoScreen();
    useFakeDevice();
    if (linked.quick)
        PLATFORM_simulateClock();
    GAME_init(std::move(settings));
    MATCH_hooks.link.stop = [] {}; // whoever chooses to leave the match stays in it (endStep())
    s_machine = &own;
    CONTROLLERS_setdevices(press);
    INPUTSYS_setobserver(watchFrame);

    if (linked.quick)
        playInLockstep(machine, linked.machines, lockstep);

    Comm::Core& core = COMM_get();
    // Random presses of Escape don't end the wait for others.
    core.onWaiting = [](const Comm::Waiting&) { return true; };
    core.setMode(Comm::Mode(linked.mode));
    core.setCreator(machine == 0);
    core.start();
    const int others = int(links.size());
    for (int slot = 0; slot < others; ++slot)
        core.links().adopt(slot, std::move(links[slot]));
    while (core.poll(), core.countOthers() < others)
        THREAD_sleep(1);
    report.refused = !FECOMM_setUpLink();
    if (report.refused)
        SHUTDOWN_exit(0);
    GAME_main();
    CONTROLLERS_setdevices(nullptr);
    SAVE_waitForWrites();
    SHUTDOWN_exit(0);
}

} // namespace Lab
