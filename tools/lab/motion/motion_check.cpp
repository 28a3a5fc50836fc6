/*
 * Samples a move at whole frames into a film of body shots and looks in it, by plain geometry in
 * metres, for sliding feet, joints bent backwards, bodies that sink or hang, and loops or endings
 * that do not meet. findFaults builds the film once and passes it to the checks, which append
 * lines to one shared list; mirror images, touches and successors need further shots from the
 * player. The other entry points measure sets mixed by height, moves lacking a twin on the other
 * foot, and feet between the loops of a group. A player passed in must be ready.
 */
#include "lab/motion/motion_check.h"

#include "anim/actor/locomotion_tables.h"
#include "anim/pose/match_skeleton.h"
#include "forge/motion/ground.h"
#include "system/angle.h"

#include <cstdarg>
#include <map>

namespace Lab
{

using namespace Animation;

static constexpr float kBallRadius = 0.11f;
// What a foot touches, what it may slide while it does, and how deep it may sink.
static constexpr float kTouching = 0.012f, kMaySlide = 0.02f, kMaySink = 0.03f;
static constexpr std::uint16_t kTurns = 1, kWithBall = 20; // categories
static constexpr float kHighestTouch = 105;                // units

static std::string text(const char* format, ...) __attribute__((format(printf, 1, 2)));
static std::string text(const char* format, ...)
{
    // A longer message is cut to 199 characters, and vsnprintf still ends it with a zero.
    char line[200];
    va_list values;
    va_start(values, format);
    std::vsnprintf(line, sizeof line, format, values);
    va_end(values);
    return line;
}

namespace
{

// The sum of a foot's slide in metres, the frame at which it peaked, and the foot: 0 is left, 1 is
// right.
struct Slide
{
    float way = 0;
    int frame = 0, side = 0;
};

} // namespace

// A foot may roll from heel to toes and turn on one of them. It slides when all that touches moves.
static Slide worstSlide(std::span<const BodyShot> film)
{
    Slide worst;
    for (const int side : {0, 1})
    {
        float way = 0;
        for (std::size_t i = 1; i < film.size(); ++i)
        {
            const BodyShot &a = film[i - 1], &b = film[i];
            // The largest float means that no point of the foot was on the ground in both frames;
            // the test after the loop relies on it.
            float step = std::numeric_limits<float>::max();
            for (const auto points : {&BodyShot::heels, &BodyShot::ballsOfFeet, &BodyShot::toeTips})
            {
                const Vector3 before = (a.*points)[side], now = (b.*points)[side];
                // The touching point that moves least decides, so a foot that pivots on its toe
                // tip stands still even while its heel sweeps round.
                if (before.y < kTouching && now.y < kTouching)
                    step = std::min(step, std::hypot(now.x - before.x, now.z - before.z));
            }
            // A foot in the air starts afresh, so only the slide within one contact adds up. At
            // 1.8 mm a frame 1 mm counts, and 21 such frames exceed the 2 cm of kMaySlide.
            if (step == std::numeric_limits<float>::max())
                way = 0;
            else
                way += std::max(step - 0.0008f, 0.0f); // what rounding moves
            // The frame kept is the last at which the sum reached a new high, thus the end of the
            // slide and not its beginning.
            if (way > worst.way)
                worst = {way, int(b.time), side};
        }
    }
    return worst;
}

static float lowestPoint(const BodyShot& shot)
{
    // Starting at 1 caps the result at one metre, which is above the few centimetres that callers
    // compare it with.
    float lowest = 1;
    for (const int side : {0, 1})
        lowest = std::min({lowest, shot.heels[side].y, shot.ballsOfFeet[side].y, shot.toeTips[side].y});
    return lowest;
}

// The skin of trunk, head, knees and arms that is nearest the ground.
static Motion::Flesh lowestFlesh(const BodyShot& shot)
{
    using namespace Motion;
    // The radius is taken off each bone's height, so thick and thin parts compare by their skin.
    // The arms are added for both sides, which also keeps the list from being empty, as
    // ranges::min requires.
    std::vector<Flesh> all(std::begin(kBearingFlesh), std::end(kBearingFlesh));
    for (const int side : {kLeft, kRight})
        all.insert(all.end(), {{arm(kElbow, side), kElbowRadius}, {arm(kWrist, side), kWristRadius}});
    return std::ranges::min(all, {}, [&](Flesh flesh) { return shot.joints[flesh.bone].y - flesh.radius; });
}

static float heightOfFlesh(const BodyShot& shot)
{
    const Motion::Flesh flesh = lowestFlesh(shot);
    return shot.joints[flesh.bone].y - flesh.radius;
}

static bool isAirborne(const BodyShot& shot)
{
    // Twice the touching height, 2.4 cm, must be clear below both feet and flesh.
    return std::min(lowestPoint(shot), heightOfFlesh(shot)) > 2 * kTouching;
}

// How far the far end of a hinge lies on the side where it cannot go, as an angle in degrees.
static float wrongBend(Vector3 hinge, Vector3 end, Vector3 front)
{
    const Vector3 limb = VEC3_normalize(end - hinge), ahead = VEC3_normalize(front - hinge);
    // MATH_acos yields a part of a full turn, hence the 360. A limb square to the front gives 0,
    // one that leans 10 degrees towards it makes an angle of 80 and gives 10, and one bent the
    // right way gives a negative number. The clamp keeps rounding from pushing the cosine outside
    // the range of acos.
    return 90 - MATH_acos(std::clamp(VEC3_dot(limb, ahead), -1.0f, 1.0f)) * 360;
}

static float distanceToLimb(Vector3 point, Vector3 from, Vector3 to)
{
    const Vector3 limb = to - from;
    // The nearest place on the limb is a part between 0 and 1 of its length. The small floor
    // avoids dividing by zero when both ends coincide; the distance is then that to the one point.
    const float part =
        std::clamp(VEC3_dot(point - from, limb) / std::max(VEC3_dot(limb, limb), 1e-6f), 0.0f, 1.0f);
    return VEC3_distance(point, from + limb * part);
}

// Treats the body as capsules, lines with a radius, and takes the nearest. The result is negative
// when the ball is inside the body: a centre 0.20 m from the line of a shin gives 0.20 - 0.05 -
// 0.11 = 0.04, one at 0.12 m gives -0.04.
float gapToBall(const BodyShot& shot, Vector3 ball)
{
    using namespace Motion;
    struct Capsule
    {
        Vector3 from, to;
        float radius;
    };
    const auto& j = shot.joints;
    std::vector<Capsule> body = {{j[kHead], shot.crown, 0.10f}, {j[kPelvis], j[kNeck], 0.13f}};
    for (const int side : {kLeft, kRight})
    {
        const Vector3 knee = j[leg(kKnee, side)], ankle = j[leg(kAnkle, side)];
        body.insert(body.end(), {{j[leg(kHip, side)], knee, 0.075f},
                                 {knee, ankle, 0.05f},
                                 {ankle, shot.toeTips[side], 0.045f},
                                 {ankle, shot.heels[side], 0.045f},
                                 {shot.heels[side], shot.toeTips[side], 0.03f},
                                 {j[arm(kWrist, side)], shot.fingertips[side], 0.03f}});
    }
    float gap = std::numeric_limits<float>::max();
    for (const Capsule& part : body)
        gap = std::min(gap, distanceToLimb(ball, part.from, part.to) - part.radius);
    return gap - kBallRadius;
}

static void checkJoints(std::span<const BodyShot> film, std::vector<std::string>& faults)
{
    constexpr float kMayBend = 4; // degrees
    for (const BodyShot& shot : film)
        for (const int side : {0, 1})
        {
            const auto& j = shot.joints;
            // The front is a skin point carried by the bone above the hinge, so the angle is that
            // of the hinge itself, however the whole limb is turned. For the elbow this point lies
            // behind the arm.
            const float knee = wrongBend(j[19 + 4 * side], j[20 + 4 * side], shot.knees[side]),
                        elbow = wrongBend(j[9 + 6 * side], j[11 + 6 * side], shot.elbows[side]);
            const char* const which = side == 0 ? "left" : "right";
            if (knee > kMayBend || elbow > kMayBend)
            {
                faults.push_back(text("frame %d: the %s %s bends %.0f degrees the wrong way", int(shot.time),
                                      which, knee > kMayBend ? "knee" : "elbow", std::max(knee, elbow)));
                // The first bad joint ends the check, so a film adds at most one line here.
                return;
            }
        }
}

// A body is as long in the air as its jump is high, and no joint is thrown from one frame to the next.
static void checkWeight(std::span<const BodyShot> film, std::vector<std::string>& faults)
{
    constexpr float kMayHang = 0.08f, kMayJump = 0.3f; // metres
    for (std::size_t from = 0; from < film.size(); ++from)
    {
        // The frames from here up to but not including "to" are one unbroken flight.
        std::size_t to = from;
        while (to < film.size() && isAirborne(film[to]))
            ++to;
        if (to == from)
            continue;
        const auto hips = [&](std::size_t at) { return film[at].joints[0].y; };
        // A body in free flight for t seconds rises g * t * t / 8 above the line between start and
        // landing. Thirty frames are 0.5 s and ask for 0.31 m; hips that rise only 0.20 m fall
        // short by 0.11 and exceed kMayHang. Jumping higher than needed is not reported.
        const float seconds = float(to - from) / 60, rises = 9.81f * seconds * seconds / 8,
                    risen = hips((from + to) / 2) - (hips(from) + hips(to - 1)) / 2;
        if (rises - risen > kMayHang)
            faults.push_back(text("frame %zu: hangs in the air for %.2f seconds", from, seconds));
        // The loop's own increment then skips the frame at "to", which is known to be on the
        // ground or past the end.
        from = to;
    }
    // Adding to i, not subtracting from the unsigned size, keeps very short films from wrapping
    // round.
    for (std::size_t i = 1; i + 1 < film.size(); ++i)
        for (int bone = 0; bone < kClipBones; ++bone)
        {
            // Where the bone would be if it kept its last velocity. Steady speed therefore gives
            // 0, however fast, while a bone that moves 5 cm in one frame and 40 cm on in the next
            // is off by 35 cm and is reported.
            const Vector3 expected = film[i].joints[bone] * 2 - film[i - 1].joints[bone];
            if (const float off = VEC3_distance(expected, film[i + 1].joints[bone]); off > kMayJump)
            {
                faults.push_back(text("frame %zu: bone %d jumps by %.0f cm", i + 1, bone, off * 100));
                return;
            }
        }
}

static void checkMirror(MovePlayer& player, const Sequence& move, const BodyShot& shot,
                        std::vector<std::string>& faults)
{
    const BodyShot other = player.shot(move, shot.time, true);
    for (int bone = 0; bone < kClipBones; ++bone)
    {
        // The mirrored shot must show the partner bone at the same place with x negated, to within
        // 3 mm. Positions include the root, so its path is checked too.
        const Vector3 here = shot.joints[bone], there = other.joints[kBonePartners[bone]];
        if (VEC3_distance(here, {-there.x, there.y, there.z}) > 0.003f)
        {
            faults.push_back(
                text("frame %d: bone %d is not where its mirror image should be", int(shot.time), bone));
            return;
        }
    }
}

// Turns an event's angle and distance into a ball centre in metres, with angle 0 straight ahead
// along +z. The height is that of the ball's underside, so the radius is added. It is a parameter
// because a mixed set is tested at the height asked for, not at the event's own.
static Vector3 ballOf(const SequenceEvent& event, float height)
{
    const auto [sine, cosine] = MATH_sincos(event.contact.angle);
    const float far = event.contact.distance * kMetres;
    return {sine * far, height * kMetres + kBallRadius, cosine * far};
}

// Where the clip has no ball, the event is of a ball that passes him by.
static void checkTouches(MovePlayer& player, const Sequence& move, std::vector<std::string>& faults)
{
    constexpr float kMayMiss = 0.05f;
    for (const SequenceEvent& event : move.events)
    {
        if ((event.kind != EventKind::ballContact && event.kind != EventKind::ballPath &&
             event.kind != EventKind::ballKick) ||
            event.frame <= 0)
            continue;
        const BodyShot shot = player.shot(move, event.frame);
        // With a ball in the clip the gap must lie within 5 cm either way: 0.08 is reported as 8
        // cm away, -0.07 as 7 cm inside. Without one only a gap below 5 cm is a fault.
        const float gap = gapToBall(shot, ballOf(event, event.contact.height));
        if (!shot.ball && gap < kMayMiss)
            faults.push_back(text("frame %d: the ball that passes him touches him", event.frame));
        else if (shot.ball && std::fabs(gap) > kMayMiss)
            faults.push_back(text("frame %d: the ball is %.0f cm %s the body that meets it", event.frame,
                                  std::fabs(gap) * 100, gap > 0 ? "away from" : "inside"));
    }
}

static void checkGround(const Sequence& move, std::span<const BodyShot> film,
                        std::vector<std::string>& faults)
{
    constexpr float kFleshMaySink = 0.02f, kLowestRunningHips = 0.6f;
    // The film must hold at least one shot, since the result of min_element is dereferenced at
    // once.
    const BodyShot& foot = *std::ranges::min_element(film, {}, lowestPoint);
    if (lowestPoint(foot) < -kMaySink)
        faults.push_back(
            text("frame %d: a foot is %.1f cm under the ground", int(foot.time), -lowestPoint(foot) * 100));
    const BodyShot& flesh = *std::ranges::min_element(film, {}, heightOfFlesh);
    if (heightOfFlesh(flesh) < -kFleshMaySink)
        faults.push_back(text("frame %d: bone %d is %.1f cm under the ground", int(flesh.time),
                              lowestFlesh(flesh).bone, -heightOfFlesh(flesh) * 100));
    const BodyShot& low =
        *std::ranges::min_element(film, {}, [](const BodyShot& shot) { return shot.joints[0].y; });
    // Low hips count only in these two categories; elsewhere the body may go down as long as it
    // does not sink into the ground.
    if ((move.category == kTurns || move.category == kWithBall) && low.joints[0].y < kLowestRunningHips)
        faults.push_back(text("frame %d: the hips sink to %.0f cm", int(low.time), low.joints[0].y * 100));
}

// A move that hands over to another move ends in the pose with which that one begins.
static void checkEnd(MovePlayer& player, const Sequence& move, const BodyShot& end,
                     std::vector<std::string>& faults)
{
    constexpr float kMayDiffer = 0.1f;
    if (!move.successorLink.target.item || move.successorLink.kind != ItemLink::Kind::sequence)
        return;
    const auto& next = static_cast<const Sequence&>(*move.successorLink.target.item);
    const BodyShot start = player.shot(next, move.successorLink.startFrame);
    // The next move's first pose is turned by the difference in facing and both are taken relative
    // to their roots, so neither the place nor the heading on the pitch counts, only the pose.
    const float turn = move.getFacingAt(end.time, false) - next.getFacingAt(start.time, false);
    float most = 0;
    for (int bone = 0; bone < kClipBones; ++bone)
        most = std::max(most, VEC3_distance(end.joints[bone] - end.root,
                                            Motion::turned(start.joints[bone] - start.root, turn)));
    if (most > kMayDiffer)
        faults.push_back(
            text("ends %.0f cm from the pose with which %s begins", most * 100, next.name.c_str()));
}

std::vector<std::string> findFaults(MovePlayer& player, const Sequence& move, bool isLoop)
{
    std::vector<std::string> faults;
    std::vector<BodyShot> film;
    // Both ends are included, so a length of 40 gives 41 shots and an index into the film is also
    // its frame number. Even a length of 0 gives one shot, which front, back and the checks need.
    for (int i = 0; i <= int(move.length()); ++i)
        film.push_back(player.shot(move, float(i)));

    if (const Slide slide = worstSlide(film); slide.way > kMaySlide)
        faults.push_back(text("frame %d: the %s foot slides %.1f cm", slide.frame,
                              slide.side == 0 ? "left" : "right", slide.way * 100));
    checkGround(move, film, faults);
    checkJoints(film, faults);
    checkWeight(film, faults);
    if (isLoop)
    {
        float jump = 0;
        // Joints are compared relative to the root, because a loop that runs ahead ends at another
        // place than it began.
        for (int bone = 0; bone < kClipBones; ++bone)
            jump = std::max(jump, VEC3_distance(film.front().joints[bone] - film.front().root,
                                                film.back().joints[bone] - film.back().root));
        if (jump > 0.01f)
            faults.push_back(text("the loop jumps by %.1f cm when it closes", jump * 100));
    }
    checkMirror(player, move, film[film.size() / 3], faults);
    checkTouches(player, move, faults);
    checkEnd(player, move, film.back(), faults);
    for (const Sequence::Track& track : move.tracks)
        if (track.record < 0)
            faults.push_back("no face or hand is called " + track.name);
    return faults;
}

// The game mixes the two clips next to the ball's height, and places the player by the nearer one's touch.
std::optional<SetMiss> worstMissOfSet(MovePlayer& player, const SpeedSet& set)
{
    constexpr float kStep = 0.5f; // units
    // The first clip speaks for the whole set, so a clip that can be the nearest at some height
    // needs a ballContact event as well.
    if (!set.first->findEvent(EventKind::ballContact))
        return {};
    SetMiss worst;
    for (float height = set.minSpeed(); height <= kHighestTouch; height += kStep)
    {
        const SpeedSet::Bracket mixed = set.bracketSpeed(height);
        const SequenceEvent& touch = *mixed.nearest().findEvent(EventKind::ballContact);
        const BodyShot shot = player.shot(mixed, touch.frame);
        // Too deep counts as much as too far.
        const float gap = std::fabs(gapToBall(shot, ballOf(touch, height)));
        if (gap > worst.metres)
            worst = {gap, height};
    }
    return worst;
}

std::vector<std::string> findMissingFeet(const SequenceBank& bank)
{
    constexpr std::uint32_t kLeftFoot = 0x400;
    constexpr float kRuns = 3;
    using Like = std::tuple<std::uint16_t, std::uint32_t, bool, int>;
    // Each key holds two moves, one for each foot phase, and both begin as null. A later move with
    // the same key and foot replaces the earlier one.
    std::map<Like, std::array<const Sequence*, 2>> found;
    for (const auto& item : bank.items())
    {
        const ItemLink* const enter = item->getDefaultLink();
        if (item->type != ItemType::sequence || !enter || enter->speed < kRuns ||
            (item->category != kTurns && item->category != kWithBall))
            continue;
        const auto& move = static_cast<const Sequence&>(*item);
        const SequenceEvent* const way = move.findEvent(EventKind::way);
        const int sector = ANIM_directionSector(way ? way->way.direction : 0);
        const bool sprints = ANIM_speedBand(enter->speed) == SpeedBand::running;
        // The foot's flag is taken out of the key, so twins that differ in it share an entry. A
        // move without a way event counts as leading straight on, with direction 0.
        found[{move.category, move.flags & ~kLeftFoot, sprints, sector}][ANIM_footPhase(enter->phase)] =
            &move;
    }
    std::vector<std::string> faults;
    // An entry is only made when a move is stored in it, so at least one of the two is there to be
    // named.
    for (const auto& [like, feet] : found)
        if (!feet[0] || !feet[1])
            faults.push_back(text("%s: no move like it begins on the other foot",
                                  (feet[0] ? feet[0] : feet[1])->name.c_str()));
    return faults;
}

// Mixed loops have no moment at which a foot lands, so what counts is when it moves least.
static float slideOfStep(std::span<const BodyShot> film, int side)
{
    // The foot is taken to stand for a sixth of the cycle. With 31 shots this compares shot 0 with
    // 5, 1 with 6 and so on, and keeps the smallest shift over the ground.
    const std::size_t standing = film.size() / 6;
    float least = std::numeric_limits<float>::max();
    for (std::size_t i = 0; i + standing < film.size(); ++i)
    {
        const Vector3 from = film[i].ballsOfFeet[side], to = film[i + standing].ballsOfFeet[side];
        least = std::min(least, std::hypot(to.x - from.x, to.z - from.z));
    }
    return least;
}

float slideBetweenLoops(MovePlayer& player, const MoveGroup& group)
{
    float worst = 0;
    for (std::size_t row = 0; row + 1 < group.rows.size(); ++row)
    {
        const auto& entries = group.rows[row].group->entries;
        const float between = (group.rows[row].direction + group.rows[row + 1].direction) / 2;
        for (std::size_t i = 0; i + 1 < entries.size(); ++i)
            for (const float looks : {group.rows[row].direction, between})
            {
                // Halfway between neighbouring loops, in speed and for one of the two looks also
                // in direction, neither loop fits exactly.
                const float speed = (entries[i].speed + entries[i + 1].speed) / 2;
                const int frames = int(MOVEGROUP_getCycleLength(group, looks, speed));
                std::vector<BodyShot> film;
                // The group counts in units a frame and parts of a turn, while shot takes metres a
                // second and degrees. A speed of 5 becomes 5 * 60 * 0.01905 = 5.7 m/s.
                for (int frame = 0; frame <= frames; ++frame)
                    film.push_back(
                        player.shot(group, speed * 60 * kMetres, looks * 360, float(frame) / float(frames)));
                worst = std::max({worst, slideOfStep(film, 0), slideOfStep(film, 1)});
            }
    }
    return worst;
}

} // namespace Lab
