/*
 * Brings the sound library up and down in a fixed order and runs the functions that higher layers
 * register. SND_startup opens the heap, voices and mixer under the mixer lock and then starts
 * output; SND_shutdown runs the hooks, stops output and takes down the rest. Services and control
 * ticks stay registered across a shutdown.
 */
#include "snd/core/library.h"

#include "snd/bank/bank.h"
#include "snd/core/heap.h"
#include "snd/core/locks.h"
#include "snd/core/result.h"
#include "snd/device/device_voice.h"
#include "snd/mix/effects_bus.h"
#include "snd/mix/engine.h"
#include "snd/mix/output.h"
#include "snd/voice/output.h"
#include "snd/voice/sound.h"
#include "system/periodic.h"
#include "system/random.h"
#include "system/shutdown.h"

namespace
{

// Functions that are called in turn. One may take itself or others off the list meanwhile.
class Functions
{
public:
    void add(void (*function)())
    {
        if (std::ranges::find(m_functions, function) == m_functions.end())
            m_functions.push_back(function);
    }
    void remove(void (*function)())
    {
        // Nulled first, since run may be walking the list: in a, b, c, erasing a during its own
        // call would move b to place 0 and skip it.
        std::ranges::replace(m_functions, function, nullptr);
        if (!m_running)
            std::erase(m_functions, nullptr);
    }
    void run()
    {
        m_running = true;
        // Uses an index and reads the size again each time, because a function may add another,
        // which then still runs in this pass.
        for (std::size_t i = 0; i < m_functions.size(); ++i)
            if (m_functions[i])
                m_functions[i]();
        m_running = false;
        std::erase(m_functions, nullptr);
    }

private:
    std::vector<void (*)()> m_functions;
    bool m_running = false;
};

} // namespace

static std::atomic<bool> s_started = false;
static Random32 s_random;
static Functions s_services, s_controlTicks;
static std::array<void (*)(), std::size_t(SndShutdownStep::count)> s_shutdownHooks{};

std::uint32_t SND_random()
{
    return s_random.next();
}

void SND_seedRandom(std::uint32_t seed)
{
    s_random.seed(seed);
}

bool SND_isStarted()
{
    return s_started;
}

// All channels of a sound have the same length, so they end together.
static void endSound(int voice)
{
    // A negative leader means that the voice itself leads, so the sound is released through its
    // leader whichever channel ends.
    const int leader = SND_voice(voice).leader;
    SND_releaseVoiceOutput(SND_voice(leader < 0 ? voice : leader));
}

int SND_startup(std::span<std::byte> memory)
{
    if (s_started)
        return SND_OK;
    if (!SND_outputConfig().openLoudspeaker)
        SND_setOutputConfig(SND_initOutputConfig());
    const SndOutputConfig& config = SND_outputConfig();
    {
        const std::lock_guard guard(SND_mixerLock());
        SND_heapOpen(memory);
        SND_seedRandom(config.randomSeed);
        SND_openVoices(config.voices, config.deviceVoices, config.stealEqual);
        SND_hwInit(config.voices, config.deviceVoices);
        SND_mixInit({config.rate, config.voices, config.channels, endSound});
        s_started = true;
    }
    SND_startOutput();
    return SND_OK;
}

int SND_shutdown()
{
    if (!s_started)
        return SND_ERR_NOTRUNNING;
    // A hook is cleared before it is called, so it must be set again for the next run of the
    // library.
    for (void (*&hook)() : s_shutdownHooks)
        if (void (*const due)() = std::exchange(hook, nullptr))
            due();
    SND_unregisterBanks();
    SND_stopOutput();
    // Taken only after output has stopped, because a mixing pass needs this lock and couldn't
    // finish while it is held here.
    const std::lock_guard guard(SND_mixerLock());
    SND_stopAllVoices();
    SND_setEffectLevel(0);
    SND_removeEffects();
    SND_hwShutdown();
    SND_mixShutdown();
    // Read before SND_heapOpen replaces the heap and its peak.
    const int peak = SND_heapPeakUse();
    SND_heapOpen({});
    s_started = false;
    return peak;
}

static void exitCleanup()
{
    // Has no effect if the library has already been shut down.
    SND_shutdown();
}

void SND_startService()
{
    SYNCTASK_add(SND_runServices, 0, 1);
    SHUTDOWN_add(exitCleanup);
}

void SND_addService(void (*service)())
{
    s_services.add(service);
}

void SND_removeService(void (*service)())
{
    s_services.remove(service);
}

void SND_runServices()
{
    if (s_started)
        s_services.run();
}

void SND_addControlTick(void (*tick)())
{
    // The mixing thread walks this list with the lock held. The lock is recursive, so a tick can
    // still remove itself.
    const std::lock_guard guard(SND_mixerLock());
    s_controlTicks.add(tick);
}

void SND_removeControlTick(void (*tick)())
{
    const std::lock_guard guard(SND_mixerLock());
    s_controlTicks.remove(tick);
}

void SND_runControlTick()
{
    s_controlTicks.run();
}

void SND_setShutdownHook(SndShutdownStep step, void (*hook)())
{
    // A step has one hook: a later one replaces it, and null clears it.
    s_shutdownHooks[std::size_t(step)] = hook;
}
