// A pose before evaluation: one blend tree each for the body, the face and the two hands. Sequences and move
// groups fill a list; blending two lists joins their trees.
#pragma once

#include "anim/pose/pose.h"

namespace Animation
{

struct PoseList
{
    enum Slot
    {
        body,
        face,
        firstHand,
        secondHand
    };
    std::array<PoseRef, 4> slots;
};

// Blends `over` into `pose` with that weight. When the pool of pose nodes is empty, `pose` stays as it is.
void POSELIST_blend(PoseLists& nodes, PoseList& pose, PoseList&& over, float weight);
// Evaluates the list into a copy of the engine's default pose; without `allSlots` only the body.
void POSELIST_evaluate(const PoseList& list, bool allSlots, Pose& pose, float threshold);

// Makes the leaf nodes for one actor. It caches the recent ones for face and hands, whose channel decoders
// are expensive to create.
class AnimHandleCache
{
public:
    explicit AnimHandleCache(MOPoseEngine& engine) : m_engine(engine) {}

    MOPoseEngine& engine() const { return m_engine; }
    // These return null when the pool of pose nodes is empty.
    PoseRef clip(const PoseAnimation& animation, float time, bool mirror, float turn);
    PoseRef bankClip(ClipKind kind, int record, float time, bool mirror);
    void age(); // call once a frame: drops the entries that were not used for 20 frames
    void reset() { m_entries = {}; }

private:
    struct Entry
    {
        PoseRef node;
        int record = -1, age = 0;
    };

    MOPoseEngine& m_engine;
    std::array<Entry, 12> m_entries;
};

} // namespace Animation
