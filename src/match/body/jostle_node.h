// The node of a player who jostles or shields. It plays a move group at a facing and speed that the player AI
// sets, but discards the group's movement: the position is the AI's to set. It never ends by itself.
#pragma once

#include "anim/node/move_group_nodes.h"

namespace Animation
{

class JostleNode final : public AnimNode
{
public:
    static constexpr NodeKind kKind = NodeKind::jostle;

    // The steps go on from this phase.
    JostleNode(const MoveGroup& group, float bodyFacing, float speed, float phase = 0);

    // The body's facing and the speed of the steps. The node's own facing is the direction of the steps.
    void setNodeFacing(float facing) { m_bodyFacing = facing; }
    void setSpeed(float speed) { m_speed = speed; }
    // Lets the steps go another way than the node faces, until the next setFacing().
    void setStepDirection(float direction) { m_steps.setMoveDirection(direction); }

    void start(Vector3 position, float facing) override;
    void update(float frames) override;
    void evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const override;
    void writeRecord(RecordWriter& records) const override { m_steps.writeRecord(records); }
    const BankItem* getItem() const override { return m_steps.getItem(); }
    float getSpeed() const override { return 0; }
    std::optional<float> getSteeredPhase() const override { return m_steps.getPhase(); }
    const ShownStride* getShownStride() const override { return m_steps.getShownStride(); }
    void continueStride(const ShownStride& shown) override { m_steps.continueStride(shown); }
    float getMoveDirection() const override { return m_facing; }
    void setFacing(float facing) override;
    void addTo(StateHash& hash) const override;

private:
    MoveGroupNode m_steps; // its position is never read
    const float m_initialFacing, m_initialSpeed;
    float m_bodyFacing, m_speed;
};

} // namespace Animation
