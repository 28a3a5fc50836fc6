// The game's side of all that is heard: start-up and shutdown, matches, the pause menu and the loss of focus.
// It joins the program's moments (shell/moments.h) in audio_moments.cpp. Main thread only. With the setting
// AUDIO at 0 nothing is started, and all calls do nothing.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

class Loudspeaker;

void AUDIO_init();
void AUDIO_shutdown();
bool AUDIO_isOn();

// A match is being loaded: music plays until AUDIO_service ends it.
void AUDIO_loadMatchBanks();
void AUDIO_service();
void AUDIO_enterMatch();
// At the kick-off, also when the match is played again. The seed decides all that is random in what is heard.
void AUDIO_resetForMatchLoad(std::uint32_t seed);
void AUDIO_update(); // once a step
void AUDIO_leaveMatch();

void AUDIO_suspend();           // the window has lost the focus: all falls silent
void AUDIO_releasePendingSfx(); // it has come back

// Takes the volumes from the options.
void AUDIO_applyVolumes();

// For tools: AUDIO_init opens this one instead of the machine's.
void AUDIO_setLoudspeaker(std::function<std::unique_ptr<Loudspeaker>(int rate, int channels)> open);
