// What an actor shows: a tree of pose nodes each for body, face and hands. Sequences and groups fill a list;
// mixing two puts one tree over the other.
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

// Puts what the second list shows over the first; the weight is its share. Where the node pool is used up the
// first list keeps showing what it did.
void POSELIST_blend(PoseLists& nodes, PoseList& pose, PoseList&& over, float weight);
// Into a pose that begins as the engine's default one. Whoever looks from afar needs the body only.
void POSELIST_evaluate(const PoseList& list, bool allSlots, Pose& pose, float threshold);

// The nodes of one actor. Faces and hands are played by channels that cost something to make, so those shown
// lately are kept.
class AnimHandleCache
{
public:
    explicit AnimHandleCache(MOPoseEngine& engine) : m_engine(engine) {}

    MOPoseEngine& engine() const { return m_engine; }
    // Null when the engine has no node left.
    PoseRef clip(const PoseAnimation& animation, float time, bool mirror, float turn);
    PoseRef bankClip(ClipKind kind, int record, float time, bool mirror);
    void age(); // once a frame: what was not shown for 20 frames is dropped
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
