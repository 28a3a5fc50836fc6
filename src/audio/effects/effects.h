// Loads the sound modules for the pitch, the crowd and the players, and controls the sounds that last until
// they are stopped. Main thread only.
#pragma once

#include "audio/effects/events.h"

// Called at start-up and shutdown. With the setting SFX at 0 there are no effects, and all functions do
// nothing.
void AUDIO_createSfxObject();
void AUDIO_unloadSfxObject();
bool AUDIO_hasEffects();

struct AudioSide
{
    int teamId = -1;
    int languageGroup = 0; // 0 to 8: selects the voices of its players
};
// Loads the modules that the coming match needs.
void AUDIO_loadTeamBanks(const std::array<AudioSide, 2>& sides);
void AUDIO_removeBanks();
// Starts the music for the loading screen.
void AUDIO_startLoadingMusic();
void AUDIO_endLoadingMusic();
AudioSide AUDIO_sideOf(int team);

// Starts a continuous sound unless it is already playing. `value` is the event's parameter, if it has one.
void AUDIO_holdSfx(AudioEvent event, int value = 0);
void AUDIO_releaseSfx(AudioEvent event);
bool AUDIO_isHeld(AudioEvent event);
void AUDIO_stopLoops(); // stops all of them
