/*
 * Steers a receiver to the ball frame by frame. Each update() estimates the earliest meeting,
 * replaces it by a later one if the ball is in the air, lets steer() set speed, speed cap and
 * turn, moves the player one step and then asks whether a trap would fit from there. Once a trap
 * is chosen, steering stops and the node reports no time left; makeSuccessor() builds the trap
 * from the follow-up and the stored ball height. The meeting is when the trap starts, so the ball
 * is looked up later, by the trap's contact frame.
 */
#include "match/body/marking_node.h"

#include "ai/player/receive/receive_plan.h"
#include "anim/node/move_plan.h"
#include "anim/node/node_record.h"
#include "match/ball/predict.h"
#include "match/body/dribble_tables.h"
#include "match/core/actors.h"

namespace Animation
{

static constexpr float kMarkingAcceleration = 0.4f;
static constexpr float kHighestRunningTrap = 61.6f;
static constexpr float kAtMeetingPoint = 32; // nearer than this, the player only slows down

MarkingNode::MarkingNode(const MatchPlayer& player, float speed, float phase, float notBefore)
    : AnimNode(kKind), m_group(*ANIM_getDribbleTables().markingGroup),
      m_contact(*AI_blendMoveNode(*ANIM_getDribbleTables().runningTraps, 0, 0)), m_player(player),
      m_speed(speed), m_phase(phase), m_notBefore(notBefore), m_poseSpeed(speed)
{
}

void MarkingNode::setSpeedLimit(float speed)
{
    // The cap itself is not touched here; it comes under the new limit in the next steering step.
    m_speedLimit = std::min(speed, MOVEGROUP_getTopSpeed(m_group, 0));
}

void MarkingNode::start(Vector3 position, float facing)
{
    m_position = position;
    m_facing = m_bodyFacing = facing;
    // Speed, phase, cap and `m_notBefore` are kept. As the elapsed time returns to zero,
    // `m_notBefore` counts from this start.
    m_lookOffset = m_elapsed = m_trapHeight = 0;
    m_meetTime = kEndless;
    m_meetPoint = {};
    m_followUp = nullptr;
    m_shown.start(facing, facing);
}

float MarkingNode::turnTowards(Vector3 point) const
{
    return MATCHMATH_wrapTurn(MATCHMATH_heading(m_position, point) - m_facing);
}

// Returns the frames needed for the distance while the speed changes to the cap.
float MarkingNode::rampTime(float speed, float distance) const
{
    // From speed 4 to a cap of 8 the ramp takes 10 frames and covers 60 units, so a distance of
    // 100 needs 10 + 40 / 8 = 15 frames. A distance of 11.25 ends within the ramp, and the square
    // root gives 2.5 frames.
    const float acceleration = m_speedCap >= speed ? kMarkingAcceleration : -kMarkingAcceleration;
    const float rampFrames = (m_speedCap - speed) / acceleration;
    const float rampDistance = (speed + m_speedCap) * rampFrames / 2;
    if (rampDistance > distance)
        return (std::sqrt(std::max(speed * speed + 2 * acceleration * distance, 0.0f)) - speed) /
               acceleration;
    return distance > rampDistance ? rampFrames + (distance - rampDistance) / m_speedCap : rampFrames;
}

float MarkingNode::timeToReach(const Meeting& meeting) const
{
    // The turn is counted in full before the run, and the ground covered while turning is ignored.
    // The speed does change meanwhile: 10 frames of turning bring it up to 4 nearer to the cap.
    const float turnFrames = MATCHMATH_absWrapTurn(meeting.heading - m_facing) / ANIM_turnRate(m_speed);
    const float change = kMarkingAcceleration * turnFrames;
    return turnFrames +
           rampTime(m_speed + std::clamp(m_speedCap - m_speed, -change, change), meeting.distance);
}

// Returns the radius of the circle that leaves the player along his run and passes through the meeting point.
// Only turns to the left count; for the others it is endless.
float MarkingNode::turnCircleRadius(const Meeting& meeting) const
{
    constexpr float kStraightAhead = 0.01f;
    const float turn = MATCHMATH_wrapTurn(meeting.heading - m_facing);
    // The distance is a chord of the circle, and the turn is the angle between chord and run. At
    // 1/12 of a turn the sine is 0.5, so the radius equals the distance.
    return turn < kStraightAhead ? kEndless : meeting.distance / (2 * MATH_sin(turn));
}

MarkingNode::Meeting MarkingNode::predictMeeting(float time) const
{
    const Vector3 point = BALL_predictPosition(int(m_contact.frame + time), Extend::yes);
    const auto [distance, heading] = PLANE_distanceheading(point, m_position);
    // The trap reaches the ball from some way off, so that reach is taken off the distance; a ball
    // within it leaves 0.
    return {time, std::max(distance - m_contact.contact.distance, 0.0f), heading, point};
}

// Iterates towards the time that it takes to reach where the ball will be at that time.
MarkingNode::Meeting MarkingNode::findEarliestMeeting() const
{
    constexpr int kMostRounds = 20;
    constexpr float kSettled = 2, kLargestStep = 5;
    Meeting meeting = {};
    for (int round = 0; round < kMostRounds; ++round)
    {
        meeting = predictMeeting(meeting.time);
        const float error = timeToReach(meeting) - meeting.time;
        if (std::abs(error) < kSettled)
            break;
        // Only a quarter of the error is taken, and at most 5 frames, so that the estimate does
        // not swing to and fro: an error of 12 moves it by 3. If it never settles, the last
        // estimate stands, at no more than 100 frames.
        meeting.time += std::clamp(error / 4, -kLargestStep, kLargestStep);
    }
    return meeting;
}

// For a loose ball in the air, returns the first meeting from this time on at which it is low enough for a
// trap. A ball that flies away from the player is left until it has bounced.
std::optional<MarkingNode::Meeting> MarkingNode::findAerialMeeting(float time)
{
    constexpr float kLowestFlight = 16, kFlyingAway = 1 / 24.0f;
    const BallState& ball = match().ball;
    if (ball.possessor || BALL_getMaxHeight() < kLowestFlight)
        return {};
    // Counts frames of the ball's path, which run ahead of the trap's start by the contact frame;
    // the return subtracts it again.
    int frame = m_contact.frame + int(time);
    for (; frame < BallPath::kFrames; ++frame)
    {
        const BallForecast then = BALL_predictPositionEx(frame, Extend::yes);
        if (!then.known || then.flags & kPathRolling)
            break;
        // Flying away means that the path point lies within 15 degrees of the ball's present
        // heading as seen by the player, before a bounce. This also pushes `m_notBefore` back, so
        // chooseTrap() will not trap the ball too early.
        if (MATCHMATH_absWrapTurn(ball.heading - MATCHMATH_heading(m_position, then.position)) <
                kFlyingAway &&
            BALL_countBouncesBefore(frame) < 1)
            m_notBefore = std::max(m_notBefore, float(frame) + m_elapsed);
        else if (then.position.y <= kHighestRunningTrap)
            break;
    }
    return predictMeeting(float(frame - m_contact.frame));
}

void MarkingNode::setSpeedCap(float speed)
{
    // The floor of 1 keeps rampTime() from dividing by zero.
    m_speedCap = speed < 1 ? 1 : std::min(speed, m_speedLimit);
}

static float speedNeededFor(float distance, float time)
{
    return distance / std::max(time, 0.01f);
}

// The player has time to spare: he slows down to arrive with the ball.
void MarkingNode::pursue(const Meeting& meeting, Vector3 point)
{
    constexpr float kSlowing = 0.9f, kLeastSpeed = 0.5f, kOverhead = 76;
    // The cap falls by a tenth per frame, but not below the speed that still gets him there in
    // time: at speed 8 with 60 units to go in 10 frames it becomes 7.2, while 6 would suffice. The
    // speed follows it in move().
    setSpeedCap(
        std::max(std::min(m_speed, m_speedCap) * kSlowing, speedNeededFor(meeting.distance, meeting.time)));
    // With the ball still high above him he stops, rather than creep out from under it.
    const bool underBall =
        MATCHMATH_planarDistance(m_position, point) < kAtMeetingPoint && point.y > kOverhead;
    m_speed = underBall ? 0 : std::max(m_speed, kLeastSpeed);
}

// The player runs as fast as the curve to the meeting point allows.
void MarkingNode::pace(const Meeting& meeting)
{
    constexpr float kQuickening = 1.1111112f;
    // At this turn rate a full circle takes 1 / rate frames, and speed times that is its
    // circumference. If the circle is wider than the one through the meeting point, he would miss
    // the point and has to slow down.
    const float turningRadius = m_speed / (kRadiansPerTurn * ANIM_turnRate(m_speed));
    m_speed += turningRadius > turnCircleRadius(meeting) ? -kMarkingAcceleration : kMarkingAcceleration;
    const float quicker = m_speedCap * kQuickening, needed = speedNeededFor(meeting.distance, meeting.time);
    // Far away the cap rises freely, at about the rate at which pursue() lowers it. Close by, it
    // goes no higher than the speed needed to arrive on time.
    setSpeedCap(meeting.distance < kAtMeetingPoint ? std::min(quicker, needed) : std::max(quicker, needed));
}

// Changes speed and speed cap, and returns the wanted turn.
float MarkingNode::steer(const Meeting& meeting, bool waitsForAerialBall)
{
    constexpr float kSharpTurn = 0.2f, kSlowBall = 5, kBallBeside = 0.1388889f, kBallNear = 48;
    constexpr float kCapGainInTurn = 0.9f, kMeetingSoon = 50;
    const BallState& ball = match().ball;
    const float turn = MATCHMATH_wrapTurn(meeting.heading - m_facing);
    // Running on would make him circle the ball: it is slow and far off his line, or near and more
    // than 50 degrees to the side. He brakes and turns to where a trap started now would meet it,
    // while the cap recovers for the run afterwards.
    if ((std::abs(turn) > kSharpTurn && ball.horizontalSpeed < kSlowBall) ||
        (std::abs(turnTowards(ball.position)) > kBallBeside &&
         MATCHMATH_planarDistance(m_position, ball.position) < kBallNear))
    {
        m_speed -= kMarkingAcceleration;
        m_speedCap = std::min(m_speedCap + kCapGainInTurn, m_speedLimit);
        return turnTowards(BALL_predictPosition(m_contact.frame, Extend::yes));
    }
    if (waitsForAerialBall)
        pursue(meeting, meeting.point);
    else if (meeting.time < kMeetingSoon && meeting.time + m_elapsed < m_notBefore)
    {
        // The meeting comes before a trap is allowed, so he heads for where the ball will be when
        // the wait is over.
        const Vector3 later = BALL_predictPosition(int(m_notBefore - m_elapsed), Extend::yes);
        pursue(meeting, later);
        return turnTowards(later);
    }
    else
        pace(meeting);
    return turn;
}

void MarkingNode::faceBall()
{
    constexpr float kLookRate = 0.03f, kWidestLook = 7 / 18.0f;
    const float wanted = turnTowards(match().ball.position),
                change = MATCHMATH_wrapTurn(wanted - m_lookOffset);
    // A ball at 0.2 to the side takes seven frames to face. The shorter way may lead through his
    // back; the clamp then holds the body at 140 degrees.
    m_lookOffset = std::abs(change) <= kLookRate ? wanted : m_lookOffset + std::copysign(kLookRate, change);
    m_lookOffset = std::clamp(m_lookOffset, -kWidestLook, kWidestLook);
    m_bodyFacing = MATCHMATH_wrapTurn(m_facing + m_lookOffset);
}

void MarkingNode::move(float turn)
{
    // Speed and direction are settled before the step, and the look offset is measured from the
    // new direction.
    m_speed = std::max(std::min(m_speed, m_speedCap), 0.0f);
    m_facing = MATCHMATH_wrapTurn(m_facing + turn);
    faceBall();
    m_position = PLANE_offset(m_position, m_speed, m_facing);
}

// Returns the trap that would meet the ball if it started now, or null.
const BankItem* MarkingNode::chooseTrap()
{
    constexpr float kAhead = 0.1f, kRunning = 2, kGapOnTheRun = 16, kGapOtherwise = 32,
                    kCloseAhead = 1 / 12.0f;
    const Vector3 ball = BALL_predictPosition(m_contact.frame, Extend::yes);
    if (m_elapsed < m_notBefore || ball.y >= kHighestRunningTrap)
        return nullptr;
    const float reach = m_contact.contact.distance, angle = std::abs(turnTowards(ball));
    // Measures from the spot where the trap's contact would be to where the ball will be at that
    // moment. A running player with the ball ahead must hit it more closely.
    const float gap =
        MATCHMATH_planarDistance(PLANE_offset(m_position, reach, m_facing + m_contact.contact.angle), ball);
    const BankItem* trap = nullptr;
    if (gap < (angle < kAhead && m_speed > kRunning ? kGapOnTheRun : kGapOtherwise))
        trap = ANIM_getDribbleTables().runningTraps;
    else if (MATCHMATH_planarDistance(m_position, ball) < reach && angle < kCloseAhead)
        trap = ANIM_getDribbleTables().closeFootTrap;
    if (trap)
        m_trapHeight = ball.y;
    return trap;
}

void MarkingNode::update(float frames)
{
    constexpr float kSprintAcceleration = 0.8f;
    m_elapsed += frames;
    if (AI_isReceiverSprinting(*m_player))
        ACTOR_of(*m_player).setAcceleration(kSprintAcceleration);
    if (!m_followUp)
    {
        // The order matters: findAerialMeeting() may raise `m_notBefore`, which steer() and
        // chooseTrap() read.
        const Meeting earliest = findEarliestMeeting();
        const std::optional<Meeting> aerial = findAerialMeeting(earliest.time);
        const Meeting meeting = aerial.value_or(earliest);
        m_meetTime = meeting.time;
        m_meetPoint = meeting.point;

        const float rate = ANIM_turnRate(m_speed);
        // He waits only if he would be there before the ball; otherwise he runs as for a ball on
        // the ground. The turn comes back unlimited and is clamped below to the rate at the old
        // speed.
        const float turn = steer(meeting, aerial && timeToReach(meeting) < meeting.time);
        move(std::clamp(turn, -rate, rate));
        if (!AI_isDangerousBall(*m_player, m_position, m_facing))
            m_followUp = chooseTrap();
    }
    m_phase += 1 / MOVEGROUP_getCycleLength(m_group, MATCHMATH_wrapTurn(m_bodyFacing - m_facing), m_speed);
    // At most 0.8 per frame, so when the speed drops from 8 to 0 at once, the legs slow down over
    // ten frames.
    m_poseSpeed += std::clamp(m_speed - m_poseSpeed, -2 * kMarkingAcceleration, 2 * kMarkingAcceleration);
    m_shown.follow(m_bodyFacing, m_facing, m_speed, frames);
}

NodeRef<> MarkingNode::makeSuccessor() const
{
    if (m_followUp && m_followUp->type == ItemType::list)
        return ANIM_allocNode<SpeedBlendNode>(*m_followUp, m_trapHeight, 0.0f);
    if (m_followUp)
        return ANIM_allocNode<SequenceInstance>(static_cast<const Sequence&>(*m_followUp));
    // Without a trap the run goes on in the same stride; the phase has grown unwrapped until here.
    return ANIM_allocNode<MoveGroupNode>(
        m_group, Stride{MATCHMATH_wrapTurn(m_bodyFacing - m_facing), m_speed, ANIM_wrapPhase(m_phase)});
}

float MarkingNode::getBlendOutTime() const
{
    if (!m_followUp)
        return 0;
    // Must pick the clip by the same height as makeSuccessor(), so that the overlap belongs to the
    // trap that is played.
    const Sequence* trap = m_followUp->type == ItemType::list
                               ? ANIM_chooseClipSet(*m_followUp, m_trapHeight, 0).set->first
                               : static_cast<const Sequence*>(m_followUp);
    return trap->segments.back().overlap;
}

void MarkingNode::evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const
{
    // Takes the smoothed speed and the shown angles, not those of the movement. writeRecord()
    // stores the same five values; change both together.
    MOVEGROUP_evaluateRecord({m_group.id, m_poseSpeed, m_phase, m_shown.facing(), m_shown.direction()}, pose,
                             handles, withTracks);
}

void MarkingNode::writeRecord(RecordWriter& records) const
{
    records.write(MoveGroupRecord{m_group.id, m_poseSpeed, m_phase, m_shown.facing(), m_shown.direction()});
}

void MarkingNode::addTo(StateHash& hash) const
{
    AnimNode::addTo(hash);
    // The follow-up goes in by its id, since an address can differ between runs; all ones mean
    // that none is chosen.
    hash.add(m_followUp ? m_followUp->id : ~0u, m_player, m_speed, m_phase, m_speedCap, m_speedLimit,
             m_bodyFacing, m_lookOffset, m_elapsed, m_notBefore, m_meetTime, m_trapHeight, m_meetPoint,
             m_shown, m_poseSpeed);
}

} // namespace Animation
