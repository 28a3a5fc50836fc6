#include "audio/commentary/saves.h"

// These lines are still to be written.
void COMMENTARY_onSave(const PlayEvent&) {}
