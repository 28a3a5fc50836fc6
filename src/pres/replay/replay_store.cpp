#include "pres/replay/replay_store.h"

#include "match/core/events.h"
#include "match/core/match.h"
#include "pres/camera/camera.h"
#include "render/match/frame_capture.h"
#include "render/match/picture.h"

namespace
{

struct ReplayStore
{
    ReplayRing ring;
    bool suspended = true;
    ReplayClip played;       // keeps its memory for the next replay
    KitDirtState liveDirt{}; // while a replay shows the kits as they were
    std::optional<ReplayPosition> position;
};

ReplayStore& store()
{
    static ReplayStore s_replayStore;
    return s_replayStore;
}

bool beginPlayback()
{
    if (store().played.records < 1)
        return false;
    store().position.emplace(store().played);
    store().liveDirt = KITDIRT_copy();
    KITDIRT_show(store().played.dirt);
    EVENT_post(GameEvent::highlightStarted);
    return true;
}

} // namespace

void REPLAY_resetBuffers()
{
    REPLAY_endPlayback();
    store().ring.clear();
    RM_requestCacheDuplicate();
}

void REPLAY_recordStep()
{
    if (REPLAY_isPlaying())
        return;
    const ReplayFrameState& state = RM_captureFrameState(CAMERA_state(), CAMERA_takeCutFlag());
    if (!store().suspended)
        store().ring.append(REPLAY_packFrame(state));
}

void REPLAY_setSuspended(bool suspended)
{
    store().suspended = suspended;
}

bool REPLAY_isRecording()
{
    return !store().suspended;
}

int REPLAY_getFrameCount()
{
    return store().ring.records() + 1;
}

int REPLAY_getNewestFrame()
{
    return REPLAY_getFrameCount() > 0 ? store().ring.newest().frame : match().state.clock.frame;
}

void REPLAY_copyRecent(int frames, ReplayClip& clip)
{
    store().ring.copyRecent(frames - 1, clip);
    clip.dirt = KITDIRT_copy();
}

bool REPLAY_startPlayback()
{
    if (REPLAY_isPlaying())
        return false;
    REPLAY_copyRecent(REPLAY_getFrameCount(), store().played);
    return beginPlayback();
}

bool REPLAY_startPlayback(const ReplayClip& clip)
{
    if (REPLAY_isPlaying())
        return false;
    store().played = clip;
    return beginPlayback();
}

bool REPLAY_endPlayback()
{
    if (!REPLAY_isPlaying())
        return false;
    store().position.reset();
    gPicture.replay.reset(); // it refers to the states
    KITDIRT_show(store().liveDirt);
    RM_requestCacheDuplicate();
    EVENT_post(GameEvent::replayEnded);
    return true;
}

bool REPLAY_seek(std::int64_t distance)
{
    return !REPLAY_isPlaying() || store().position->seek(distance);
}

const ReplayPosition* REPLAY_position()
{
    return store().position ? &*store().position : nullptr;
}

std::optional<StatePair> REPLAY_getPlayback()
{
    const ReplayPosition* const position = REPLAY_position();
    if (!position)
        return std::nullopt;
    return StatePair{position->older(), position->newer(),
                     float(position->fraction()) / ReplayPosition::kFrame};
}
