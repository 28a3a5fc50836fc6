// Records the match step by step, and plays the recording back: the last seconds, or a stored moment. While
// it plays, the picture is drawn from the recorded states and nothing is recorded; the match itself is not
// touched. It works with and without a screen.
//
// A recorded state lists the players by their number (PlayerRef::number), which each keeps for the whole
// match, and not by their slot in the team: when somebody is sent off, those behind him move up by a slot.
// Only REPLAY_getPlayback() and files have the players in their slots.
#pragma once

#include "pres/replay/clip.h"

#include <optional>

// Ends any playback and forgets the recorded steps. Called at a period's start.
void REPLAY_resetBuffers();
// Call once a step, after the simulation and the camera. The picture's states are captured here too.
void REPLAY_recordStep();
void REPLAY_setSuspended(bool suspended);
bool REPLAY_isRecording();
// Returns the number of recorded states.
int REPLAY_getFrameCount();
// Returns the match clock's frame of the newest recorded state, or the present one if there is none.
int REPLAY_getNewestFrame();
// Fills the clip with the newest states, at most that many.
void REPLAY_copyRecent(int frames, ReplayClip& clip);
// Returns the whole recording with the players, and the dirt on their kits, in the order of their present
// slots. The match that shows a file begins with each player in the slot that he has there.
ReplayClip REPLAY_copyForFile();

// Begin at the end of what is played: the whole recording, or a copy of the clip. They return false if that
// has no two states, or if something plays already.
bool REPLAY_startPlayback();
bool REPLAY_startPlayback(const ReplayClip& clip);
// Returns false if nothing was playing.
bool REPLAY_endPlayback();
// Moves the playback by 65536ths of a step. Returns true if an end was reached, or if nothing plays.
bool REPLAY_seek(std::int64_t distance);
// Returns null while the live match is shown.
const ReplayPosition* REPLAY_position();

// Returns the states to draw, with the players in their present slots, or nothing while the live match is
// shown. They stay valid until the next call.
std::optional<StatePair> REPLAY_getPlayback();
inline bool REPLAY_isPlaying()
{
    return REPLAY_position() != nullptr;
}
