#include "ai/player/set_piece/run_geometry.h"

#include "ai/player/tackle/duel_moves.h"
#include "geom2d/geometry.h"

Vector3 SETPIECE_sequenceKickPoint(const Animation::Sequence& move, MoveStart start, bool mirror)
{
    const auto* const contact = move.findEvent(Animation::EventKind::ballContact);
    return contact ? start.point + AI_contactOffset(*contact, start.facing, mirror) : start.point;
}

Vector3 SETPIECE_chainStartPoint(const Animation::Sequence& move, Vector3 contact, float facing, bool mirror)
{
    const Vector3 start = contact - SETPIECE_sequenceKickPoint(move, {.facing = facing}, mirror);
    return {start.x, 0, start.z};
}

MoveStart SETPIECE_carry(const Animation::Sequence& move, MoveStart start, float frames, bool mirror)
{
    const PlaneHeading way = move.getDisplacement(0, frames, 0, mirror);
    return {PLANE_offset(start.point, way.distance, start.facing + way.heading),
            MATCHMATH_wrapTurn(start.facing + move.getTurn(mirror, 0, frames))};
}

MoveStart SETPIECE_placePaired(const Animation::Sequence& first, const Animation::Sequence& other,
                               MoveStart start, bool mirror)
{
    const float side = mirror ? -1 : 1;
    const PlaneHeading offset = first.bank->getDisplacementBetween(first.id, other.id);
    return {PLANE_offset(start.point, offset.distance, start.facing + side * offset.heading),
            MATCHMATH_wrapTurn(start.facing + side * first.bank->getTurnBetween(first.id, other.id))};
}

const Animation::Sequence& SETPIECE_selectBySequenceDirection(const Animation::Sequence& head,
                                                              float direction)
{
    const Animation::Sequence* best = &head;
    float least = 1;
    for (std::size_t i = 0; const Animation::Sequence* entry = DUEL_chainEntry(head, i); i++)
        if (const auto* way = entry->findEvent(Animation::EventKind::way);
            way && !(entry->flags & kBeatenMove))
            if (const float miss = MATCHMATH_absWrapTurn(way->way.direction - direction); miss < least)
                best = entry, least = miss;
    return *best;
}

bool SETPIECE_ballWingsDiffer()
{
    return match().ball.position.x * match().ball.position.z < 0;
}

bool SETPIECE_ballSide(Vector3 contact, float facing)
{
    return MATCHMATH_wrapTurn(MATCHMATH_heading(contact, match().ball.restartSpot) - facing) < 0;
}

Vector3 SETPIECE_predictPosition(const MatchPlayer& player, float frames)
{
    return ACTOR_of(player).predictPosition(frames);
}

Vector3 SETPIECE_pathPoint(MatchPlayer& player)
{
    const SetPlayRun& run = SETPIECE_runOf(player);
    return AI_projectOnLine(PLAYER_getPosition(player), PLAYER_getPosition(*run.partner), run.endPoint);
}

bool SETPIECE_markingMoveTo(Animation::TargetedMoveNode& node, const MatchPlayer& player,
                            const MarkingMove& move)
{
    constexpr float kArrivalSpeed = 4; // that of the finishes' first strides
    const PlaneHeading way = PLANE_distanceheading(move.to, move.from);
    node.setSpeedCap(SETPIECE_runSpeed(player));
    return node.initMoveRequest(
               {.start = move.stride,
                .end = {.facing = move.facing, .moveDirection = way.heading, .speed = kArrivalSpeed},
                .distance = way.distance,
                .heading = way.heading,
                .duration = float(move.frames)}) &&
           !node.hasSharpTurn();
}

// Keeps the body turned towards the ball, until it is time to turn to the facing of the arrival.
static float SETPIECE_markingFacing(const Animation::TargetedMoveNode& node, int)
{
    constexpr float kTurnRate = 0.03f;
    const float facing = node.getBodyFacing(), last = node.plan()->end.facing;
    const bool arrives =
        node.getDuration() - node.getTime() <= MATCHMATH_absWrapTurn(last - facing) / kTurnRate;
    const float wanted = arrives ? last : MATCHMATH_heading(node.getPosition(), match().ball.position);
    return MATCHMATH_wrapTurn(facing +
                              std::clamp(MATCHMATH_wrapTurn(wanted - facing), -kTurnRate, kTurnRate));
}

std::optional<int> SETPIECE_markingMove(MatchPlayer& player, Vector3 point, float facing, int frames,
                                        Animation::FollowUp followUp)
{
    const RunSnapshot& from = SETPIECE_runOf(player).snapshot;
    const Animation::MoveGroup* const group = Animation::ANIM_findMoveGroup(kMarkingGroup);
    const auto node = group ? Animation::ANIM_allocNode<Animation::TargetedMoveNode>(*group) : nullptr;
    if (!node || !SETPIECE_markingMoveTo(*node, player, {from.stride, from.position, point, facing, frames}))
        return {};
    node->setFacingCallback(SETPIECE_markingFacing, 0);
    ACTOR_of(player).setNode(node, from.stride.facing, kDuelBlend, followUp);
    return int(node->getDuration() + 0.5f);
}
