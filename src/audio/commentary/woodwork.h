// Shots against the post and the bar.
#pragma once

void COMMENTARY_onBarHit();
void COMMENTARY_onPostHit(); // while nobody has the ball
