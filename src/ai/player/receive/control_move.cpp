/*
 * Turns named moves into ControlMove records, tests whether a player can meet the ball with them,
 * and puts the chosen node on his actor. The record carries the contact frame and reach of one
 * clip, and the fitting functions set these against the predicted path of the ball. A failed
 * lookup gives an empty record, which can be passed on and is refused by the fit test.
 */
#include "ai/player/receive/control_move.h"

#include "anim/match_animation.h"
#include "match/ball/predict.h"
#include "match/body/dribble_tables.h"
#include "match/core/attributes.h"

using namespace Animation;

NodeRef<ClipNode> ControlMove::makeNode() const
{
    // The record holds the direction as it looks after mirroring, while the list is searched
    // unmirrored, so the sign is turned back here.
    if (isList())
        return ANIM_allocNode<SpeedBlendNode>(*item, height, mirror ? -direction : direction,
                                              Playback{.mirror = mirror});
    return ANIM_allocNode<SequenceInstance>(*sequence, Playback{.mirror = mirror});
}

ControlMove AI_controlMove(const BankItem* item, float height, float direction, bool mirror)
{
    if (!item)
        return {};
    const float side = mirror ? -1.0f : 1.0f;
    const Sequence* sequence = item->bank->getSequence(item->id);
    // A list is searched on its unmirrored side, and the results are flipped back below: a
    // mirrored move towards -0.25 looks up 0.25, and an exit of 0.2 is stored as -0.2.
    if (const SpeedSet* set = ANIM_chooseClipSet(*item, height, side * direction).set)
        sequence = &set->bracketSpeed(height).nearest();
    const SequenceEvent* event = sequence ? sequence->findEvent(EventKind::ballContact) : nullptr;
    if (!event)
        return {};
    return {.item = item,
            .sequence = sequence,
            .height = item == sequence ? float(event->contact.height) : height,
            .direction = side * ANIM_getExitDirection(*sequence),
            .mirror = mirror,
            .frames = event->frame,
            .reach = {float(event->contact.distance), side * event->contact.angle}};
}

ControlMove AI_controlMove(std::string_view name, float height, float direction, bool mirror)
{
    return AI_controlMove(MOVEGROUP_find(name), height, direction, mirror);
}

ControlMove AI_controlMoveForBall(std::string_view name, float direction, bool mirror)
{
    // The ball's height at the contact depends on how long the move takes, and the choice of clip
    // depends on that height. A first lookup at height 0 supplies the frames for the prediction.
    const ControlMove low = AI_controlMove(name, 0, direction, mirror);
    return AI_controlMove(low.item, BALL_predictPosition(low.frames, Extend::yes).y, direction, mirror);
}

ControlMove AI_standingGroundTrap(float direction)
{
    constexpr std::uint32_t takesBallAlong = 0x4;
    const BankItem* stand = MOVEGROUP_find("TRAP_STAND");
    return AI_controlMove(
        stand ? MOVEGROUP_selectByDirection(*stand, direction, kCategoryFirstTimeKick, takesBallAlong)
              : nullptr);
}

bool AI_isAerialMove(const Sequence& move)
{
    return (move.category == kCategoryFirstTimeKick && move.flags & (kMoveVolley | kMoveHeader)) ||
           (move.category == kCategoryRunningTrap && move.flags & kMoveVolley);
}

bool AI_isInChain(const Sequence& move, std::string_view head)
{
    const BankItem* first = move.bank->getChainHead(move.id);
    return move.name == head || (first && first->name == head);
}

bool AI_fitControlMove(const MatchPlayer& player, const ControlMove& move, float facing)
{
    constexpr float fastest = 12, widestTurn = 75 / 360.0f, standing = 0.5f, speedTolerance = 2.5f;
    constexpr float fastestFromRest = 3, fastestSlide = 3.5f;
    if (!move)
        return false;
    const Vector3 ball = BALL_predictPosition(move.frames, Extend::yes);
    const ReceivePlan* plan = AI_receivePlan(player);
    // An aerial move is only allowed as the first touch. For a list, the blend value is the
    // height, so its maximum speed is the greatest height that it covers.
    if ((AI_isAerialMove(*move.sequence) && plan && plan->touchCount > 0) ||
        ball.y > kGroundBallHeight + (move.isList() ? SpeedBlendNode::getMaxSpeed(*move.item) : 0))
        return false;

    const VORNActor& actor = ACTOR_of(player);
    const auto frames = float(move.frames);
    const Vector3 start = move.startFor(ball, facing);
    const PlaneHeading travel = move.sequence->getDisplacement(0, frames, 0, move.mirror);
    // The clip moves him by itself, so what counts is the way from where he is now to where the
    // clip would have him at the contact.
    const PlaneHeading way = PLANE_distanceheading(
        PLANE_offset(start, travel.distance, facing + travel.heading), actor.getPosition());
    const float needed = way.distance / frames, speed = actor.getSpeed();
    // Over 10 frames, the starting place may be at most 35 units away, however well the speed
    // fits.
    if (needed > fastest || MATCHMATH_planarDistance(start, actor.getPosition()) > fastestSlide * frames)
        return false;
    // A standing player may set off any way, so his heading is not tested, but he must need less
    // than 3 units a frame.
    if (speed < standing)
        return needed < fastestFromRest;
    // A player who all but stops has no direction to speak of.
    if (needed > speedTolerance && MATCHMATH_absWrapTurn(way.heading - actor.getNodeFacing()) > widestTurn)
        return false;
    // The pace may differ by half his speed, but by 2.5 at least: at speed 4 a need of 6 fits, at
    // speed 3 it does not.
    return std::fabs(needed - speed) <= std::max(speed / 2, speedTolerance);
}

std::optional<int> AI_fitControlMoveSimple(Vector3 position, const ControlMove& move, int limit)
{
    float before = MATCHMATH_planarDistance(position, match().ball.position);
    for (int frame = 1; frame <= limit; frame++)
    {
        const float distance = MATCHMATH_planarDistance(position, BALL_predictPosition(frame, Extend::yes));
        // The ball has stopped coming nearer, so the frame before was the closest. If it moves
        // away from the start, this gives 0.
        if (distance >= before)
            return frame - 1;
        // Takes whichever of the two frames is nearer to the reach. With a reach of 10, distances
        // of 11 and then 7 give the earlier frame, 14 and then 9 the later.
        if (distance <= move.reach.distance)
            return before - move.reach.distance < move.reach.distance - distance ? frame - 1 : frame;
        before = distance;
    }
    // The ball is still approaching at the limit but has not come within reach.
    return {};
}

void AI_playBallNode(const MatchPlayer& player, NodeRef<> node, float facing, float blend, FollowUp followUp)
{
    VORNActor& actor = ACTOR_of(player);
    // Clears any earlier slide, so AI_slideTo has to be called after this function, not before it.
    actor.setPositionCorrection(0, 0, 0);
    actor.setNode(std::move(node), MATCHMATH_wrapTurn(facing), blend, followUp);
}

void AI_slideTo(const MatchPlayer& player, Vector3 point, int frames)
{
    const Vector3 gap = point - PLAYER_getPosition(player);
    // At least one frame is used, so that a contact due now still gets a slide of valid length.
    ACTOR_of(player).setPositionCorrection(gap.x, gap.z, float(std::max(frames, 1)));
}

NodeRef<TargetedMoveNode> AI_buildTargetedMove(const MatchPlayer& player, const MoveGoal& goal,
                                               std::string_view group)
{
    const VORNActor& actor = ACTOR_of(player);
    const MoveGroup* moves = ANIM_findMoveGroup(group);
    NodeRef<TargetedMoveNode> node = moves ? ANIM_allocNode<TargetedMoveNode>(*moves) : nullptr;
    if (!node)
        return nullptr;
    const PlaneHeading way = PLANE_distanceheading(goal.point, actor.getPosition());
    // The cap is raised to the speed wanted at the goal if that exceeds his sprint, and must be
    // set before the request is planned.
    node->setSpeedCap(std::max(PLAYER_getSprintSpeed(player), goal.speed));
    const bool planned = node->initMoveRequest(
        {.start = {actor.getFacing(), actor.getNodeFacing(), actor.getPhase(), actor.getSpeed()},
         .end = {.facing = goal.facing, .moveDirection = goal.facing, .speed = goal.speed},
         .distance = way.distance,
         .heading = way.heading,
         .duration = float(goal.frames)});
    // A move that cannot be planned gives null, just like an unknown group, so callers have one
    // case to check.
    return planned ? node : nullptr;
}
