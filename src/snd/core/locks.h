// The library's two locks. The global one guards named objects and event instances; the mixer lock guards
// voices, banks and streams, and the mixing thread holds it for each pass. Both nest, and are there as long
// as the program.
#pragma once

#include "system/threads.h"

Lock& SND_globalLock(); // for std::lock_guard
Lock& SND_mixerLock();

void SND_lock(); // the global one
void SND_unlock();
void SND_lockMixer();
void SND_unlockMixer();
// The mixer lock becomes the global one: sound modules run in the mixing thread and touch named objects. Only
// while nobody holds either.
void SND_useDefaultMixerLock();
