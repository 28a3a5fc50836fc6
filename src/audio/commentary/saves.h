// Speaks about the goalkeepers' saves and about blocked shots.
#pragma once

#include "match/core/events.h"

void COMMENTARY_onSave(const PlayEvent& save);
