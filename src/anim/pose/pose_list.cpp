/*
 * Joins pose lists slot by slot into blend trees, evaluates them, and makes their leaf nodes.
 * Nodes are shared through counted references, so a leaf in the cache can also be part of a tree.
 */
#include "anim/pose/pose_list.h"

namespace Animation
{

void POSELIST_blend(PoseLists& nodes, PoseList& pose, PoseList&& over, float weight)
{
    static constexpr struct
    {
        int first, last;
    } kBones[] = {{0, 25}, {26, 40}, {46, 50}, {41, 45}};
    for (std::size_t slot = 0; slot < pose.slots.size(); ++slot)
    {
        PoseRef& below = pose.slots[slot];
        PoseRef above = std::exchange(over.slots[slot], nullptr);
        if (!above || above.get() == below.get())
            continue;
        // An empty slot takes the other tree whole, whatever the weight.
        if (!below)
        {
            below = std::move(above);
            continue;
        }
        PoseRef blend = nodes.take(PoseNode::Kind::blend);
        // Tested before `below` is moved, so that its tree survives; `above` is released.
        if (!blend)
            continue;
        blend->weight = weight;
        blend->firstBone = kBones[slot].first;
        blend->lastBone = kBones[slot].last;
        blend->a = std::move(below);
        blend->b = std::move(above);
        below = std::move(blend);
    }
}

void POSELIST_evaluate(const PoseList& list, bool allSlots, Pose& pose, float threshold)
{
    for (const PoseRef& node : list.slots)
        if (node)
        {
            POSE_evaluateNode(*node, pose, threshold);
            // Stops after the first filled slot, which is the body whenever the list has one.
            if (!allSlots)
                return;
        }
}

PoseRef AnimHandleCache::clip(const PoseAnimation& animation, float time, bool mirror, float turn)
{
    PoseRef node = m_engine.nodes.take(PoseNode::Kind::animation);
    if (!node)
        return node;
    node->animation = &animation;
    node->time = time;
    node->mirror = mirror;
    node->turn = turn;
    return node;
}

PoseRef AnimHandleCache::bankClip(ClipKind kind, int record, float time, bool mirror)
{
    if (record < 0)
        return nullptr;
    Entry* oldest = &m_entries[0];
    for (Entry& entry : m_entries)
    {
        const bool same = entry.node && entry.record == record && entry.node->clipKind == kind;
        // Another pose may still show it at another time.
        const bool free = same && entry.node->references == 1;
        // With one reference the cache alone holds the node, so its time and mirror may be
        // rewritten. Otherwise it is shared only if both already match.
        if (free || (same && entry.node->time == time && entry.node->mirror == mirror))
        {
            entry.node->time = time;
            entry.node->mirror = mirror;
            entry.age = 0;
            return entry.node;
        }
        // Prefers an empty entry to the oldest. Replacing an entry drops only the cache's
        // reference, so a tree that uses the node keeps it.
        if (oldest->node && (!entry.node || entry.age > oldest->age))
            oldest = &entry;
    }

    PoseRef node = m_engine.nodes.take(PoseNode::Kind::bankClip);
    if (!node)
        return node;
    node->channel = QVGLANIM_createChannel(m_engine.match.bank->record(record));
    // Leaving here returns the node to the pool and keeps the cache as it was.
    if (!node->channel)
        return nullptr;
    node->clipKind = kind;
    node->time = time;
    node->mirror = mirror;
    *oldest = {node, record, 0};
    return node;
}

void AnimHandleCache::age()
{
    // A hit sets the age to 0, so the 21st call without one drops the entry.
    for (Entry& entry : m_entries)
        if (entry.node && ++entry.age > 20)
            entry = {};
}

} // namespace Animation
