// Nodes for walking and running. They move the root at a speed along a direction while the body keeps a
// facing of its own, and play until they are replaced. The actor steers them through the setters every frame.
#pragma once

#include "anim/bank/move_group.h"
#include "anim/node/blend_node.h"
#include "anim/node/shown_stride.h"

namespace Animation
{

// The state in which a move-group node starts.
struct Stride
{
    float turn = 0; // the movement direction minus the facing
    float speed = 0;
    float phase = 0; // in the cycle of two steps, 0..1
};

// What the actor needs of a node that it steers.
class LocomotionNode : public AnimNode
{
public:
    static constexpr NodeKind kKind = NodeKind::moveGroup;

    virtual void setSpeed(float speed) = 0;
    virtual void setMoveDirection(float direction) = 0;
    virtual void setPhase(float phase) = 0;
    void setNodeFacing(float facing) { m_facing = facing; }
    // Returns the highest speed at that angle between the body and its movement (facing minus direction).
    virtual float getTopSpeed(float relativeDirection) const = 0;
    virtual float getPhase() const = 0;
    virtual float getNodeFacing() const = 0;
    virtual const MoveGroup& getMoveGroup() const = 0;

protected:
    LocomotionNode() : AnimNode(kKind) {}
};

// Plays one move group.
class MoveGroupNode : public LocomotionNode
{
public:
    static constexpr std::nullptr_t kKind{}; // no kind of its own: find it with as<LocomotionNode>()

    explicit MoveGroupNode(const MoveGroup& group, Stride stride = {});

    void setSpeed(float speed) final { m_speed = speed; }
    void setMoveDirection(float direction) final { m_moveDirection = direction; }
    void setPhase(float phase) final { m_phase = phase; }
    float getTopSpeed(float relativeDirection) const final;
    float getPhase() const final { return m_phase; }
    float getNodeFacing() const final { return m_facing; }
    const MoveGroup& getMoveGroup() const final { return m_group; }

    void start(Vector3 position, float facing) final;
    void update(float frames) override;
    void setFacing(float facing) final;
    void evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const final;
    void writeRecord(RecordWriter& records) const final;
    const BankItem* getItem() const final { return &m_group; }
    float getSpeed() const final { return m_speed; }
    float getMoveDirection() const final { return m_moveDirection; }
    const ShownStride* getShownStride() const final { return &m_shown; }
    void continueStride(const ShownStride& shown) final { m_shown = shown; }
    void addTo(StateHash& hash) const final;

protected:
    void showStrideAsItIs() { m_shown.start(m_facing, m_moveDirection); }

private:
    const MoveGroup& m_group;
    Stride m_start;
    float m_phase, m_speed, m_moveDirection = 0;
    ShownStride m_shown;
};

// A move-group node that does not advance by itself: its owner sets position, speed and phase.
class HeldMoveGroupNode final : public MoveGroupNode
{
public:
    using MoveGroupNode::MoveGroupNode;
    void update(float) override { showStrideAsItIs(); }
};

// Plays from a list of move groups the one that suits the angle between body and movement, and cross-fades
// when that changes.
class MoveGroupBlendNode final : public LocomotionNode
{
public:
    static constexpr std::nullptr_t kKind{}; // no kind of its own: find it with as<LocomotionNode>()

    // `moveGroups` must be a list of move groups.
    explicit MoveGroupBlendNode(const BankItem& moveGroups, Stride stride = {});

    // Returns the group made for the nearest direction or, when that is too slow, a faster one whose
    // tolerance covers the direction.
    const MoveGroup& chooseGroup(float speed, float relativeDirection) const;

    void setSpeed(float speed) override;
    void setMoveDirection(float direction) override { m_moveDirection = direction; }
    void setPhase(float phase) override;
    float getTopSpeed(float relativeDirection) const override;
    float getPhase() const override { return m_current ? m_current->getPhase() : m_start.phase; }
    float getNodeFacing() const override { return m_current ? m_current->getFacing() : m_facing; }
    const MoveGroup& getMoveGroup() const override;

    void start(Vector3 position, float facing) override;
    void update(float frames) override;
    void evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const override;
    void writeRecord(RecordWriter& records) const override { m_blend.writeRecord(records); }
    const BankItem* getItem() const override { return &m_groups; }
    std::uint32_t getItemId() const override { return getMoveGroup().id; }
    float getSpeed() const override { return m_current ? m_current->getSpeed() : m_wantedSpeed; }
    float getMoveDirection() const override;
    void setPosition(Vector3 position) override;
    void setFacing(float facing) override;
    const ShownStride* getShownStride() const override
    {
        return m_current ? m_current->getShownStride() : nullptr;
    }
    void continueStride(const ShownStride& shown) override
    {
        if (m_current)
            m_current->continueStride(shown);
    }
    void addTo(StateHash& hash) const override;

private:
    void switchTo(const MoveGroup& group, Stride stride, float fadeFrames);

    const ItemList& m_groups;
    Stride m_start;
    BlendNode m_blend;
    NodeRef<MoveGroupNode> m_current; // null before the start, and when the pool was empty then
    float m_moveDirection = 0, m_wantedSpeed;
};

// Returns a node that runs on as a link to a move group says; after a mirrored move, to the other side and on
// the other foot. Returns null when the link's target is no move group.
NodeRef<MoveGroupNode> MOVEGROUP_createNode(const ItemLink& link, bool mirror = false);

} // namespace Animation
