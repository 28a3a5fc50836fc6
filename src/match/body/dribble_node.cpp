/*
 * Animates a player who runs with the ball, by blending between a looping run from a move group
 * and single touch sequences. At most one of m_run and m_touchInput is set: playRun and playTouch
 * each install their input and clear the other. The constructors choose the first input, and start
 * then places the node and plans on from a first touch. The setters store what is wanted; changes
 * that matter to a run in progress set m_needsPlan or cross-fade to another group. Deadlines and
 * waits are measured on the match clock's frames.
 */
#include "match/body/dribble_node.h"

#include "anim/actor/locomotion_tables.h"
#include "anim/node/node_pool.h"
#include "match/core/match.h"

namespace Animation
{

static constexpr float kDribbleFadeIn = 6;

// The common base of the other two constructors. It takes over speed and phase but installs no
// input; the minimum speed is never below a jog.
DribbleNode::DribbleNode(const MatchPlayer& player, DribbleCallbacks callbacks, const ItemLink& stride)
    : AnimNode(kKind), m_player(player), m_callbacks(callbacks),
      m_group(ANIM_getDribbleTables().dribbleGroup), m_targetSpeed(stride.speed), m_speed(stride.speed),
      m_phase(stride.phase), m_minimumSpeed(std::max(stride.speed, kJogSpeed)),
      m_class(ANIM_speedClass(false, stride.speed))
{
}

DribbleNode::DribbleNode(const MatchPlayer& player, DribbleCallbacks callbacks, float speed,
                         float targetSpeed, float phase)
    : DribbleNode(player, callbacks, ItemLink{.speed = speed, .phase = phase})
{
    // The delegated constructor has set the target to the present speed, so the real target must
    // be stored after it.
    m_targetSpeed = targetSpeed;
    m_minimumSpeed = std::max(targetSpeed, kJogSpeed);
    playRun(0, kDribbleFadeIn);
}

DribbleNode::DribbleNode(const MatchPlayer& player, DribbleCallbacks callbacks, const Sequence& firstTouch,
                         NodeRef<ClipNode> input)
    : DribbleNode(player, callbacks, firstTouch.successorLink)
{
    // The caller may hand over a node for the first touch; without one, a new instance is
    // allocated.
    if (!input)
        input = ANIM_allocNode<SequenceInstance>(firstTouch);
    // With no input m_touchSequence stays unset, and start does no planning.
    if (!playTouch(std::move(input), 0, kDribbleFadeIn))
        return;
    m_touchSequence = &firstTouch;
    if (const SequenceEvent* contact = firstTouch.findEvent(EventKind::ballContact))
        m_eventCountdown = contact->frame;
}

// Sprinting is tested first, so a high ball makes no difference to it. A high ball widens the
// reach from 72 to 90 when running, but not at a slower pace.
DribbleNode::Reach DribbleNode::reachOf(DribbleClass pace, bool highBall)
{
    constexpr Reach kUsual = {.near = 25, .far = 72, .lookAhead = 6};
    constexpr Reach kBouncingBall = {.near = 25, .far = 90, .lookAhead = 10};
    constexpr Reach kSprinting = {.near = 30, .far = 120, .lookAhead = 10};
    if (pace == DribbleClass::sprinting)
        return kSprinting;
    return pace == DribbleClass::running && highBall ? kBouncingBall : kUsual;
}

void DribbleNode::setTargetSpeed(float speed)
{
    constexpr float kLeastChange = 0.001f;
    // The comparison is with the last accepted target, so small steps add up: with steps of
    // 0.0004, the third, at 0.0012, is accepted.
    if (std::abs(speed - m_targetSpeed) < kLeastChange)
        return;
    m_targetSpeed = speed;
    // A touch in progress is not replanned; the next playRun sets the flag anyway, so the new
    // target is not lost.
    m_needsPlan |= bool(m_run);
}

void DribbleNode::setTargetFacing(float heading)
{
    // This is 5 degrees. The difference is taken around the circle, so 0.99 and 0 are 0.01 apart
    // and count as unchanged.
    constexpr float kLeastChange = 1 / 72.0f;
    if (MATCHMATH_absWrapTurn(m_targetFacing - heading) < kLeastChange)
        return;
    m_targetFacing = heading;
    m_needsPlan |= bool(m_run);
}

void DribbleNode::setBlend(float blend)
{
    constexpr int kFramesBetweenChanges = 180;
    const int now = match().state.clock.frame;
    // A call is accepted 181 frames after the last accepted one at the earliest, and earlier
    // values are dropped, not remembered. An accepted call restarts the wait even if the choice
    // stays the same.
    if (now - m_blendFrame <= kFramesBetweenChanges)
        return;
    m_closeControl = blend > 0.5f;
    m_blendFrame = now;
    followMoveGroup();
}

void DribbleNode::setJostle(bool on, int side)
{
    // Both fields must be set before followMoveGroup, which chooses by them. With side 0 the usual
    // group stays, but the speed class is still the one for jostling.
    m_jostling = on;
    m_jostleSide = side;
    followMoveGroup();
    m_class = ANIM_speedClass(on, m_speed);
}

void DribbleNode::requestTurn(float reference, float wanted, bool useController, FeintId kind)
{
    constexpr int kRequestFrames = 30;
    // Replaces the whole request, so a pending one is lost and fields not named here return to
    // their defaults.
    m_request = {.active = true,
                 .choicePending = true,
                 .useController = useController,
                 .kind = kind,
                 .reference = reference,
                 .wanted = wanted,
                 .deadline = match().state.clock.frame + kRequestFrames};
}

const MoveGroup& DribbleNode::chooseMoveGroup() const
{
    const DribbleTables& tables = ANIM_getDribbleTables();
    // Jostling to one side takes precedence over close control.
    if (m_jostling && m_jostleSide != 0)
        return m_jostleSide > 0 ? *tables.jostleLeftGroup : *tables.jostleRightGroup;
    return m_closeControl ? *tables.closeControlGroup : *tables.dribbleGroup;
}

// Cross-fades the run to the group that suits now, if that is another one.
void DribbleNode::followMoveGroup()
{
    constexpr float kFade = 8;
    // While a touch plays there is no run to fade; playRun chooses the group afresh when it is
    // next called.
    if (m_run && &chooseMoveGroup() != m_group)
        playRun(0, kFade);
}

// These two return false and change nothing if the node pool was empty.
bool DribbleNode::playRun(float turn, float fadeFrames)
{
    const MoveGroup& group = chooseMoveGroup();
    // Allocated before any member changes, so that a failure leaves the node as it was. Passing on
    // the present speed and phase lets the new run continue the stride.
    NodeRef<HeldMoveGroupNode> run = ANIM_allocNode<HeldMoveGroupNode>(group, Stride{turn, m_speed, m_phase});
    if (!run)
        return false;
    m_group = &group;
    m_blend.blendTo(run, m_facing, fadeFrames);
    m_run = std::move(run);
    m_touchInput = nullptr;
    m_needsPlan = true;
    return true;
}

bool DribbleNode::playTouch(NodeRef<ClipNode> input, float facing, float fadeFrames)
{
    if (!input)
        return false;
    // The blend needs the input before the move below empties the reference.
    m_blend.blendTo(input, facing, fadeFrames);
    m_touchInput = std::move(input);
    m_run = nullptr;
    return true;
}

// Returns the shift in each frame with which a move that starts now makes this contact with the ball.
Vector3 DribbleNode::slideOnto(const SequenceEvent& contact) const
{
    // Reads m_facing, so a caller must store the new facing first. If the start is 12 units away
    // and the contact comes at frame 6, the shift is 2 a frame.
    const Vector3 way = ANIM_getContactStart(contact, m_facing) - m_position;
    // Height is ignored, and a contact at frame 0 counts as frame 1 to avoid dividing by zero.
    return Vector3{way.x, 0, way.z} / float(std::max<int>(contact.frame, 1));
}

void DribbleNode::startSequence(const Sequence& sequence, float facing, float blend)
{
    if (!playTouch(ANIM_allocNode<SequenceInstance>(sequence), facing, blend))
        return;
    m_facing = facing;
    // Without a contact there is no event to wait for. With a second contact, countdown and slide
    // keep their values. With a stop pending, the countdown covers the whole sequence. Otherwise
    // it ends at the contact, and this is the one case that sets the slide.
    const SequenceEvent* contact = sequence.findEvent(EventKind::ballContact);
    if (!contact)
        m_eventCountdown.reset();
    else if (sequence.findEventAfter(EventKind::ballContact, contact->frame))
        return;
    else if (m_stopCountdown)
        m_eventCountdown = sequence.length();
    else
    {
        m_eventCountdown = contact->frame;
        m_slide = slideOnto(*contact);
    }
}

// Builds a fresh node that continues from the dominant input's present state. The result is null
// if there is no input, if its kind is not handled or if the pool is empty, so the caller must
// check.
NodeRef<> DribbleNode::copyDominantInput() const
{
    const AnimNode* input = m_blend.getDominantNode().get();
    if (!input)
        return nullptr;
    if (const auto* run = input->as<LocomotionNode>())
        return ANIM_allocNode<MoveGroupNode>(run->getMoveGroup(),
                                             Stride{0, run->getSpeed(), run->getPhase()});
    // The cast relies on the test above: playRun and playTouch blend in either runs or clip nodes,
    // and runs have returned by now.
    const Playback playback = {input->getRate(), input->getTime(),
                               static_cast<const ClipNode*>(input)->isMirrored()};
    if (const auto* clip = input->as<SequenceInstance>())
        return ANIM_allocNode<SequenceInstance>(clip->getSequence(), playback);
    if (const auto* mix = input->as<SpeedBlendNode>())
        return ANIM_allocNode<SpeedBlendNode>(*mix->getItem(), mix->wantedSpeed(), mix->wantedDirection(),
                                              playback);
    return nullptr;
}

void DribbleNode::start(Vector3 position, float facing)
{
    m_facing = facing;
    setPosition(position);
    m_blend.setFacing(facing);
    if (m_run)
        m_run->setMoveDirection(facing);
    // Passes only after a first touch that has a ball contact; a node that began with a run is
    // finished here.
    if (!m_touchInput || !m_touchSequence || !m_eventCountdown)
        return;
    // Starting the input again turns its direction of movement with the new facing.
    m_touchInput->start(position, facing);
    // The exit direction is relative to the facing: the sector uses it as it is, the heading adds
    // the facing. Direction 0.25 with facing 0.9 gives 1.15, which wraps to 0.15.
    const float direction = ANIM_getExitDirection(*m_touchSequence);
    m_plan.exitSector = ANIM_directionSector(direction);
    m_plan.exitHeading = MATCHMATH_wrapTurn(direction + facing);
    planNext(true);
}

void DribbleNode::setPosition(Vector3 position)
{
    // The node's own copy, which slideOnto measures from, must stay equal to the blend's.
    m_position = position;
    m_blend.setPosition(position);
}

void DribbleNode::evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const
{
    m_blend.evaluatePose(pose, handles, withTracks);
}

void DribbleNode::addTo(StateHash& hash) const
{
    // Items enter the hash by id, since their addresses can differ between runs of the program; a
    // missing item counts as all bits set.
    const auto idOf = [](const BankItem* item) { return item ? item->id : ~0u; };
    AnimNode::addTo(hash);
    hash.add(m_player, m_blend, m_run, m_touchInput, idOf(m_group), m_targetSpeed, m_targetFacing,
             m_closeControl, m_jostling, m_blendFrame, m_jostleSide, m_turnLevel, m_touchLevel);
    hash.add(m_request.active, m_request.choicePending, m_request.useController, m_request.kind,
             m_request.reference, m_request.wanted, m_request.deadline, idOf(m_request.move));
    hash.add(m_speed, m_phase, m_minimumSpeed, m_class, m_inAfterTouchRun, m_needsPlan, m_touchFound, m_time,
             m_touchFrames, m_touchPoint, m_plan, m_highBall, idOf(m_touchSequence), idOf(m_trapSequence),
             m_slide, m_countdown, m_eventCountdown, m_stopCountdown, m_trapCountdown, m_touchCount,
             m_framesSinceTouch);
}

} // namespace Animation
