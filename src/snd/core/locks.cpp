/*
 * Holds both locks and a pointer to the one that serves as the mixer lock, so that the two can be
 * merged at run time.
 */
#include "snd/core/locks.h"

static Lock s_global, s_mixer;
static constinit std::atomic<Lock*> s_mixerLock = &s_mixer;

Lock& SND_globalLock()
{
    return s_global;
}

Lock& SND_mixerLock()
{
    return *s_mixerLock.load(std::memory_order_relaxed);
}

void SND_lock()
{
    s_global.lock();
}

void SND_unlock()
{
    s_global.unlock();
}

void SND_lockMixer()
{
    SND_mixerLock().lock();
}

void SND_unlockMixer()
{
    // Looks the lock up again, so a switch since SND_lockMixer would unlock the wrong one.
    SND_mixerLock().unlock();
}

void SND_useDefaultMixerLock()
{
    s_mixerLock = &s_global;
}
