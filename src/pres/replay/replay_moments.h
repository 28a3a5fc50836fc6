// Opens the replays for a match, and closes them at its end. The game does both by itself.
#pragma once

// Call when the match's simulation and the cameras' data are loaded. Fills the match's hooks.
void REPLAY_openForMatch();
void REPLAY_closeForMatch();
