/*
 * Joins the clips of a move into one run of frames and reads off it what the move's events have to
 * say. The constructor fills the frames, the touches and the length; the const methods after it
 * work from these alone. Places are in metres from where the move begins, headings in turns, and
 * speeds come out in units a frame. The length is the frame of the last hand-over, and the frames
 * may go on beyond it.
 */
#include "forge/motion/move_motion.h"

#include "forge/motion/figure.h"
#include "forge/motion/touch.h"
#include "system/angle.h"

namespace Motion
{

using Animation::EventKind, Animation::SequenceEvent;

static Vector3 rootOf(const ClipFrame& frame)
{
    return {frame.rootX, 0, frame.rootZ};
}

// Each clip is laid on at the place and heading that the body has at the hand-over of the one
// before, so the order of the clips matters.
MoveMotion::MoveMotion(const Body& body, std::span<const PlayedClip> clips)
{
    Vector3 place;
    float facing = 0;
    for (const auto& [segment, recording] : clips)
    {
        const auto frameAt = [&](int frame)
        {
            const ClipFrame& stored = recording->clip.frames[frame];
            return segment.mirrored ? mirrored(body, stored) : stored;
        };
        // Drops the frames of the clip before that lie past this one's beginning: with 40 frames
        // so far and a beginning at 32, the last 8 go.
        m_frames.resize(std::size_t(segment.begin()));
        facing += segment.facingOffset;
        const ClipFrame first = frameAt(segment.firstFrame);
        for (int i = segment.firstFrame; i <= segment.lastFrame; ++i)
        {
            ClipFrame frame = frameAt(i);
            // Turns and shifts the clip so that its first frame lands on place and facing. With
            // facing 0.25 and a first heading of 0.1, a frame stored with heading 0.15 comes out
            // at 0.3.
            const Vector3 way = turned(rootOf(frame) - rootOf(first), facing - first.heading);
            frame.rootX = place.x + way.x;
            frame.rootZ = place.z + way.z;
            frame.heading += facing - first.heading;
            m_frames.push_back(frame);
        }
        for (BallTouch touch : recording->touches)
            if (touch.first >= segment.firstFrame && touch.first <= segment.lastFrame)
            {
                // From clip time to the move's clock. In a segment of frames 10 to 30 with offset
                // -10, a touch from 25 to 40 is cut at 30 and becomes 15 to 20. This is a copy, so
                // the recording keeps its own times.
                touch.first += segment.offset;
                touch.last = std::min<int>(touch.last, segment.lastFrame) + segment.offset;
                touch.with = segment.mirrored ? mirrored(touch.with) : touch.with;
                m_touches.push_back(touch);
            }
        // The last clip decides the length. The hand-over has to lie within the frames, which are
        // read there at once.
        m_length = int(segment.handOver());
        place = rootOf(m_frames[m_length]);
        facing = m_frames[m_length].heading;
    }
}

Vector3 MoveMotion::ballAt(int frame) const
{
    // Past the end the last frame serves, so callers may look some frames ahead.
    const ClipFrame& at = m_frames[std::min(frame, int(m_frames.size()) - 1)];
    return rootOf(at) + turned(at.ball, at.heading);
}

MoveMotion::Run MoveMotion::runAt(int frame) const
{
    constexpr int kOver = 4;
    // Near the ends the span shifts instead of shrinking: of 30 frames, frame 10 looks at 8 to 12,
    // frame 0 at 0 to 4 and frame 29 at 25 to 29.
    const int from = std::clamp(frame - kOver / 2, 0, std::max(int(m_frames.size()) - 1 - kOver, 0));
    const int to = std::min(from + kOver, int(m_frames.size()) - 1);
    const ClipFrame &before = m_frames[from], &after = m_frames[to];
    const PlaneHeading way = PLANE_distanceheading(rootOf(after), rootOf(before));
    const float speed = way.distance * kUnitsPerMetre / float(to - from);
    if (speed < 0.5f) // he stands, and sways a little
        return {};
    return {speed, MATCHMATH_wrapTurn(way.heading - m_frames[frame].heading)};
}

MoveMotion::Run MoveMotion::wholeRun() const
{
    // Measured straight from the origin to the hand-over, so a curved run counts by its chord.
    const PlaneHeading way = PLANE_distanceheading(rootOf(m_frames[m_length]));
    return {way.distance * kUnitsPerMetre / float(m_length), way.heading};
}

float MoveMotion::phaseLike(const MoveMotion& other, int frame) const
{
    // The legs, and how they go on: a knee is equally bent on its way up and down.
    constexpr int kLater = 3;
    const int last = int(other.m_frames.size()) - 1, cycle = m_length;
    // Leaves room for the second look kLater frames on: of 20 frames the latest start is 16, which
    // is compared together with 19.
    frame = std::min(frame, std::max(last - kLater, 0));
    const auto difference = [&](int theirs, int ours)
    {
        const ClipFrame& a = other.m_frames[std::min(theirs, last)];
        const ClipFrame& b = m_frames[ours % cycle];
        float sum = 0;
        for (int bone = kHip; bone < kClipBones; ++bone)
        {
            const Quaternion p = a.rotations[bone], q = b.rotations[bone];
            // q and -q are the same rotation, hence the absolute value. Equal rotations add 0.
            sum += 1 - std::fabs(p.x * q.x + p.y * q.y + p.z * q.z + p.w * q.w);
        }
        return sum;
    };
    int best = 0;
    float least = std::numeric_limits<float>::max();
    for (int i = 0; i < cycle; ++i)
        if (const float sum = difference(frame, i) + difference(frame + kLater, i + kLater); sum < least)
        {
            least = sum;
            best = i;
        }
    // A share of the loop: frame 10 of 40 gives 0.25. Of equally good frames the earliest wins.
    return float(best) / float(cycle);
}

// Where in the hand the ball lies.
SequenceEvent MoveMotion::holdEvent(const Body& body, const BallTouch& touch) const
{
    const int side = touch.with == BallPart::leftHand ? kLeft : kRight;
    const ClipFrame& frame = m_frames[touch.first];
    // The hand is placed relative to the root, as the stored ball is, so the two can be
    // subtracted. The place at the first frame stands for the whole hold, in 1/1024 units.
    const Placed hand = placeFromRoot(body, frame)[arm(kWrist, side)];
    const Vector3 place =
        toBone(rotated(frame.ball - hand.joint, inverse(hand.turn))) * kUnitsPerMetre * 1024;
    SequenceEvent event;
    event.kind = side == kLeft ? EventKind::ballInHand : EventKind::ballInOtherHand;
    event.frame = std::int16_t(touch.first);
    event.hold = {std::int16_t(touch.last), 0, std::int16_t(std::lround(place.x)),
                  std::int16_t(std::lround(place.y)), std::int16_t(std::lround(place.z))};
    return event;
}

std::optional<SequenceEvent> MoveMotion::reboundEvent(const Body& body, const ReboundText& text) const
{
    if (m_touches.empty())
        return {};
    const int frame = m_touches.front().first, before = std::max(frame - 1, 0),
              after = std::min(frame + 1, int(m_frames.size()) - 1);
    Vector3 normal, velocity;
    float parts = 0; // two hands meet it together
    for (const BallTouch& touch : m_touches)
        if (touch.first == frame)
        {
            const auto skin = [&](int at)
            { return skinAt(body, m_frames[at], touch.with, touch.spot).place; };
            // Both sums run over the parts that meet the ball in this frame. The skin's speed is
            // taken across the neighbouring frames: 9 to 11 for frame 10, but 0 to 1 for frame 0.
            normal += VEC3_normalize(ballAt(frame) - skin(frame));
            velocity += (skin(after) - skin(before)) / float(after - before);
            ++parts;
        }
    normal = VEC3_normalize(normal);
    // The mean of the parts: two hands that each move 0.1 m a frame the same way add up to 0.2,
    // which is halved again. A part at rest has no direction, so the normal stands in.
    const float speed = VEC3_length(velocity) / parts * kUnitsPerMetre;
    const Vector3 direction = speed > 0 ? VEC3_normalize(velocity) : normal;
    SequenceEvent event;
    event.kind = text.kind;
    event.frame = std::int16_t(frame);
    event.part = {0,
                  0,
                  0,
                  {normal.x, normal.y, normal.z},
                  {direction.x, direction.y, direction.z},
                  speed,
                  text.restitution,
                  text.grip};
    locateBall(frame, event.part);
    return event;
}

bool MoveMotion::endsOnGround() const
{
    constexpr float kLowestCrouch = 0.52f; // metres, of the pelvis
    return m_frames[m_length].pelvis.y < kLowestCrouch;
}

float MoveMotion::endsTowards() const
{
    constexpr int kLater = 4;
    constexpr float kMoves = 0.1f; // metres in that time
    // A ball sent off by anything but a hand shows the way. If it hardly moves, or a hand had it
    // last, the body's heading and run decide.
    if (!m_touches.empty() && !isHand(m_touches.back().with))
    {
        const int touch = m_touches.back().last;
        const PlaneHeading ball = PLANE_distanceheading(ballAt(touch + kLater), ballAt(touch));
        if (ball.distance > kMoves)
            return ball.heading;
    }
    const Run run = runAt(m_length);
    return m_frames[m_length].heading + (run.speed > 1 ? run.way : 0);
}

// Both events begin with where the ball is.
template<class Ball>
void MoveMotion::locateBall(int frame, Ball& ball) const
{
    // Angle and distance are seen from the move's origin, not from the body at this frame. The
    // height is that of the ball's lowest point, and never below 0 because the field is unsigned.
    const Vector3 place = ballAt(frame);
    const PlaneHeading way = PLANE_distanceheading(place);
    ball.angle = way.heading;
    ball.distance = std::uint16_t(std::lround(way.distance * kUnitsPerMetre));
    ball.height = std::uint16_t(std::lround(std::max(place.y - kBallRadius, 0.0f) * kUnitsPerMetre));
}

std::vector<SequenceEvent> MoveMotion::events(const Body& body) const
{
    std::vector<SequenceEvent> events;
    int met = -1, released = -1;
    for (const BallTouch& touch : m_touches)
    {
        const bool holds = isHand(touch.with) && touch.last > touch.first;
        if (holds)
            events.push_back(holdEvent(body, touch));
        // A hold that lasts until the hand-over is not released here. Of several that end sooner,
        // the last in the list counts.
        if (holds && touch.last < m_length)
            released = touch.last;
        // Two hands meet it once, and who begins with it does not meet it.
        if (touch.first == met || (holds && touch.first == 0))
            continue;
        met = touch.first;
        SequenceEvent& event = events.emplace_back();
        event.kind = EventKind::ballContact;
        event.frame = std::int16_t(met);
        locateBall(met, event.contact);
    }
    if (released >= 0)
    {
        SequenceEvent& event = events.emplace_back();
        event.kind = EventKind::ballRelease;
        event.frame = std::int16_t(released);
        event.release.frames = released;
        locateBall(released, event.release);
    }
    SequenceEvent& way = events.emplace_back();
    way.kind = EventKind::way;
    // The way holds for an eighth of a turn, 45 degrees, to either side.
    way.way = {MATCHMATH_wrapTurn(endsTowards()), 0.125f, 0.125f};
    return events;
}

} // namespace Motion
