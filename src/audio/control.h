// Controls everything that is heard: at start-up and shutdown, in matches, while the game is paused and when
// the window loses the focus. audio_moments.cpp connects it to the program's moments (shell/moments.h). With
// the setting AUDIO at 0 nothing is started, and all functions do nothing. Main thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

class Loudspeaker;

void AUDIO_init();
void AUDIO_shutdown();
bool AUDIO_isOn();

// Starts the music for the loading screen. AUDIO_service ends it.
void AUDIO_loadMatchBanks();
void AUDIO_service();
void AUDIO_enterMatch();
// Called at the kick-off, also when the match is played again. All random decisions of the audio depend on
// the seed.
void AUDIO_resetForMatchLoad(std::uint32_t seed);
void AUDIO_update();   // called once a step
bool AUDIO_isPaused(); // whether a screen over the match or the highlights silence the crowd
void AUDIO_leaveMatch();

void AUDIO_suspend();           // silences everything when the window loses the focus
void AUDIO_releasePendingSfx(); // restores the sound when it gets the focus back

// Applies the volume options.
void AUDIO_applyVolumes();

// For tools: makes AUDIO_init() use this function instead of opening the machine's loudspeakers.
void AUDIO_setLoudspeaker(std::function<std::unique_ptr<Loudspeaker>(int rate, int channels)> open);
