#include "ai/player/tackle/leaning.h"

#include "ai/player/tackle/duel_moves.h"
#include "match/body/jostle_node.h"
#include "match/core/attributes.h"

using Animation::JostleNode;

// The legs of two even players step at a walking pace, although they get nowhere.
static constexpr float kStepSpeedPerPush = 0.2f;

// The steps go on from the actor's last stride, or his legs would jump.
static Animation::NodeRef<JostleNode> makeJostleNode(const Animation::VORNActor& actor, float facing,
                                                     float push)
{
    const Animation::MoveGroup* const group = Animation::ANIM_findMoveGroup("JOSTLE_TEST_MG");
    return group ? Animation::ANIM_allocNode<JostleNode>(*group, facing, push * kStepSpeedPerPush,
                                                         actor.getPhase())
                 : nullptr;
}

bool LEAN_isLeaning(const MatchPlayer& player)
{
    return ACTOR_of(player).currentNode().getKind() == JostleNode::kKind;
}

void LEAN_start(const MatchPlayer& player, float pushDirection, float push, float blend)
{
    const float facing = PLAYER_getFacing(player);
    if (!LEAN_isLeaning(player)) // or his legs would begin anew
        ACTOR_of(player).setNode(makeJostleNode(ACTOR_of(player), facing, push), facing, blend);
    LEAN_push(player, facing, pushDirection, push);
}

void LEAN_push(const MatchPlayer& player, float facing, float pushDirection, float push)
{
    constexpr float kTurnRate = 0.02f;
    Animation::VORNActor& actor = ACTOR_of(player);
    JostleNode* const node = actor.currentNode().as<JostleNode>();
    if (!node)
        return;
    const float turn = std::clamp(MATCHMATH_wrapTurn(facing - actor.getFacing()), -kTurnRate, kTurnRate);
    actor.setFacing(MATCHMATH_wrapTurn(actor.getFacing() + turn));
    node->setNodeFacing(actor.getFacing());
    node->setStepDirection(pushDirection);
    node->setSpeed(push * kStepSpeedPerPush);
}

float LEAN_adjustPush(float push, const MatchPlayer& player, const MatchPlayer& opponent)
{
    constexpr float kStep = 0.1f, kGainPerPoint = 0.02f;
    const int advantage =
        PLAYER_getAttribute(player, Attribute::strength) - PLAYER_getAttribute(opponent, Attribute::strength);
    const float share = std::clamp(kEvenPush * (1 + kGainPerPoint * float(advantage)), 0.0f, kWholePush);
    return push + std::clamp(share - push, -kStep, kStep);
}

void LEAN_circle(const MatchPlayer& player, Vector3 centre, float bearing, float radialStep, float turnStep)
{
    const PlaneHeading place = PLANE_distanceheading(PLAYER_getPosition(player), centre);
    const float radius =
        place.distance + std::clamp(kLeaningDistance - place.distance, -radialStep, radialStep);
    const float turn = std::clamp(MATCHMATH_wrapTurn(bearing - place.heading), -turnStep, turnStep);
    ACTOR_of(player).setPosition(PLANE_offset({centre.x, 0, centre.z}, radius, place.heading + turn));
}

void LEAN_workRound(const MatchPlayer& player, const MatchPlayer& opponent)
{
    constexpr float kRadialStep = 1.5f, kTurnStep = 0.01f;
    LEAN_circle(player, PLAYER_getPosition(opponent),
                PLAYER_angleToPoint(opponent, TEAM_attackedGoal(*opponent.team)), kRadialStep, kTurnStep);
}

static void AI_contactNodeDone(Animation::Actor&, Animation::NodeChange& next, int playerNumber)
{
    const MatchPlayer& player = *PlayerRef::fromNumber(playerNumber);
    if (player.task == Task::shield || player.task == Task::jostleTest)
        next.node = makeJostleNode(ACTOR_of(player), next.facing, kEvenPush);
}

void LEAN_playMove(const MatchPlayer& player, const Animation::Sequence& move, float facing)
{
    ACTOR_of(player).playSequence(move, MATCHMATH_wrapTurn(facing), kDuelBlend, {},
                                  {AI_contactNodeDone, PlayerRef(player).number()});
}
