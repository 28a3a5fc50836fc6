// Speaks about shots that hit the post or the bar.
#pragma once

void COMMENTARY_onBarHit();
void COMMENTARY_onPostHit(); // called when the frame is hit while nobody has the ball
