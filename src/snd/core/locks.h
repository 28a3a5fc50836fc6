// The library's two locks. The global lock guards exports and event instances. The mixer lock guards voices,
// banks and streams, and the mixing thread holds it during each pass. Both are recursive and exist for the
// whole run of the program.
#pragma once

#include "system/threads.h"

Lock& SND_globalLock(); // for std::lock_guard
Lock& SND_mixerLock();

void SND_lock(); // the global one
void SND_unlock();
void SND_lockMixer();
void SND_unlockMixer();
// Makes the mixer lock and the global lock one and the same, because sound modules run on the mixing thread
// and use exports. Call it only while neither lock is held.
void SND_useDefaultMixerLock();
