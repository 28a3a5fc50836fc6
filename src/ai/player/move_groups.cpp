/*
 * Reads the animation node a player is in and replaces it with another. Nothing is stored here
 * between calls, as the actor holds the state. The contact helpers turn a sequence's event into
 * match vectors, and the kick function uses that offset to slide the player onto the ball.
 */
#include "ai/player/move_groups.h"

#include "anim/actor/locomotion_tables.h"
#include "match/ball/kick.h"
#include "system/random.h"

bool MOVEGROUP_isPlaying(const MatchPlayer& player, std::string_view name)
{
    const Animation::VORNActor& actor = ACTOR_of(player);
    return actor.isInLocomotion() && actor.currentNode().getItem()->name == name;
}

void MOVEGROUP_start(const MatchPlayer& player, std::string_view name, float blend)
{
    if (const Animation::BankItem* group = Animation::MOVEGROUP_find(name))
        ACTOR_of(player).playMoveGroup(*group, blend);
}

// These are the groups in which a player may go to his place.
static bool TASK_isRestartMoveGroup(std::string_view name)
{
    return name == kRunGroup || name == kWalkGroup || name == kArmUpGroup || name == kLowerInjuryGroup ||
           name == kUpperInjuryGroup;
}

void MOVEGROUP_leaveSpecialGroup(const MatchPlayer& player)
{
    constexpr float blend = 8;
    const Animation::AnimNode& node = ACTOR_of(player).currentNode();
    // A jostle is always left, a move group only if it is not one of the ordinary ones. Nodes of
    // any other kind play on.
    if (node.getKind() == Animation::NodeKind::jostle ||
        (node.getKind() == Animation::NodeKind::moveGroup && !TASK_isRestartMoveGroup(node.getItem()->name)))
        MOVEGROUP_start(player, kRunGroup, blend);
}

bool AI_isMoveLocked(const MatchPlayer& player)
{
    return ACTOR_of(player).isPlayingSequence() && !ACTOR_of(player).isIdling();
}

void AI_placeStanding(const MatchPlayer& player, Vector3 point, float facing)
{
    Animation::VORNActor& actor = ACTOR_of(player);
    actor.setPosition({point.x, 0, point.z});
    actor.setNode(
        Animation::ANIM_allocNode<Animation::MoveGroupNode>(*Animation::ANIM_getLocomotionTables().walkGroup),
        facing, 0);
    actor.setFacing(facing);
    actor.setMoveTarget(point, true);
    // A slide left over from the old move would otherwise carry him away from the new point.
    actor.setPositionCorrection(0, 0, 0);
    actor.resetDampers();
    actor.stopSequence(false);
}

Vector3 AI_contactOffset(const Animation::SequenceEvent& event, float facing, bool mirror)
{
    // Mirroring flips only the angle: at facing 0.25, a contact angle of 0.1 gives heading 0.35,
    // or 0.15 when mirrored.
    return MATCHMATH_fromHeading(facing + (mirror ? -event.contact.angle : event.contact.angle),
                                 event.contact.distance, event.contact.height);
}

BodyContact AI_bodyContactOf(const Animation::SequenceEvent& event)
{
    const auto vectorOf = [](const float(&values)[3]) { return Vector3{values[0], values[1], values[2]}; };
    const auto& part = event.part;
    return {vectorOf(part.normal), vectorOf(part.direction) * part.speed, part.restitution, part.grip};
}

int AI_playKickOntoBall(const MatchPlayer& player, const Animation::Sequence& kick, float facing, float blend,
                        bool mirror)
{
    Animation::VORNActor& actor = ACTOR_of(player);
    actor.playSequence(kick, facing, blend, {.mirror = mirror});
    const Animation::SequenceEvent* contact = kick.findEvent(Animation::EventKind::ballContact);
    if (!contact)
        return 0;
    // The distance still missing is spread over the frames up to the contact. With the ball 10
    // units ahead and the contact 8 ahead, he slides 2.
    const Vector3 gap =
        match().ball.position - actor.getPosition() - AI_contactOffset(*contact, facing, mirror);
    actor.setPositionCorrection(gap.x, gap.z, contact->frame);
    return contact->frame;
}

const Animation::Sequence* MOVEGROUP_pickRandomSequence(int category, std::uint32_t flags)
{
    const Animation::SequenceBank& bank = Animation::ANIM_getGlobalBank();
    const Animation::SequenceBank::Query query = {
        .category = category, .flags = std::int32_t(flags), .exact = true};
    const Animation::BankItem* picked = nullptr;
    int seen = 0;
    // The n-th match replaces the pick with a chance of 1 in n, so one pass is enough and no count
    // is needed beforehand. With three matches, the second is taken with 1/2 and survives the
    // third with 2/3, which makes 1/3. No match gives null.
    for (const Animation::BankItem* item = bank.findItem(query); item; item = bank.findItem(query, item))
        if (++seen * RAND_next16() < 65536)
            picked = item;
    return static_cast<const Animation::Sequence*>(picked);
}
