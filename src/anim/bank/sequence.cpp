/*
 * Works out where a sequence's root, facing and ball are at a given time by chaining the motion of
 * its clips. One walk through the segments carries a position and a facing from clip to clip; it
 * starts afresh for a query and keeps no state. Positions then get the corrections, while turns
 * and displacements are differences of such results. There must be at least one segment, and they
 * must be in order of their start.
 */
#include "anim/bank/sequence.h"

#include "anim/pose/pose.h"

namespace Animation
{

namespace
{

// One segment's clip, read in the sequence's time.
struct SegmentClip
{
    const Sequence::Segment& segment;
    bool mirror;

    // A mirrored segment in a mirrored sequence plays unmirrored, as the two cancel out.
    SegmentClip(const Sequence::Segment& of, bool mirrorSequence)
        : segment(of), mirror(mirrorSequence != of.mirrored)
    {
    }
    float clipTime(float time) const { return (time - float(segment.offset)) * segment.timeScale; }
    float facing(float time) const { return POSE_getFacingAt(*segment.clip, clipTime(time), mirror); }
    Vector3 root(float time) const { return POSE_getFirstVectorAt(*segment.clip, clipTime(time), mirror); }
    Vector3 ball(float time) const { return POSE_getSecondVectorAt(*segment.clip, clipTime(time), mirror); }
};

struct Place
{
    Vector3 position;
    float facing = 0;

    // A way in the plane, given by someone who looks along `facingThere`.
    void move(Vector3 way, float facingThere)
    {
        // The way is rotated by the difference between the facing reached and the clip's own: a
        // quarter turn apart, (0, 0, 3) becomes 3 along x.
        const auto [sine, cosine] = MATH_sincos(facing - facingThere);
        position.x += way.x * cosine + way.z * sine;
        position.z += way.z * cosine - way.x * sine;
    }
};

// Where the segments lead up to a time, without corrections.
Place travel(const Sequence& sequence, float time, bool mirror)
{
    Place place;
    const int last = sequence.segmentAt(time);
    for (int i = 0; i <= last; ++i)
    {
        const Sequence::Segment& segment = sequence.segments[i];
        const SegmentClip clip(segment, mirror);
        place.facing += mirror ? -segment.facingOffset : segment.facingOffset;
        // A segment with a successor counts until its hand-over, not its end, or the overlap would
        // be travelled twice.
        const float from = segment.begin(), to = i < last ? segment.handOver() : time;
        if (from == to)
            continue;
        const float facingThere = clip.facing(from);
        // The move must come before the facing changes, since it needs the facing at `from`.
        place.move(clip.root(to) - clip.root(from), facingThere);
        place.facing += clip.facing(to) - facingThere;
    }
    return place;
}

float ramp(const Sequence::Correction& correction, float time)
{
    // A correction without duration yields 0 throughout, which also keeps a zero divisor out of
    // the last line.
    if (time <= correction.fromFrame || correction.toFrame <= correction.fromFrame)
        return 0;
    if (time >= correction.toFrame)
        return 1;
    return (time - float(correction.fromFrame)) / float(correction.toFrame - correction.fromFrame);
}

} // namespace

int Sequence::segmentAt(float time) const
{
    int found = 0;
    while (found + 1 < int(segments.size()) && segments[std::size_t(found) + 1].begin() <= time)
        ++found;
    return found;
}

float Sequence::getFacingAt(float time, bool mirror) const
{
    const float end = length();
    const float facing = travel(*this, std::min(time, end), mirror).facing;
    // From the last hand-over on, the link's change is included, so the facing jumps there by that
    // amount.
    if (time < end)
        return facing;
    return facing + (mirror ? -successorLink.facingChange : successorLink.facingChange);
}

float Sequence::getTurn(bool mirror, float from, float to) const
{
    if (from == to)
        return 0;
    to = std::min(to, segments.back().end());
    float before = getFacingAt(from, mirror);
    // getFacingAt(0) already contains the offset, and taking it out of `before` keeps it in the
    // difference: 0.3 - (0.1 - 0.1) is 0.3, not 0.2.
    if (from == 0 && to > 0) // the turn at the very beginning counts
        before -= mirror ? -segments.front().facingOffset : segments.front().facingOffset;
    return MATCHMATH_wrapTurn(getFacingAt(to, mirror) - before);
}

Vector3 Sequence::getRootPosition(float time, bool mirror) const
{
    time = std::min(time, segments.back().end());
    // Corrections are in the axes of the sequence's start, so they are added without rotation.
    return travel(*this, time, mirror).position + getCorrections(0, time, mirror);
}

Vector3 Sequence::getSecondPointPosition(float time, bool mirror) const
{
    time = std::min(time, segments.back().end());
    const Segment& segment = segments[segmentAt(time)];
    const SegmentClip clip(segment, mirror);
    Place place = travel(*this, segment.begin(), mirror);
    const Vector3 ball = clip.ball(time);
    // The ball is placed from the root at the segment's start, the point that travel() has just
    // reached.
    place.move(ball - clip.root(segment.begin()), clip.facing(segment.begin()));
    // move() leaves y alone, so the height comes straight from the clip.
    place.position.y = ball.y;
    return place.position + getCorrections(0, time, mirror);
}

PlaneHeading Sequence::getDisplacement(float from, float to, float reference, bool mirror) const
{
    to = std::min(to, length());
    PlaneHeading way = PLANE_distanceheading(getRootPosition(to, mirror), getRootPosition(from, mirror));
    // A heading of 0.3 with a turn of 0.1 up to `reference` becomes 0.2.
    way.heading -= getTurn(mirror, 0, reference);
    return way;
}

// A correction of 4 over frames 10 to 20 adds 4 * (0.5 - 0.2) = 1.2 between frames 12 and 15.
Vector3 Sequence::getCorrections(float from, float to, bool mirror) const
{
    Vector3 sum;
    for (const Correction& correction : corrections)
        if (correction.kind == 0)
            sum += Vector3{mirror ? -correction.dx : correction.dx, 0, correction.dz} *
                   (ramp(correction, to) - ramp(correction, from));
    return sum;
}

} // namespace Animation
