#include "anim/actor/player_actor.h"

#include "anim/actor/locomotion_tables.h"
#include "anim/match_animation.h"
#include "anim/node/targeted_move_node.h"
#include "geom2d/geometry.h"
#include "system/random.h"

namespace Animation
{

namespace
{

constexpr float kStandingSpeed = 0.1f;    // slower than this an actor has no direction of its own
constexpr float kShortestWayToTurn = 240; // a target that is nearer starts no turn and leads none
constexpr float kGaitBlend = 8, kIdleBlend = 35, kLeaveIdleBlend = 12; // frames

// Idles play slower than they were made, each at its own rate, so that no two actors move in step.
float drawIdleRate()
{
    constexpr float kSlowest = 0.65f, kFastest = 0.9f;
    return kSlowest + float(RAND_next16() % 1000) * 0.001f * (kFastest - kSlowest);
}

// Returns the group in which an actor runs on after a walk or a sequence. A raised arm stays down then: its
// player lowers it only while he runs, and may have missed the time.
const MoveGroup& groupToResume(const MoveGroup& group)
{
    const LocomotionTables& tables = ANIM_getLocomotionTables();
    return &group == tables.armUpGroup ? *tables.runGroup : group;
}

float easeTowards(float value, float target, float largestStep)
{
    return std::fabs(target - value) <= largestStep ? target
                                                    : value + std::copysign(largestStep, target - value);
}

} // namespace

VORNActor::VORNActor(ActorWorld& world)
    : Actor(world, ANIM_getPoseEngine()), m_runGroup(ANIM_getLocomotionTables().runGroup)
{
    setNode(makeLocomotionNode(*ANIM_getLocomotionTables().walkGroup), 0, 0);
    m_locomotionGroup = m_runGroup;
}

// --- Requests

void VORNActor::setMoveTarget(Vector3 point, bool arrive)
{
    m_moveTarget = {point.x, 0, point.z};
    m_arrives = arrive;
}

void VORNActor::lookAt(Vector3 point)
{
    constexpr float kEyeHeight = 96;
    const PlaneDifference offset = PLANE_approxdistance(point, getPosition());
    m_lookYawTarget = offset.length == 0 ? getFacing() : MATH_atan2(offset.dx, offset.dz);
    m_lookPitchTarget = -MATH_atan2(point.y - kEyeHeight, offset.length);
    // The pose turns the chest and the head by this pitch each, so half of it is enough to look up at the
    // point. Looking down, both turn by all of it: players who watch a ball on the ground are given a point
    // above it.
    if (m_lookPitchTarget < 0)
        m_lookPitchTarget /= 2;
    m_lookRequested = true;
}

void VORNActor::setFacing(float heading)
{
    m_bodyFacing = m_targetFacing = heading;
    m_root.setFacing(heading);
}

void VORNActor::setPositionCorrection(float dx, float dz, float frames)
{
    m_correction = {dx, 0, dz};
    m_correctionFrames = frames;
}

void VORNActor::resetDampers()
{
    for (Damper* damper : {&m_bodyAngleDamper, &m_moveAngleDamper, &m_leanDamper})
        damper->reset();
}

// --- Playing

void VORNActor::playSequence(const Sequence& sequence, float facing, float blend, Playback playback,
                             FollowUp followUp)
{
    setNode(ANIM_allocNode<SequenceInstance>(sequence, playback), facing, blend, followUp);
}

void VORNActor::playMoveGroup(const BankItem& group, float blend)
{
    const LocomotionNode* const running = currentNode().as<LocomotionNode>();
    const Stride stride{MATCHMATH_wrapTurn(getNodeFacing() - getFacing()), getSpeed(),
                        running ? running->getPhase() : m_phase};
    if (group.type == ItemType::list)
        setNode(ANIM_allocNode<MoveGroupBlendNode>(group, stride), getFacing(), blend);
    else if (group.type == ItemType::moveGroup)
        setNode(ANIM_allocNode<MoveGroupNode>(static_cast<const MoveGroup&>(group), stride), getFacing(),
                blend);
}

NodeRef<MoveGroupNode> VORNActor::makeLocomotionNode(const MoveGroup& group) const
{
    return ANIM_allocNode<MoveGroupNode>(group, Stride{m_moveDirection - m_bodyFacing, m_speed, m_phase});
}

void VORNActor::returnToLocomotion()
{
    if (isPlayingSequence())
        setNode(makeLocomotionNode(*m_locomotionGroup), m_bodyFacing, 0);
}

void VORNActor::stopSequence(bool restart)
{
    m_idleWait = 0;
    m_firstIdle = true;
    if (!restart)
        return;
    setNode(makeLocomotionNode(*ANIM_getLocomotionTables().walkGroup), m_bodyFacing, 0);
    m_locomotionGroup = m_runGroup;
}

void VORNActor::advanceSequenceTime(float frames)
{
    if (SequenceInstance* const sequence = currentNode().as<SequenceInstance>())
        sequence->advanceTime(frames);
}

void VORNActor::changeNode(NodeChange change)
{
    if (change.node->getItemId() != ANIM_getLocomotionTables().walkGroup->id)
        m_gaitChangeFrames = m_standingFrames = 0;

    const SequenceInstance* const sequence = change.node->as<SequenceInstance>();
    if (sequence && sequence->getSequence().category == kCategoryLocomotionEntry)
    {
        if (isPlayingSequence())
            adoptVelocity(sequence->getSequence(), change.facing);
        change.node = makeLocomotionNode(*m_locomotionGroup);
        change.facing = m_bodyFacing;
    }
    Actor::changeNode(std::move(change));
    // Only now has the node been started and knows its direction and facing.
    if (const LocomotionNode* const running = currentNode().as<LocomotionNode>())
        adoptStride(*running);
}

void VORNActor::adoptStride(const LocomotionNode& node)
{
    m_speed = node.getSpeed();
    m_phase = node.getPhase();
    m_moveDirection = node.getMoveDirection();
    m_bodyFacing = node.getNodeFacing();
}

// Makes the stride go on as the sequence that is playing moves the root.
void VORNActor::adoptVelocity(const Sequence& entry, float facing)
{
    m_speed = m_wantedSpeed = getSpeed();
    m_moveDirection = m_wantedDirection = m_speed > kStandingSpeed ? getNodeFacing() : getFacing();
    m_bodyFacing = m_wantedFacing = facing;
    const ItemLink& link = getCurrentSequence().successorLink;
    m_phase = link.kind == ItemLink::Kind::sequence ? float(link.startFrame) / entry.length() : 0;
    resetDampers();
}

// --- The frame

void VORNActor::update(float frames, bool handOverStep)
{
    const Vector3 before = getPosition();
    updateWanted();
    if (!handOverStep)
    {
        updateGait();
        updateStanding();
        updateLook();
    }
    if (LocomotionNode* const running = currentNode().as<LocomotionNode>(); running && frames > 0)
    {
        steer(*running, frames);
        if (!handOverStep && m_transitionsEnabled)
            tryTransition();
    }
    if (!handOverStep)
        m_addedTurn = std::exchange(m_steersSequence, false) ? turnSequence(frames) : 0;
    Actor::update(frames, handOverStep);
    if (const std::optional<float> phase = currentNode().getSteeredPhase())
        m_phase = *phase;
    if (currentNode().getKind() == NodeKind::targetedMove)
        m_bodyFacing = currentNode().as<TargetedMoveNode>()->getBodyFacing();
    applyPositionCorrection(frames);

    m_motionInStep += getPosition() - before;
    if (!handOverStep)
        m_rootMotion = std::exchange(m_motionInStep, {});
}

void VORNActor::updateWanted()
{
    constexpr float kStopDistance = 6, kBrakingDistance = 160;
    const PlaneHeading target = PLANE_distanceheading(m_moveTarget, getPosition());
    m_wantedDirection = target.heading;
    m_wantedFacing = MATCHMATH_wrapTurn(m_targetFacing);
    m_wantedSpeed = m_speedRequest;
    if (m_arrives)
    {
        const float share = std::clamp((target.distance - kStopDistance) / kBrakingDistance, 0.0f, 1.0f);
        m_wantedSpeed = std::min(m_wantedSpeed, m_maxSpeed * share);
    }
}

// Changes between the walk group and the run group, with a delay so that the gait does not flicker.
void VORNActor::updateGait()
{
    constexpr int kFramesBeforeRunning = 10, kFramesBeforeWalking = 30;
    const LocomotionNode* const node = currentNode().as<LocomotionNode>();
    if (!node)
        return;
    const MoveGroup& walkGroup = *ANIM_getLocomotionTables().walkGroup;
    const bool walks = node->getItem() == &walkGroup;
    const bool carriesBall = node->getItem() == ANIM_getLocomotionTables().keeperWithBallGroup;
    if (carriesBall || (!walks && !m_autoGait))
        return;

    const float walkingLimit = MOVEGROUP_getTopSpeed(walkGroup, m_wantedFacing - m_wantedDirection);
    const bool otherSuits = walks ? walkingLimit < m_wantedSpeed : walkingLimit > m_wantedSpeed;
    m_gaitChangeFrames = otherSuits ? m_gaitChangeFrames + 1 : 0;
    if (m_gaitChangeFrames <= (walks ? kFramesBeforeRunning : kFramesBeforeWalking))
        return;
    if (!walks)
        m_runGroup = &groupToResume(node->getMoveGroup());
    switchGait(walks ? *m_runGroup : walkGroup, kGaitBlend);
}

void VORNActor::switchGait(const MoveGroup& group, float blend)
{
    setNode(makeLocomotionNode(group), getFacing(), blend);
    m_gaitChangeFrames = m_standingFrames = 0;
}

// Starts an idle when the actor has stood long enough, and ends it when the actor is asked to move.
void VORNActor::updateStanding()
{
    const MoveGroup& walkGroup = *ANIM_getLocomotionTables().walkGroup;
    if (m_wantedSpeed <= 0)
        m_standingFrames++;
    else if (!m_world.awaitsKickOff)
    {
        m_standingFrames = 0;
        if (isIdling())
            switchGait(walkGroup, kLeaveIdleBlend);
    }
    if (m_autoGait && m_standingFrames > m_idleWait && currentNode().getItem() == &walkGroup)
        startIdle();
}

void VORNActor::startIdle()
{
    constexpr int kLeastExtraWait = 60, kExtraWaitRange = 500;
    const bool first = std::exchange(m_firstIdle, false);
    if (first)
        m_idleMirror = RAND_next16() & 1;
    if (first && m_world.awaitsKickOff)
    {
        playSequence(*ANIM_getLocomotionTables().defaultIdle, getFacing(), kGaitBlend, {},
                     {idleRepeatCallback});
        m_world.idleRepeats = 0;
    }
    else
        setNode(makeIdleNode(), getFacing(), first ? kGaitBlend : kIdleBlend);
    m_standingFrames = 0;
    m_idleWait += kLeastExtraWait + RAND_next16() % kExtraWaitRange;
}

NodeRef<SequenceInstance> VORNActor::makeIdleNode(bool randomStart) const
{
    const LocomotionTables& tables = ANIM_getLocomotionTables();
    Playback playback{.rate = drawIdleRate(), .mirror = m_idleMirror};
    const Sequence* const idle = ANIM_drawIdle(tables, m_idleMask);
    if (idle && randomStart)
        playback.start = float(RAND_next16() % std::max(int(idle->length()), 1));
    return ANIM_allocNode<SequenceInstance>(idle ? *idle : *tables.defaultIdle, playback);
}

void VORNActor::idleNextCallback(Actor& actor, NodeChange& next, int)
{
    next.node = static_cast<VORNActor&>(actor).makeIdleNode();
    next.blend = kIdleBlend;
    next.followUp = {idleNextCallback};
}

// Before a kick-off everybody repeats the plain idle, about three times, and only then begins to fidget.
void VORNActor::idleRepeatCallback(Actor& actor, NodeChange& next, int)
{
    constexpr int kRepeatsOfAllActors = 66;
    auto& self = static_cast<VORNActor&>(actor);
    const bool again = self.m_world.idleRepeats <= kRepeatsOfAllActors;
    self.m_world.idleRepeats += again;
    next.node = ANIM_allocNode<SequenceInstance>(self.getCurrentSequence(), Playback{.rate = drawIdleRate()});
    next.blend = kIdleBlend;
    next.followUp = {again ? idleRepeatCallback : idleNextCallback};
}

void VORNActor::updateLook()
{
    constexpr float kStep = 0.02f, kMostYaw = 0.15f, kMostPitch = 0.1f;
    const bool looks = std::exchange(m_lookRequested, false) && m_lookEnabled;
    const float yaw = looks ? MATCHMATH_wrapTurn(m_lookYawTarget - getFacing()) : 0;
    m_lookYaw = std::clamp(easeTowards(m_lookYaw, yaw, kStep), -kMostYaw, kMostYaw);
    m_lookPitch =
        std::clamp(easeTowards(m_lookPitch, looks ? m_lookPitchTarget : 0, kStep), -kMostPitch, kMostPitch);
}

// Brings direction, facing and speed of the move-group node one frame nearer to what is wanted.
void VORNActor::steer(LocomotionNode& node, float frames)
{
    constexpr float kLeanPerTurn = -50, kMostLeanChange = 0.05f, kBodyTurnRate = 0.02f;
    m_locomotionGroup = &groupToResume(node.getMoveGroup());
    adoptStride(node);
    if (m_speed < kStandingSpeed)
        m_moveDirection = m_wantedDirection;
    if (m_wantedSpeed > kStandingSpeed)
    {
        const float limit = m_speed > kFastTurnAbove ? kFastTurnRate : 1;
        const float turn = m_moveAngleDamper.stepAngle(m_moveDirection, m_wantedDirection, limit);
        m_lean +=
            std::clamp(m_leanDamper.step(m_lean, kLeanPerTurn * turn), -kMostLeanChange, kMostLeanChange);
        m_moveDirection = MATCHMATH_wrapTurn(m_moveDirection + turn);
    }
    else
        m_lean += m_leanDamper.step(m_lean, 0);
    m_bodyFacing = MATCHMATH_wrapTurn(
        m_bodyFacing + m_bodyAngleDamper.stepAngle(m_bodyFacing, m_wantedFacing, kBodyTurnRate));

    const float bodyAngle = MATCHMATH_wrapTurn(m_bodyFacing - m_moveDirection);
    m_speed += std::clamp(m_wantedSpeed - m_speed, -frames * m_acceleration, frames * m_acceleration);
    m_speed = std::clamp(m_speed, 0.0f, node.getTopSpeed(bodyAngle));
    m_phase += frames / MOVEGROUP_getCycleLength(node.getMoveGroup(), bodyAngle, m_speed);
    if (m_phase > 1)
        m_phase -= 1;

    node.setSpeed(m_speed);
    node.setNodeFacing(m_bodyFacing);
    node.setMoveDirection(m_moveDirection);
}

// Plays a turn sequence when a runner at his wanted speed has to change direction sharply.
void VORNActor::tryTransition()
{
    constexpr float kSpeedTolerance = 1;
    if (std::fabs(m_wantedSpeed - m_speed) >= kSpeedTolerance ||
        MATCHMATH_planarDistance(getPosition(), m_moveTarget) <= kShortestWayToTurn)
        return;
    const TurnRequest request{.turn = MATCHMATH_wrapTurn(m_wantedDirection - m_moveDirection),
                              .speed = m_speed,
                              .phase = m_phase,
                              .bodyAngle = m_bodyFacing - m_moveDirection,
                              .wantedBodyAngle = m_wantedFacing - m_wantedDirection};
    const Sequence* const transition = ANIM_findTransition(ANIM_getLocomotionTables(), request);
    if (!transition)
        return;
    // What the sequence turns too little or too much is made up at its start, so that it ends on course.
    const float shortfall = request.turn - transition->getTurn(false, 0, transition->length());
    playSequence(*transition, MATCHMATH_wrapTurn(m_moveDirection + shortfall),
                 transition->segments.back().overlap);
}

// Returns the phase of the run in which a sequence has only just begun; nothing once it has left that run.
static std::optional<float> runPhaseOf(const SequenceInstance& playing, const MoveGroup& group, float speed)
{
    constexpr float kStillRuns = 8; // frames
    const ItemLink* const entry = playing.getSequence().getDefaultLink();
    if (!entry || playing.getTime() > kStillRuns)
        return {};
    const float otherFoot = playing.isMirrored() ? 0.5f : 0;
    return ANIM_wrapPhase(entry->phase + otherFoot +
                          playing.getTime() / MOVEGROUP_getCycleLength(group, 0, speed));
}

// Adds to the turn that the sequence makes by itself, so that the body faces the move target as soon as its
// hips can turn there, and still does at the end. Returns what was added in this step.
float VORNActor::turnSequence(float frames)
{
    constexpr float kHipsRate = 10 / 360.0f;  // in a frame
    constexpr float kRateChange = 4 / 360.0f; // from frame to frame, or a body that turns back would jerk
    constexpr float kLargestShare = 0.25f;    // of what is missing, in a frame: small corrections are gentle
    const SequenceInstance* const playing = currentNode().as<SequenceInstance>();
    if (!playing || MATCHMATH_planarDistance(getPosition(), m_moveTarget) <= kShortestWayToTurn)
        return 0;
    const Sequence& sequence = playing->getSequence();
    const float time = playing->getTime();
    // A turn that is taken back at once costs no speed: the run goes on.
    constexpr float kNoTurnWithin = 1 / 6.0f; // of the run's direction; a new turn would start beyond it
    const std::optional<float> phase = runPhaseOf(*playing, *m_locomotionGroup, m_speed);
    if (phase && MATCHMATH_absWrapTurn(m_wantedDirection - m_moveDirection) <= kNoTurnWithin)
    {
        m_phase = *phase;
        setNode(makeLocomotionNode(*m_locomotionGroup), m_bodyFacing, kGaitBlend);
        return 0;
    }
    const float ownTurn = sequence.getTurn(playing->isMirrored(), time, time + frames * playing->getRate());
    const float ownRest = sequence.getTurn(playing->isMirrored(), time, sequence.length());
    // Counted from the middle of the sequence's own turn, so that a player who has to face backwards goes on
    // turning to the same side.
    const float wanted = MATCHMATH_wrapTurn(m_wantedDirection - getFacing() - ownRest / 2) + ownRest / 2;
    const float most = frames * kLargestShare * (wanted - ownRest);
    const float turn = std::clamp(std::clamp(wanted, -frames * kHipsRate, frames * kHipsRate) - ownTurn,
                                  std::min(most, 0.0f), std::max(most, 0.0f));
    const float change = frames * kRateChange;
    return turnOnStandingFoot(std::clamp(turn, m_addedTurn - change, m_addedTurn + change));
}

// Turns the body about the foot that stands, so that the foot stays where it is. While both feet stand
// nothing turns, since one of them would be dragged along. Returns by how much the body has turned.
float VORNActor::turnOnStandingFoot(float turn)
{
    constexpr float kStandingToes = 2;                      // the highest that their joint is; flat it is 1.3
    constexpr float kFlatAnkle = 5.25f, kRaisedHeel = 7.5f; // heights of the ankle
    const WorldBones& bones = getPoseMatrices();
    const auto jointOf = [&](int bone) { return MAT4_transformpoint({}, bones[std::size_t(bone)]); };
    std::optional<Vector3> pivot;
    for (const int bone : {kLeftAnkleBone, kRightAnkleBone})
    {
        const Vector3 ankle = jointOf(bone), toes = jointOf(bone + 1);
        if (toes.y > kStandingToes)
            continue;
        if (pivot)
            return 0;
        // A flat foot turns about its middle, which is below the ankle, and a raised one on its ball.
        const float raised = std::clamp((ankle.y - kFlatAnkle) / (kRaisedHeel - kFlatAnkle), 0.0f, 1.0f);
        pivot = ankle + raised * (toes - ankle);
    }
    if (pivot)
        setPosition(*pivot + AI_rotateXZ(getPosition() - *pivot, -turn));
    m_root.setFacing(MATCHMATH_wrapTurn(getFacing() + turn));
    return turn;
}

void VORNActor::applyPositionCorrection(float frames)
{
    if (m_correctionFrames <= 0)
        return;
    const Vector3 step = m_correction * std::min(frames / m_correctionFrames, 1.0f);
    m_correction -= step;
    m_correctionFrames -= frames;
    setPosition(getPosition() + step);
}

// --- Queries

bool VORNActor::isPlayingMirrored() const
{
    const SequenceInstance* const sequence = currentNode().as<SequenceInstance>();
    return sequence && sequence->isMirrored();
}

bool VORNActor::isIdling() const
{
    return getCurrentSequence().category == kCategoryIdle;
}

const Sequence& VORNActor::getCurrentSequence() const
{
    const AnimNode& node = currentNode();
    if (node.getKind() == NodeKind::sequence || node.getKind() == NodeKind::setSequence)
        return static_cast<const ClipNode&>(node).getSequence();
    return *ANIM_getLocomotionTables().stand;
}

bool VORNActor::getIdleSequenceFlag() const
{
    return isIdling() && getCurrentSequence().flags & kIdleMarked;
}

std::optional<BonePoint> VORNActor::getBallInHand() const
{
    const float time = getNodeValue() + 1;
    for (const EventKind kind : {EventKind::ballInOtherHand, EventKind::ballInHand})
        for (const SequenceEvent& event : getCurrentSequence().events)
            if (event.kind == kind && event.frame >= 0 && event.frame <= time && time <= event.hold.lastFrame)
            {
                const HandHold hold = EVENT_handHold(event, isPlayingMirrored());
                return getBoneWorldPosition(hold.bone, hold.point);
            }

    constexpr Vector3 kCarriedByKeeper = {7, -4, 6};
    const LocomotionNode* const running = currentNode().as<LocomotionNode>();
    if (running && &running->getMoveGroup() == ANIM_getLocomotionTables().keeperWithBallGroup)
        return getBoneWorldPosition(kRightHandBone, kCarriedByKeeper);
    return {};
}

void VORNActor::addTo(StateHash& hash) const
{
    Actor::addTo(hash);
    hash.add(m_moveTarget, m_arrives, m_speedRequest, m_targetFacing, m_wantedSpeed, m_wantedFacing,
             m_wantedDirection, m_cruiseSpeed, m_maxSpeed, m_acceleration, m_speed, m_bodyFacing,
             m_moveDirection, m_phase, m_lean, m_bodyAngleDamper, m_moveAngleDamper, m_leanDamper,
             m_locomotionGroup->id, m_runGroup->id, m_gaitChangeFrames, m_autoGait, m_transitionsEnabled,
             m_standingFrames, m_idleWait, m_idleMask, m_idleMirror, m_firstIdle, m_lookYawTarget,
             m_lookPitchTarget, m_lookRequested, m_lookEnabled, m_correction, m_correctionFrames,
             m_rootMotion, m_steersSequence, m_addedTurn);
}

} // namespace Animation
