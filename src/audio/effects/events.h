// Starts the sound events that the modules answer, and sets the variables that they follow. An event or
// variable that no module knows does nothing. Main thread only.
#pragma once

#include "audio/effects/names.h"

#include <array>
#include <span>

struct SndInstance;

// What an event is told, each value clamped to the event's own range. Events that come from a place begin
// with its direction and distance (position.h).
using AudioArguments = std::array<int, 4>;

// Starts an event that ends by itself: its sounds play out.
void AUDIO_playSfx(AudioEvent event, const AudioArguments& arguments = {});
// Starts an event that lasts until it is released; the caller owns the instance. Null if it can't start.
SndInstance* AUDIO_startEvent(AudioEvent event, const AudioArguments& arguments = {});

// Values from 0 to 32767; others are clamped. False if the variable is not exported.
bool AUDIO_setVariable(AudioVariable variable, int value);

// Binds all events and variables. False if one is missing.
bool AUDIO_bindAllHandles();
