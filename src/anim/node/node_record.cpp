/*
 * Flattens a tree of nodes into a run of words and turns one or two such runs back into a pose.
 * Writing recurses through the nodes; reading cuts the run into records again, with sizes that
 * follow from the first words and the loaded banks. The interpolator walks the records of two
 * frames side by side: it mixes the numbers where both come from the same node, and cross-fades
 * the poses of blends whose inputs have changed. An input that cannot be read becomes an empty
 * span and adds nothing to the pose.
 */
#include "anim/node/node_record.h"

#include "anim/bank/bank.h"
#include "anim/node/node.h"
#include "system/assert.h"

namespace Animation
{

void RecordWriter::append(std::uint32_t word)
{
    // Words beyond the capacity are dropped, and wordCount counts only the words that are stored.
    VORN_ASSERT(m_frame.wordCount < FrameRecord::kMostWords);
    if (m_frame.wordCount < FrameRecord::kMostWords)
        m_frame.words[m_frame.wordCount++] = word;
}

void RecordWriter::writeBlend(const AnimNode* primary, const AnimNode* secondary, float weight)
{
    append(kBlend);
    // Holds the place of the size, which is known only after the inputs have written themselves.
    append(0);
    const std::uint32_t first = m_frame.wordCount;
    if (primary)
        primary->writeRecord(*this);
    if (secondary)
        secondary->writeRecord(*this);
    // The last word of a blend is the weight or kNoInput, so BlendInputs can read the weight from
    // the back.
    append(secondary ? std::bit_cast<std::uint32_t>(weight) : kNoInput);
    // Two sequence records and the weight take 4 + 4 + 1 words, so the size is 36; firstRecord
    // adds 8 bytes for the kind and the size itself.
    m_frame.words[first - 1] = (m_frame.wordCount - first) * 4;
}

namespace
{

using RecordWords = std::span<const std::uint32_t>;

// Copies the bytes, since the words are not objects of the record type. The words must be at least
// as long as the record, which firstRecord ensures for the item's own type.
template<class Record>
Record recordAs(RecordWords words)
{
    Record record;
    std::memcpy(&record, words.data(), sizeof record);
    return record;
}

// Returns the words of the first record, or none when it cannot be evaluated.
RecordWords firstRecord(RecordWords words)
{
    // A lone word, such as the kNoInput at the end of a blend, is not a record.
    if (words.size() < 2)
        return {};
    std::size_t bytes = 0;
    if (words[0] == RecordWriter::kBlend)
        bytes = 8 + std::size_t(words[1]);
    else if (const BankItem* const item = ANIM_getItem(words[0]))
        bytes = item->type == ItemType::sequence    ? sizeof(SequenceRecord)
                : item->type == ItemType::speedSet  ? sizeof(SpeedSetRecord)
                : item->type == ItemType::moveGroup ? sizeof(MoveGroupRecord)
                                                    : 0;
    // An unknown item leaves the size at 0 and so gives an empty span, as does a size that runs
    // past the end of the words.
    return bytes / 4 <= words.size() ? words.first(bytes / 4) : RecordWords();
}

// Cuts a blend into its inputs by their lengths. With two sequences the blend has 11 words: the
// primary is in words 2 to 5, the secondary in 6 to 9 and the weight in 10. Without a secondary
// the weight stays 1, all for the primary.
struct BlendInputs
{
    explicit BlendInputs(RecordWords blend)
    {
        primary = firstRecord(blend.subspan(2));
        secondary = firstRecord(blend.subspan(2 + primary.size()));
        if (!secondary.empty())
            weight = std::bit_cast<float>(blend.back());
    }

    RecordWords primary, secondary;
    float weight = 1;
};

// Returns true when both records were written by the same node, as far as records can tell.
bool describeSameNode(RecordWords a, RecordWords b)
{
    if (a.empty() || b.empty() || a[0] != b[0])
        return false;
    // A move group's record has no mirror word, and the inputs of blends are compared later, in
    // evaluateBlends.
    if (a[0] == RecordWriter::kBlend || ANIM_getItem(a[0])->type == ItemType::moveGroup)
        return true;
    // A speed set's record begins with a SequenceRecord, so this reads the right word for both
    // types.
    return recordAs<SequenceRecord>(a).mirror == recordAs<SequenceRecord>(b).mirror;
}

// Evaluates pairs of records of the same node at one fraction of the way between them.
struct RecordInterpolator
{
    AnimHandleCache& handles;
    bool withTracks;
    float fraction;

    float mixValue(float a, float b) const { return a + fraction * (b - a); }
    // Goes the shorter way round: halfway from 0.9 to 0.1 is 1.0, not 0.5. The result is not
    // wrapped.
    float mixTurn(float a, float b) const { return a + fraction * MATCHMATH_wrapTurn(b - a); }

    SequenceRecord mixClip(SequenceRecord a, const SequenceRecord& b, float length) const
    {
        // An earlier time in the later record means that the clip has begun again. With length 40,
        // halfway from 38 to 2 is the mix of 38 and 42, which is 40 and wraps to 0.
        const bool looped = b.time < a.time;
        a.time = looped ? std::fmod(mixValue(a.time, length + b.time), length) : mixValue(a.time, b.time);
        a.time = std::max(a.time, 0.0f); // a replay from a file may hold any number
        a.originFacing = mixTurn(a.originFacing, b.originFacing);
        return a;
    }

    // Except for blends, b must come from the same node as a or be a itself, because its words are
    // read as a's type.
    void evaluate(RecordWords a, RecordWords b, PoseList& pose) const
    {
        if (a.empty())
            return;
        if (a[0] == RecordWriter::kBlend)
            return evaluateBlends(a, b, pose);
        const BankItem& item = *ANIM_getItem(a[0]);
        if (item.type == ItemType::sequence)
        {
            const auto& sequence = static_cast<const Sequence&>(item);
            const SequenceRecord at =
                mixClip(recordAs<SequenceRecord>(a), recordAs<SequenceRecord>(b), sequence.length());
            sequence.evaluatePose(at.originFacing, at.mirror, at.time, pose, handles, withTracks);
        }
        else if (item.type == ItemType::speedSet)
        {
            const auto& set = static_cast<const SpeedSet&>(item);
            const auto first = recordAs<SpeedSetRecord>(a), second = recordAs<SpeedSetRecord>(b);
            const SequenceRecord at = mixClip(first.clip, second.clip, ANIM_getSetLength(set));
            set.bracketSpeed(mixValue(first.speed, second.speed))
                .evaluatePose(at.originFacing, at.mirror, at.time, pose, handles, withTracks);
        }
        else
            MOVEGROUP_evaluateRecord(mixGroup(recordAs<MoveGroupRecord>(a), recordAs<MoveGroupRecord>(b)),
                                     pose, handles, withTracks);
    }

    MoveGroupRecord mixGroup(const MoveGroupRecord& a, const MoveGroupRecord& b) const
    {
        // The mix can pass 1, so only its fractional part is kept: 1.05 becomes 0.05.
        const float phase = mixTurn(a.phase, b.phase);
        return {a.itemId, mixValue(a.speed, b.speed), phase - std::floor(phase), mixTurn(a.facing, b.facing),
                mixTurn(a.moveDirection, b.moveDirection)};
    }

    void evaluateBlends(RecordWords a, RecordWords b, PoseList& pose) const
    {
        const BlendInputs first(a), second(b);
        const bool sameSecondary = (first.secondary.empty() && second.secondary.empty()) ||
                                   describeSameNode(first.secondary, second.secondary);
        const bool sameInputs = sameSecondary && describeSameNode(first.primary, second.primary);
        PoseList other;
        // A blend paired with itself always takes this branch, even when an input is empty. That
        // ends the recursion of the cross-fade below.
        if (sameInputs || a.data() == b.data())
        {
            evaluate(first.primary, second.primary, pose);
            evaluate(first.secondary, second.secondary, other);
            // Records hold the primary's weight, but the blend takes the share of the other pose,
            // hence 1 minus the mix.
            POSELIST_blend(handles.engine().nodes, pose, std::move(other),
                           1 - mixValue(first.weight, second.weight));
            return;
        }
        // The node has changed between the two frames: cross-fade their poses.
        evaluateBlends(a, a, pose);
        evaluateBlends(b, b, other);
        POSELIST_blend(handles.engine().nodes, pose, std::move(other), fraction);
    }
};

} // namespace

void ANIM_evaluateRecord(std::span<const std::uint32_t> record, PoseList& pose, AnimHandleCache& handles,
                         bool withTracks)
{
    record = firstRecord(record);
    RecordInterpolator{handles, withTracks, 0}.evaluate(record, record, pose);
}

void MOVEGROUP_evaluateRecord(const MoveGroupRecord& record, PoseList& pose, AnimHandleCache& handles,
                              bool withTracks)
{
    // Mixed angles may lie outside half a turn, and so may their difference: facing 0.4 and
    // direction -0.4 differ by 0.8, which wraps to -0.2.
    const GroupMotion motion{.moveDirection = MATCHMATH_wrapTurn(record.moveDirection),
                             .speed = record.speed,
                             .phase = record.phase,
                             .relativeDirection = MATCHMATH_wrapTurn(record.facing - record.moveDirection)};
    MOVEGROUP_evaluatePose(static_cast<const MoveGroup&>(*ANIM_getItem(record.itemId)), motion, pose, handles,
                           withTracks);
}

Pose ANIM_evaluatePoseAt(const FrameRecord& frame, const FrameRecord* next, float fraction,
                         AnimHandleCache& handles, PoseDetail detail)
{
    // From fraction 1 on, the next frame serves as both ends, so its pose appears even when its
    // root is another node.
    const FrameRecord& from = next && fraction >= 1 ? *next : frame;
    const FrameRecord& to = next ? *next : frame;
    const RecordInterpolator between{handles, detail.faceAndHands, fraction};
    const RecordWords a = firstRecord(from.root()), b = firstRecord(to.root());
    PoseList list;
    // Different roots are not cross-faded: the earlier frame's pose holds until the fraction
    // reaches 1.
    between.evaluate(a, describeSameNode(a, b) ? b : a, list);

    Pose pose = handles.engine().defaultPose;
    POSELIST_evaluate(list, detail.faceAndHands, pose, detail.threshold);
    // The look comes last because it turns the chest and the head on from the finished pose.
    POSE_twistUpperBodySplit(pose, between.mixValue(from.lookYaw, to.lookYaw));
    POSE_twistUpperBody(pose, between.mixValue(from.lookPitch, to.lookPitch));
    return pose;
}

} // namespace Animation
