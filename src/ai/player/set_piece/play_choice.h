// Which play a corner or a free kick gets: by the situation (the corner's side, or the kind of pitch zone),
// by the slot that a person has picked, and by the plays that his profile keeps in the slots.
#pragma once

#include "ai/player/set_piece/library.h"
#include "match/core/setup.h"

// Situations run from 0 to 7 and slots from 0 to 3. `choices` is null for a side without a profile.
SetPlayCode SETPIECE_playCode(int situation, int slot, const SetPlayChoices* choices);
// Returns the id of the play's name in the language database, or -1 if it has none.
int SETPIECE_playTextId(int situation, int slot, const SetPlayChoices* choices);
void SETPIECE_resetProfileChoices(SetPlayChoices& choices);

// Returns the play for the restart that is being set up, or null. A missing play is replaced by the
// computer's corner or by the plain shot.
const SetPlay* SETPIECE_choosePlay();
