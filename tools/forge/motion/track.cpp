/*
 * Poses come from keys or from a stride, and beside each one stand the step and the turn that lead
 * to the next. Both are seen from where he looks at that moment, so pieces can be mixed, mirrored
 * or turned without working out the way again. At the end framesOf adds the steps up to places on
 * the pitch and hands these to plantFeet.
 */
#include "forge/motion/track.h"

#include "forge/motion/poses.h"
#include "system/angle.h"

namespace Motion
{

// The clock must end at frame 1 or later, since last - 1 serves as an index.
Track trackOf(const Body& body, const KeyedMotion& keys, std::span<const CurvePoint> clock, float far)
{
    const int last = int(std::lround(clock.back().time));
    std::vector<float> moments;
    for (int i = 0; i <= last; ++i)
        moments.push_back(std::clamp(curveAt(clock, float(i)), 0.0f, keys.length()));
    const auto [frames, down] = framesOf(body, keys, moments);
    Track track;
    for (int i = 0; i <= last; ++i)
    {
        Moment& moment =
            track.emplace_back(Moment{.pose = frames[i], .step = {}, .turn = 0, .down = down[i]});
        // The last frame has no follower and repeats the step before it: with last = 30, moments
        // 29 and 30 both take the way from frame 29 to 30.
        const ClipFrame &a = frames[std::min(i, last - 1)], &b = frames[std::min(i, last - 1) + 1];
        moment.step = turned(Vector3{b.rootX - a.rootX, 0, b.rootZ - a.rootZ} * far, -a.heading);
        moment.turn = b.heading - a.heading;
    }
    return track;
}

Track trackOf(const Body& body, const Stride& stride, float phase, int frames)
{
    const SineCosine way = MATH_sincos(stride.way / 360);
    // Metres a frame and frames a cycle: 6 metres a second make steps of 0.1.
    const float step = stride.speed / 60, cycle = stride.cycle() * 60;
    const std::vector<ClipFrame> poses = stride.poses(body, phase, 1 / cycle, frames);
    Track track;
    for (int i = 0; i < frames; ++i)
    {
        const float now = phase + float(i) / cycle;
        track.push_back({.pose = poses[i],
                         .step = {way.sine * step, 0, way.cosine * step},
                         .turn = 0,
                         .down = stride.standing(now)});
    }
    return track;
}

// A runner brakes hardest at first. Braking at the end, when a foot stands long, would stretch his last step
// into a lunge.
static Stride onTheWay(Stride stride, float speed, int frame, int frames)
{
    // Braking from 8 to 4 in 20 frames, frame 10 has done 0.75 of the change and runs at 5;
    // speeding up from 4 to 8 it runs at 6. The part stays below 1, so the last frame is still
    // just short of the other speed.
    const float part = float(frame) / float(frames);
    stride.speed += (speed - stride.speed) * (speed < stride.speed ? part * (2 - part) : part);
    return stride;
}

// Has to add up the same amounts as trackUntil, or a stride that goes on from this phase is out of
// step. Whole cycles stay in the sum.
float phasesUntil(Stride stride, float speed, int frames)
{
    float phases = 0;
    for (int i = 0; i < frames; ++i)
        phases += 1 / (onTheWay(stride, speed, i, frames).cycle() * 60);
    return phases;
}

Track trackUntil(const Body& body, Stride stride, float speed, float phase, int frames)
{
    Track track;
    for (int i = 0; i < frames; ++i)
    {
        const Stride now = onTheWay(stride, speed, i, frames);
        track.push_back(trackOf(body, now, phase, 1).front());
        phase += 1 / (now.cycle() * 60);
    }
    return track;
}

// Wrists count a tenth: 0.1 metres apart adds 0.001, but 0.01 for an ankle or a knee.
static float difference(const Placement& placedA, const Placement& placedB)
{
    float sum = 0;
    for (const int bone : {leg(kAnkle, kLeft), leg(kAnkle, kRight), leg(kKnee, kLeft), leg(kKnee, kRight)})
    {
        const Vector3 apart = placedA[bone].joint - placedB[bone].joint;
        sum += VEC3_dot(apart, apart);
    }
    for (const int bone : {arm(kWrist, kLeft), arm(kWrist, kRight)})
    {
        const Vector3 apart = placedA[bone].joint - placedB[bone].joint;
        sum += 0.1f * VEC3_dot(apart, apart);
    }
    return sum;
}

float phaseLike(const Body& body, const Stride& stride, const Track& track, int moment)
{
    constexpr int kTries = 40;
    const float cycle = stride.cycle() * 60;
    std::array<float, kTries> sums = {};
    for (const int later : {0, 4, 8}) // two that look alike may move apart
    {
        const int at = std::clamp(moment + later, 0, int(track.size()) - 1);
        const Placement wanted = placeFromRoot(body, track[at].pose);
        // Try i starts at phase i / 40 and is moved on by the frames since the moment, so sums[i]
        // judges one phase in all three rounds. Near the track's end `at` is clamped on both sides
        // alike.
        const std::vector<ClipFrame> tries =
            stride.poses(body, float(at - moment) / cycle, 1.0f / kTries, kTries);
        for (int i = 0; i < kTries; ++i)
            sums[i] += difference(wanted, placeFromRoot(body, tries[i]));
    }
    return float(std::ranges::min_element(sums) - sums.begin()) / kTries;
}

// Both tracks need at least `over` moments, and the result is that much shorter than the two
// together.
Track joined(const Track& first, const Track& second, int over)
{
    Track track(first.begin(), first.end() - over);
    for (int i = 0; i < over; ++i)
    {
        const Moment &a = first[first.size() - over + i], &b = second[i];
        // With over = 3 the curve is read at 1/4, 2/4 and 3/4, so no mixed moment merely repeats
        // one of the tracks.
        const float share = eased(float(i + 1) / float(over + 1));
        track.push_back({.pose = blended(a.pose, b.pose, share),
                         .step = a.step + (b.step - a.step) * share,
                         .turn = a.turn + b.turn, // both get as far round as they want to
                         .down = share < 0.5f ? a.down : b.down,
                         .plays = share < 0.5f ? a.plays : b.plays});
    }
    track.insert(track.end(), second.begin() + over, second.end());
    return track;
}

// Relies on the bones from the waist up being numbered before the hips. The body's track must be
// at least as long as that of the legs.
Track above(const Track& legs, const Track& body)
{
    Track track = legs;
    for (std::size_t i = 0; i < track.size(); ++i)
        for (int bone = kWaist; bone < kHip; ++bone)
            track[i].pose.rotations[bone] = body[i].pose.rotations[bone];
    return track;
}

void turnBetween(Track& track, int from, int to, float degrees)
{
    from = std::clamp(from, 0, int(track.size()) - 2);
    to = std::clamp(to, from + 1, int(track.size()) - 1);
    // Each moment gets the curve's rise over its own step, so the parts add up to the whole turn,
    // on top of what was there.
    for (int i = from; i < to; ++i)
        track[i].turn +=
            degrees / 360 *
            (eased(float(i + 1 - from) / float(to - from)) - eased(float(i - from) / float(to - from)));
}

void leanAround(Track& track, int moment, float degrees)
{
    const int last = int(track.size()) - 1;
    // Both ends keep their pose. A moment at or beyond either end divides by zero nowhere, as only
    // the other branch is then taken.
    for (int i = 1; i < last; ++i)
    {
        const float share =
            eased(i < moment ? float(i) / float(moment) : float(last - i) / float(last - moment));
        Quaternion& waist = track[i].pose.rotations[kWaist];
        waist = turnAbout({0, 0, 1}, degrees * share) * waist;
    }
}

Track mirrored(const Body& body, const Track& track)
{
    Track other = track;
    for (Moment& moment : other)
    {
        moment.pose = mirrored(body, moment.pose);
        moment.step.x = -moment.step.x;
        moment.turn = -moment.turn;
        std::swap(moment.down[kLeft], moment.down[kRight]);
        std::swap(moment.plays[kLeft], moment.plays[kRight]);
    }
    return other;
}

std::vector<ClipFrame> framesOf(const Body& body, const Track& track)
{
    std::vector<ClipFrame> frames;
    StandingFeet down, plays;
    Vector3 root;
    float heading = 0;
    for (const Moment& moment : track)
    {
        ClipFrame frame = moment.pose;
        frame.rootX = root.x;
        frame.rootZ = root.z;
        frame.heading = heading;
        frames.push_back(frame);
        down.push_back(moment.down);
        plays.push_back(moment.plays);
        // The step is seen from the old heading, so it has to be added before the heading changes.
        root += turned(moment.step, heading);
        heading += moment.turn;
    }
    plantFeet(body, frames, down, plays);
    return frames;
}

} // namespace Motion
