// How people steer: their controllers move players, aim restarts and shots.
#pragma once

void CONTROL_updateAll();
void CONTROL_updateMarkerCursor();
void SNIPER_update(); // ends the close aim when the ball changes hands
