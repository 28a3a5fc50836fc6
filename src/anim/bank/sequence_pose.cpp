// What a body does while it plays a sequence.

#include "anim/bank/sequence.h"
#include "anim/pose/pose_list.h"

namespace Animation
{

namespace
{

// The arguments of one evaluation, bundled for its helpers. It holds references, so it must not
// outlive the call.
struct Played
{
    const Sequence& sequence;
    float facing;
    bool mirror;
    AnimHandleCache& handles;

    PoseList body(const Sequence::Segment& segment, float time) const
    {
        // The clip's own turn before its first frame is taken off: a start facing of 0.25 with a
        // pre-roll of 0.1 gives 0.15, to which the clip adds its 0.1.
        const float turn = segment.startFacing - segment.preRollTurn;
        const float clipTime = (std::min(time, segment.end()) - float(segment.offset)) * segment.timeScale;
        PoseList list;
        list.slots[PoseList::body] = handles.clip(*segment.clip, clipTime, mirror != segment.mirrored,
                                                  facing + (mirror ? -turn : turn));
        return list;
    }

    // At most two tracks at a time play in a slot: the second is faded in while both do.
    PoseRef track(ClipKind kind, float time) const
    {
        // The first two matches in stored order count and further ones are ignored. The end frame
        // is excluded, so a follower that starts on it takes over without a blend.
        const Sequence::Track* active[2] = {};
        int count = 0;
        for (const Sequence::Track& track : sequence.tracks)
            if (track.kind == kind && float(track.startFrame) <= time && time < float(track.endFrame) &&
                count < 2)
                active[count++] = &track;

        const auto play = [&](const Sequence::Track& track) {
            return handles.bankClip(kind, track.record, (time - float(track.timeOffset)) * track.timeScale,
                                    mirror);
        };
        const MOPoseEngine& engine = handles.engine();
        // Both hands share one default record, read at time 0.
        if (count == 0)
            return handles.bankClip(kind, kind == ClipKind::face ? engine.defaultFace : engine.defaultHands,
                                    0, mirror);
        PoseList list, second;
        list.slots[slotOf(kind)] = play(*active[0]);
        if (count == 2)
        {
            // The fade lasts from the second track's start to the first one's end: with tracks
            // over frames 0 to 20 and 15 to 40, frame 18 gives 3/5.
            const float fade = float(active[0]->endFrame - active[1]->startFrame);
            const float share = fade > 0 ? (time - float(active[1]->startFrame)) / fade : 1;
            second.slots[slotOf(kind)] = play(*active[1]);
            POSELIST_blend(handles.engine().nodes, list, std::move(second), std::clamp(share, 0.0f, 1.0f));
        }
        return std::move(list.slots[slotOf(kind)]);
    }

    std::size_t slotOf(ClipKind kind) const
    {
        if (kind == ClipKind::face)
            return PoseList::face;
        // When mirrored, the first hand's track goes to the second hand's slot and the other way
        // round.
        return (kind == ClipKind::firstHand) != mirror ? PoseList::firstHand : PoseList::secondHand;
    }
};

} // namespace

void Sequence::evaluatePose(float facing, bool mirror, float time, PoseList& pose, AnimHandleCache& handles,
                            bool withTracks) const
{
    // Body and tracks share this capped time, so beyond the end the face and hands freeze along
    // with the body.
    time = std::min(time, segments.back().end());
    const Played played{*this, facing, mirror, handles};
    const auto at = std::size_t(segmentAt(time));
    const Segment* const before = at > 0 ? &segments[at - 1] : nullptr;
    // The previous segment still runs during the overlap. Without one it ends where this segment
    // begins, so the division by `overlap` is not reached.
    if (before && time < before->end())
    {
        pose = played.body(*before, time);
        // The new segment's share grows from 0: if the previous one ends at 40 with an overlap of
        // 8, frame 34 gives 1 - 6/8 = 0.25.
        POSELIST_blend(handles.engine().nodes, pose, played.body(segments[at], time),
                       1 - (before->end() - time) / float(before->overlap));
    }
    else
        pose = played.body(segments[at], time);

    // This must come last, because the assignments above replace the whole list, face and hands
    // included.
    if (withTracks)
        for (const ClipKind kind : {ClipKind::face, ClipKind::firstHand, ClipKind::secondHand})
            pose.slots[played.slotOf(kind)] = played.track(kind, time);
}

} // namespace Animation
