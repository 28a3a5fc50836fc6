// The sound library as a whole: starts, serves and ends it. Main thread only.
#pragma once

#include "snd/core/config.h"

#include <cstddef>
#include <span>

// With the configuration of SND_setOutputConfig. The memory is for what comes and goes while sounds play;
// sound modules need it in the memory region.
int SND_startup(std::span<std::byte> memory);
// Serves streams and modules from the main loop, and ends the library with the program.
void SND_startService();
int SND_shutdown(); // the most that was used of the memory, in percent
bool SND_isStarted();

// What the parts above want done, each function once: regularly on the main thread; in the mixing thread,
// with the mixer lock held, once a control period; and, in this order, before the library ends.
void SND_addService(void (*service)());
void SND_removeService(void (*service)());
void SND_runServices();
void SND_addControlTick(void (*tick)());
void SND_removeControlTick(void (*tick)());
void SND_runControlTick();
enum class SndShutdownStep
{
    modules,
    streamSet,
    streams,
    count
};
void SND_setShutdownHook(SndShutdownStep step, void (*hook)());

// The library's own random numbers. Callers hold the mixer lock.
std::uint32_t SND_random();
void SND_seedRandom(std::uint32_t seed);
