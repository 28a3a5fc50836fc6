/*
 * Picks a clip set for a speed and a direction, and plays a set at speeds between those of its
 * clips. Preparation reads a speed from the clips' events and sorts by it; bracketing then finds
 * two neighbouring clips and a fraction. The bracket answers for turn, position, displacement and
 * pose by asking both clips and mixing the answers. Choosing from a list brackets too, so its sets
 * must be prepared first.
 */
#include "anim/bank/speed_set.h"

#include "anim/pose/pose_list.h"

namespace Animation
{

SpeedSet::Bracket SpeedSet::bracketSpeed(float speed) const
{
    // The search relies on a speed between the first and the last clip's: otherwise `high` could
    // be the end or lack a predecessor.
    speed = std::clamp(speed, minSpeed(), maxSpeed());
    const auto high = std::lower_bound(clips.begin(), clips.end(), speed,
                                       [](const Clip& clip, float value) { return clip.speed < value; });
    if (high->speed == speed)
        return {high->sequence.item, high->sequence.item, 0};
    const auto low = high - 1;
    // Clips made for 3, 5 and 9 give for speed 6 the pair 5 and 9 with fraction 0.25.
    return {low->sequence.item, high->sequence.item, (speed - low->speed) / (high->speed - low->speed)};
}

float SpeedSet::Bracket::getTurn(bool mirror, float from, float to) const
{
    const float turn = low->getTurn(mirror, from, to);
    if (low == high)
        return turn;
    // Wrapping the difference makes the mixture take the short way round: turns of 0.45 and -0.45
    // are 0.1 apart, and a fraction of 0.25 gives 0.475.
    return MATCHMATH_wrapTurn(turn + fraction * MATCHMATH_wrapTurn(high->getTurn(mirror, from, to) - turn));
}

Vector3 SpeedSet::Bracket::getPosition(float time, bool mirror) const
{
    // The clips may differ in length; the shorter one waits at its last place while the other
    // moves on.
    const auto positionIn = [&](const Sequence& clip)
    { return clip.getRootPosition(std::min(time, clip.length()), mirror); };
    const Vector3 position = positionIn(*low);
    return position + (positionIn(*high) - position) * fraction;
}

PlaneHeading SpeedSet::Bracket::getDisplacement(float from, float to, float reference, bool mirror) const
{
    if (low == high)
        return low->getDisplacement(from, to, reference, mirror);
    // Positions are mixed before distance and heading are taken, so the result agrees with the
    // path that getPosition() describes.
    PlaneHeading way = PLANE_distanceheading(getPosition(to, mirror), getPosition(from, mirror));
    way.heading -= getTurn(mirror, 0, reference);
    return way;
}

void SpeedSet::Bracket::evaluatePose(float facing, bool mirror, float time, PoseList& pose,
                                     AnimHandleCache& handles, bool withTracks) const
{
    low->evaluatePose(facing, mirror, time, pose, handles, withTracks);
    if (low == high)
        return;
    PoseList faster;
    // Both clips play at the same frame, not at the same phase as in a move group.
    high->evaluatePose(facing, mirror, time, faster, handles, withTracks);
    POSELIST_blend(handles.engine().nodes, pose, std::move(faster), fraction);
}

ChosenSet ANIM_chooseClipSet(const BankItem& list, float speed, float direction)
{
    ChosenSet chosen{nullptr, false};
    if (list.type != ItemType::list)
        return chosen;
    constexpr float kBeyond = 5; // so far past its range a list still serves a speed
    float lowest = std::numeric_limits<float>::max(), highest = 0;
    float bestDistance = std::numeric_limits<float>::max(), bestAngle = bestDistance;
    bool serves = false;
    for (const ItemReference<BankItem>& item : static_cast<const ItemList&>(list).items)
    {
        // One item of another type voids the result, even after a set was chosen.
        if (item->type != ItemType::speedSet)
            return {nullptr, false};
        const auto& set = static_cast<const SpeedSet&>(*item);
        // The limits must be updated before a set can be skipped, as the final test needs the
        // range of the whole list.
        lowest = std::min(lowest, set.minSpeed());
        highest = std::max(highest, set.maxSpeed());

        const float distance = std::fabs(std::clamp(speed, set.minSpeed(), set.maxSpeed()) - speed);
        // Speed decides first. A tie, such as two sets that both contain the speed, goes on to the
        // comparison of angles.
        if (distance > bestDistance)
            continue;
        const Sequence& clip = set.bracketSpeed(speed).nearest();
        const SequenceEvent* way = clip.findEvent(EventKind::way);
        if (!way)
            way = clip.findEvent(EventKind::side);
        const float off = MATCHMATH_wrapTurn(direction - (way ? way->way.direction : 0));
        // On equal angles the later set wins.
        if (distance == bestDistance && std::fabs(off) > bestAngle)
            continue;
        bestDistance = distance;
        bestAngle = std::fabs(off);
        // A clip without a direction event serves any direction.
        serves = !way || (-way->way.below <= off && off <= way->way.above);
        chosen.set = &set;
    }
    // The nearest set is returned even when it does not fit. An empty list gives null and false.
    chosen.fits = serves && lowest - kBeyond <= speed && speed <= highest + kBeyond;
    return chosen;
}

bool ANIM_prepareSpeedSet(SpeedSet& set)
{
    // Taken before the sort, so this is the clip stored first, not the slowest.
    set.first = set.clips.front().sequence.item;
    for (SpeedSet::Clip& clip : set.clips)
    {
        const SequenceEvent* const speed = clip.sequence->findEvent(EventKind::setSpeed);
        // A NaN would break the ordering that the sort needs. On failure the set stays unsorted,
        // with the speeds before this clip already written.
        if (!speed || !std::isfinite(speed->number))
            return false;
        clip.speed = speed->number;
    }
    std::stable_sort(set.clips.begin(), set.clips.end(),
                     [](const auto& a, const auto& b) { return a.speed < b.speed; });
    return true;
}

} // namespace Animation
