// The dribble node's work in each frame: running after the ball, choosing the next touch and starting it.

#include "ai/player/defence/organic.h"
#include "ai/player/receive/control_move.h"
#include "ai/player/receive/receive_plan.h"
#include "anim/actor/locomotion_tables.h"
#include "match/ball/predict.h"
#include "match/body/ball_control_moves.h"
#include "match/body/dribble_node.h"
#include "match/control/stick.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"

namespace Animation
{

// Every sequence that the node chooses has a ball contact.
static const SequenceEvent& ballContactOf(const Sequence& sequence)
{
    return *sequence.findEvent(EventKind::ballContact);
}

static bool isSlideTooFast(Vector3 slide)
{
    constexpr float kFastestSlide = 5.5f;
    return std::abs(slide.x) >= kFastestSlide || std::abs(slide.z) >= kFastestSlide;
}

// Returns whether the ball will be no farther from this point at the contact than the move carries the foot.
static bool isWithinContactDistance(Vector3 position, const SequenceEvent& contact)
{
    return MATCHMATH_planarDistance(position, BALL_predictPosition(contact.frame, Extend::yes)) <=
           contact.contact.distance;
}

// Returns whether the ball will be on the ground when a move that starts now meets it.
bool DribbleNode::meetsBallOnGround(const Sequence& move)
{
    return BALL_predictPosition(ballContactOf(move).frame, Extend::yes).y < kOnGround;
}

static bool hasRunOut(const std::optional<float>& countdown)
{
    return countdown && *countdown <= 0;
}

void DribbleNode::update(float frames)
{
    if (&ACTOR_of(*m_player).currentNode() != this)
        return fadeOut(frames);
    if (AI_wasKickedByAnother(*m_player))
        return;
    countDown(frames);
    if (hasRunOut(m_trapCountdown))
        startTrap();
    if (isHeldByStop())
        leaveStop();
    if (!m_run && (!m_touchInput || m_touchInput->getTimeLeft() < frames))
        returnToRun();
    if (m_run)
        updateRun(frames);
    else if (m_touchInput)
        updateTouchSequence(frames);
    if (hasRunOut(m_stopCountdown))
        stopBall();
    if (hasRunOut(m_eventCountdown))
        touchBall();
}

// A node that has been replaced only lends its pose to the cross-fade. It must not play the ball any more.
void DribbleNode::fadeOut(float frames)
{
    if (m_run)
    {
        m_phase = ANIM_wrapPhase(m_phase + frames / MOVEGROUP_getCycleLength(*m_group, 0, m_speed));
        m_run->setPhase(m_phase);
    }
    m_blend.update(frames);
}

void DribbleNode::countDown(float frames)
{
    m_time += frames;
    --m_countdown;
    ++m_framesSinceTouch;
    for (std::optional<float>* countdown : {&m_eventCountdown, &m_stopCountdown, &m_trapCountdown})
        if (*countdown)
            --**countdown;
}

// Starts the trap that brings a ball to rest after a standing first touch.
void DribbleNode::startTrap()
{
    constexpr float kFade = 4;
    m_trapCountdown.reset();
    if (!playTouch(ANIM_allocNode<SequenceInstance>(*m_trapSequence), m_facing, kFade))
        return;
    const SequenceEvent& contact = ballContactOf(*m_trapSequence);
    m_slide = slideOnto(contact);
    m_plan.kick = DribblePlan::Kick::stop;
    m_eventCountdown = contact.frame;
    m_touchSequence = m_trapSequence;
    m_minimumSpeed = 0;
}

void DribbleNode::returnToRun()
{
    if (!m_touchInput)
    {
        playRun(0, 0); // the node pool was empty when the node was made
        return;
    }
    const ItemLink& link = (m_touchSequence ? *m_touchSequence : m_touchInput->getSequence()).successorLink;
    m_speed = link.speed;
    m_phase = link.phase;
    playRun(link.way, m_touchInput->getBlendOutTime());
}

// Returns whether a person pushes the stick and the player may run.
bool DribbleNode::isSteered() const
{
    return m_targetSpeed > 0 && CONTROL_getRunDirection(m_player->controller);
}

// Returns whether the playing move only brings player and ball to rest, although a person steers on. A first
// touch must still be made, and a ball in the air be stopped. The move is faded in first, or the legs would
// jump from the mixed pose into its own.
bool DribbleNode::isHeldByStop() const
{
    const bool mustTouch = m_eventCountdown && m_plan.kick != DribblePlan::Kick::stop;
    return m_touchInput && !m_blend.secondary() && m_touchSequence &&
           m_touchSequence->successorLink.speed <= 0 && !mustTouch && match().ball.position.y < kOnGround &&
           isSteered();
}

void DribbleNode::leaveStop()
{
    constexpr float kFade = 6;
    m_speed = m_touchInput->getSpeed();
    m_touchSequence = m_trapSequence = nullptr;
    m_plan.kick = DribblePlan::Kick::ground;
    m_eventCountdown.reset();
    m_trapCountdown.reset();
    m_countdown = 0;
    playRun(0, kFade);
}

// Returns whether the wanted direction needs a move of its own, and not only a push to the side.
bool DribbleNode::wantsToTurn() const
{
    return ANIM_directionSector(MATCHMATH_wrapTurn(m_targetFacing - m_facing)) != kStraightOn;
}

// Returns whether a person steers so far aside that the player must turn with a ball on the ground.
bool DribbleNode::isTurnedByPerson() const
{
    return isSteered() && !m_jostling && !m_highBall && wantsToTurn();
}

// A turn that a person asks for doesn't wait for the planned touch: the player runs up to the ball and turns
// as soon as a move reaches it. The computer's players don't hurry, because they would be too hard to tackle.
bool DribbleNode::hurriesToTurn() const
{
    constexpr int kFramesBetweenTouches = 12;
    return m_touchCount > 0 && m_framesSinceTouch >= kFramesBetweenTouches && isTurnedByPerson();
}

// Returns whether a person has asked for a kick. The player then runs straight up to the ball, and doesn't
// push it out of his reach once more.
static bool isPersonsKickNext(const MatchPlayer& player)
{
    return player.controller && AI_isTouchPlanned(player);
}

void DribbleNode::updateRun(float frames)
{
    advanceRun();
    if (m_needsPlan)
        planTouch();
    updateClass();

    const BallState& ball = match().ball;
    const Reach reach = reachOf(m_class, m_highBall);
    const float ballDistance = MATCHMATH_planarDistance(m_position, ball.position);
    const bool catchesUp =
        ballDistance < reach.near && ball.horizontalSpeed < m_speed && ball.position.y < kOnGround;
    if (catchesUp || hurriesToTurn() || isPersonsKickNext(*m_player))
        m_countdown = std::min(m_countdown, 0);
    TouchChoice choice;
    // A player who has stopped the ball leaves it alone until he is asked to run again.
    const bool rests = chaseSpeed() <= 0 && ball.horizontalSpeed <= 0;
    if (!m_eventCountdown && m_countdown <= 0 && !rests)
        choice = chooseTouch(ballDistance, reach);

    m_run->setPosition(m_position);
    m_run->setMoveDirection(m_facing);
    m_run->setNodeFacing(m_facing);
    m_run->setSpeed(m_speed);
    m_run->setPhase(m_phase);
    m_blend.update(frames);

    choice.decided |= chooseSlowToStand(ballDistance < reach.near);
    if (choice.decided)
        startTouch(choice);
}

float DribbleNode::getCatchUpSpeed() const
{
    // A pushed ball is as fast as a sprinter, who would reach it only when it slows down. For these few steps
    // he may therefore run a little faster than he can sprint.
    constexpr float kFasterThanBall = 1.5f, kShareOfSprint = 1.1f;
    return std::min(match().ball.horizontalSpeed + kFasterThanBall,
                    PLAYER_getSprintSpeed(*m_player) * kShareOfSprint);
}

// Returns the speed at which the player wants to run after the ball.
float DribbleNode::chaseSpeed() const
{
    constexpr float kCloseBehind = 40;
    constexpr float kClosingRate = 0.1f; // share of the way to the ball in a frame
    const BallState& ball = match().ball;
    const float usual = std::max(m_targetSpeed, m_minimumSpeed);
    const float distance = MATCHMATH_planarDistance(m_position, ball.position);
    // Whoever waits for a bouncing ball to come down before he turns would run through it.
    if (isTurnedByPerson() && ball.position.y >= kOnGround && distance < kCloseBehind)
        return std::min(usual, ball.horizontalSpeed);
    const float speed = hurriesToTurn() ? std::max(usual, getCatchUpSpeed()) : usual;
    // Whoever is to kick a slow ball slows down on his way to it. At full pace he would run past it again and
    // again, and no kicking move would fit.
    return isPersonsKickNext(*m_player) ? std::min(speed, ball.horizontalSpeed + kClosingRate * distance)
                                        : speed;
}

// Returns how far the run's phase advances in this frame. On the way to a touch the steps are a little
// quicker or slower than usual, so that a foot is at the ball then. The push never waits for the foot, or the
// ball would stay so close to the dribbler that he could hardly be tackled.
float DribbleNode::phaseStep(float stride) const
{
    constexpr float kFootAtBall = 0.42f; // the other foot is there half a cycle later
    constexpr float kLargestChange = 0.4f;
    const float usual = 1 / MOVEGROUP_getCycleLength(*m_group, 0, stride);
    if (!m_touchFound)
        return usual;
    const float cyclesLeft = usual * std::max(float(m_touchFrames) - m_time, 1.0f);
    const float miss = MATCHMATH_wrapTurn(2 * (kFootAtBall - m_phase - cyclesLeft)) / 2;
    return usual * (1 + std::clamp(miss / cyclesLeft, -kLargestChange, kLargestChange));
}

// The player faces the ball and runs at it, except on his way back to its line after a turn. A ball at his
// feet or above him doesn't turn him round: he runs on.
void DribbleNode::advanceRun()
{
    constexpr float kAtHisFeet = 10, kTurnRate = 1 / 24.0f;
    const PlaneHeading ball = PLANE_distanceheading(match().ball.position, m_position);
    if (ball.distance > kAtHisFeet)
        m_facing = MATCHMATH_wrapTurn(
            m_facing + std::clamp(MATCHMATH_wrapTurn(ball.heading - m_facing), -kTurnRate, kTurnRate));
    float heading = ball.distance > kAtHisFeet ? ball.heading : m_facing, stride;
    // Back to the ball's line he keeps the pace in which the touch has ended. A person's player speeds up at
    // once, unless he has to meet a ball that bounces.
    const bool keepsPace = m_inAfterTouchRun && (m_plan.isAerial() || !m_player->controller);
    if (m_inAfterTouchRun)
    {
        heading = m_plan.afterTouchHeading;
        m_inAfterTouchRun = m_countdown > 0;
        m_needsPlan |= !m_inAfterTouchRun;
    }
    if (keepsPace)
        stride = m_speed = m_plan.afterTouchSpeed;
    else
    {
        const float change = std::clamp(chaseSpeed() - m_speed, -kAcceleration, kAcceleration);
        stride = m_speed + change / 2;
        m_speed += change;
    }
    m_phase = ANIM_wrapPhase(m_phase + phaseStep(stride));
    m_position = PLANE_offset(m_position, stride, heading);
}

// The class follows the target speed, but by at most one step from the present speed's class.
void DribbleNode::updateClass()
{
    m_class = ANIM_speedClass(m_jostling, m_targetSpeed);
    if (m_jostling)
        return;
    const int now = int(ANIM_speedClass(false, m_speed));
    const bool capped = m_plan.isAerial() && m_countdown >= 0;
    const DribbleClass cap =
        capped ? ANIM_speedClass(false, m_plan.afterTouchSpeed) : DribbleClass::sprinting;
    m_class = DribbleClass(int(m_class) < now - 1 ? now - 1 : std::min({int(m_class), now + 1, int(cap)}));
}

DribbleNode::TouchChoice DribbleNode::chooseTouch(float ballDistance, const Reach& reach)
{
    constexpr float kWidestPush = 1 / 16.0f, kBouncing = 16, kTurnMargin = 6, kBodyHeight = 96;
    m_touchSequence = nullptr;
    const float turn = MATCHMATH_wrapTurn(m_targetFacing - m_facing);
    // A push would send the ball half a second's run the old way. A person never wants that. The computer's
    // players turn at once only after a first touch, which leaves the ball at the edge of this distance.
    const bool turnsAtOnce = isTurnedByPerson() || (m_touchCount == 1 && wantsToTurn());
    // No foot reaches a ball above the player's head: he waits until it comes down.
    const bool pushes = ballDistance < reach.near && match().ball.position.y < kBodyHeight && !turnsAtOnce &&
                        !isPersonsKickNext(*m_player);
    TouchChoice choice = {.decided = pushes, .framesToPush = pushes ? 0 : reach.lookAhead};
    if (pushes)
    {
        const float pushTurn = std::clamp(turn, -kWidestPush, kWidestPush);
        m_plan.exitHeading = MATCHMATH_wrapTurn(m_facing + pushTurn);
        m_plan.exitSector = kStraightOn; // also for the widest push, which lies on the sector's edge
    }
    if (m_request.active)
        takeRequestedMove(choice);

    const bool bounces =
        ANIM_speedClass(m_jostling, m_speed) == DribbleClass::running && BALL_getMaxHeight() > kBouncing;
    const bool needsSequence = m_highBall || bounces || wantsToTurn();
    // Whoever has only just stopped sprinting is still as fast, and reaches as far for the turn.
    const Reach turnReach =
        hurriesToTurn() ? reachOf(std::max(m_class, ANIM_speedClass(false, m_speed)), false) : reach;
    const Vector3 ahead = BALL_predictPosition(turnReach.lookAhead, Extend::yes);
    // A person's turn only needs the ball on the ground when it meets it, and so may begin under a bounce.
    if (!pushes && needsSequence && (ahead.y < kOnGround || isTurnedByPerson()) &&
        MATCHMATH_planarDistance(m_position, ahead) <= turnReach.far + kTurnMargin)
        chooseTurn(turn, choice);
    return choice;
}

// Makes the defender play his part of the feint, slid to where it fits the dribbler's.
static void startDefenderReaction(MatchPlayer& dribbler, const Feint& feint, MatchPlayer& defender)
{
    constexpr float kFade = 8;
    VORNActor& actor = ACTOR_of(defender);
    if (defender.task != Task::organicDefence || actor.isPlayingSequence())
        return;
    AI_scheduleFeintCue(feint, dribbler, defender, actor.getFacing());
    AI_organicDefenceReact(defender, *feint.partner, dribbler, PLAYER_getFacing(dribbler) + feint.partnerTurn,
                           kFade, false);
    const Vector3 way = ANIM_getOpponentSpot(dribbler, feint) - actor.getPosition();
    actor.setPositionCorrection(way.x, way.z, float(feint.partnerExitFrame));
}

// Returns the change of direction that a trick aims at. Straight ahead, the slightest deviation decides to
// which side the player cuts. Beside a touch line a person's player then cuts inwards, to keep the ball in
// play.
static float keepTrickOnPitch(const MatchPlayer& player, float turn)
{
    constexpr float kStraight = 1 / 16.0f, kBesideLine = 200, kSlightest = 1 / 360.0f;
    const Vector3 position = PLAYER_getPosition(player);
    if (!player.controller || std::abs(turn) > kStraight ||
        match().pitch.halfWidth - std::abs(position.x) > kBesideLine)
        return turn;
    const float inwards = MATCHMATH_wrapTurn(std::copysign(0.25f, -position.x) - PLAYER_getFacing(player));
    return std::copysign(std::max(std::abs(turn), kSlightest), inwards);
}

// Takes the requested move if it can reach the ball now. Otherwise the request waits for a later frame.
void DribbleNode::takeRequestedMove(TouchChoice& choice)
{
    MatchPlayer& player = *m_player;
    BallControlChoice chosen;
    if (m_request.choicePending)
    {
        const float wanted =
            m_request.useController && player.controller
                ? CONTROL_getRunDirection(player.controller).value_or(PLAYER_getFacing(player))
                : m_request.wanted;
        const float turn = keepTrickOnPitch(player, MATCHMATH_wrapTurn(wanted - m_request.reference));
        chosen = ANIM_chooseBallControlMove(player, turn, true, m_request.kind);
        m_request.move = chosen.feint ? chosen.feint->sequence : ANIM_fakeCutGroup(player, turn);
    }
    if (!m_request.move || m_jostling || isSlideTooFast(slideOnto(ballContactOf(*m_request.move))))
        return;
    if (meetsBallOnGround(*m_request.move))
    {
        choice.decided = true;
        choice.requested = m_touchSequence = m_request.move;
        const float direction = ANIM_getExitDirection(*m_touchSequence);
        m_plan.exitHeading = MATCHMATH_wrapTurn(m_facing + direction);
        m_plan.exitSector = ANIM_directionSector(direction);
    }
    if (chosen.opponent)
        startDefenderReaction(player, *chosen.feint, *chosen.opponent);
    m_request.choicePending = false;
}

static const Sequence* skilledVariantOf(const Sequence* turn)
{
    for (const auto& [plain, skilled] : ANIM_getDribbleTables().halfTurns)
        if (turn && turn == plain && skilled)
            return skilled;
    return turn;
}

// Returns the move with which a standing player takes a ball at his feet to the side or behind him, or null
// if he runs, if the ball is too far away, or if nobody steers him. The other turns are made for a run.
const Sequence* DribbleNode::findTurnFromStand(float turn) const
{
    constexpr float kFastestStep = 4; // towards the ball, in units per frame
    if (!isTurnedByPerson() || ANIM_speedClass(false, m_speed) != DribbleClass::slow)
        return nullptr;
    const Sequence* move = AI_standingGroundTrap(turn).sequence;
    const bool takesBallAlong = move && move->successorLink.speed > 0;
    return takesBallAlong && MATCHMATH_planarLength(slideOnto(ballContactOf(*move))) < kFastestStep ? move
                                                                                                    : nullptr;
}

// Returns whether a person's sprinter is in the middle of another step than that with which the turn begins.
// He finishes it first, or his standing foot would be dragged along.
bool DribbleNode::isBetweenSteps(const Sequence& turn) const
{
    constexpr float kWidestMiss = 0.2f; // of a stride, which has two steps
    const ItemLink* const entry = turn.getDefaultLink();
    return m_player->controller && m_class == DribbleClass::sprinting && entry &&
           MATCHMATH_absWrapTurn(entry->phase - m_phase) > kWidestMiss;
}

void DribbleNode::chooseTurn(float turn, TouchChoice& choice)
{
    // The sector that is played for each wanted one. A jostling player turns only by a quarter, a sprinter
    // by an eighth or about.
    constexpr int kJostlingSectors[] = {0, 0, 2, 2, 0, 6, 6, 0},
                  kSprintingSectors[] = {0, 1, 1, 4, 4, 4, 7, 7};
    constexpr int kSkillForVariant = 80;
    const int sector = ANIM_directionSector(turn);
    m_class = std::max(m_class, DribbleClass::running);
    // Whoever presses sprint together with the turn still jogs. The sprinter's turn would first carry him on.
    if (m_class == DribbleClass::sprinting && isTurnedByPerson() &&
        ANIM_speedClass(false, m_speed) != DribbleClass::sprinting)
        m_class = DribbleClass::running;
    // Only the slower run has a move that takes a bouncing ball straight on.
    if (m_class == DribbleClass::sprinting && sector == kStraightOn)
        m_class = DribbleClass::running;
    m_plan.exitSector = m_class == DribbleClass::jostling    ? kJostlingSectors[sector]
                        : m_class == DribbleClass::sprinting ? kSprintingSectors[sector]
                                                             : sector;
    if (isFeintChosen())
        return;
    m_plan.exitHeading = MATCHMATH_wrapTurn(m_facing + turn);
    if (m_class == DribbleClass::jostling && m_plan.exitSector == kStraightOn)
        return;
    choice.decided = true;
    m_touchSequence = findTurnFromStand(turn);
    if (!m_touchSequence)
        m_touchSequence = ANIM_findTrap(m_highBall, m_class, float(m_plan.exitSector) / 8, m_phase);
    if (PLAYER_getAttribute(*m_player, Attribute::ballControl) > kSkillForVariant)
        m_touchSequence = skilledVariantOf(m_touchSequence);
    if (m_touchSequence &&
        (isBetweenSteps(*m_touchSequence) || (isTurnedByPerson() && !meetsBallOnGround(*m_touchSequence))))
    {
        m_touchSequence = nullptr;
        choice.decided = false;
    }
}

// Chooses the move that stops the ball, if a running player wants to stand and the move can reach the ball.
bool DribbleNode::chooseSlowToStand(bool ballIsNear)
{
    constexpr float kRolling = 0.1f;
    const Sequence* stop = ANIM_getDribbleTables().slowToStand;
    if (!stop || isFeintChosen() || m_class != DribbleClass::slow ||
        ANIM_speedClass(m_jostling, m_speed) != DribbleClass::running ||
        match().ball.horizontalSpeed <= kRolling)
        return false;
    const SequenceEvent& contact = ballContactOf(*stop);
    if (!(ballIsNear || isWithinContactDistance(m_position, contact)) || !meetsBallOnGround(*stop))
        return false;
    m_touchSequence = stop;
    return true;
}

// Starts what was chosen and plans its kick. A sequence that cannot reach the ball yet is chosen again later.
void DribbleNode::startTouch(const TouchChoice& choice)
{
    // In a sprint a push often comes before the feint fits. A person's feint then waits for the next touch.
    const bool feintWaits =
        m_player->controller && !choice.requested && match().state.clock.frame < m_request.deadline;
    if (!feintWaits)
        m_request.active = m_request.choicePending = false;
    if (!m_touchSequence)
    {
        m_eventCountdown = float(choice.framesToPush);
        return planNext(false);
    }
    const Sequence& sequence = *m_touchSequence;
    const SequenceEvent& contact = ballContactOf(sequence);
    m_slide = m_class == DribbleClass::sprinting && m_plan.exitSector == kStraightOn ? Vector3()
                                                                                     : slideOnto(contact);
    const bool isSlow = ANIM_speedClass(m_jostling, m_speed) == DribbleClass::slow;
    if (isSlideTooFast(m_slide) && !(isSlow && isWithinContactDistance(m_position, contact)))
        return;
    const ItemLink* entry = sequence.getDefaultLink();
    if (!playTouch(ANIM_allocNode<SequenceInstance>(sequence), m_facing, entry ? entry->blendFrames : 0))
        return;

    const SequenceEvent* second = choice.requested == &sequence
                                      ? sequence.findEventAfter(EventKind::ballContact, contact.frame)
                                      : nullptr;
    m_eventCountdown = (second ? *second : contact).frame;
    m_stopCountdown = second ? std::optional<float>(contact.frame) : std::nullopt;
    AI_setReceiveTarget(*m_player, second ? std::optional(BALL_predictPosition(contact.frame, Extend::yes))
                                          : std::nullopt);
    planNext(false);
}

void DribbleNode::updateTouchSequence(float frames)
{
    // After a running trap of a high ball with these flags, no kick may start until the move is over.
    constexpr std::uint32_t kBlocksKicks = 0x21;
    const Sequence& sequence = m_touchInput->getSequence();
    const int now = match().state.clock.frame;
    if (m_touchInput->getKind() == NodeKind::sequence && sequence.category == kCategoryRunningTrap &&
        (sequence.flags & kBlocksKicks) == kBlocksKicks && AI_getReceiveValue(*m_player) < now)
        AI_setReceiveValue(*m_player, now + int(sequence.length()));

    m_blend.update(frames);
    setPosition(m_blend.getPosition() + (m_eventCountdown ? m_slide : Vector3()));
    m_facing = m_blend.getFacing();
}

} // namespace Animation
