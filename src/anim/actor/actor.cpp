/*
 * Moves an actor through time and swaps what it plays. A step is split where the current node runs
 * out: the first part ends in a hand-over, the rest runs on the new node. Both setNode() and
 * hand-overs make their change through changeNode(). Poses are evaluated from the root when asked
 * for, and two sets of bone matrices take turns as present and last. A node must be set before the
 * first step.
 */
#include "anim/actor/actor.h"

#include "anim/node/node_pool.h"
#include "anim/node/node_record.h"
#include "anim/node/shown_stride.h"

namespace Animation
{

void Actor::advance(float frames)
{
    if (m_world.frozen)
        return;
    // The time left is negative when an earlier hand-over found the pool empty.
    if (const float timeLeft = std::max(currentNode().getTimeLeft(), 0.0f); timeLeft < frames)
    {
        // With 0.4 frames left and a step of 1, 0.4 are played before the hand-over and 0.6 after
        // it.
        update(timeLeft, true);
        frames -= timeLeft;
    }
    update(frames, false);
}

void Actor::update(float frames, bool handOverStep)
{
    if (frames > 0)
        m_root.update(frames);
    if (handOverStep)
        return handOver();
    // Reached once per advance(), since a hand-over step has returned above; a second flip would
    // lose the last frame's matrices.
    m_hasPreviousMatrices = std::exchange(m_hasMatrices, false);
    m_presentMatrices ^= 1;
}

void Actor::handOver()
{
    const FollowUp followUp = m_followUp;
    NodeChange next{
        .facing = getFacing(), .blend = currentNode().getBlendOutTime(), .followUp = {.data = followUp.data}};
    if (followUp.function)
    {
        NodeChange pending;
        // A setNode() made by the function is stored here, so that the hand-over makes one change.
        // A node in `next` takes precedence.
        m_pendingChange = &pending;
        followUp.function(*this, next, followUp.data);
        m_pendingChange = nullptr;
        if (!next.node && pending.node)
            next = std::move(pending);
    }
    if (!next.node)
        next = {currentNode().makeSuccessor(), currentNode().getFacing(), currentNode().getBlendOutTime(),
                next.followUp};
    // Replaces whatever setFollowUp() stored during the call; the function has to pass a further
    // follow-up in `next` or through setNode().
    m_followUp = next.followUp;
    if (next.node)
        changeNode(std::move(next));
}

void Actor::setNode(NodeRef<> node, float facing, float blend, FollowUp followUp)
{
    if (!node)
        return;
    NodeChange change{std::move(node), facing, blend, followUp};
    if (m_pendingChange)
        *m_pendingChange = std::move(change);
    else
        changeNode(std::move(change));
}

// A cross-fade that is cut short goes on as one input of the next. Without its other input the limbs would
// jump.
static void keepFade(BlendNode& root, const NodeRef<>& next)
{
    // A fade whose second input is itself a blend is not wrapped again, which keeps the nesting
    // from growing.
    const bool isRestarted = next.get() == root.primary().get() || next.get() == root.secondary().get();
    if (!root.secondary() || root.secondary()->getKind() == NodeKind::blend || isRestarted)
        return;
    if (const NodeRef<BlendNode> fade = ANIM_allocNode<BlendNode>(std::as_const(root)))
        root.blendTo(fade, root.getFacing(), 0);
}

void Actor::changeNode(NodeChange change)
{
    // Without a cross-fade the actor was moved to another place, so the shown stride starts again.
    const ShownStride* const shown =
        m_root.primary() && change.blend > 0 ? currentNode().getShownStride() : nullptr;
    // Copied, because blendTo() may let go of the node that owns the stride; afterwards `shown` is
    // just tested for null.
    const ShownStride before = shown ? *shown : ShownStride();
    if (change.blend > 0)
        keepFade(m_root, change.node);
    m_followUp = change.followUp;
    m_root.blendTo(std::move(change.node), change.facing, change.blend);
    if (shown)
        currentNode().continueStride(before);
}

void Actor::setNodeAtOnce(NodeRef<> node, FollowUp followUp)
{
    if (!node)
        return;
    m_followUp = followUp;
    // Bypasses m_pendingChange and the virtual changeNode(), so it takes effect even in the middle
    // of a follow-up call.
    m_root.setPrimaryNode(std::move(node));
}

// Returns the pose of the body without face and hands, which is all that the simulation needs.
static Pose evaluateBody(const AnimNode& root, MOPoseEngine& poses)
{
    constexpr float kSmallestShare = 0.05f;
    AnimHandleCache handles(poses);
    PoseList list;
    root.evaluatePose(list, handles, false);
    Pose pose = poses.defaultPose;
    POSELIST_evaluate(list, false, pose, kSmallestShare);
    return pose;
}

const WorldBones& Actor::getPoseMatrices()
{
    WorldBones& matrices = m_matrices[m_presentMatrices];
    // setPosition() does not clear the flag: matrices already computed this frame stay at the old
    // place.
    if (!std::exchange(m_hasMatrices, true))
        matrices = POSE_buildWorldMatrices(getPosition(), evaluateBody(m_root, m_poses));
    return matrices;
}

const WorldBones* Actor::getPreviousMatrices() const
{
    return m_hasPreviousMatrices ? &m_matrices[m_presentMatrices ^ 1] : nullptr;
}

BonePoint Actor::getBoneWorldPosition(int bone, Vector3 point) const
{
    // Evaluates the pose afresh on each call, and so follows setPosition() at once.
    const Matrix44 matrix = POSE_boneWorldMatrix(bone, getPosition(), evaluateBody(m_root, m_poses));
    return {MAT4_transformpoint(point, matrix), matrix};
}

void Actor::evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const
{
    m_root.evaluatePose(pose, handles, withTracks);
}

FrameRecord Actor::writeRecord() const
{
    FrameRecord frame{.lookYaw = m_lookYaw, .lookPitch = m_lookPitch};
    RecordWriter records(frame);
    m_root.writeRecord(records);
    return frame;
}

} // namespace Animation
