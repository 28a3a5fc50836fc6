#include "pres/replay/replay_store.h"

#include "render/match/frame_capture.h"

void REPLAY_resetBuffers()
{
    RM_requestCacheDuplicate();
}

// Stand-in: waits for the ring of recorded steps. Until then only the renderer keeps the last two.
void REPLAY_recordStep()
{
    if (!REPLAY_isPlaying())
        RM_captureFrameState();
}

// Stand-in: waits for playback.
std::optional<StatePair> REPLAY_getPlayback()
{
    return std::nullopt;
}
