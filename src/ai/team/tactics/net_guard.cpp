// Keeps a player's move target out of the goals' nets and away from their posts.

#include "ai/player/move_groups.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/tactics/proximity.h"
#include "ai/team/tactics/view.h"

namespace
{

constexpr float kNetClearance = 32;

// Tells whether the point lies between the posts and before the back of the net, both moved out by `margin`.
bool isBetweenPosts(Vector3 point, float margin)
{
    return std::fabs(point.x) < PitchModel::kGoalMouthHalfWidth + margin &&
           std::fabs(point.z) < match().pitch.halfLength + PitchModel::kNetDepthLow + margin;
}

void redirect(const MatchPlayer& player, Vector3 target)
{
    ACTOR_of(player).setMoveTarget(target, true);
    TACTICS_setTarget(target, player, TargetMode::separation);
}

// The player is out of play for the length of the move.
void bumpInto(MatchPlayer& player, std::string_view moveName)
{
    constexpr float blend = 4;
    const Animation::Sequence* const move = Animation::ANIM_findSequence(moveName);
    if (!move || player.isKeeper() || player.task == Task::injuredDown)
        return;
    ACTOR_of(player).playSequence(*move, PLAYER_getFacing(player), blend);
    AITASK_set(player, Task::injuredDown);
    player.injuryLockFrames = int(AI_moveRemaining(player));
}

// Returns whether he was turned back to the goal line.
bool guardNet(MatchPlayer& player)
{
    constexpr float inset = kNetClearance + 5;
    const PitchModel& pitch = match().pitch;
    const Vector3 position = PLAYER_getPosition(player);
    Vector3 target = ACTOR_of(player).getMoveTarget();
    if (AI_isInsidePitch(position, 0) && AI_isInsidePitch(target, 0))
        return false;
    if (isBetweenPosts(target, 0))
    {
        if (isBetweenPosts(position, -kNetClearance) && position.z * target.z > 0)
            return false;
        const float widest = PitchModel::kGoalMouthHalfWidth - inset;
        const float deepest = pitch.halfLength + PitchModel::kNetDepthLow - inset;
        redirect(player, {std::clamp(target.x, -widest, widest), 0, std::clamp(target.z, -deepest, deepest)});
        target.x = 0;
    }
    else if (!isBetweenPosts(position, kNetClearance))
        return false;
    target.z = target.z > 0 ? pitch.halfLength : -pitch.halfLength;
    ACTOR_of(player).setMoveTarget(target, true);
    bumpInto(player, "HIT_NET5");
    return true;
}

bool passesThroughPost(Vector3 position, Vector3 target)
{
    constexpr float farthestShare = 60;
    const Vector3 post{std::copysign(PitchModel::kGoalMouthHalfWidth, target.x), 0,
                       std::copysign(match().pitch.halfLength, target.z)};
    const Vector3 way = AI_diffXZ(position, target), toPost = AI_diffXZ(post, target);
    if (AI_dotXZ(way, way) == 0 || AI_dotXZ(toPost, toPost) == 0)
        return false;
    const float share = AI_dotXZ(way, toPost) / AI_dotXZ(way, way);
    const Vector3 miss = toPost - way * std::min(share, 1.0f);
    return share >= 0 && share < farthestShare && AI_dotXZ(miss, miss) < kNetClearance * kNetClearance / 2;
}

void guardPost(MatchPlayer& player)
{
    constexpr float nudge = 1, rebound = 64;
    Vector3 target = ACTOR_of(player).getMoveTarget();
    if (player.task == Task::injuredDown || std::fabs(target.z) <= match().pitch.goalAreaLine ||
        std::fabs(target.x) >= PitchModel::kGoalAreaHalfWidth ||
        !passesThroughPost(PLAYER_getPosition(player), target))
        return;
    const bool collides = !player.isKeeper() && player.tacticsFree;
    target.z -= std::copysign(collides ? nudge + rebound : nudge, target.z);
    redirect(player, target);
    if (collides)
        bumpInto(player, "COLLIDE_JOG");
}

} // namespace

void TACTICS_netGuard(MatchPlayer& player)
{
    if (!guardNet(player))
        guardPost(player);
}
