/*
 * Corrects each simulated step of the ball where it meets the goal, the net or the boards, and
 * flags the lines it has crossed. GoalTest looks for the first surface on the way from the
 * previous position to the present one and changes the path's position and velocity there. A net
 * contact lasts over many frames: netMode in the path goes from free to inside, on to leaving and
 * back to free, and while it is inside the net moves the ball instead of the surface tests. The
 * lines and then the boards are tested after the goal, because it may have pulled the ball back.
 */
#include "match/ball/goal_frame.h"

#include "geom2d/measure.h"
#include "match/core/match.h"
#include "match/pitch/boards.h"

namespace
{

using Pitch = PitchModel;
constexpr float kRadius = BallState::kRadius;

// Where the ball's centre meets each surface. Its height is measured at its lowest point.
constexpr float kPostX = Pitch::kGoalMouthHalfWidth + Pitch::kPostThickness / 2;
// Both are round and the ball is a sphere, so they touch when their middles are this far apart.
// The ball can then be treated as a point.
constexpr float kPostReach = Pitch::kPostThickness / 2 + kRadius;
// The height of the bar's axis: the crossbar's height is that of its underside.
constexpr float kBarTop = Pitch::kCrossbarHeight + Pitch::kBarThickness / 2;
// The ball's height when its centre is level with the axis, since its position is one radius below
// its centre.
constexpr float kBarY = kBarTop - kRadius;
constexpr float kBarReach = Pitch::kBarThickness / 2 + kRadius;
// The roof net hangs at the height of the axis. From inside the ball touches it with its top, two
// radii above its position, and from outside with its lowest point.
constexpr float kRoofInside = kBarTop - 2 * kRadius, kRoofOutside = kBarTop;
constexpr float kSideInside = kPostX - kRadius, kSideOutside = kPostX + kRadius;

// A ball that has come to rest on the bar rolls off it. Otherwise every frame would find it in contact and
// put it back, and it would lie there for ever.
constexpr float kRestingOnBar = 0.5f, kRollOffBar = 1; // units a frame

// The tests for the back use one z for all heights.
static_assert(Pitch::kNetDepthHigh == Pitch::kNetDepthLow, "the net's back is upright");

// What a step has met. It does not tell the two sides of a net apart; partOf does that from the
// contact point.
enum class Surface
{
    none,
    post,
    bar,
    roofInside,
    sideInside,
    backInside,
    roofOutside,
    sideOutside,
    backOutside
};

// BallPath::netPart: the part of a net that holds the ball, and on which side of it the ball is.
namespace NetPart
{
// The numbers matter: part n is stored as flag bit n - 1 and read back from there, and
// containInNet relies on roof and sides from inside being 1 to 3.
enum
{
    roofInside = 1,
    sideInside = 2,
    otherSideInside = 3,
    backInside = 4,
    roofOutside = 5,
    sideOutside = 6,
    otherSideOutside = 7,
    backOutside = 8
};
}

// One frame of the ball near a goal. Fractions are of the way from the previous position to the present one.
class GoalTest
{
public:
    // m_now refers to the path's own position, so a change to it moves the ball; m_before is a
    // copy and stays.
    GoalTest(BallState& ball, BallPathEntry& entry)
        : m_ball(ball), m_path(ball.path), m_entry(entry), m_now(m_path.position), m_before(m_path.previous)
    {
        const float line = match().pitch.halfLength;
        m_line = line;
        m_backInside = line + Pitch::kNetDepthHigh - kRadius;
        m_backOutside = line + Pitch::kNetDepthHigh + kRadius;
    }

    void run()
    {
        // A ball that the net already holds is not tested against surfaces again, or each frame
        // would find a new contact.
        if (m_path.netMode == NetMode::inside)
            containInNet();
        else
        {
            testFrame();
            testInsideGoal();
            testOutsideGoal();
            if (m_hit != Surface::none)
                respond(m_before + m_fraction * (m_now - m_before));
        }
        // Asked again, not joined to the branch above, because respond() may just have put the
        // ball into the net.
        if (m_path.netMode == NetMode::inside)
            moveInNet();
        else if (m_path.netMode == NetMode::leaving && --m_path.netCountdown <= 0)
        {
            // Until the countdown ends the part flags are repeated, so a ball still close to the
            // net does not count as a new hit.
            m_path.netMode = NetMode::free;
            m_path.netPart = 0;
        }
    }

private:
    // Gives 1 for 0, so that it always yields a direction.
    float side(float value) const { return value < 0 ? -1.0f : 1.0f; }
    float nearestZ() const { return std::min(std::fabs(m_now.z), std::fabs(m_before.z)); }
    float farthestZ() const { return std::max(std::fabs(m_now.z), std::fabs(m_before.z)); }
    float nearestX() const { return std::min(std::fabs(m_now.x), std::fabs(m_before.x)); }
    float farthestX() const { return std::max(std::fabs(m_now.x), std::fabs(m_before.x)); }
    float lowest() const { return std::min(m_now.y, m_before.y); }
    float highest() const { return std::max(m_now.y, m_before.y); }

    // Of several surfaces met in a frame the first one counts.
    void meet(Surface surface, float fraction)
    {
        // The strict comparison leaves a tie to the surface tested earlier: the posts and bar
        // before the net. The fraction of 2 that passing() returns for a miss is refused here.
        if (fraction >= 0 && fraction < m_fraction)
        {
            m_fraction = fraction;
            m_hit = surface;
        }
    }

    // A post or bar seen along its axis, a and b being the other two directions.
    void meetCylinder(Surface surface, float a0, float b0, float a1, float b1, float radius)
    {
        // Solves for the moment at which the distance from the axis equals the radius, and takes
        // the earlier of the two. From (-20, 0) to (0, 0) with a radius of 10: square is 400,
        // toward -400, outside 300 and root 40000, which gives (400 - 200) / 400 = 0.5, the point
        // (-10, 0).
        const float da = a1 - a0, db = b1 - b0;
        const float square = da * da + db * db, toward = a0 * da + b0 * db;
        const float outside = a0 * a0 + b0 * b0 - radius * radius;
        const float root = toward * toward - square * outside;
        // This also catches a ball that does not move, for which `square` would be 0 in the
        // division below.
        if (toward >= 0 || root < 0)
            return; // moves away, or past it
        // A ball that already overlaps the post or bar and still moves inwards is in contact from
        // the start of the step.
        meet(surface, outside <= 0 ? 0 : (-toward - std::sqrt(root)) / square);
    }

    void testFrame()
    {
        const float reach = kRadius + 10;
        if (farthestZ() < m_line - Pitch::kPostThickness - reach || nearestZ() > m_line + reach ||
            nearestX() > Pitch::kGoalMouthHalfWidth + Pitch::kPostThickness + reach)
            return;
        // The frame stands on the pitch's side of the goal line's outer edge, so its axis is half
        // a thickness in front of it.
        const float postZ = side(m_now.z) * (m_line - Pitch::kPostThickness / 2);
        // The cylinder has no upper end, so the height must be limited here to below the bar's
        // axis.
        if (farthestX() >= Pitch::kGoalMouthHalfWidth - reach && lowest() <= kBarY)
        {
            const float postX = side(m_now.x) * kPostX;
            meetCylinder(Surface::post, m_before.x - postX, m_before.z - postZ, m_now.x - postX,
                         m_now.z - postZ, kPostReach);
        }
        if (highest() >= Pitch::kCrossbarHeight - reach &&
            lowest() <= Pitch::kCrossbarHeight + Pitch::kBarThickness + reach)
        {
            const float barZ = side(m_before.z) * (m_line - Pitch::kPostThickness / 2);
            meetCylinder(Surface::bar, m_before.y - kBarY, m_before.z - barZ, m_now.y - kBarY, m_now.z - barZ,
                         kBarReach);
        }
    }

    // The share of the way at which a coordinate passes a value; 2 when it does not.
    static float passing(float before, float now, float value)
    {
        // Without movement there is no crossing, and the division would be by 0.
        if (before == now)
            return 2;
        const float fraction = (value - before) / (now - before);
        // From 10 to 20, the value 15 is passed at 0.5, while 25 would be at 1.5 and so returns 2.
        // The small excess over 1 allows for rounding.
        return fraction >= 0 && fraction <= 1.001f ? fraction : 2;
    }
    Vector3 at(float fraction) const { return m_before + fraction * (m_now - m_before); }

    void meetRoof(Surface surface, float height, float halfWidth, float back)
    {
        const float fraction = passing(m_before.y, m_now.y, height);
        const Vector3 point = at(fraction);
        if (std::fabs(point.x) < halfWidth && std::fabs(point.z) > m_line && std::fabs(point.z) < back)
            meet(surface, fraction);
    }
    // Does not look at the height: both callers have already dismissed steps that lie wholly above
    // the roof.
    void meetSide(Surface surface, float x, float back)
    {
        const float fraction = passing(m_before.x, m_now.x, side(m_now.x) * x);
        const float z = std::fabs(at(fraction).z);
        if (z > m_line && z < back)
            meet(surface, fraction);
    }
    void meetBack(Surface surface)
    {
        const float fraction = passing(m_before.z, m_now.z, side(m_now.z) * m_backInside);
        const Vector3 point = at(fraction);
        if (std::fabs(point.x) < kSideInside && point.y < kRoofOutside)
            meet(surface, fraction);
    }

    void testInsideGoal()
    {
        const float z = std::fabs(m_now.z), previousZ = std::fabs(m_before.z);
        // Dismisses a ball that comes from far to the side, from behind the net or over the roof,
        // or that has not reached the line yet.
        if (std::fabs(m_before.x) > kSideInside + 32 || previousZ > m_backInside || lowest() > kRoofInside ||
            z < m_line)
            return;
        const bool entered = m_path.marks[PathMark::enteredNet] >= 0;
        // The back can be met from inside only by a ball that was already in the goal or beyond
        // the line before this step.
        if (z >= m_backInside && (entered || previousZ >= m_line))
            meetBack(Surface::backInside);
        if (std::fabs(m_now.x) > kSideInside)
            meetSide(Surface::sideInside, kSideInside, m_backInside);
        if (m_now.y >= kRoofInside)
            meetRoof(Surface::roofInside, kRoofInside, kSideInside, m_backInside);
        // The whole ball must be over the line, so its centre must be one radius beyond. Tested
        // after the surfaces, because it compares its fraction with the first contact.
        const float goal = m_line + kRadius;
        if (previousZ <= goal && z > goal)
        {
            const float fraction = passing(m_before.z, m_now.z, side(m_now.z) * goal);
            const Vector3 point = at(fraction);
            // A ball that the post stops on the way is not in.
            if (fraction < m_fraction && std::fabs(point.x) <= kSideInside && point.y <= kRoofInside)
                enterGoal();
        }
    }

    void testOutsideGoal()
    {
        if (farthestZ() < m_line || nearestZ() > m_backOutside || nearestX() > kSideOutside ||
            lowest() > kRoofOutside)
            return;
        const float z = std::fabs(m_now.z);
        // A step that ends between the outer faces and passes one of them must have come from
        // outside.
        if (z >= m_line && std::fabs(m_now.x) <= kSideOutside)
            meetSide(Surface::sideOutside, kSideOutside, m_backOutside + 8);
        meetRoof(Surface::roofOutside, kRoofOutside, kSideOutside, m_backOutside);
        if (z <= m_backOutside)
            meetBack(Surface::backOutside);
    }

    // Not for a ball that comes back from behind the line or off a board.
    void enterGoal()
    {
        const int leftPitch = m_path.marks[PathMark::leftPitch];
        // With leftPitch at frame 40, a goal still counts at frame 49 but no longer at 50.
        if (m_path.marks[PathMark::enteredNet] >= 0 || m_path.marks[PathMark::perimeter] >= 0 ||
            (leftPitch >= 0 && m_path.simFrames - leftPitch >= 10))
            return;
        m_path.marks[PathMark::enteredNet] = std::int16_t(m_path.simFrames);
        m_entry.flags |= kPathOut | kPathEnteredGoal;
        // End 1 is the one with positive z. The flag is set when the goal is not the one that the
        // last kicker's team defends.
        if (m_ball.lastKicker && m_ball.lastKicker->team->defendedEnd != int(m_now.z > 0))
            m_ball.ballFlags |= kBallInOtherGoal;
    }

    // --- what the ball does then

    void respond(Vector3 contact)
    {
        Vector3& v = m_path.velocity;
        // The ball is put back to the point of contact. On the roof it keeps its full step and
        // sinks in, since lieOnRoof measures how far the net sags.
        if (m_hit != Surface::roofOutside)
            m_now = contact;
        switch (m_hit)
        {
        case Surface::post:
        {
            m_entry.flags |= kPathPost;
            m_path.marks.once(PathMark::postOrBar, m_path.simFrames);
            const Vector3 post{side(contact.x) * kPostX, 0,
                               side(contact.z) * (m_line - Pitch::kPostThickness / 2)};
            const Vector3 normal = VEC3_normalize({contact.x - post.x, 0, contact.z - post.z});
            // Mirrors the velocity at the post's surface; half of it is left. A ball that comes
            // straight on at 20 goes back at 10.
            v -= 2 * VEC3_dot(v, normal) * normal;
            v *= 0.5f;
            break;
        }
        case Surface::bar:
        {
            m_entry.flags |= kPathBar;
            m_path.marks.once(PathMark::postOrBar, m_path.simFrames);
            const float barZ = side(contact.z) * (m_line - Pitch::kPostThickness / 2);
            const Vector3 normal = VEC3_normalize({0, contact.y - kBarY, contact.z - barZ});
            // Speed along the bar is not counted, so a ball that rolls along it is pushed off as
            // well. Must be read before the velocity is mirrored.
            const bool rests = v.y * v.y + v.z * v.z < kRestingOnBar * kRestingOnBar;
            v -= 2 * VEC3_dot(v, normal) * normal;
            v = {v.x * 0.75f, v.y * 0.5f, v.z * 0.5f};
            if (rests)
                m_now.z += contact.z < barZ ? -kRollOffBar : kRollOffBar;
            break;
        }
        default:
            respondToNet(contact);
        }
    }

    static int partOf(Surface surface, Vector3 contact)
    {
        // Equal signs of x and z make the other side, so the two goals are numbered as if turned
        // by half a turn: x = 30 at negative z and x = -30 at positive z are the same side.
        const int otherSide = (contact.x < 0) == (contact.z < 0);
        switch (surface)
        {
        case Surface::roofInside:
            return NetPart::roofInside;
        case Surface::sideInside:
            return NetPart::sideInside + otherSide;
        case Surface::backInside:
            return NetPart::backInside;
        case Surface::roofOutside:
            return NetPart::roofOutside;
        case Surface::sideOutside:
            return NetPart::sideOutside + otherSide;
        default:
            return NetPart::backOutside;
        }
    }

    void respondToNet(Vector3 contact)
    {
        Vector3& v = m_path.velocity;
        m_path.netMode = NetMode::inside;
        m_path.netPart = partOf(m_hit, contact);
        m_path.netPrevious = m_before;
        // hangInNet draws the ball towards this point. Its height of 0 makes the ball slide down
        // the net to the ground.
        m_path.netContact = {contact.x, 0, contact.z};
        m_entry.flags |= kPathNetHolds | kPathNetPart1 << (m_path.netPart - 1);

        const float inwardX = -side(contact.x), inwardZ = -side(contact.z);
        switch (m_hit)
        {
        case Surface::roofInside:
            // A goal may be scored and the net hit in one step, where the line test may not have
            // come to it, so the inner surfaces report the goal themselves. enterGoal ignores a
            // second call.
            enterGoal();
            v.y = 0;
            // Needed here because run() calls it only for a ball that was in the net when the
            // frame began.
            containInNet();
            v.x *= 0.5f;
            v.z *= 0.5f;
            m_now.y -= 1;
            break;
        case Surface::sideInside:
            if (farthestZ() < m_backInside)
                enterGoal();
            [[fallthrough]];
        case Surface::sideOutside:
            // The net gives way along the ball's flight.
            m_path.netContact.z =
                side(contact.z) * std::clamp(std::fabs(contact.z + 7.5f * v.z), m_line + 2, m_backInside - 2);
            // The net swallows most of the speed: 20 sideways comes back as 3, and the rest is cut
            // to the same share.
            v = {v.x * -0.15f, v.y * 0.15f, v.z * 0.15f};
            // One unit off the net, on the side from which the ball came.
            m_now.x += m_hit == Surface::sideInside ? inwardX : -inwardX;
            break;
        case Surface::backInside:
            enterGoal();
            // The net is carried along for five frames of sideways flight, but the point stays 16
            // units clear of the side net.
            m_path.netContact.x = contact.x + 5 * v.x;
            if (std::fabs(m_path.netContact.x) > kSideInside)
                m_path.netContact.x = side(v.x) * (kSideInside - 16);
            v = {v.x * 0.15f, v.y * 0.15f, v.z * -0.15f};
            m_now.z += inwardZ;
            break;
        case Surface::backOutside:
            m_path.netContact.z = side(contact.z) * m_backOutside;
            v = {v.x * 0.15f, v.y * 0.15f, v.z * -0.15f};
            m_now.z = m_path.netContact.z - inwardZ;
            break;
        default:
            m_path.netContact.y = contact.y - 6; // lies on the roof
        }
        // The ball will not reach its predicted bounce any more, so the net's point takes its
        // place.
        m_ball.landingPoint = m_path.netContact;
    }

    // Keeps a ball that hangs in one part of the net from going through the neighbouring parts.
    // Only a speed that points outwards is reversed, so a ball on its way back is not turned
    // again; 8 outwards becomes 2 inwards.
    void containInNet()
    {
        Vector3& v = m_path.velocity;
        const int part = m_path.netPart;
        if ((part == NetPart::roofInside || part == NetPart::backInside) &&
            std::fabs(m_now.x) >= kSideInside && v.x * m_now.x > 0)
            v.x *= -0.25f;
        if ((part == NetPart::sideInside || part == NetPart::otherSideInside) && m_before.y >= kRoofInside &&
            v.y > 0)
            v.y *= -0.25f;
        if (part <= NetPart::otherSideInside && std::fabs(m_now.z) >= m_backInside && v.z * m_now.z > 0)
            v.z *= -0.25f;
    }

    // Whether the ball is back on the side that it came from. A net clings to the ball for a foot: without
    // that every goal would roll out of the goal again.
    bool hasLeftNet() const
    {
        constexpr float clings = 16;
        const float x = std::fabs(m_now.x), z = std::fabs(m_now.z);
        // Each part is left in its own direction. The roof from outside does not cling: there the
        // ball is free as soon as it is above the net.
        switch (m_path.netPart)
        {
        case NetPart::roofInside:
            return m_now.y < kRoofInside - clings;
        case NetPart::sideInside:
        case NetPart::otherSideInside:
            return x < kSideInside - clings;
        case NetPart::backInside:
            return z < m_backInside - clings;
        case NetPart::roofOutside:
            return m_now.y > kRoofOutside;
        case NetPart::sideOutside:
        case NetPart::otherSideOutside:
            return x > kSideOutside + clings;
        default:
            return z > m_backOutside + clings;
        }
    }

    void moveInNet()
    {
        constexpr int kLeavingFrames = 50;
        // In the frame in which it leaves, the ball is still moved by the net once more.
        if (hasLeftNet())
        {
            m_path.netMode = NetMode::leaving;
            m_path.netCountdown = kLeavingFrames;
        }
        if (m_path.netPart == NetPart::roofOutside)
            lieOnRoof();
        else
            hangInNet();
    }

    void hangInNet()
    {
        Vector3& v = m_path.velocity;
        v *= 0.75f;
        const float damped = MATCHMATH_planarLength(v);
        const Vector3 pull = m_path.netContact - m_now;
        // Close to its point on the ground the ball is stopped outright, which lets roll() find it
        // at rest.
        if (m_now.y == 0 && VEC3_length(pull) < 1)
        {
            v = {};
            return;
        }
        // The pull has a strength of 0.8 from five units outwards and weakens nearer by, so that
        // the ball does not swing about the point: 20 units away it is 0.8, 2 units away 0.32.
        v += pull * (0.8f / std::max(VEC3_length(pull), 5.0f));
        const float speed = MATCHMATH_planarLength(v);
        // The pull must not speed the ball up beyond 16. A faster ball that is slowing down anyway
        // is left to the damping.
        if (speed > std::max(damped, 16.0f))
        {
            v.x *= 16 / speed;
            v.z *= 16 / speed;
        }
    }

    void lieOnRoof()
    {
        Vector3& v = m_path.velocity;
        // A ball that comes down with more than 8 units a frame of horizontal speed bounces once
        // more: it rises with 0.3 of its falling speed, held between 3 and 5. Falling at 12 gives
        // 3.6, and at 2 gives 3.
        if (v.x * v.x + v.z * v.z > 64 && v.y < 0)
        {
            v = {v.x * 0.2f, std::clamp(-0.3f * v.y, 3.0f, 5.0f), v.z * 0.2f};
            return;
        }
        // The net sags: how far shows in the way over the ball from edge to edge.
        const float below = kRoofOutside - m_now.y, z = std::fabs(m_now.z);
        const float toFront = m_line - z, toBack = m_backOutside - z, length = m_backOutside - m_line;
        const float way =
            std::sqrt(below * below + toFront * toFront) + std::sqrt(below * below + toBack * toBack);
        // The net throws the ball back when it is stretched by more than a tenth. On a roof 100
        // units deep, a ball in the middle gets there after sinking about 23 units.
        if (way > length * 1.1f)
            reboundOffRoof(MATH_atan2(toFront * side(m_now.z), below),
                           MATH_atan2(toBack * side(m_now.z), below));
        // Turns the ball round at the edges, if it is moving outwards, so that it stays on the
        // roof.
        if (std::fabs(m_now.x) > kSideOutside && v.x * m_now.x > 0)
            v.x = -v.x;
        if ((z < m_line && v.z * m_now.z < 0) || (z > m_backOutside && v.z * m_now.z > 0))
            v.z = -v.z;
    }

    void reboundOffRoof(float toFront, float toBack)
    {
        Vector3& v = m_path.velocity;
        const float speed = std::fabs(v.y);
        // Less than a frame of falling: anything smaller and the ball would sink through the roof.
        if (speed < -m_ball.constants.gravity)
            v = {0, -m_ball.constants.gravity, 0};
        else if (speed < 2 || v.y < 0)
        {
            // A sagging net stands at right angles to the middle between the ways to its edges.
            const SineCosine lean = MATH_sincos(MATCHMATH_wrapTurn(toFront + toBack) / 2);
            v = BALL_reflectVelocity(v, {0, lean.cosine, lean.sine}, speed < 2 ? 0.98f : 0.3f);
        }
    }

    BallState& m_ball;
    BallPath& m_path;
    BallPathEntry& m_entry;
    Vector3& m_now;
    const Vector3 m_before;
    float m_line, m_backInside, m_backOutside;
    float m_fraction = 1.001f;
    Surface m_hit = Surface::none;
};

void noteLines(BallState& ball, BallPathEntry& entry)
{
    BallPath& path = ball.path;
    const PitchModel& pitch = match().pitch;
    const float x = std::fabs(path.position.x), z = std::fabs(path.position.z);
    // The ball is out when all of it is over the line, one radius beyond.
    if (x > pitch.halfWidth + kRadius || z > pitch.halfLength + kRadius)
    {
        entry.flags |= kPathOut;
        path.marks.once(PathMark::leftPitch, path.simFrames);
        // GoalTest has run before in this frame, so a goal is already marked here.
        if (z > pitch.halfLength + kRadius && path.marks[PathMark::enteredNet] >= 0)
            entry.flags |= kPathLeftFromNet;
    }
    // There is no limit beyond the goal line, so a ball in the goal counts as in both areas.
    if (z > pitch.penaltyAreaLine && x < Pitch::kPenaltyAreaHalfWidth)
    {
        entry.flags |= kPathInPenaltyArea;
        path.marks.once(PathMark::penaltyArea, path.simFrames);
    }
    if (z > pitch.goalAreaLine && x < Pitch::kGoalAreaHalfWidth)
    {
        entry.flags |= kPathInGoalArea;
        path.marks.once(PathMark::goalArea, path.simFrames);
    }
}

void testBoards(BallState& ball, BallPathEntry& entry)
{
    BallPath& path = ball.path;
    const auto contact = BALL_findPerimeterContact(path.previous, path.position, kRadius);
    if (!contact)
        return;
    // The flight goes on from the point of contact in the next frame; the rest of this step is
    // dropped.
    path.velocity = BALL_reflectVelocity(path.velocity, contact->normal, 0.6f);
    path.position = path.previous + contact->fraction * (path.position - path.previous);
    entry.flags |= kPathPerimeter;
    path.marks.once(PathMark::perimeter, path.simFrames);
}

} // namespace

Vector3 BALL_reflectVelocity(Vector3 velocity, Vector3 normal, float restitution)
{
    // The normal must have length 1. The restitution applies to the whole velocity, not just to
    // the part along the normal: (3, -4, 0) on level ground with 0.5 becomes (1.5, 2, 0).
    return (velocity - 2 * VEC3_dot(velocity, normal) * normal) * restitution;
}

void BALL_testGoalFrame(BallState& ball, BallPathEntry& entry)
{
    BallPath& path = ball.path;
    // Frozen collisions still leave the goal solid for a ball under control.
    if (!ball.collisionsFrozen || ball.ballFlags & kBallControlled)
        GoalTest(ball, entry).run();
    noteLines(ball, entry);
    if (entry.flags & kPathOut && !ball.collisionsFrozen)
        testBoards(ball, entry);
    // While the net is near, a frame without a contact of its own repeats the last one's.
    if (path.netMode != NetMode::free && !(entry.flags & kPathNetParts) && path.simFrames > 0)
    {
        // ringLast is already this entry's slot. Adding kFrames - 1 steps back by one without
        // going below 0 at slot 0.
        const std::size_t previous = std::size_t(path.ringLast + BallPath::kFrames - 1) % BallPath::kFrames;
        entry.flags |= path.ring[previous].flags & kPathNetParts;
    }
    // Tells a ball that the net holds from one that is leaving it, which has the part flags alone.
    if (path.netMode == NetMode::inside)
        entry.flags |= kPathNetHolds;
}
