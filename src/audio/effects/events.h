// Starts the sound events of the loaded modules, and sets their variables. If no module has the event or
// variable, nothing happens. Main thread only.
#pragma once

#include "audio/effects/names.h"

#include <array>
#include <span>

struct SndInstance;

// The parameters of an event, each limited to the event's own range. For sounds with a position, the first
// two are the direction and the distance (position.h).
using AudioArguments = std::array<int, 4>;

// Starts an event that ends by itself.
void AUDIO_playSfx(AudioEvent event, const AudioArguments& arguments = {});
// Starts an event that lasts until it is released. The caller owns the instance. Returns null if it can't be
// started.
SndInstance* AUDIO_startEvent(AudioEvent event, const AudioArguments& arguments = {});

// Sets a value from 0 to 32767; others are limited to this range. Returns false if no module exports the
// variable.
bool AUDIO_setVariable(AudioVariable variable, int value);

// Looks up all events and variables. Returns false if one is missing.
bool AUDIO_bindAllHandles();
