// The render modules of the pitch: RMPITCH for the grass, RMLINE for the lines, and RMCAMERAOP, which draws
// the grass right up to a camera whose near distance cuts off the stands.
#pragma once

// The render driver calls it before each picture.
void RMPITCH_step();
