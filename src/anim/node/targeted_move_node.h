// A node that runs along a planned path (move_plan.h) to a target point, and arrives there with a given
// direction, facing, speed and foot, if wanted at a given time. The player AI uses it to meet a ball or to
// reach the spot where a kick begins.
//
// Make the node, set its options, give it a plan, and then hand it to the actor. Without a plan it hands over
// at once. To learn only how long a move would take, a node on the stack will do.
#pragma once

#include "anim/node/move_group_nodes.h"
#include "anim/node/move_plan.h"

namespace Animation
{

class TargetedMoveNode final : public AnimNode
{
public:
    static constexpr NodeKind kKind = NodeKind::targetedMove;

    // How the body turns on the way.
    enum class FacingMode : std::uint8_t
    {
        withPath, // its angle to the path changes from that at the start to that at the end
        absolute, // from the start facing to the end facing, whatever the path does
        callback, // as the facing callback says; the node's own facing is then the movement direction
    };
    using FacingCallback = float (*)(const TargetedMoveNode& node, int data);

    explicit TargetedMoveNode(const MoveGroup& group) : AnimNode(kKind), m_group(group) {}

    void setSpeedCap(float speed) { m_speedCap = speed; } // of the straight run
    void setFirstTurnSide(TurnSide side) { m_firstSide = side; }
    void setFacingMode(FacingMode mode) { m_facingMode = mode; }
    void setFacingCallback(FacingCallback callback, int data);

    // Plans the move and returns whether there is a plan. The actor runs on in the move group afterwards.
    bool initMoveRequest(MoveRequest request);
    // Plans a move that ends in the stride that the sequence is entered from, and plays the sequence
    // afterwards. Of the request's end state only the facing counts.
    bool planIntoSequence(const Sequence& sequence, MoveRequest request);

    const std::optional<MovePlan>& plan() const { return m_plan; }
    float getDuration() const { return m_plan ? m_plan->duration : 0; }
    // Returns true when a turn of the path is most of a full circle.
    bool hasSharpTurn() const;
    float getBodyFacing() const { return m_bodyFacing; }
    // Returns a node that runs on in the present stride.
    NodeRef<MoveGroupNode> makeMoveGroupNode() const;

    // Starts with the request's facing, not the given one.
    void start(Vector3 position, float facing) override;
    void update(float frames) override;
    float getTimeLeft() const override;
    NodeRef<> makeSuccessor() const override;
    float getBlendOutTime() const override { return m_followUp ? m_followUp->segments.back().overlap : 0; }
    void evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const override;
    void writeRecord(RecordWriter& records) const override;
    const BankItem* getItem() const override { return &m_group; }
    float getSpeed() const override { return m_speed; }
    float getMoveDirection() const override { return m_moveDirection; }
    float getTime() const override { return m_time; }
    // Moves the whole path along.
    void setPosition(Vector3 position) override;
    std::optional<float> getSteeredPhase() const override { return m_phase; }
    const ShownStride* getShownStride() const override { return &m_shown; }
    void continueStride(const ShownStride& shown) override { m_shown = shown; }
    void addTo(StateHash& hash) const override;

private:
    float plannedBodyFacing() const;
    void advancePhase();

    const MoveGroup& m_group;
    const Sequence* m_followUp = nullptr;
    FacingCallback m_facingCallback = nullptr;
    int m_callbackData = 0;
    FacingMode m_facingMode = FacingMode::withPath;
    std::optional<TurnSide> m_firstSide;
    float m_speedCap = 10;

    LocomotionState m_start;
    std::optional<MovePlan> m_plan;
    Vector3 m_origin;
    float m_time = 0, m_phase = 0, m_moveDirection = 0, m_bodyFacing = 0, m_speed = 0;
    float m_poseSpeed = 0; // whose stride length suits the steered phase
    ShownStride m_shown;
};

} // namespace Animation
