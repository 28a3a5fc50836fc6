#include "pres/replay/replay_store.h"

#include "match/core/events.h"
#include "match/core/match.h"
#include "pres/camera/camera.h"
#include "render/match/frame_capture.h"
#include "render/match/picture.h"
#include "render/match/scene_update.h"

namespace
{

struct ReplayStore
{
    ReplayRing ring;
    bool suspended = true;
    ReplayClip played;       // keeps its memory for the next replay
    KitDirtState liveDirt{}; // while a replay shows the kits as they were
    std::optional<ReplayPosition> position;
    std::array<ReplayFrameState, 2> shown; // the states around the position, with the players by slot
};

ReplayStore& store()
{
    static ReplayStore s_replayStore;
    return s_replayStore;
}

enum class PlayerOrder
{
    bySlot,  // as the renderer has them
    byNumber // as they are recorded
};

// Converts a state from one order to the other. `order` is that of the result.
ReplayFrameState reorderPlayers(const ReplayFrameState& state, PlayerOrder order)
{
    ReplayFrameState reordered = state;
    for (const MatchTeam& team : match().teams)
        for (int slot = 0; slot < MatchTeam::kPlayers; slot++)
        {
            const int first = team.index * ReplayFrameState::kActorsOfSide;
            int from = first + slot, to = team.players[slot].number();
            if (order == PlayerOrder::bySlot)
                std::swap(from, to);
            reordered.placements[to] = state.placements[from];
            reordered.poses[to] = state.poses[from];
            if (state.holder.team == team.index && state.holder.slot == from - first)
                reordered.holder.slot = std::int8_t(to - first);
        }
    return reordered;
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
        store().ring.append(REPLAY_packFrame(reorderPlayers(state, PlayerOrder::byNumber)));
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

ReplayClip REPLAY_copyForFile()
{
    ReplayClip recorded;
    REPLAY_copyRecent(REPLAY_getFrameCount(), recorded);
    if (recorded.records < 1)
        return recorded;
    const auto pack = [](const ReplayFrameState& state)
    { return REPLAY_packFrame(reorderPlayers(state, PlayerOrder::bySlot)); };
    ReplayPosition position(recorded);
    position.seek(-std::int64_t(recorded.frames()) * ReplayPosition::kFrame);
    ReplayRing ring;
    ring.append(pack(position.older()));
    for (int record = 0; record < recorded.records; record++, position.seek(ReplayPosition::kFrame))
        ring.append(pack(position.newer()));
    ReplayClip clip;
    ring.copyRecent(recorded.records, clip);
    for (std::size_t actor = 0; actor < clip.dirt.size(); actor++)
        clip.dirt[actor] = recorded.dirt[&RM_getPersonOfActor(int(actor)) - gMatchSetup.player];
    return clip;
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
    auto& [older, newer] = store().shown;
    older = reorderPlayers(position->older(), PlayerOrder::bySlot);
    newer = reorderPlayers(position->newer(), PlayerOrder::bySlot);
    return StatePair{older, newer, float(position->fraction()) / ReplayPosition::kFrame};
}
