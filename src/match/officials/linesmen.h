// The two linesmen follow the offside lines and signal what the rules have decided; they decide nothing.
// Linesman 0 runs along the touch line at -x and watches the half at +z, linesman 1 the opposite ones.
#pragma once

void LINESMAN_registerEvents();
// Takes both off the scene until the next restart is set up. Called when a match or a period starts.
void LINESMAN_park();
// Puts both at their places for the present state of play at once.
void LINESMAN_placeForRestart();
void LINESMAN_update();
