// A cross-fade from one node to another. Every actor has a blend node as its root, and composite nodes have
// one as a member. The pose is a mix of both inputs; the root's movement is the primary's alone.
#pragma once

#include "anim/node/node.h"

namespace Animation
{

class BlendNode final : public AnimNode
{
public:
    static constexpr NodeKind kKind = NodeKind::blend;

    BlendNode() : AnimNode(kKind) {}

    // Starts the node here with that facing and fades it in over that many frames. An input that had not yet
    // reached half weight is dropped. A null node changes nothing.
    void blendTo(NodeRef<> node, float facing, float frames);
    // Replaces the primary input without a cross-fade of its own; a running one goes on.
    void setPrimaryNode(NodeRef<> node);

    const NodeRef<>& primary() const { return m_primary; }     // fades in
    const NodeRef<>& secondary() const { return m_secondary; } // fades out; null once the fade is over
    float weight() const { return m_weight; }                  // the primary's share, 0..1
    const NodeRef<>& getDominantNode() const { return m_weight >= 0.5f ? m_primary : m_secondary; }
    float startFacing() const { return m_startFacing; } // the facing last given to blendTo()

    // Places the blend node only, not its inputs.
    void start(Vector3 position, float facing) override;
    void update(float frames) override;
    float getTimeLeft() const override;
    void evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const override;
    void writeRecord(RecordWriter& records) const override;
    const BankItem* getItem() const override { return m_primary ? m_primary->getItem() : nullptr; }
    std::uint32_t getItemId() const override { return m_primary ? m_primary->getItemId() : ~0u; }
    // Returns true when every input uses the bank.
    bool usesBank(const SequenceBank& bank) const override;
    float getSpeed() const override { return m_primary ? m_primary->getSpeed() : 0; }
    float getMoveDirection() const override { return m_primary ? m_primary->getMoveDirection() : 0; }
    float getTime() const override { return m_primary ? m_primary->getTime() : 0; }
    void setPosition(Vector3 position) override;
    // Turns both inputs by the same angle.
    void setFacing(float facing) override;
    void addTo(StateHash& hash) const override;

private:
    NodeRef<> m_primary, m_secondary;
    float m_weight = 1, m_duration = 0, m_elapsed = 0;
    float m_startFacing = 0;
};

} // namespace Animation
