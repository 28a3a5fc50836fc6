/*
 * Finds when each foot rests on the ground, and then holds it in one place for as long as it does.
 * Planter copies the ankles' places on the pitch and works on that copy and on m_down: small steps
 * and longer gaps come first, since they decide which frames stand, then the places of the feet,
 * and last the legs and the pelvis. Only that last step, reach(), writes to the frames, and there
 * only to the pelvis' height and the bones of the legs. The frames must not be empty, and the
 * lists of standing and playing feet need an entry for each.
 */
#include "forge/motion/feet.h"

#include "forge/motion/curve.h"
#include "system/angle.h"

namespace Motion
{

namespace
{

constexpr float kStillTurned = 6;  // degrees: less than this a foot counts as flat
constexpr float kHighestHeel = 65; // degrees
constexpr float kHeelRises = 8;    // degrees a frame, once the foot has landed
constexpr int kSettling = 10;      // frames in which a foot in the air goes over to its place
constexpr int kSmallStep = 14;     // frames

struct Sole
{
    Vector3 ball; // of the foot
    Vector3 heel;
    float yaw = 0, pitch = 0; // turns; + toes up
};

// Goes from the ankle to the toe joint, which turns with the foot, and from there straight down.
// So the ball stays in place while the heel rises, and standingAnkle() is the exact reverse for a
// foot that is flat or on its toes.
Sole soleOf(const Placed& ankle)
{
    const Vector3 ahead = rotated({0, 0, 1}, ankle.turn);
    return {ankle.joint + rotated({0, kToeJoint - kSole, kBallOfFoot}, ankle.turn) - Vector3{0, kToeJoint, 0},
            ankle.joint + rotated({0, -kSole, -kHeel}, ankle.turn), MATH_atan2(ahead.x, ahead.z),
            MATH_atan2(ahead.y, std::sqrt(ahead.x * ahead.x + ahead.z * ahead.z))};
}

struct Interval
{
    int first, last;
};

std::vector<Interval> intervalsOf(const StandingFeet& down, int side)
{
    std::vector<Interval> found;
    for (int i = 0; i < int(down.size()); ++i)
        if (down[i][side])
        {
            if (found.empty() || found.back().last != i - 1)
                found.push_back({i, i});
            found.back().last = i;
        }
    return found;
}

// What brings a foot from where the motion has it to where it shall be.
struct Change
{
    Vector3 way;
    Quaternion turn;
};

class Planter
{
public:
    Planter(const Body& body, std::span<ClipFrame> frames, StandingFeet down, const StandingFeet& plays)
        : m_body(body), m_frames(frames), m_down(std::move(down)), m_plays(plays),
          m_last(int(frames.size()) - 1)
    {
        for (const ClipFrame& frame : frames)
        {
            const Placement placement = placeOnPitch(body, frame);
            m_feet.push_back({placement[leg(kAnkle, kLeft)], placement[leg(kAnkle, kRight)]});
        }
    }

    void run()
    {
        // In a turn the inner foot steps first.
        const int inner = m_frames.back().heading < m_frames.front().heading ? kRight : kLeft;
        // The second foot looks for its time after the first has cleared its frames in m_down, so
        // that both do not leave the ground together where the clip has room.
        for (const int side : {inner, 1 - inner})
            takeSmallStep(side);
        for (const int side : {kLeft, kRight})
        {
            allowTimeForSteps(side);
            place(side);
        }
        reach();
    }

private:
    // One foot may stand from the first frame to the last, and yet the ends want it at different places.
    void takeSmallStep(int side)
    {
        const std::vector<Interval> stands = intervalsOf(m_down, side);
        if (stands.size() != 1 || stands[0].first != 0 || stands[0].last != m_last || m_last < kSmallStep + 4)
            return;
        const Sole from = soleOf(m_feet[0][side]), to = soleOf(m_feet[m_last][side]);
        if (VEC3_distance(from.ball, to.ball) < 0.02f &&
            std::fabs(MATCHMATH_wrapTurn(to.yaw - from.yaw)) < 0.012f)
            return;
        const int begin = whenToStep(side);
        // The gap splits the one stand in two, of which placeFor() puts the first where frame 0
        // has it and the second where the last frame has it.
        for (int i = begin; i < begin + kSmallStep; ++i)
            m_down[i][side] = false;
        m_smallStep[side] = begin;
    }

    // Returns the frame at which a small step begins: while the other foot can carry him, as soon as the
    // body turns away from the foot, and else as late as possible.
    int whenToStep(int side) const
    {
        constexpr float kTurnsAway = 0.015f, kRealTurn = 0.08f; // turns
        const auto turnedBy = [&](int frame)
        { return std::fabs(m_frames[frame].heading - m_frames[0].heading); };
        const int latest = m_last - kSmallStep - 1;
        std::optional<int> found;
        // Starts at 1, since 0 in m_smallStep means that there is no step.
        for (int i = 1; i <= latest; ++i)
        {
            if (!std::all_of(m_down.begin() + i, m_down.begin() + i + kSmallStep,
                             [&](const auto& feet) { return feet[1 - side]; }))
                continue;
            found = i;
            // Without a real turn the loop runs on and keeps the last frame that fits; with one it
            // stops at the first that fits after the body has turned by 0.015, about 5 degrees.
            if (turnedBy(m_last) > kRealTurn && turnedBy(i) > kTurnsAway)
                break;
        }
        return found.value_or(latest);
    }

    // A foot that stood here and will stand there leaves early enough and lands late enough.
    void allowTimeForSteps(int side)
    {
        constexpr int kShortest = 3, kLongest = 8, kStands = 3; // frames
        constexpr float kFramesPerMetre = 12;
        std::vector<Interval> stands = intervalsOf(m_down, side);
        for (std::size_t i = 1; i < stands.size(); ++i)
        {
            Interval &before = stands[i - 1], &behind = stands[i];
            const float way = VEC3_distance(placeFor(before, side).first, placeFor(behind, side).first);
            // A way of 0.3 m asks for 3 + 3 = 6 frames in the air; if there are 2, the 4 missing
            // ones come in turns from the end of one stand and the start of the next. A stand with
            // only 3 frames left gives none, and the count falls all the same, so the loop ends.
            int missing =
                std::min(kShortest + int(way * kFramesPerMetre), kLongest) - (behind.first - before.last - 1);
            for (bool leaves = true; missing > 0; leaves = !leaves, --missing)
                if (leaves && before.last - before.first >= kStands)
                    m_down[before.last--][side] = false;
                else if (behind.last - behind.first >= kStands)
                    m_down[behind.first++][side] = false;
        }
    }

    void place(int side)
    {
        const std::vector<Interval> stands = intervalsOf(m_down, side);
        std::vector<std::optional<Change>> changes(m_frames.size());
        for (const Interval& stand : stands)
        {
            const auto [ball, yaw] = placeFor(stand, side);
            const Quaternion facing = QUAT_rotation({0, 1, 0}, yaw);
            for (int i = stand.first; i <= stand.last; ++i)
            {
                Placed& ankle = m_feet[i][side];
                const float tilt = soleOf(ankle).pitch, flat = kStillTurned / 360;
                // Tilts up to 6 degrees become flat and larger ones lose 6, so that there is no
                // jump at the limit: 10 becomes 4.
                const Placed there = standingAnkle(ball, facing, tilt - std::clamp(tilt, -flat, flat));
                changes[i] = {there.joint - ankle.joint, there.turn * inverse(ankle.turn)};
                ankle = there;
            }
        }
        // An empty change holds a foot that plays the ball to the motion, and its neighbours in
        // the air ease towards that.
        for (int i = 0; i <= m_last; ++i)
            if (m_plays[i][side] && !m_down[i][side])
                changes[i] = Change{};
        for (int i = 0; i <= m_last; ++i)
            if (!m_down[i][side])
                carry(side, i, changes);
        clearGround(side);
    }

    std::pair<Vector3, float> placeFor(const Interval& stand, int side) const
    {
        const auto at = [&](int i)
        {
            const Sole sole = soleOf(m_feet[i][side]);
            return std::pair(Vector3{sole.ball.x, 0, sole.ball.z}, sole.yaw);
        };
        // The first frame wins over the last; a stand that touches neither end takes its middle
        // frame, as 25 for 20 to 31. place() asks for this before it moves the ankles of the
        // stand.
        if (stand.first == 0)
            return at(0);
        if (stand.last == m_last)
            return at(m_last);
        return at((stand.first + stand.last) / 2);
    }

    // In the air a foot leaves the change of the place behind it and takes on that of the next one.
    void carry(int side, int i, const std::vector<std::optional<Change>>& changes)
    {
        const auto seek = [&](int step, auto isThere)
        {
            int at = i;
            while (at >= 0 && at <= m_last && !isThere(at))
                at += step;
            return at;
        };
        const auto isKnown = [&](int at) { return changes[at].has_value(); };
        const int before = seek(-1, isKnown), behind = seek(1, isKnown);
        const bool hasBefore = before >= 0, hasBehind = behind <= m_last;
        // In a short gap both changes fade over all of it, and their shares add up to 1: 2 frames
        // into a gap of 8 the foot has 0.84 of the change before and 0.16 of the one behind. From
        // 20 frames on each fades within 10, and between them the foot moves as in the motion.
        const bool isShort = hasBefore && hasBehind && behind - before < 2 * kSettling;
        const float settling = float(isShort ? behind - before : kSettling);
        Placed& ankle = m_feet[i][side];
        const auto add = [&](const Change& change, float share)
        {
            ankle.joint += change.way * share;
            ankle.turn = QUAT_blend({}, change.turn, share) * ankle.turn;
        };
        if (hasBefore && before < i)
            add(*changes[before], 1 - eased(float(i - before) / settling));
        if (hasBehind && behind > i)
            add(*changes[behind], 1 - eased(float(behind - i) / settling));
        if (m_smallStep[side] && i >= m_smallStep[side] && i < m_smallStep[side] + kSmallStep)
            ankle.joint.y +=
                0.05f * MATH_sin(0.5f * float(i - m_smallStep[side] + 1) / float(kSmallStep + 1));
    }

    // What moves over the grass does not touch it. A leg that is nearly straight bends in good time.
    void clearGround(int side)
    {
        std::vector<float> tooLow(m_frames.size()), fromGround(m_frames.size());
        int since = m_last + 1;
        // Counts the frames to the nearest stand, here from the one before, below from the one
        // behind. Starting beyond the clip's length keeps its ends from counting as ground.
        for (int i = 0; i <= m_last; ++i)
            fromGround[i] = float(since = m_down[i][side] ? 0 : since + 1);
        since = m_last + 1;
        for (int i = m_last; i >= 0; --i)
            fromGround[i] = std::min(fromGround[i], float(since = m_down[i][side] ? 0 : since + 1));
        for (int i = 0; i <= m_last; ++i)
        {
            const Placed& ankle = m_feet[i][side];
            // One frame from a stand the sole must clear 1.5 cm, two frames 2.7, and from the
            // third on 3.5.
            const float clear = std::min(0.012f * fromGround[i] + 0.003f, 0.035f);
            if (!m_down[i][side])
                tooLow[i] = std::max(clear - lowestOfFoot(ankle.turn) - ankle.joint.y, 0.0f);
        }
        const std::vector<float> soft = softened(tooLow, 3);
        // The softened lift also reaches into the stands; there fromGround is 0, and so the foot
        // stays down.
        for (int i = 0; i <= m_last; ++i)
            m_feet[i][side].joint.y += std::max(tooLow[i], std::min(soft[i], 0.015f * fromGround[i]));
    }

    Placed fromRoot(int frame, const Placed& onPitch) const
    {
        const ClipFrame& f = m_frames[frame];
        const Quaternion back = QUAT_rotation({0, 1, 0}, -f.heading);
        return {rotated(onPitch.joint - Vector3{f.rootX, 0, f.rootZ}, back), back * onPitch.turn};
    }

    // Since the foot landed; one that stands at the beginning has stood long.
    int framesDown(int frame, int side) const
    {
        int first = frame;
        while (first > 0 && m_down[first - 1][side])
            --first;
        return first == 0 ? m_last + 1 : frame - first;
    }

    // A leg that is too short lifts the heel; what is still missing the hips give, softly.
    void reach()
    {
        std::vector<float> missing(m_frames.size());
        for (int i = 0; i <= m_last; ++i)
            for (const int side : {kLeft, kRight})
                if (m_down[i][side])
                {
                    Placed& ankle = m_feet[i][side];
                    ClipFrame trial = m_frames[i];
                    const Sole sole = soleOf(ankle);
                    const Vector3 ball{sole.ball.x, 0, sole.ball.z};
                    const Quaternion facing = QUAT_rotation({0, 1, 0}, sole.yaw);
                    float tooShort = reachFor(m_body, trial, side, fromRoot(i, ankle));
                    // The heel may rise by 8 degrees for each frame since landing: not at all in
                    // the first, 24 after three, 65 after nine or more.
                    const float highest = std::min(kHighestHeel, kHeelRises * float(framesDown(i, side)));
                    // The ball stays where it is while the heel rises in steps of 2 degrees, until
                    // the leg reaches. A foot with its toes up is left as it is. The trial takes
                    // the bones that reachFor() writes, so the frame itself stays untouched here.
                    for (float heel = -sole.pitch * 360; tooShort > 0 && sole.pitch <= 0 && heel < highest;
                         heel += 2)
                    {
                        ankle = standingAnkle(ball, facing, -heel / 360);
                        tooShort = reachFor(m_body, trial, side, fromRoot(i, ankle));
                    }
                    // A slanting leg shortens by less than the hips sink, hence the 1.3.
                    missing[i] = std::max(missing[i], tooShort * 1.3f);
                }
        const std::vector<float> lower = softened(missing, 5);
        for (int i = 0; i <= m_last; ++i)
        {
            // The legs are set only after the pelvis has its final height, since they hang from
            // it. Feet in the air are set too, but have no say in how far it sinks.
            m_frames[i].pelvis.y -= lower[i];
            for (const int side : {kLeft, kRight})
            {
                reachFor(m_body, m_frames[i], side, fromRoot(i, m_feet[i][side]));
                if (m_down[i][side])
                {
                    const float heel = std::clamp(-soleOf(m_feet[i][side]).pitch, 0.0f, 75.0f / 360);
                    // Turns the toes back by as much as the heel is up, so that they lie level.
                    m_frames[i].rotations[leg(kToes, side)] = QUAT_rotation({1, 0, 0}, -heel);
                }
            }
        }
    }

    const Body& m_body;
    std::span<ClipFrame> m_frames;
    StandingFeet m_down;
    const StandingFeet& m_plays;
    int m_last;
    std::vector<std::array<Placed, 2>> m_feet; // the ankles on the pitch
    std::array<int, 2> m_smallStep = {};
};

} // namespace

StandingFeet findStandingFeet(const Body& body, std::span<const ClipFrame> frames)
{
    const int last = int(frames.size()) - 1;
    std::vector<std::array<Vector3, 2>> lowest;
    for (const ClipFrame& frame : frames)
    {
        const Placement placement = placeOnPitch(body, frame);
        std::array<Vector3, 2> points;
        for (const int side : {kLeft, kRight})
        {
            const Sole sole = soleOf(placement[leg(kAnkle, side)]);
            points[side] = sole.ball.y < sole.heel.y ? sole.ball : sole.heel;
        }
        lowest.push_back(points);
    }
    StandingFeet down(frames.size());
    for (const int side : {kLeft, kRight})
    {
        for (int i = 0; i <= last; ++i)
        {
            const int before = std::max(i - 1, 0), behind = std::min(i + 1, last);
            const Vector3 way = lowest[behind][side] - lowest[before][side];
            const float speed = std::sqrt(way.x * way.x + way.z * way.z) * 60 / float(behind - before),
                        height = lowest[i][side].y;
            // A foot at 6 cm that covers 5 cm from the frame before to the one behind moves at 1.5
            // m/s and does not stand; at 4 cm it does.
            down[i][side] = (height < 0.045f && speed < 2.2f) || (height < 0.07f && speed < 1.3f);
        }
        // A moment's doubt is none.
        for (int i = 1; i < last; ++i)
            if (down[i - 1][side] && !down[i][side] && down[std::min(i + 2, last)][side])
                down[i][side] = true;
        // Stands of one or two frames are dropped, but not at the ends, where the clip may cut a
        // longer one.
        for (const Interval& stand : intervalsOf(down, side))
            if (stand.last - stand.first < 2 && stand.first > 0 && stand.last < last)
                for (int i = stand.first; i <= stand.last; ++i)
                    down[i][side] = false;
    }
    return down;
}

void plantFeet(const Body& body, std::span<ClipFrame> frames, StandingFeet down, const StandingFeet& plays)
{
    Planter(body, frames, std::move(down), plays).run();
}

} // namespace Motion
