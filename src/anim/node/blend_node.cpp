#include "anim/node/blend_node.h"

#include "anim/node/node_record.h"
#include "anim/node/shown_stride.h"
#include "anim/pose/pose_list.h"
#include "system/angle.h"

namespace Animation
{

void BlendNode::blendTo(NodeRef<> node, float facing, float frames)
{
    if (!node)
        return;
    if (m_weight >= 0.5f)
        m_secondary = std::move(m_primary);
    m_primary = node;
    m_startFacing = m_facing = facing;

    // A node that is restarted cannot fade from itself: it would advance twice a frame.
    if (frames <= 0 || m_secondary.get() == m_primary.get())
        m_secondary = nullptr;
    m_elapsed = 0;
    m_duration = m_secondary ? frames : 0;
    m_weight = m_secondary ? 0 : 1;
    // Last, and through the argument's reference: a callback of the node may replace it while it starts.
    node->start(m_position, facing);
}

void BlendNode::setPrimaryNode(NodeRef<> node)
{
    if (!node)
        return;
    m_primary = node;
    node->start(m_position, m_facing);
}

void BlendNode::start(Vector3 position, float facing)
{
    m_position = position;
    m_facing = facing;
    m_startFacing = 0;
}

void BlendNode::update(float frames)
{
    if (!m_primary)
        return;
    // The node's callbacks may replace it, so it is kept alive until its update returns. The new node then
    // goes on from where this frame's movement has ended, and its fade begins in the next frame.
    const NodeRef<> playing = m_primary;
    playing->update(frames);
    if (m_primary.get() != playing.get())
        m_primary->setPosition(playing->getPosition());
    else if (m_secondary)
    {
        m_elapsed += frames;
        m_weight = std::clamp(m_elapsed / m_duration, 0.0f, 1.0f);
        if (m_weight < 1)
            m_secondary->update(frames);
        else
            m_secondary = nullptr;
    }
    m_position = m_primary->getPosition();
    m_facing = m_primary->getFacing();
}

float BlendNode::getTimeLeft() const
{
    return std::max(m_primary ? m_primary->getTimeLeft() : 0, m_secondary ? m_secondary->getTimeLeft() : 0);
}

void BlendNode::evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const
{
    if (m_primary)
        m_primary->evaluatePose(pose, handles, withTracks);
    if (!m_secondary)
        return;
    PoseList fading;
    m_secondary->evaluatePose(fading, handles, withTracks);
    POSELIST_blend(handles.engine().nodes, pose, std::move(fading), 1 - m_weight);
}

void BlendNode::writeRecord(RecordWriter& records) const
{
    records.writeBlend(m_primary.get(), m_secondary.get(), m_weight);
}

bool BlendNode::usesBank(const SequenceBank& bank) const
{
    return (!m_primary || m_primary->usesBank(bank)) && (!m_secondary || m_secondary->usesBank(bank));
}

void BlendNode::setPosition(Vector3 position)
{
    if (m_primary)
        m_primary->setPosition(position);
    m_position = position;
}

void BlendNode::setFacing(float facing)
{
    if (m_secondary)
    {
        const float offset = MATCHMATH_wrapTurn(m_secondary->getFacing() - m_primary->getFacing());
        m_secondary->setFacing(MATCHMATH_wrapTurn(facing + offset));
    }
    if (m_primary)
        m_primary->setFacing(facing);
    m_facing = facing;

    // A run shows its turns with a delay, but the call above has turned the one that fades out at once. It
    // shows the same facing as the other, or the limbs would jump.
    const ShownStride* const fadingIn = m_primary ? m_primary->getShownStride() : nullptr;
    const ShownStride* const fadingOut = m_secondary ? m_secondary->getShownStride() : nullptr;
    if (!fadingIn || !fadingOut)
        return;
    ShownStride stride;
    stride.start(fadingIn->facing(), fadingOut->direction());
    m_secondary->continueStride(stride);
}

void BlendNode::addTo(StateHash& hash) const
{
    AnimNode::addTo(hash);
    hash.add(m_primary, m_secondary, m_weight, m_duration, m_elapsed, m_startFacing);
}

} // namespace Animation
