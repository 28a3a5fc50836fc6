// Task::keeperDistribute: the goalkeeper plays a throw, a roll, a punt or a pick-up, and the ball leaves him
// at the moments that the move's events name. A throw lets go at its release; a punt drops the ball there and
// strikes it at its contact.

#include "ai/player/keeper/distribution.h"
#include "ai/player/keeper/keeper.h"
#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/move_groups.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "geom2d/geometry.h"
#include "match/assist/pass_target.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/tables.h"
#include "match/control/handover.h"
#include "match/core/events.h"
#include "system/random.h"

namespace
{

KeeperTuning::Launch launchOf(DistributionKind kind)
{
    // Long throws leave at the overhead throw's full speed but with about two thirds of its rise,
    // so they fly flatter.
    constexpr float longThrowRise = 0.66f;
    const KeeperTuning& tuning = GOALIE_tuning();
    using enum DistributionKind;
    switch (kind)
    {
    case longThrowLeft:
    case longThrowRight:
    case longThrowForward:
        return {tuning.overheadThrow.speed, tuning.overheadThrow.rise * longThrowRise};
    case rollLeft:
    case rollRight:
    case rollForward:
        return tuning.roll;
    case dropKick:
        return tuning.dropKick;
    case punt:
        // Takes 0 to 3 off the speed at random, so two calls for the same punt can differ. A
        // caller that needs speed and rise together should ask once.
        return {tuning.punt.speed - float(RAND_next16() & 3), tuning.punt.rise};
    case clearance:
        return tuning.punt;
    case overheadThrow:
        return tuning.overheadThrow;
    default:
        return tuning.lowThrow;
    }
}

bool isRoll(DistributionKind kind)
{
    // Holds only while the three rolls stand next to each other in DistributionKind; isKicked
    // depends in the same way on the order from dropKick to clearance.
    return kind >= DistributionKind::rollLeft && kind <= DistributionKind::rollForward;
}

bool isKicked(DistributionKind kind)
{
    return kind >= DistributionKind::dropKick && kind <= DistributionKind::clearance;
}

// Returns the ball's time to the target. A ball through the air takes at least as long as its rise keeps it
// up.
int distributionFrames(const MatchPlayer& keeper, DistributionKind kind, Vector3 target)
{
    constexpr float slowest = 20;
    constexpr int lowThrowArc = 10, kickArc = 20; // frames
    const Vector3 ball = match().ball.position;
    auto [speed, rise] = launchOf(kind);
    const float depthShare =
        std::fabs(target.z - PLAYER_getPosition(keeper).z) / PitchModel::kPenaltyAreaDepth;
    // Near targets get a softer ball. A launch speed of 60 becomes 30 when the target is half a
    // penalty area's depth away along the pitch, while a tenth of it would give 6 and is raised to
    // 20. From one full depth onwards the speed is not scaled.
    speed = std::max(speed * std::min(depthShare, 1.0f), slowest);
    if (isRoll(kind))
        return ASSIST_clampKickSpeedByDistance(keeper, speed, target);
    // The comparisons rely on the order of DistributionKind. Kinds up to longThrowForward look
    // their time up by distance and speed; later ones take the assisted time plus an arc, 10
    // frames up to lowThrowForward and 20 beyond. Rolls have already returned and get no arc.
    const int frames = kind <= DistributionKind::longThrowForward
                           ? BALL_findTrajectoryIndex(MATCHMATH_planarDistance(ball, target), speed)
                           : ASSIST_clampKickSpeedByDistance(keeper, speed, target) +
                                 (kind <= DistributionKind::lowThrowForward ? lowThrowArc : kickArc);
    const auto airborne = BALL_timesAtHeight(ball.y, 0, rise);
    // The later of the two times at height 0 is the landing. With an estimate of 30 frames and a
    // landing at 42, the result is 42; without a solution the estimate stands.
    return std::max(frames, airborne ? int(airborne->late) : 0);
}

// He kicks it as far as he can, the way he faces.
void kickClear(MatchPlayer& keeper)
{
    constexpr float speed = 30;
    constexpr std::uint32_t clearanceFlags = 0x4004;
    // There is no target here, so no flight time is worked out: the speed is fixed, and only the
    // rise comes from the punt's tuning.
    BALL_kickWithVelocity(MATCHMATH_fromHeading(PLAYER_getFacing(keeper), speed, GOALIE_tuning().punt.rise),
                          keeper, clearanceFlags, 0, 0);
    BALL_clearPossessor(keeper);
}

void sendToReceiver(MatchPlayer& keeper, DistributionKind kind)
{
    const auto [receiver, error] = GOALIE_stateOf(keeper).distributionRequest;
    Vector3 target = receiver ? PLAYER_getPosition(*receiver) + error : GOALIE_drawPuntTarget();
    // Clamped after the error has been added, since the error could carry the point past the
    // limit. The flight time below is then that of the clamped point.
    target = AI_clampToPitch(target, PitchModel::kGoalAreaDepth / 2);
    // A receiver from the other team still sets the target but is not passed on as the one who is
    // to get the ball.
    AI_startFirstTouch(keeper, target, distributionFrames(keeper, kind, target),
                       receiver && receiver->team == keeper.team ? receiver : nullptr,
                       isRoll(kind) ? KickKind::groundPass : KickKind::lofted);
}

void launchDistribution(MatchPlayer& keeper)
{
    constexpr int followThrough = 20; // frames in which the ball cannot strike him
    constexpr int kKickPower = 80;    // out of 100, for the sound
    KeeperState& state = GOALIE_stateOf(keeper);
    const DistributionKind kind = state.distributionChoice;
    state.ballInHands = false;
    match().ball.heldBy = nullptr;
    if (kind == DistributionKind::clearance)
        kickClear(keeper);
    else
        sendToReceiver(keeper, kind);
    BALL_setDeflection(kDeflectedByFoot);
    // Read after the ball has been struck, so that the count noted is that of his own kick.
    state.ignoredKick = match().ball.kickCount;
    keeper.noStrikeFrame = match().state.clock.frame + followThrough;
    // Filled in after the launch, so that position and speed are those of the ball as it leaves
    // him. Throws and rolls carry a power of 0.
    const PlayEvent event = {.player = keeper,
                             .other = state.distributionRequest.receiver,
                             .subKind = int(isRoll(kind) ? KickKind::groundPass : KickKind::lofted),
                             .value = isKicked(kind) ? kKickPower : 0,
                             .team = keeper.team->index,
                             .position = match().ball.position,
                             .speed = match().ball.horizontalSpeed};
    EVENT_post(GameEvent::kickMade, event);
    EVENT_post(GameEvent::keeperDistributes);
    AITASK_set(keeper, Task::keeperAlert, {.runNow = true});
}

// Lets the ball fall so that it is on the keeper's foot at the contact.
void dropOntoFoot(MatchPlayer& keeper, const Animation::Sequence& move,
                  const Animation::SequenceEvent& contact)
{
    const Animation::VORNActor& actor = ACTOR_of(keeper);
    const bool mirrored = actor.isPlayingMirrored();
    const float facing = actor.root().startFacing();
    // Goes back from where he is now to where the move began, by taking off the root's travel so
    // far, turned to the starting facing. The contact's offset is measured from that origin, so
    // adding it gives the foot's place at the contact.
    const Vector3 origin =
        actor.getPosition() - AI_rotateXZ(move.getRootPosition(actor.getNodeValue(), mirrored), -facing);
    GOALIE_stateOf(keeper).ballInHands = false;
    match().ball.heldBy = nullptr;
    // The fall lasts exactly the frames left until the contact: released at frame 12 with the
    // contact at 24, the ball gets 12.
    BALL_kickWithCurl(origin + AI_contactOffset(contact, facing, mirrored),
                      contact.frame - int(actor.getNodeValue()), keeper, 0, {});
    // He must remain the possessor during the fall, or AITASK_keeperDistribute would give up
    // before the contact and never strike the ball.
    BALL_setPossessor(keeper, Touch::controlled);
}

void AITASK_keeperDistribute(MatchPlayer& keeper)
{
    if (!GOALIE_isBallInPlay() || match().ball.possessor != keeper || !AI_isMoveLocked(keeper))
        return AITASK_set(keeper, Task::keeperAlert);
    const Animation::Sequence& move = ACTOR_of(keeper).getCurrentSequence();
    const Animation::SequenceEvent* release = move.findEvent(Animation::EventKind::ballRelease);
    const Animation::SequenceEvent* contact = move.findEvent(Animation::EventKind::ballContact);
    // Progress is cut to a whole frame, so 14.7 matches an event at frame 14.
    const auto isNow = [&](const Animation::SequenceEvent* event)
    { return event && event->frame == int(AI_moveProgress(keeper)); };
    // A move with both events is a punt: its release only drops the ball, and the last branch
    // launches it at the contact. A move with a release alone goes straight to that branch.
    if (isNow(release) && contact)
        dropOntoFoot(keeper, move, *contact);
    else if (isNow(contact) && move.flags & kFreeSaveHands)
    {
        // In a pick-up the contact brings the ball into his hands instead of sending it away, so
        // nothing is launched and control passes to him.
        GOALIE_takeBallInHands(keeper);
        CONTROL_giveControlToPlayer(keeper);
    }
    else if (isNow(contact) || isNow(release))
        launchDistribution(keeper);
}

const TaskRegistration kKeeperDistributeTask(Task::keeperDistribute, {.run = AITASK_keeperDistribute});

} // namespace
