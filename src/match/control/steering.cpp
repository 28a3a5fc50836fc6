#include "match/control/steering.h"

// Stand-in: waits for human control.
void CONTROL_updateAll() {}

// Stand-in: waits for human control.
void CONTROL_updateMarkerCursor() {}

// Stand-in: waits for human control.
void SNIPER_update() {}
