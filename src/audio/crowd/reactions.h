// Plays the sounds of the match's events: kicks and whistles from where they happen, and a crowd whose
// reactions depend on the side that it supports. Main thread only.
#pragma once

void REACTIONS_enterMatch(); // registers the handlers for the match's events
void REACTIONS_reset();      // called at the kick-off, also when the match is played again
// Called once a step: players call for the ball, and the crowd's excitement follows the play.
void REACTIONS_update();
