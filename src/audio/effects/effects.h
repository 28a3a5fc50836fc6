// The sound effects: the modules with the sounds of the pitch, the crowd and the players, and the sounds that
// last until something ends them. Main thread only.
#pragma once

#include "audio/effects/events.h"

// At start-up and shutdown. With the setting SFX at 0 there are no effects, and all calls do nothing.
void AUDIO_createSfxObject();
void AUDIO_unloadSfxObject();
bool AUDIO_hasEffects();

struct AudioSide
{
    int teamId = -1;
    int languageGroup = 0; // 0..8: how its players call
};
// Loads the modules that the coming match needs.
void AUDIO_loadTeamBanks(const std::array<AudioSide, 2>& sides);
void AUDIO_removeBanks();
// What plays while a match is loaded.
void AUDIO_startLoadingMusic();
void AUDIO_endLoadingMusic();
AudioSide AUDIO_sideOf(int team);

// Starts a lasting sound unless it plays already. `value` is the event's parameter, if it has one.
void AUDIO_holdSfx(AudioEvent event, int value = 0);
void AUDIO_releaseSfx(AudioEvent event);
bool AUDIO_isHeld(AudioEvent event);
void AUDIO_stopLoops(); // releases all
