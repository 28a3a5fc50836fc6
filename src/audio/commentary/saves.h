// Saves and blocks.
#pragma once

#include "match/core/events.h"

void COMMENTARY_onSave(const PlayEvent& save);
