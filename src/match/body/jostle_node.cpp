/*
 * Wraps a move group node and passes on the facing, speed and direction it is given, while its own
 * position stays where start() put it unless it is set from outside.
 */
#include "match/body/jostle_node.h"

namespace Animation
{

JostleNode::JostleNode(const MoveGroup& group, float bodyFacing, float speed, float phase)
    : AnimNode(kKind), m_steps(group, {.speed = speed, .phase = phase}), m_initialFacing(bodyFacing),
      m_initialSpeed(speed), m_bodyFacing(bodyFacing), m_speed(speed)
{
}

void JostleNode::start(Vector3 position, float facing)
{
    m_position = position;
    m_facing = facing;
    // A restart returns to the constructor's values, so a facing or speed set before start() is
    // lost.
    m_bodyFacing = m_initialFacing;
    m_speed = m_initialSpeed;
    m_steps.start(position, facing);
}

void JostleNode::update(float frames)
{
    // Handed over before the steps advance, so that new values count in this frame.
    m_steps.setNodeFacing(m_bodyFacing);
    m_steps.setSpeed(m_speed);
    m_steps.update(frames);
}

void JostleNode::evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const
{
    m_steps.evaluatePose(pose, handles, withTracks);
}

void JostleNode::setFacing(float facing)
{
    m_facing = facing;
    m_steps.setMoveDirection(facing);
}

void JostleNode::addTo(StateHash& hash) const
{
    AnimNode::addTo(hash);
    hash.add(m_steps, m_initialFacing, m_initialSpeed, m_bodyFacing, m_speed);
}

} // namespace Animation
