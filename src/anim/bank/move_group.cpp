/*
 * Blends running clips for a speed and a direction, and derives the tables that this needs.
 * Preparation sorts a row's entries by speed and the rows by direction, closes the circle and
 * fills the start phases. Queries and poses then share one lookup, which finds two neighbours and
 * the upper one's share, first among the rows and then within both rows. The lookups index without
 * checking for emptiness, so a group needs rows, rows need entries, and both must be prepared
 * first.
 */
#include "anim/bank/move_group.h"

#include "anim/pose/pose_list.h"

namespace Animation
{

namespace
{

// The last pair of neighbours that the value lies between; past either end the last pair of all.
template<class List, class Value>
GroupBracket bracket(const List& list, float wanted, int otherwise, Value value)
{
    // A list of one element pairs it with itself, since the high index is capped at size - 1.
    GroupBracket found{otherwise, std::min(otherwise + 1, int(list.size()) - 1), 0};
    // A value equal to an inner element fits two pairs and the later one wins: 4 among 2, 4, 7
    // gives elements 1 and 2 with blend 0.
    for (int i = 0; i + 1 < int(list.size()); ++i)
        if (value(list[i]) <= wanted && wanted <= value(list[std::size_t(i) + 1]))
            found = {i, i + 1, 0};
    const float low = value(list[found.low]), high = value(list[found.high]);
    // Neighbours of equal value would divide by zero, so they keep blend 0. The clamp holds a
    // value beyond the top at the upper element: 9 against the pair 4 and 7 gives 5/3, cut to 1.
    if (low != high)
        found.blend = std::clamp((wanted - low) / (high - low), 0.0f, 1.0f);
    return found;
}

float mix(float low, float high, float blend)
{
    return (1 - blend) * low + blend * high;
}

const SpeedGroup& rowAt(const MoveGroup& group, int row)
{
    return *group.rows[std::size_t(row)].group;
}

void evaluateRow(const SpeedGroup& row, float speed, float phase, PoseList& pose, AnimHandleCache& handles,
                 bool withTracks)
{
    const SpeedBracket pair = MOVEGROUP_setSpeed(row, speed);
    const auto play = [&](int index, PoseList& list)
    {
        const SpeedGroup::Entry& entry = row.entries[index];
        // Clips of unequal length stay in step because the phase's fraction scales with the
        // entry's own length: phase 2.25 is frame 5 of 20 and frame 4 of 16.
        entry.sequence->evaluatePose(0, false, (phase - std::trunc(phase)) * entry.length, list, handles,
                                     withTracks);
    };
    PoseList low;
    play(pair.high, pose);
    play(pair.low, low);
    // `pose` holds the faster clip, so the share handed over is the slower one's.
    POSELIST_blend(handles.engine().nodes, pose, std::move(low), 1 - pair.blend);
}

void turn(PoseList& pose, float angle, AnimHandleCache& handles)
{
    PoseRef& body = pose.slots[PoseList::body];
    // With an empty body or no node to be had, the list stays as it is, unturned.
    PoseRef node = body ? handles.engine().nodes.take(PoseNode::Kind::turn) : nullptr;
    if (!node)
        return;
    node->turn = angle;
    // The old body must hang below the new node before the slot is overwritten, or it would be
    // lost.
    node->a = std::move(body);
    body = std::move(node);
}

} // namespace

SpeedBracket MOVEGROUP_setSpeed(const SpeedGroup& row, float speed)
{
    const auto& entries = row.entries;
    SpeedBracket found{bracket(entries, speed, std::max(int(entries.size()) - 2, 0),
                               [](const SpeedGroup::Entry& entry) { return entry.speed; })};
    // Rates are averaged, not lengths: clips of 20 and 16 frames at blend 0.5 give 0.05625 cycles
    // per frame, about 17.8 frames a cycle.
    found.rate = mix(1 / entries[found.low].length, 1 / entries[found.high].length, found.blend);
    return found;
}

GroupBracket MOVEGROUP_selectRows(const MoveGroup& group, float relativeDirection)
{
    float direction = MATCHMATH_wrapTurn(relativeDirection);
    // The rows span one turn from the first row's direction, so a direction below that is moved up
    // by a turn. With rows at 0, 0.25, 0.5, 0.75 and 1, -0.1 becomes 0.9, between the last two
    // with blend 0.6.
    if (direction < group.rows.front().direction)
        direction += 1;
    return bracket(group.rows, direction, 0, [](const MoveGroup::Row& row) { return row.direction; });
}

GroupRows::GroupRows(const MoveGroup& group, float relativeDirection)
{
    const GroupBracket rows = MOVEGROUP_selectRows(group, relativeDirection);
    // These pointers do not own the speed groups, which must outlive this object.
    m_low = &rowAt(group, rows.low);
    m_high = &rowAt(group, rows.high);
    m_blend = rows.blend;
}

float GroupRows::topSpeed() const
{
    return mix(m_low->entries.back().speed, m_high->entries.back().speed, m_blend);
}

float GroupRows::lowSpeed() const
{
    return mix(m_low->entries.front().speed, m_high->entries.front().speed, m_blend);
}

float GroupRows::cycleLength(float speed) const
{
    // Within a row the rates are blended, but across the two rows their reciprocals, in frames.
    return mix(1 / MOVEGROUP_setSpeed(*m_low, speed).rate, 1 / MOVEGROUP_setSpeed(*m_high, speed).rate,
               m_blend);
}

float MOVEGROUP_getTopSpeed(const MoveGroup& group, float relativeDirection)
{
    return GroupRows(group, relativeDirection).topSpeed();
}

float MOVEGROUP_getLowSpeed(const MoveGroup& group, float relativeDirection)
{
    return GroupRows(group, relativeDirection).lowSpeed();
}

float MOVEGROUP_getCycleLength(const MoveGroup& group, float relativeDirection, float speed)
{
    return GroupRows(group, relativeDirection).cycleLength(speed);
}

float MOVEGROUP_getPhaseDifference(const MoveGroup& group, float speedBefore, float speedAfter)
{
    const float top = MOVEGROUP_getTopSpeed(group, 0);
    const auto startPhase = [&](float speed)
    {
        const float step = std::clamp(speed, 0.0f, top) / MoveGroup::kPhaseStep;
        const auto& phases = group.startPhases;
        // The cap leaves an entry at + 1 to interpolate towards. Speed 1 is step 2.5, halfway
        // between entries 2 and 3.
        const std::size_t at = std::min(std::size_t(step), phases.size() - 2);
        return phases[at] + (phases[at + 1] - phases[at]) * (step - std::floor(step));
    };
    return std::fabs(startPhase(speedAfter) - startPhase(speedBefore));
}

void MOVEGROUP_evaluatePose(const MoveGroup& group, const GroupMotion& motion, PoseList& pose,
                            AnimHandleCache& handles, bool withTracks)
{
    const GroupBracket rows = MOVEGROUP_selectRows(group, motion.relativeDirection);
    const auto play = [&](int row, PoseList& list)
    {
        const SpeedGroup& speeds = rowAt(group, row);
        evaluateRow(speeds, motion.speed, motion.phase, list, handles, withTracks);
        turn(list, -speeds.turn, handles); // so that the rows run the same way
    };
    PoseList low;
    play(rows.high, pose);
    play(rows.low, low);
    POSELIST_blend(handles.engine().nodes, pose, std::move(low), 1 - rows.blend);
    // Undoing each row's turn has left the travel at heading 0, so a single turn aims the mixture.
    // A row with turn 0.25 and a move direction of 0.1 ends up facing -0.15.
    turn(pose, motion.moveDirection, handles);
}

void MOVEGROUP_prepare(SpeedGroup& row)
{
    for (SpeedGroup::Entry& entry : row.entries)
    {
        const Sequence& sequence = *entry.sequence;
        // This runs to the last clip's very end, while length() below stops at its hand-over,
        // `overlap` frames earlier.
        entry.length = sequence.segments.back().end();
        const SequenceEvent* const speed = sequence.findEvent(EventKind::groupSpeed);
        const float length = sequence.length();
        entry.speed =
            speed ? float(speed->count) : sequence.getDisplacement(0, length, 0, false).distance / length;
    }
    // The speed lookup relies on this order, and so do front() and back() below as the slowest and
    // the fastest.
    std::stable_sort(row.entries.begin(), row.entries.end(),
                     [](const auto& a, const auto& b) { return a.speed < b.speed; });
    const SequenceEvent* const turned = row.entries.front().sequence->findEvent(EventKind::groupTurn);
    const Sequence& fastest = *row.entries.back().sequence;
    // An event of 90 gives 0.25. It is sought in the slowest clip, whereas the measured heading
    // comes from the fastest.
    row.turn =
        turned ? float(turned->count) / 360 : fastest.getDisplacement(0, fastest.length(), 0, false).heading;
}

void MOVEGROUP_prepare(MoveGroup& group)
{
    for (MoveGroup::Row& row : group.rows)
        row.direction = ANIM_wrapPhase(-row.group->turn);
    std::stable_sort(group.rows.begin(), group.rows.end(),
                     [](const auto& a, const auto& b) { return a.direction < b.direction; });
    // The copy lets a direction between the last row and the first find a pair. Preparing a group
    // twice would add another copy.
    group.rows.push_back(group.rows.front());
    group.rows.back().direction += 1;

    constexpr std::size_t kMostPhases = 128;
    // This looks up rows, so the sort and the closing row must come first.
    const float top = MOVEGROUP_getTopSpeed(group, 0);
    float phase = 0, speed = 0;
    // Going two steps beyond the top speed leaves a further entry to interpolate towards there,
    // unless the cap on the count stops it.
    for (; speed <= top + 2 * MoveGroup::kPhaseStep && group.startPhases.size() < kMostPhases;
         speed += MoveGroup::kPhaseStep)
    {
        group.startPhases.push_back(phase);
        // One step of speed counts as one frame of acceleration, which adds the reciprocal of the
        // cycle length: 20 frames add 0.05.
        phase += 1 / MOVEGROUP_getCycleLength(group, 0, speed);
        if (phase >= 1)
            phase -= 1;
    }
}

} // namespace Animation
