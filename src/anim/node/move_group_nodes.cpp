/*
 * Moves an actor in a repeating stride, with a phase that runs from 0 to 1 over a cycle.
 * MoveGroupNode plays one group and carries the root along the movement direction, which is
 * separate from the facing. MoveGroupBlendNode picks a group from a list by wanted speed and
 * relative direction in each update, cross-fades when the choice changes, and reads position and
 * facing back from the blend. Its m_current is the node last handed to that blend, and it receives
 * the new direction, facing and speed.
 */
#include "anim/node/move_group_nodes.h"

#include "anim/node/node_pool.h"
#include "anim/node/node_record.h"

namespace Animation
{

// The stride is kept because start() sets phase and speed from it again.
MoveGroupNode::MoveGroupNode(const MoveGroup& group, Stride stride)
    : m_group(group), m_start(stride), m_phase(stride.phase), m_speed(stride.speed)
{
}

float MoveGroupNode::getTopSpeed(float relativeDirection) const
{
    return MOVEGROUP_getTopSpeed(m_group, relativeDirection);
}

void MoveGroupNode::start(Vector3 position, float facing)
{
    m_position = position;
    m_facing = facing;
    m_moveDirection = facing + m_start.turn;
    m_phase = m_start.phase;
    m_speed = m_start.speed;
    showStrideAsItIs();
}

// This turns the player at once, as when he is put somewhere.
void MoveGroupNode::setFacing(float facing)
{
    m_facing = facing;
    // The shown movement direction is passed back as it was, so just the facing jumps.
    m_shown.start(facing, m_shown.direction());
}

void MoveGroupNode::update(float frames)
{
    const GroupRows rows(m_group, m_facing - m_moveDirection);
    // Comes before the next steps, as cycle length and distance both depend on the speed. The
    // limited value is stored, so the speed asked for is lost here.
    m_speed = m_speed < rows.lowSpeed() ? rows.lowSpeed() : std::min(m_speed, rows.topSpeed());
    // With a cycle of 20 frames, one frame adds 0.05, so a phase of 0.98 becomes 1.03 and wraps to
    // 0.03. One subtraction is enough while a step is no longer than a cycle.
    m_phase += frames / rows.cycleLength(m_speed);
    if (m_phase > 1)
        m_phase -= 1;
    m_position = PLANE_offset(m_position, frames * m_speed, m_moveDirection);
    m_shown.follow(m_facing, m_moveDirection, m_speed, frames);
}

void MoveGroupNode::evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const
{
    // Uses the same values as writeRecord(), so a recorded stride gives the pose that was shown.
    // The facing is the shown one, not m_facing.
    MOVEGROUP_evaluateRecord({m_group.id, m_speed, m_phase, m_shown.facing(), m_shown.direction()}, pose,
                             handles, withTracks);
}

void MoveGroupNode::writeRecord(RecordWriter& records) const
{
    records.write(MoveGroupRecord{m_group.id, m_speed, m_phase, m_shown.facing(), m_shown.direction()});
}

void MoveGroupNode::addTo(StateHash& hash) const
{
    AnimNode::addTo(hash);
    hash.add(m_group.id, m_start.turn, m_start.speed, m_start.phase, m_phase, m_speed, m_moveDirection,
             m_shown);
}

MoveGroupBlendNode::MoveGroupBlendNode(const BankItem& moveGroups, Stride stride)
    : m_groups(static_cast<const ItemList&>(moveGroups)), m_start(stride), m_wantedSpeed(stride.speed)
{
}

// Returns how far a direction lies from the one that the group was made for.
static float offsetFromGroup(const MoveGroup& group, float relativeDirection)
{
    // The group's direction has the opposite sign to the relative one: for 0.3 and a group at
    // -0.25 the offset is -0.05.
    return MATCHMATH_wrapTurn(-relativeDirection - group.direction);
}

const MoveGroup& MoveGroupBlendNode::chooseGroup(float speed, float relativeDirection) const
{
    const auto groups =
        m_groups.items |
        std::views::transform([](const auto& item) { return static_cast<const MoveGroup*>(item.item); });
    // Takes the group nearest in direction first; the list must not be empty.
    const MoveGroup* chosen = std::ranges::min(
        groups, {},
        [&](const MoveGroup* group) { return std::fabs(offsetFromGroup(*group, relativeDirection)); });
    float deficit = speed - MOVEGROUP_getTopSpeed(*chosen, relativeDirection);
    if (deficit <= 0)
        return *chosen;

    // Not the chosen group's own offset, or no other group could be nearer and the search would
    // find nothing.
    float nearest = 1;
    for (const MoveGroup* group : groups)
    {
        const float offset = offsetFromGroup(*group, relativeDirection);
        const float lacking = speed - MOVEGROUP_getTopSpeed(*group, relativeDirection);
        // A group must lack less speed than the best so far, and lie nearer than the last one
        // accepted here. For a speed of 8 and a first choice that reaches 6, a group that reaches
        // 7.5 at offset 0.4 is taken. A later one that reaches 9 at offset 0.5 is refused as
        // farther off, so the list's order matters.
        if (lacking < deficit && std::fabs(offset) < nearest && -group->leftTolerance <= offset &&
            offset <= group->rightTolerance)
        {
            chosen = group;
            deficit = lacking;
            nearest = std::fabs(offset);
        }
    }
    return *chosen;
}

void MoveGroupBlendNode::setSpeed(float speed)
{
    // Kept apart from the node's speed, which is cut to its group's range, so that update() can
    // still find a faster group.
    m_wantedSpeed = speed;
    if (m_current)
        m_current->setSpeed(speed);
}

void MoveGroupBlendNode::setPhase(float phase)
{
    if (m_current)
        m_current->setPhase(phase);
}

float MoveGroupBlendNode::getTopSpeed(float relativeDirection) const
{
    // A wish above the groups' top speeds makes chooseGroup() search for faster ones instead of
    // stopping at the nearest direction.
    constexpr float kBeyondAnyGroup = 100;
    return MOVEGROUP_getTopSpeed(chooseGroup(kBeyondAnyGroup, relativeDirection), relativeDirection);
}

const MoveGroup& MoveGroupBlendNode::getMoveGroup() const
{
    // Before a node exists, this is the group that start() would choose.
    return m_current ? m_current->getMoveGroup() : chooseGroup(m_start.speed, m_start.turn);
}

float MoveGroupBlendNode::getMoveDirection() const
{
    return m_current ? m_current->getMoveDirection() : m_moveDirection;
}

void MoveGroupBlendNode::switchTo(const MoveGroup& group, Stride stride, float fadeFrames)
{
    // When no node can be had, the current one plays on.
    if (const auto node = ANIM_allocNode<MoveGroupNode>(group, stride))
    {
        m_current = node;
        m_blend.blendTo(node, m_facing, fadeFrames);
    }
}

void MoveGroupBlendNode::start(Vector3 position, float facing)
{
    // Position and facing come before switchTo(), because the blend starts the new node at them.
    // The fade of 0 frames shows it at once.
    setPosition(position);
    setFacing(facing);
    switchTo(chooseGroup(m_start.speed, m_start.turn), m_start, 0);
    m_moveDirection = facing + m_start.turn;
}

void MoveGroupBlendNode::update(float frames)
{
    constexpr float kFadeFrames = 10;
    const float turn = MATCHMATH_wrapTurn(m_moveDirection - m_facing);
    const MoveGroup& group = chooseGroup(m_wantedSpeed, turn);
    // The phase is handed over so that the new group goes on at the same point of the stride.
    if (!m_current || &group != &m_current->getMoveGroup())
        switchTo(group, {turn, m_wantedSpeed, getPhase()}, kFadeFrames);
    if (!m_current)
        return;

    // The body cannot turn further from its movement than the group can show.
    if (const float offset = offsetFromGroup(group, turn); std::fabs(offset) > group.rightTolerance)
        m_facing = m_moveDirection + std::copysign(group.rightTolerance, offset);
    // Direction and facing must reach the node before the blend updates it, since its step uses
    // both. A node that is fading out keeps its own direction.
    m_current->setMoveDirection(m_moveDirection);
    m_current->setFacing(m_facing);
    m_blend.update(frames);
    m_position = m_blend.getPosition();
    m_facing = m_blend.getFacing();
}

void MoveGroupBlendNode::evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const
{
    m_blend.evaluatePose(pose, handles, withTracks);
}

void MoveGroupBlendNode::setPosition(Vector3 position)
{
    m_blend.setPosition(position);
    m_position = position;
}

// The inputs turn too, or the actor would read the old facing back from them in its next update.
void MoveGroupBlendNode::setFacing(float facing)
{
    m_blend.setFacing(facing);
    m_facing = facing;
}

void MoveGroupBlendNode::addTo(StateHash& hash) const
{
    AnimNode::addTo(hash);
    hash.add(m_groups.id, m_start.turn, m_start.speed, m_start.phase, m_blend, m_current, m_moveDirection,
             m_wantedSpeed);
}

NodeRef<MoveGroupNode> MOVEGROUP_createNode(const ItemLink& link, bool mirror)
{
    if (!link.target.item || link.target->type != ItemType::moveGroup)
        return nullptr;
    // Mirroring swaps left and right, so the way changes sign and the phase moves by half a cycle:
    // way 0.2 at phase 0.7 becomes way -0.2 at phase 0.2.
    const Stride stride = mirror ? Stride{-link.way, link.speed, ANIM_wrapPhase(link.phase + 0.5f)}
                                 : Stride{link.way, link.speed, link.phase};
    return ANIM_allocNode<MoveGroupNode>(static_cast<const MoveGroup&>(*link.target), stride);
}

} // namespace Animation
