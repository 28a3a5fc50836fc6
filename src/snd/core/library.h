// Starts, services and shuts down the sound library. Main thread only.
#pragma once

#include "snd/core/config.h"

#include <cstddef>
#include <span>

// Starts the library with the configuration given to SND_setOutputConfig. `memory` becomes its heap (heap.h);
// for sound modules it must lie in the memory region.
int SND_startup(std::span<std::byte> memory);
// Makes the main loop service streams and modules, and shuts the library down when the program ends.
void SND_startService();
int SND_shutdown(); // returns the heap's peak use, in percent
bool SND_isStarted();

// Callbacks of the higher layers; each function is registered at most once. Services run regularly on the
// main thread. Control ticks run on the mixing thread once a control period, with the mixer lock held.
// Shutdown hooks run in the order of SndShutdownStep before the library stops.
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
