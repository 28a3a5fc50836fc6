#include "audio/commentary/woodwork.h"

// These lines are still to be written.
void COMMENTARY_onBarHit() {}
void COMMENTARY_onPostHit() {}
