/*
 * Plays a move by running a clock over one clip or a mix of two, and adds the clips' root movement
 * and turn to the node's position and facing. start() sets the clock and facing, and update() then
 * advances from there. The three node kinds differ in how they pick their clips and in what
 * makeSuccessor() plays next: the target of a successor link, or the same choice again from frame
 * 0. Length and overlap come from the timing sequence, even when other clips are mixed.
 */
#include "anim/node/clip_nodes.h"

#include "anim/node/move_group_nodes.h"
#include "anim/node/node_pool.h"
#include "anim/node/node_record.h"
#include "system/assert.h"

namespace Animation
{

// The start is held within the move, but the clock takes the raw value until start() sets it.
ClipNode::ClipNode(NodeKind kind, SpeedSet::Bracket clips, const Sequence& timing, Playback playback)
    : AnimNode(kind), m_clips(clips), m_timing(timing),
      m_startTime(std::clamp(playback.start, 0.0f, timing.length())), m_rate(playback.rate),
      m_time(playback.start), m_mirror(playback.mirror)
{
}

void ClipNode::start(Vector3 position, float facing)
{
    m_position = position;
    m_facing = m_baseFacing = facing;
    m_time = m_startTime;
    // originFacing() subtracts this to get the facing at time 0. A move that has turned 0.5 by its
    // start time and starts at facing 2 has an origin facing of 1.5.
    m_startTurn = m_clips.getTurn(m_mirror, 0, m_startTime);
    m_turn = 0;

    // The first speed and direction are those of the frame before the start, where the move has one.
    const float time = std::clamp(m_startTime, 0.0f, m_timing.length());
    // A start at frame 12 measures frames 11 to 12, and a start at 0 measures 0 to 1. The step is
    // one frame long, so its distance serves as a speed.
    const float from = time < 1 ? time : time - 1;
    const PlaneHeading step = m_clips.getDisplacement(from, from + 1, from, m_mirror);
    m_speed = step.distance;
    m_moveDirection = MATCHMATH_wrapTurn(step.heading + facing);
}

void ClipNode::update(float frames)
{
    // The step up to the hand-over must reach the end despite rounding, or the turn that the successor link
    // asks for at the end would be lost.
    constexpr float kRounding = 1e-3f;
    const float from = m_time, length = m_timing.length();
    m_time += frames * m_rate;
    if (std::fabs(m_time - length) < kRounding)
        m_time = length;

    // Past its end a move is only being faded out, and its root stands still.
    if (from < length)
    {
        // The heading is relative to the facing at the step's beginning, so the position must be
        // moved before m_facing changes below.
        const PlaneHeading step = m_clips.getDisplacement(from, m_time, from, m_mirror);
        m_position = PLANE_offset(m_position, step.distance, step.heading + m_facing);
        // A step of no frames would divide by zero. One that runs past the end leaves the last
        // speed and direction in place.
        if (frames > 0 && m_time <= length)
        {
            m_speed = step.distance / frames;
            m_moveDirection = MATCHMATH_wrapTurn(step.heading + m_facing);
        }
    }
    // The turn is summed apart from the base facing, so that setFacing() can change one without
    // losing the other.
    m_turn += m_clips.getTurn(m_mirror, from, m_time);
    m_facing = MATCHMATH_wrapTurn(m_baseFacing + m_turn);
}

void ClipNode::evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const
{
    m_clips.evaluatePose(originFacing(), m_mirror, m_time, pose, handles, withTracks);
}

void ClipNode::setFacing(float facing)
{
    m_facing = facing;
    // Keeps base plus turn equal to the new facing. With 0.5 turned so far, facing 2 gives a base
    // of 1.5, and the next update goes on from 2.
    m_baseFacing = facing - m_turn;
}

// The link must have a target, which the callers test first. The result is null when the target is
// neither a sequence nor a move group.
NodeRef<> ClipNode::follow(const ItemLink& link) const
{
    if (link.target->type != ItemType::sequence)
        return MOVEGROUP_createNode(link, m_mirror);
    return ANIM_allocNode<SequenceInstance>(static_cast<const Sequence&>(*link.target),
                                            Playback{m_rate, float(link.startFrame), m_mirror});
}

void ClipNode::writeSetRecord(RecordWriter& records, const SpeedSet& set, float speed) const
{
    // The id is that of the set itself, not of a list it was chosen from, so the record needs no
    // direction.
    records.write(SpeedSetRecord{{set.id, m_mirror, m_time, originFacing()}, speed});
}

void ClipNode::addTo(StateHash& hash) const
{
    AnimNode::addTo(hash);
    hash.add(getItem()->id, m_startTime, m_rate, m_time, m_mirror, m_startTurn, m_baseFacing, m_turn, m_speed,
             m_moveDirection);
}

SequenceInstance::SequenceInstance(const Sequence& sequence, Playback playback)
    : ClipNode(kKind, {&sequence, &sequence, 0}, sequence, playback)
{
}

NodeRef<> SequenceInstance::makeSuccessor() const
{
    if (m_timing.successorLink.target.item)
        return follow(m_timing.successorLink);
    return ANIM_allocNode<SequenceInstance>(m_timing, fromTheStart());
}

void SequenceInstance::writeRecord(RecordWriter& records) const
{
    records.write(SequenceRecord{m_timing.id, isMirrored(), getTime(), originFacing()});
}

// The speed picks the clips to mix, while the set's first sequence gives length and successor for
// whatever speed.
MoveGroupSequenceInstance::MoveGroupSequenceInstance(const SpeedSet& set, float speed, Playback playback)
    : ClipNode(kKind, set.bracketSpeed(speed), *set.first, playback), m_set(set), m_setSpeed(speed)
{
}

NodeRef<> MoveGroupSequenceInstance::makeSuccessor() const
{
    if (m_timing.successorLink.target.item)
        return follow(m_timing.successorLink);
    return ANIM_allocNode<MoveGroupSequenceInstance>(m_set, m_setSpeed, fromTheStart());
}

void MoveGroupSequenceInstance::addTo(StateHash& hash) const
{
    ClipNode::addTo(hash);
    hash.add(m_setSpeed);
}

static const SpeedSet& chosenSetOf(const BankItem& clipSets, float speed, float direction)
{
    // The `fits` flag is ignored: the nearest set is played even when it does not suit the values.
    const SpeedSet* const set = ANIM_chooseClipSet(clipSets, speed, direction).set;
    VORN_ASSERT(set);
    return *set;
}

static auto speedSetsOf(const BankItem& clipSets)
{
    return static_cast<const ItemList&>(clipSets).items |
           std::views::transform([](const auto& item) { return static_cast<const SpeedSet*>(item.item); });
}

// The set is chosen once and handed on, so that the clips, the timing and m_set agree.
SpeedBlendNode::SpeedBlendNode(const BankItem& clipSets, float wantedSpeed, float wantedDirection,
                               Playback playback)
    : SpeedBlendNode(clipSets, chosenSetOf(clipSets, wantedSpeed, wantedDirection), wantedSpeed,
                     wantedDirection, playback)
{
}

SpeedBlendNode::SpeedBlendNode(const BankItem& clipSets, const SpeedSet& set, float wantedSpeed,
                               float wantedDirection, Playback playback)
    : ClipNode(kKind, set.bracketSpeed(wantedSpeed), *set.first, playback), m_clipSets(clipSets), m_set(set),
      m_wantedSpeed(wantedSpeed), m_wantedDirection(wantedDirection)
{
    // With a start of -5 and a rate of 1, the clock reaches frame 0 after five frames.
    m_startTime = playback.start; // not clamped: a negative start delays the move
}

const Sequence& SpeedBlendNode::pickClipIndex(const BankItem& clipSets, float speed, float direction)
{
    return chosenSetOf(clipSets, speed, direction).bracketSpeed(speed).nearest();
}

float SpeedBlendNode::getMinSpeed(const BankItem& clipSets)
{
    // Relies on the clips being sorted by speed and on the list not being empty.
    return std::ranges::min(speedSetsOf(clipSets) | std::views::transform(&SpeedSet::minSpeed));
}

float SpeedBlendNode::getMaxSpeed(const BankItem& clipSets)
{
    return std::ranges::max(speedSetsOf(clipSets) | std::views::transform(&SpeedSet::maxSpeed));
}

NodeRef<> SpeedBlendNode::makeSuccessor() const
{
    // The link is that of the clip with the larger share, not of the set's first sequence. Without
    // one, the same wishes are played from frame 0, so a delay from a negative start is not
    // repeated.
    if (const ItemLink& link = getSequence().successorLink; link.target.item)
        return follow(link);
    return ANIM_allocNode<SpeedBlendNode>(m_clipSets, m_wantedSpeed, m_wantedDirection, fromTheStart());
}

void SpeedBlendNode::addTo(StateHash& hash) const
{
    ClipNode::addTo(hash);
    hash.add(m_wantedSpeed, m_wantedDirection);
}

const SequenceEvent* AI_blendMoveNode(const BankItem& clipSets, float speed, float direction)
{
    return SpeedBlendNode::pickClipIndex(clipSets, speed, direction).findEvent(EventKind::ballContact);
}

} // namespace Animation
