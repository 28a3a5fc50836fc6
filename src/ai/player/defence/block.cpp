#include "ai/player/defence/block.h"

#include "ai/player/situation.h"
#include "ai/player/tackle/duel_moves.h"
#include "geom2d/geometry.h"

static std::string_view blockMoveName(const MatchPlayer& defender, Vector3 crossing, KickKind kick)
{
    constexpr float kBodyReach = 40;
    if (PLAYER_distanceTo(defender, crossing) < kBodyReach)
        return kick == KickKind::groundPass ? "DEFEND_BLOCK_CENTER_LOW" : "DEFEND_BLOCK_CENTER_HIGH";
    const float side =
        MATCHMATH_wrapTurn(PLAYER_angleToPoint(defender, crossing) - PLAYER_getFacing(defender));
    return side > 0 ? "DEFEND_BLOCK_LEFT" : "DEFEND_BLOCK_RIGHT";
}

bool AI_tryDefensiveBlock(MatchPlayer& defender)
{
    constexpr float kFarthestBall = 240, kLegReach = 96, kKickLine = 320;
    constexpr int kPauseAfterRebound = 100;
    const BallState& ball = match().ball;
    const std::optional<PlannedTouch> kick = ball.possessor ? AI_plannedTouch(*ball.possessor) : std::nullopt;
    const float facing = PLAYER_getFacing(defender);
    if (!kick || PLAYER_distanceTo(defender, ball.position) > kFarthestBall ||
        MATCHMATH_absWrapTurn(facing - kick->direction) < 0.25f ||
        MATCHMATH_absWrapTurn(PLAYER_angleToBall(defender) - facing) > 0.25f ||
        DUEL_now() - match().contest.lastBodyHitFrame < kPauseAfterRebound)
        return false;

    const Vector3 from = AI_ballTargetPoint(), at = PLAYER_getPosition(defender);
    const std::optional<Vector3> crossing = AI_intersectLines(
        from, PLANE_offset(from, kKickLine, kick->direction), PLANE_offset(at, kLegReach, facing + 0.25f),
        PLANE_offset(at, kLegReach, facing - 0.25f));
    if (!crossing || PLAYER_distanceTo(defender, *crossing) >= kLegReach)
        return false;
    const Animation::Sequence* const move =
        Animation::ANIM_findSequence(blockMoveName(defender, *crossing, kick->kind));
    if (!move)
        return false;
    const Animation::ItemLink* const entry = move->getDefaultLink();
    DUEL_playOut(defender, *move, facing, Task::injuredDown, false, entry ? entry->blendFrames : kDuelBlend);
    return true;
}
