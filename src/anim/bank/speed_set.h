// One move at several speeds, or for balls of several heights: the two clips next to the wanted value are
// mixed. A list has such a set for each direction that the move leads to.
#pragma once

#include "anim/bank/sequence.h"

namespace Animation
{

struct SpeedSet : BankItem
{
    SpeedSet() : BankItem(ItemType::speedSet) {}

    struct Clip
    {
        ItemReference<Sequence> sequence;
        float speed = 0; // or ball height; from the clip's setSpeed event
    };
    std::vector<Clip> clips;         // the slowest first
    const Sequence* first = nullptr; // in the file's order; gives the set its length and successor

    float minSpeed() const { return clips.front().speed; }
    float maxSpeed() const { return clips.back().speed; }

    struct Bracket
    {
        const Sequence *low, *high;
        float fraction; // the high one's share
        const Sequence& nearest() const { return fraction > 0.5f ? *high : *low; }

        // These do for the mix of the two clips what the functions of the same names do for a Sequence.
        float getTurn(bool mirror, float from, float to) const;
        PlaneHeading getDisplacement(float from, float to, float reference, bool mirror) const;
        void evaluatePose(float facing, bool mirror, float time, PoseList& pose, AnimHandleCache& handles,
                          bool withTracks) const;
        // Returns where the root is at a time, seen from where the move begins.
        Vector3 getPosition(float time, bool mirror) const;
    };
    Bracket bracketSpeed(float speed) const;
};

inline float ANIM_getSetLength(const SpeedSet& set)
{
    return set.first->length();
}

struct ChosenSet
{
    const SpeedSet* set;
    bool fits; // the direction is in the set's window, and the speed near the list's range
};
// Returns the set of a list that is nearest in speed and, among those, nearest in direction. The set is null
// when the item is no list of speed sets.
ChosenSet ANIM_chooseClipSet(const BankItem& list, float speed, float direction);

// The loader calls this to read and sort the clips' speeds. Returns false when a clip has none.
bool ANIM_prepareSpeedSet(SpeedSet& set);

} // namespace Animation
