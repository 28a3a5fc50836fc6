// Records the match step by step, for the picture and for replays.
#pragma once

#include "pres/replay/frame_state.h"

// Forgets the recorded steps, so that the next one is not interpolated from them. Called at a period's start.
void REPLAY_resetBuffers();
// Call once a step, after the simulation and the camera.
void REPLAY_recordStep();

// Returns the playback position, or nothing while the live match is shown.
std::optional<StatePair> REPLAY_getPlayback();
inline bool REPLAY_isPlaying()
{
    return REPLAY_getPlayback().has_value();
}
