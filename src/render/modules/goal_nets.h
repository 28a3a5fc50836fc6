// The render module RMNET: while a net swings, its cloth is simulated and drawn; otherwise the scene shows
// its still nets, which have the same shape.
#pragma once

#include "render/effects/spring_net.h"
#include "render/match/frame_state.h"

// Moves the net on to the newer of these states, by the hit that the state records, and switches the still
// nets. The same state of a replay thus always shows the same net. Call once for each picture, before the
// scene is refreshed.
void RMNET_update(const StatePair& states);

// For tools: returns the cloth as it is drawn, or null if there is none.
const Effects::RM_NET::Vector3N* RMNET_getShape();
