/*
 * Moves an actor along a path that is planned beforehand. Planning stores the start state and the
 * plan, start() places the node where the path begins, and update() reads position, direction and
 * speed off the plan at the time passed. From these follow the body's facing, then the step phase,
 * then the angles that the body shows, each from the results before it. The plan must be made
 * before start(), which copies the stored start state.
 */
#include "anim/node/targeted_move_node.h"

#include "anim/node/clip_nodes.h"
#include "anim/node/node_pool.h"
#include "anim/node/node_record.h"

namespace Animation
{

void TargetedMoveNode::setFacingCallback(FacingCallback callback, int data)
{
    // plannedBodyFacing calls the function unchecked in this mode, so the mode and the function
    // are set together.
    m_facingMode = FacingMode::callback;
    m_facingCallback = callback;
    m_callbackData = data;
}

bool TargetedMoveNode::initMoveRequest(MoveRequest request)
{
    constexpr float kStanding = 0.1f;
    // Someone who barely moves has no useful direction, so the path begins along the requested
    // heading.
    if (request.start.speed < kStanding)
        request.start.moveDirection = request.heading;
    m_start = request.start;
    m_phase = m_start.phase;
    m_time = 0;
    m_followUp = nullptr;
    m_plan = ANIM_planMove(m_group, request, m_speedCap, m_firstSide);
    return m_plan.has_value();
}

bool TargetedMoveNode::planIntoSequence(const Sequence& sequence, MoveRequest request)
{
    const ItemLink entry = sequence.getDefaultLink() ? *sequence.getDefaultLink() : ItemLink{};
    request.end.moveDirection = MATCHMATH_wrapTurn(request.end.facing + entry.way);
    request.end.phase = entry.phase;
    request.end.speed = entry.speed;
    const bool planned = initMoveRequest(request);
    // Set after planning, because initMoveRequest clears it. It is set without a plan too: the
    // node then hands over to the sequence at once.
    m_followUp = &sequence;
    return planned;
}

bool TargetedMoveNode::hasSharpTurn() const
{
    constexpr float kSharp = 0.7f;
    // Turns to either side count: a sweep of -0.75 is as sharp as one of 0.75.
    return m_plan && std::max(std::fabs(m_plan->firstTurn.sweep), std::fabs(m_plan->lastTurn.sweep)) > kSharp;
}

NodeRef<MoveGroupNode> TargetedMoveNode::makeMoveGroupNode() const
{
    return ANIM_allocNode<MoveGroupNode>(
        m_group, Stride{MATCHMATH_wrapTurn(m_moveDirection - m_facing), m_poseSpeed, m_phase});
}

void TargetedMoveNode::start(Vector3 position, float)
{
    m_origin = m_position = position;
    m_bodyFacing = m_facing = m_start.facing;
    m_moveDirection = m_start.moveDirection;
    m_speed = m_poseSpeed = m_start.speed;
    m_phase = m_start.phase;
    m_time = 0;
    m_shown.start(m_bodyFacing, m_moveDirection);
}

void TargetedMoveNode::update(float frames)
{
    m_time += frames;
    if (!m_plan) // it is only being faded out
        return;
    const MovePlan::Point point = m_plan->at(m_time);
    m_position = m_origin + point.position;
    m_moveDirection = point.moveDirection;
    m_speed = m_poseSpeed = point.speed;
    // Needs the new direction, and a callback is given this node and may read its new position and
    // speed.
    m_bodyFacing = plannedBodyFacing();
    m_facing = m_facingMode == FacingMode::callback ? m_moveDirection : m_bodyFacing;
    advancePhase();
    m_shown.follow(m_bodyFacing, m_moveDirection, m_speed, frames);
}

float TargetedMoveNode::plannedBodyFacing() const
{
    const auto eased = [&](float from, float to)
    {
        constexpr float kBodyTurnRate = 0.02f;
        const float change = MATCHMATH_wrapTurn(to - from);
        // A change of 0.3 takes 15 frames, or the whole plan if that is shorter. With no change
        // frames is 0, and the comparison below avoids the division.
        const float frames = std::min(std::fabs(change) / kBodyTurnRate, m_plan->duration);
        return from + change * (m_time < frames ? m_time / frames : 1);
    };
    switch (m_facingMode)
    {
    case FacingMode::withPath:
        return MATCHMATH_wrapTurn(m_moveDirection + eased(m_start.bodyAngle(), m_plan->end.bodyAngle()));
    case FacingMode::absolute:
        return MATCHMATH_wrapTurn(eased(m_start.facing, m_plan->end.facing));
    case FacingMode::callback:
        break;
    }
    return m_facingCallback(*this, m_callbackData);
}

void TargetedMoveNode::advancePhase()
{
    const float naturalRate = 1 / MOVEGROUP_getCycleLength(m_group, m_bodyFacing - m_moveDirection, m_speed);
    const float rate = naturalRate + (m_facingMode == FacingMode::callback ? 0 : m_plan->phaseDrift);
    m_phase = ANIM_wrapPhase(m_phase + rate);
    // Quicker steps must be shorter, or the feet would slide: the pose is that of a slower run.
    constexpr float kShortestStride = 0.5f, kLongestStride = 2;
    // If the drift raises the rate from 0.04 to 0.05, the factor is 0.8 and a run at speed 10
    // shows the stride of speed 8.
    m_poseSpeed = m_speed * std::clamp(naturalRate / rate, kShortestStride, kLongestStride);
}

// Tells only whether the plan is still running. With a duration of 30.4 it is endless at time 29
// and 0 at time 30, since 30 is past 29.9.
float TargetedMoveNode::getTimeLeft() const
{
    // The hand-over comes at the whole frame nearest to the plan's end.
    return m_plan && m_time < m_plan->duration - 0.5f ? kEndless : 0;
}

NodeRef<> TargetedMoveNode::makeSuccessor() const
{
    if (m_followUp)
        return ANIM_allocNode<SequenceInstance>(*m_followUp);
    return makeMoveGroupNode();
}

// Uses the same numbers as writeRecord, so the live pose and the recorded one agree.
void TargetedMoveNode::evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const
{
    MOVEGROUP_evaluateRecord({m_group.id, m_poseSpeed, m_phase, m_shown.facing(), m_shown.direction()}, pose,
                             handles, withTracks);
}

void TargetedMoveNode::writeRecord(RecordWriter& records) const
{
    records.write(MoveGroupRecord{m_group.id, m_poseSpeed, m_phase, m_shown.facing(), m_shown.direction()});
}

void TargetedMoveNode::setPosition(Vector3 position)
{
    // The origin moves by the same step, or the next update would put the node back on the old
    // path.
    m_origin += position - m_position;
    m_position = position;
}

void TargetedMoveNode::addTo(StateHash& hash) const
{
    AnimNode::addTo(hash);
    // The follow-up counts by its id, since addresses can differ between runs of the program.
    hash.add(m_group.id, m_followUp ? m_followUp->id : ~0u, m_callbackData, m_facingMode, m_firstSide,
             m_speedCap, m_start, m_plan, m_origin, m_time, m_phase, m_moveDirection, m_bodyFacing, m_speed,
             m_poseSpeed, m_shown);
}

} // namespace Animation
