#include "match/control/steering.h"

void CONTROL_updateAll() {}

void CONTROL_updateMarkerCursor() {}

void SNIPER_update() {}
