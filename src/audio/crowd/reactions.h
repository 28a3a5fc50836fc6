// Turns what happens in a match into sound: kicks and whistles where they happen, and a crowd that answers
// according to which side it is on. Main thread only.
#pragma once

void REACTIONS_enterMatch(); // listens to the match's events
void REACTIONS_reset();      // at the kick-off, also of a match that is played again
void REACTIONS_update();     // once a step: players who call for the ball, and the crowd's excitement
