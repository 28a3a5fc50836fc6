// Nodes that play one move from start to end on a clock of their own: a sequence, or two sequences of a speed
// set mixed into one. The move's root motion carries the actor.
#pragma once

#include "anim/bank/speed_set.h"
#include "anim/node/node.h"

namespace Animation
{

struct Playback
{
    float rate = 1;  // frames of the move per frame of the match
    float start = 0; // frame of the move
    bool mirror = false;
};

// What the three kinds below have in common.
class ClipNode : public AnimNode
{
public:
    bool isMirrored() const { return m_mirror; }
    // Moves the clock without moving the root.
    void advanceTime(float frames) { m_time += frames; }
    // Returns the sequence played; of two mixed ones, that with the larger share.
    const Sequence& getSequence() const { return m_clips.nearest(); }

    void start(Vector3 position, float facing) override;
    void update(float frames) override;
    float getTimeLeft() const override { return (m_timing.length() - m_time) / m_rate; }
    float getBlendOutTime() const override { return m_timing.segments.back().overlap; }
    void evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const override;
    float getSpeed() const override { return m_speed; }
    float getMoveDirection() const override { return m_moveDirection; }
    float getTime() const override { return m_time; }
    float getRate() const override { return m_rate; }
    void setFacing(float facing) override;
    void addTo(StateHash& hash) const override;

protected:
    // `timing` is the sequence that gives the move its length and overlap.
    ClipNode(NodeKind kind, SpeedSet::Bracket clips, const Sequence& timing, Playback playback);

    float originFacing() const { return MATCHMATH_wrapTurn(m_baseFacing - m_startTurn); }
    Playback fromTheStart() const { return {.rate = m_rate, .mirror = m_mirror}; }
    // Returns a node for the target of a successor link.
    NodeRef<> follow(const ItemLink& link) const;
    void writeSetRecord(RecordWriter& records, const SpeedSet& set, float speed) const;

    const SpeedSet::Bracket m_clips;
    const Sequence& m_timing;
    float m_startTime;

private:
    float m_rate, m_time;
    bool m_mirror;
    float m_startTurn = 0;  // what the move turns from time 0 to the start time
    float m_baseFacing = 0; // at the start
    float m_turn = 0;       // since the start
    float m_speed = 0, m_moveDirection = 0;
};

// Plays a sequence. One without a successor link loops.
class SequenceInstance final : public ClipNode
{
public:
    static constexpr NodeKind kKind = NodeKind::sequence;

    explicit SequenceInstance(const Sequence& sequence, Playback playback = {});

    NodeRef<> makeSuccessor() const override;
    void writeRecord(RecordWriter& records) const override;
    const BankItem* getItem() const override { return &m_timing; }
};

// Plays a speed set, with its clips mixed for one speed or ball height.
class MoveGroupSequenceInstance final : public ClipNode
{
public:
    static constexpr NodeKind kKind = NodeKind::setSequence;

    MoveGroupSequenceInstance(const SpeedSet& set, float speed, Playback playback = {});

    NodeRef<> makeSuccessor() const override;
    void writeRecord(RecordWriter& records) const override { writeSetRecord(records, m_set, m_setSpeed); }
    const BankItem* getItem() const override { return &m_set; }
    void addTo(StateHash& hash) const override;

private:
    const SpeedSet& m_set;
    float m_setSpeed;
};

// Chooses from a list of speed sets the one that suits a speed (or ball height) and direction, and plays it.
class SpeedBlendNode final : public ClipNode
{
public:
    static constexpr NodeKind kKind = NodeKind::speedBlend;

    // `clipSets` must be a list of speed sets, here and in the functions below.
    SpeedBlendNode(const BankItem& clipSets, float wantedSpeed, float wantedDirection,
                   Playback playback = {});

    // Returns the sequence that would have the larger share in a node with these values.
    static const Sequence& pickClipIndex(const BankItem& clipSets, float speed, float direction);
    static float getMinSpeed(const BankItem& clipSets);
    static float getMaxSpeed(const BankItem& clipSets);

    const SpeedSet& clipSet() const { return m_set; }
    float wantedSpeed() const { return m_wantedSpeed; }
    float wantedDirection() const { return m_wantedDirection; }

    NodeRef<> makeSuccessor() const override;
    void writeRecord(RecordWriter& records) const override { writeSetRecord(records, m_set, m_wantedSpeed); }
    const BankItem* getItem() const override { return &m_clipSets; }
    std::uint32_t getItemId() const override { return getSequence().id; }
    void addTo(StateHash& hash) const override;

private:
    SpeedBlendNode(const BankItem& clipSets, const SpeedSet& set, float wantedSpeed, float wantedDirection,
                   Playback playback);

    const BankItem& m_clipSets;
    const SpeedSet& m_set;
    float m_wantedSpeed, m_wantedDirection;
};

// Returns the ball contact of the sequence that a speed-blend node would mostly play; null when it has none.
const SequenceEvent* AI_blendMoveNode(const BankItem& clipSets, float speed, float direction);

} // namespace Animation
