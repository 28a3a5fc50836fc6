// Buttons reach a screen only once somebody can have seen it. Many screens come by themselves: over a match
// that is still being played, or over a chat in which somebody writes. What is pressed in the first moment
// was meant for what was there before.
#pragma once

// Call it when a screen or a question comes that nobody has just asked for. Presses and clicks are dropped
// for a moment; whoever was writing and writes on delays its end. Movies send the command
// "screen_comes_by_itself".
void SCREENGUARD_begin();
// Lets this controller use the screen at once, for which it has asked while the others may still play.
void SCREENGUARD_letThrough(int controller);
void SCREENGUARD_end(); // for everybody
bool SCREENGUARD_isOn();
bool SCREENGUARD_stops(int controller); // drops the presses of this one
void SCREENGUARD_step();                // once for each input frame that the menus take
