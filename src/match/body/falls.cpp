/*
 * Turns a collision of two players into falls. The velocities before the contact go through a
 * momentum exchange; for each player the size of the change then picks the severity, his new
 * velocity the direction, and severity, bearing and style together the name of the animation.
 * BODY_startHitReaction() drives this and hands each fall to BODY_startFall(), which looks the
 * move up, starts the knock-down task and posts the events. Severity is measured in the ground
 * plane, so vertical speed does not count.
 */
#include "match/body/falls.h"

#include "ai/player/tasks/task_table.h"
#include "anim/match_animation.h"
#include "match/body/body_parts.h"
#include "match/body/injuries.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/movement.h"

namespace
{

// The outer leg has one form whatever `upper` says. Without a contact the suffix is empty, and a
// reacting name ends in plain _REACT.
std::string_view contactSuffix(const FallStyle& style)
{
    switch (style.contact)
    {
    case FallContact::inner:
        return style.upper ? "_MI_U" : "_MI_L";
    case FallContact::outer:
        return style.upper ? "_MO_U" : "_MO_L";
    case FallContact::outerLeg:
        return "_MO_L";
    default:
        return "";
    }
}

// Judged by the height of bone 0 in the actor's pose; at exactly 16 he counts as lying.
bool isOnHisFeet(const MatchPlayer& player)
{
    constexpr float kLyingPelvis = 16;
    return BODY_bonePosition(ACTOR_of(player).getPoseMatrices(), 0).y > kLyingPelvis;
}

// Facing plays no part. The gap is tested on x and z separately, so the limit is a square. Players
// still apart count too if one frame at their present velocities brings them nearer and inside it,
// as with a gap of 30 that closes by 10.
bool BODY_isFacingContact(const Collider& a, const Collider& b)
{
    const auto touches = [](Vector3 gap)
    {
        constexpr float kBodyWidth = 24;
        return std::fabs(gap.x) < kBodyWidth && std::fabs(gap.z) < kBodyWidth;
    };
    const auto pointOf = [](const Collider& body)
    { return body.contactPoint.value_or(PLAYER_getPosition(body.player)); };
    const Vector3 gap = pointOf(b) - pointOf(a);
    const Vector3 next = gap + ACTOR_of(b.player).computeVelocity() - ACTOR_of(a.player).computeVelocity();
    return touches(gap) || (MATCHMATH_planarLength(next) < MATCHMATH_planarLength(gap) && touches(next));
}

// A player who cannot fall has next to no mass, so he hardly disturbs the other.
float massOf(const Collider& body)
{
    return body.mayFall ? float(PLAYER_getAttribute(body.player, Attribute::strength)) * 0.4f + 70
                        : 1.0f / 256;
}

FallSeverity severityOf(Vector3 velocityChange)
{
    constexpr float kHeavy = 12, kMedium = 3;
    const float change = MATCHMATH_planarLength(velocityChange);
    return change >= kHeavy    ? FallSeverity::heavy
           : change >= kMedium ? FallSeverity::medium
                               : FallSeverity::light;
}

// Returns the direction, turned if need be until it is at least `gap` from the reference.
float keepApart(float direction, float reference, float gap)
{
    // The turn goes to the side on which the direction already lies: with reference 0 and gap 1/6,
    // 0.1 becomes 1/6 and -0.1 becomes -1/6.
    const float difference = MATCHMATH_wrapTurn(direction - reference);
    return std::fabs(difference) >= gap ? direction
                                        : MATCHMATH_wrapTurn(reference + std::copysign(gap, difference));
}

// A player who is flung away is always turned aside as well.
float fallDirection(const MatchPlayer& player, Vector3 velocity)
{
    constexpr float kFlung = 15;
    const float direction = MATH_atan2(velocity.x, velocity.z);
    // The larger component decides, not the length: (12, 12) is about 17 long and still does not
    // count as flung.
    const bool flung = std::max(std::fabs(velocity.x), std::fabs(velocity.z)) >= kFlung;
    return flung ? keepApart(direction, PLAYER_getFacing(player), 1.0f / 6) : direction;
}

} // namespace

std::string BODY_fallMoveName(FallSeverity severity, float bearing, const FallStyle& style)
{
    const std::string reaction = "_REACT" + std::string(contactSuffix(style));
    const bool positive = bearing > 0;
    if (severity != FallSeverity::heavy)
        return !style.react ? "HT_FALL_BK_LOW2"
                            : (positive ? "HT_FALL_BK_LOW2N" : "HT_FALL_BK_LOW2") + reaction;
    const std::string forward = "HT_FALL_FD_MED_FROM_";
    if (!style.directed)
        return forward + "180";
    if (std::fabs(bearing) <= 0.25f)
        return forward + "FRONT2";
    const std::string angle = std::fabs(bearing) < 0.375f ? "90" : "180";
    const std::string side = positive ? "" : "N";
    return style.react ? forward + angle + side + reaction : forward + side + angle;
}

bool BODY_startFall(FallSeverity severity, float direction, const FallStyle& style, MatchPlayer& victim,
                    const MatchPlayer& other)
{
    const float bearing =
        MATCHMATH_wrapTurn(PLAYER_getFacing(victim) - PLAYER_angleToPoint(victim, PLAYER_getPosition(other)));
    const Animation::Sequence* const fall =
        Animation::ANIM_findSequence(BODY_fallMoveName(severity, bearing, style));
    if (!fall || AITASK_hasFlag(victim.task, kTaskChallenge))
        return false;
    const bool forward = severity == FallSeverity::heavy;
    // The task takes the heading in which the player ends up, and a backward fall faces away from its travel.
    if (victim.task != Task::injuryStoppage)
        BODY_startKnockDown(victim, fall->id, forward ? direction : MATCHMATH_wrapTurn(direction + 0.5f));
    // Reached also by a player who is already in the knock-down task: his fall is not restarted,
    // but the events go out and the result is true.
    EVENT_post(forward ? GameEvent::fellForward : GameEvent::fellBackward,
               PlayEvent{.player = victim,
                         .other = other,
                         .team = victim.team->index,
                         .position = PLAYER_getPosition(victim)});
    if (forward)
        EVENT_post(GameEvent::fellHard);
    return true;
}

std::pair<Vector3, Vector3> BODY_exchangeVelocity(float massA, float massB, Vector3 velocityA,
                                                  Vector3 velocityB)
{
    constexpr float kRestitution = 0.8f;
    // The two changes, weighted by mass, cancel out, so momentum is kept. With masses of 90 each
    // and speeds 10 and 0, the impulse is -0.1 and the speeds become 1 and 9: 0.8 of the old
    // difference, the other way round. The masses must not add up to zero.
    const Vector3 impulse = (velocityB - velocityA) * ((1 + kRestitution) / (massA + massB));
    return {velocityA + impulse * massB, velocityB - impulse * massA};
}

HitReaction BODY_startHitReaction(Collider a, Collider b, const FallStyle& style, bool force)
{
    constexpr float kSeverityScale = 0.9525f, kLeastAngleBetweenFalls = 1.0f / 24;
    // Must come before massOf(), which reads the flag. The colliders are copies, so the caller's
    // flags stay as they were.
    a.mayFall = a.mayFall && isOnHisFeet(a.player);
    b.mayFall = b.mayFall && isOnHisFeet(b.player);
    if ((!a.mayFall && !b.mayFall) || (!force && !BODY_isFacingContact(a, b)))
        return {};

    const Vector3 beforeA = ACTOR_of(a.player).computeVelocity(),
                  beforeB = ACTOR_of(b.player).computeVelocity();
    const auto [afterA, afterB] = BODY_exchangeVelocity(massOf(a), massOf(b), beforeA, beforeB);
    const float directionB = fallDirection(b.player, afterB);
    // B's direction is settled first and A gives way to it, so that the two do not fall along the
    // same line. In the directed style A falls against his new velocity.
    const float directionA = keepApart(fallDirection(a.player, style.directed ? afterA * -1.0f : afterA),
                                       directionB, kLeastAngleBetweenFalls);
    const auto fall = [&style](const Collider& body, const Collider& other, Vector3 change, float direction)
    {
        // The scale shifts the limits slightly: a change of 12.5 becomes 11.9 and is medium, 12.6
        // becomes just over 12 and is heavy.
        const FallSeverity severity = severityOf(change * kSeverityScale);
        const bool fell =
            body.mayFall && BODY_startFall(severity, direction, style, body.player, other.player);
        return fell ? std::optional(severity) : std::nullopt;
    };
    return {fall(a, b, afterA - beforeA, directionA), fall(b, a, afterB - beforeB, directionB)};
}
