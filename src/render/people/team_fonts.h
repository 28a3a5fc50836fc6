// The TrueType fonts in which the two teams' names and numbers are printed.
#pragma once

// At scene load, once the kits are set up: asks the loader for the two teams' fonts.
void RMPLAYER_loadTeamFonts();
void RMPLAYER_freeTeamFonts();

// Returns the handle of a side's font for SHAPE_drawText, or 0, the built-in font, if it could not be loaded.
int RMPLAYER_getTeamFont(int side);
