// How the dribble node plans a kick, so that the ball is just ahead of the player at the touch after it, and
// how it makes that kick.

#include "ai/player/receive/receive_plan.h"
#include "anim/actor/locomotion_tables.h"
#include "match/ball/flight.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/dribble_node.h"
#include "match/control/queries.h"
#include "match/control/stick.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"
#include "system/random.h"

namespace Animation
{

void DribbleNode::planTouch()
{
    constexpr int kHorizon = 100;
    constexpr float kStanding = 0.04f;
    m_time = 0;
    m_needsPlan = m_touchFound = false;
    const float acceleration = m_targetSpeed < m_speed ? -kAcceleration : kAcceleration;
    const float rampFrames = (m_targetSpeed - m_speed) / acceleration;
    bool wasOutOfReach = false;
    for (m_touchFrames = 0; m_touchFrames < kHorizon; ++m_touchFrames)
    {
        m_touchPoint = BALL_predictPosition(m_touchFrames, Extend::yes);
        const float time = float(m_touchFrames), ramp = std::min(time, rampFrames);
        const float speed = time < rampFrames ? m_speed + acceleration * time : m_targetSpeed;
        if (speed < kStanding)
            return;
        const float covered = ramp * (m_speed + acceleration * ramp / 2) + m_targetSpeed * (time - ramp);
        const float gap = MATCHMATH_planarDistance(m_position, m_touchPoint) - covered;
        const float near = reachOf(ANIM_speedClass(m_jostling, speed), false).near;
        m_touchFound = wasOutOfReach && gap < near;
        if (m_touchFound)
            return;
        wasOutOfReach |= gap > near;
    }
}

bool DribbleNode::isFeintChosen() const
{
    return m_touchSequence && m_touchSequence->category == kCategoryFeint;
}

// Returns the extra frames that the player needs to reach the ball after this touch.
int DribbleNode::delayFrames() const
{
    constexpr int kAfterFeint = 5, kSprintDelay = 10, kHeavySprintDelay = 15;
    constexpr float kHeavyTouchChance[] = {0.15f, 0.1f, 0.05f, 0};
    if (isFeintChosen())
    {
        const SequenceEvent* delay = m_touchSequence->findEvent(EventKind::touchDelay);
        return delay ? std::max(delay->count, 0) : kAfterFeint;
    }
    if (m_class == DribbleClass::running)
        return ANIM_getDribbleTables().turnDelays[m_turnLevel];
    if (m_class != DribbleClass::sprinting || m_plan.exitSector == kAboutTurn)
        return 0;
    const bool heavy = float(RAND_next16() % 10001) * 0.0001f < kHeavyTouchChance[m_turnLevel];
    const int frames = heavy ? kHeavySprintDelay : kSprintDelay;
    return m_touchCount == 1 && !CONTROL_isAction11Active(*m_player) ? frames / 3 : frames;
}

// Returns the share of the usual push that a first touch gets. A better player keeps the ball closer.
static float firstTouchShare(const MatchPlayer& player)
{
    constexpr float kRunning = 4, kLeastOnTheRun = 0.56f, kLeastOtherwise = 0.4f;
    const int clumsiness = 50 - PLAYER_getAttribute(player, Attribute::ballControl) + RAND_next16() % 101;
    return std::max(float(clumsiness) * 0.0025f + 0.5f,
                    PLAYER_getSpeed(player) >= kRunning ? kLeastOnTheRun : kLeastOtherwise);
}

// Plans the kick of the touch that is now due. `first` is set for a first touch with which the node starts.
void DribbleNode::planNext(bool first)
{
    m_touchFrames = int(*m_eventCountdown);
    m_touchPoint = BALL_predictPosition(m_touchFrames, Extend::yes);
    m_touchFound = true;
    m_highBall = false;
    m_trapCountdown.reset();
    m_trapSequence = nullptr;
    m_plan.kick = DribblePlan::Kick::ground;
    m_plan.sprintLift = m_class == DribbleClass::sprinting;

    const Reach reach = reachOf(m_class, false);
    const float push = reach.far * (first ? firstTouchShare(*m_player) : 1);
    if (m_touchInput)
        planSequence(first, push, reach.lookAhead);
    else
        planPush(push, reach.lookAhead);
    // Whoever wants to stand and has reached the ball at a walk only stops it. He would have to run after a
    // push. A ball in the air can't be stopped like that: it would jump to the ground.
    if (!m_touchInput && m_targetSpeed <= 0 && m_touchPoint.y < kOnGround &&
        ANIM_speedClass(m_jostling, m_speed) == DribbleClass::slow)
        m_plan.kick = DribblePlan::Kick::stop;

    constexpr int kRunAfterStop = 6; // not waited for
    if (m_touchSequence && m_touchSequence == ANIM_getDribbleTables().slowToStand)
    {
        m_plan.kick = DribblePlan::Kick::stop;
        m_countdown -= kRunAfterStop;
    }
    m_minimumSpeed = m_plan.kick == DribblePlan::Kick::stop || m_trapSequence ? 0 : m_plan.afterTouchSpeed;
    m_plan.pushDistance = MATCHMATH_planarDistance(m_touchPoint, m_plan.pushTarget);

    if (!m_callbacks.plan)
        return;
    NodeRef<ClipNode> input = m_touchInput;
    const ClipNode* const offered = input.get();
    m_callbacks.plan(*this, *m_player, m_plan, input);
    if (input.get() != offered)
        playTouch(std::move(input), m_facing, 0);
}

// A plain push within the run.
void DribbleNode::planPush(float push, int lookAhead)
{
    constexpr int kFramesBetweenPushes = 15;
    const bool sprints = m_class == DribbleClass::sprinting;
    const int frames = kFramesBetweenPushes + (sprints ? delayFrames() : 0);
    m_plan.afterTouchHeading = m_plan.exitHeading;
    m_plan.afterTouchSpeed = sprints ? m_targetSpeed : kJogSpeed;
    m_plan.pushTarget = PLANE_offset({m_position.x, 0, m_position.z},
                                     float(frames) * m_plan.afterTouchSpeed + push, m_plan.exitHeading);
    m_plan.nextTouchFrame = lookAhead + frames;
    m_countdown = frames + m_touchFrames;
}

void DribbleNode::planSequence(bool first, float push, int lookAhead)
{
    constexpr float kLeastRunFrames = 6, kHighBall = 48;
    const auto* mix = m_touchInput->as<SpeedBlendNode>();
    const float length = mix ? ANIM_getSetLength(mix->clipSet()) : m_touchSequence->length();
    float duration = length + kLeastRunFrames; // from now until the next touch may be chosen
    m_plan.nextTouchFrame = int(duration - *m_eventCountdown) + lookAhead;
    if (first && m_touchPoint.y > kHighBall)
    {
        duration = planHighBall(duration);
        if (m_highBall)
            push = reachOf(DribbleClass::running, true).far;
    }
    else
    {
        const DribbleTables& tables = ANIM_getDribbleTables();
        if (first && m_class == DribbleClass::slow && m_plan.exitSector == kStraightOn)
            planTrap(m_touchPoint.y < kOnGround ? tables.trapFromGround : tables.trapFromChest);
        const int delay = delayFrames();
        m_plan.nextTouchFrame += delay;
        duration += float(delay);
    }
    planRunAfterSequence(*m_touchSequence, duration - length, push);
    m_countdown = int(duration);
}

// Plans a first touch with thigh, chest or head. A standing player lets the ball drop to his foot; a running
// one takes it along and meets it again at its first or second bounce. Returns the new duration.
float DribbleNode::planHighBall(float duration)
{
    constexpr int kLateTouchPercent[] = {75, 60, 45, 30}, kLead = 5;
    constexpr float kSteepFlight = 128, kSteepFlightStanding = 200;
    const bool stands = m_class == DribbleClass::slow;
    const int firstBounce = BALL_framesToBounces(1, m_touchPoint.y, 0);
    const int waitForSecondBounce =
        std::max(BALL_framesToBounces(2, m_touchPoint.y, 0) - m_plan.nextTouchFrame, 0);
    const bool early = RAND_next16() % 101 >= kLateTouchPercent[m_touchLevel];
    const bool steep = BALL_getMaxHeight() >= (stands ? kSteepFlightStanding : kSteepFlight);
    m_plan.nextTouchFrame = steep ? m_plan.nextTouchFrame * 2 / 3 : m_plan.nextTouchFrame / 2;
    m_plan.kick = stands || early ? DribblePlan::Kick::lifted : DribblePlan::Kick::bouncing;
    if (stands)
    {
        planTrap(ANIM_getDribbleTables().trapFromChest);
        return duration;
    }
    duration += float(early ? std::max(firstBounce - (m_plan.nextTouchFrame - kLead), 0) - kLead
                            : waitForSecondBounce);
    m_highBall = true;
    m_plan.nextTouchFrame = reachOf(m_class, true).lookAhead + int(duration - *m_eventCountdown);
    return duration;
}

// Times the trap so that its contact falls on the next touch.
void DribbleNode::planTrap(const Sequence* trap)
{
    m_trapSequence = trap;
    if (trap)
        m_trapCountdown =
            float(m_plan.nextTouchFrame - trap->findEvent(EventKind::ballContact)->frame) + *m_eventCountdown;
}

// Returns where the playing touch sequence ends, seen from where it starts.
static Vector3 wayOfTouch(const ClipNode& input, const Sequence& sequence)
{
    const auto wayOf = [](const Sequence& clip, float length)
    {
        const auto [distance, heading] = clip.getDisplacement(0, length, 0, false);
        return MATCHMATH_fromHeading(heading, distance);
    };
    const auto* mix = input.as<SpeedBlendNode>();
    if (!mix)
        return wayOf(sequence, sequence.length());
    const float length = ANIM_getSetLength(mix->clipSet());
    const auto [low, high, fraction] = mix->clipSet().bracketSpeed(mix->wantedSpeed());
    return wayOf(*low, length) * (1 - fraction) + wayOf(*high, length) * fraction;
}

// The sequence ends beside the line along which the ball leaves. The run after it is aimed so that it ends on
// that line, and the ball is pushed to a point ahead of there.
void DribbleNode::planRunAfterSequence(const Sequence& sequence, float runFrames, float push)
{
    constexpr float kHardPass = 30, kHardPassPush = 120, kPushForEachSpeedUnit = 5;
    const Vector3 touchPoint = {m_touchPoint.x, 0, m_touchPoint.z};
    const auto& contact = sequence.findEvent(EventKind::ballContact)->contact;
    const PlaneHeading way = PLANE_distanceheading(wayOfTouch(*m_touchInput, sequence));
    const Vector3 start = PLANE_offset(touchPoint, -float(contact.distance), m_facing + contact.angle);
    const Vector3 end = PLANE_offset(start, way.distance, m_facing + way.heading);

    const auto [sine, cosine] = MATH_sincos(m_plan.exitHeading);
    const float offLine = sine * (touchPoint.z - end.z) - cosine * (touchPoint.x - end.x);
    const float run = std::max(runFrames * sequence.successorLink.speed, std::abs(offLine));
    const float slant =
        run > 0 ? MATH_acos(std::min(std::sqrt(run * run - offLine * offLine) / run, 1.0f)) : 0;
    m_plan.afterTouchHeading = MATCHMATH_wrapTurn(m_plan.exitHeading + (offLine > 0 ? -slant : slant));
    m_plan.afterTouchSpeed = sequence.successorLink.speed;

    if (const float excess = match().ball.horizontalSpeed - kHardPass; excess > 0)
        push = kHardPassPush + kPushForEachSpeedUnit * excess;
    m_plan.pushTarget =
        PLANE_offset(PLANE_offset(end, run, m_plan.afterTouchHeading), push, m_plan.exitHeading);
}

// The first touch of a move with two. It does not count as a kick, so that nobody's possession ends.
void DribbleNode::stopBall()
{
    BallState& ball = match().ball;
    const int kickCount = ball.kickCount;
    BALL_kickWithCurl(ball.position + Vector3{0.1f, 0, 0}, 1, m_player, kKickAtKeeper, {});
    ball.kickCount = kickCount;
    m_slide = {};
    m_stopCountdown.reset();
}

void DribbleNode::touchBall()
{
    constexpr std::uint32_t kLiftedTouch = 0x1;  // a kick flag
    constexpr std::uint32_t kTrapWithBody = 0x8; // a flag of running traps
    constexpr int kDeflectedByBody = 32;
    const Vector3 ball = match().ball.position;
    m_eventCountdown.reset();
    // A pass is counted when its receiver gains the ball, and his own kick would hide it.
    if (match().ball.kickFlags & kKickPass)
        BALL_setPossessor(*m_player, Touch::plain);
    if (m_plan.kick == DribblePlan::Kick::stop)
        BALL_reset({ball.x, 0, ball.z}, KeepHolder::yes);
    else if (m_plan.isAerial())
        BALL_kickWithCurl(m_plan.pushTarget, m_plan.nextTouchFrame, m_player, kLiftedTouch,
                          {.bounces = m_plan.kick == DribblePlan::Kick::bouncing});
    else
        pushBall();

    const bool withBody = m_touchSequence && m_touchSequence->category == kCategoryRunningTrap &&
                          m_touchSequence->flags & kTrapWithBody;
    BALL_setDeflection(withBody ? kDeflectedByBody : kDeflectedByFoot);
    if (m_callbacks.touch)
        m_callbacks.touch(*this, *m_player);
    ++m_touchCount;
    m_framesSinceTouch = 0;
    m_needsPlan = true;
    m_inAfterTouchRun = m_plan.exitSector != kStraightOn || m_plan.isAerial();
    if (m_plan.kick == DribblePlan::Kick::stop)
        m_plan.kick = DribblePlan::Kick::ground;
}

// A person may have moved the stick since the turn began. The ball, and the run after it, still follow the
// stick by up to an eighth of a turn from the planned way. A turn towards a kick doesn't: its direction is
// settled, and the ball would roll away from the player.
void DribbleNode::turnPushWithStick()
{
    constexpr float kWidestChange = 1 / 8.0f;
    if (!CONTROL_getRunDirection(m_player->controller) || AI_isTouchPlanned(*m_player) || m_jostling ||
        m_touchCount == 0 || m_plan.exitSector == kStraightOn || isFeintChosen())
        return;
    const float change =
        std::clamp(MATCHMATH_wrapTurn(m_targetFacing - m_plan.exitHeading), -kWidestChange, kWidestChange);
    const Vector3 ball = match().ball.position;
    const PlaneHeading push = PLANE_distanceheading(m_plan.pushTarget, ball);
    m_plan.pushTarget = PLANE_offset({ball.x, 0, ball.z}, push.distance, push.heading + change);
    m_plan.exitHeading = MATCHMATH_wrapTurn(m_plan.exitHeading + change);
    m_plan.afterTouchHeading = MATCHMATH_wrapTurn(m_plan.afterTouchHeading + change);
}

// A kick along the ground. The ball keeps some of its bounce, and a hard pass pops up at the first touch.
void DribbleNode::pushBall()
{
    constexpr float kLeastRise = 0.1f, kKeptStraight = 0.5f, kKeptInTurn = 0.75f, kSprintLift = 1.8f;
    constexpr float kHighestPop = 2.78971f, kSoftImpact = 8, kPopForEachSpeedUnit = 0.33f;
    constexpr float kMoving = 3, kFromTheSide = 1 / 12.0f, kTrapAfterBounce = 16;
    turnPushWithStick();
    BallState& ball = match().ball;
    const Vector3 velocity = ball.velocity;
    const float speed = ball.horizontalSpeed, heading = ball.heading;
    BALL_kickToTarget(m_plan.pushTarget, m_plan.nextTouchFrame, m_player, 0);

    const bool straight = m_plan.exitSector == kStraightOn || m_plan.exitSector == kAboutTurn;
    float rise =
        std::abs(velocity.y) > kLeastRise ? velocity.y * (straight ? kKeptStraight : kKeptInTurn) : 0;
    if (ball.position.y < kOnGround && std::exchange(m_plan.sprintLift, false))
        rise += kSprintLift;
    if (m_touchCount == 0)
    {
        const float ownSpeed = PLAYER_getSpeed(*m_player);
        const float impact = VEC3_distance(velocity, MATCHMATH_fromHeading(m_facing, ownSpeed));
        float pop = std::min(kHighestPop, kPopForEachSpeedUnit * (impact - kSoftImpact));
        if (speed > kMoving && ownSpeed > kMoving &&
            MATCHMATH_absWrapTurn(heading - m_plan.exitHeading) > kFromTheSide)
            pop += 1 - float(m_touchLevel) / kBestGrade;
        if (std::abs(rise) < pop)
            rise = pop;
    }
    const int flightFrames = ball.landingFrame;
    if (std::abs(rise) > kLeastRise)
        BALL_launch({ball.velocity.x, rise, ball.velocity.z}, 0, 0, kLaunchFrames, m_facing);

    if (m_trapSequence && m_trapCountdown.value_or(1) > 0 && ball.position.y > kTrapAfterBounce)
        m_trapCountdown = float((ball.landingFrame >= 0 ? ball.landingFrame : flightFrames) -
                                m_trapSequence->findEvent(EventKind::ballContact)->frame + 1);
}

} // namespace Animation
