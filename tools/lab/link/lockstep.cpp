#include "lab/link/lockstep.h"

#include "app/game.h"
#include "comm/shared_settings.h"
#include "input/controllers.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "match/core/hash.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "save/store.h"
#include "shell/clock.h"
#include "shell/state.h"
#include "system/random.h"
#include "system/shutdown.h"
#include "system/threads.h"

#include <cstdio>

namespace Lab
{
namespace
{

template<class Condition>
void waitUntil(Condition isTrue)
{
    constexpr int kTriesWithoutSleep = 1000;
    for (int tries = 0; !isTrue(); ++tries)
        if (tries > kTriesWithoutSleep)
            THREAD_sleep(1);
}

void followFirstMachine(Lockstep& lockstep)
{
    if (INPUTSYS_thisMachine == 0)
    {
        const std::string settings = SHAREDSETTINGS_describe();
        std::ranges::copy(settings, lockstep.settings.begin());
        lockstep.settingsLength = settings.size();
        return;
    }
    waitUntil([&] { return lockstep.settingsLength > 0; });
    SHAREDSETTINGS_follow({lockstep.settings.data(), lockstep.settingsLength});
}

// Prints the numbers of the states in which the machines differ.
void compare(const Lockstep::Frame& frame, int machines)
{
    std::string different;
    for (std::size_t state = 0; state < Lockstep::kStates; ++state)
        if (std::any_of(frame.states.begin(), frame.states.begin() + machines,
                        [&](const auto& states) { return states[state] != frame.states[0][state]; }))
            different += " " + std::to_string(state);
    if (different.empty())
        return;
    std::printf("DIFFERENT at match frame %d in the states%s (match/core/match.cpp)\n",
                match().state.clock.frame, different.c_str());
    APP_quitGame();
}

InputFrame exchange(Lockstep& lockstep, int machines, const MachineBlock& own)
{
    const int number = lockstep.written[INPUTSYS_thisMachine];
    Lockstep::Frame& frame = lockstep.frames[std::size_t(number) % Lockstep::kFrames];
    frame.input.machines[INPUTSYS_thisMachine] = own;
    std::ranges::copy(MATCH_hashStates(), frame.states[INPUTSYS_thisMachine].begin());
    ++lockstep.written[INPUTSYS_thisMachine];
    waitUntil(
        [&]
        {
            return lockstep.over || std::all_of(lockstep.written.begin(), lockstep.written.begin() + machines,
                                                [&](int written) { return written > number; });
        });
    if (lockstep.over)
        APP_quitGame();
    else
        compare(frame, machines);
    return frame.input;
}

} // namespace

void playInLockstep(int machine, int machines, Lockstep& lockstep)
{
    constexpr std::uint32_t kSeed = 1;
    INPUTSYS_thisMachine = machine;
    followFirstMachine(lockstep);
    MATCH_hooks.link.isActive = [] { return true; };
    MATCH_hooks.link.localMachine = [] { return INPUTSYS_thisMachine; };
    RAND_seed(kSeed);
    RAND_seed16(kSeed);
    CLOCK_setlinked(true);
    INPUTSYS_setexchange([&lockstep, machines](MachineBlock (*readOwn)()) -> std::optional<InputFrame>
                         { return exchange(lockstep, machines, readOwn()); });
    GAME_main();
    lockstep.over = true;
    CONTROLLERS_setdevices(nullptr);
    SAVE_waitForWrites();
    SHUTDOWN_exit(0);
}

} // namespace Lab
