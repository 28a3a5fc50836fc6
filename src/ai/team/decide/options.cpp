/*
 * Gathers what the option builders need to know about the deciding player and supplies the factors
 * they share. The context is filled once from the player, his snapshot and his team's tuning. The
 * builders then measure gains from the snapshot's reference point and scale their scores by the
 * turn of a pass and by the value of the player's own shot.
 */
#include "ai/team/decide/options.h"

#include "ai/player/tackle/tackling.h"
#include "ai/team/decide/snapshot.h"
#include "ai/team/space/space.h"
#include "match/core/movement.h"

// Members are initialised in the order of their declaration, and later ones use earlier ones:
// maxScore needs values, and challengerDistance needs view and challenger. Without a challenger
// the distance is the pitch length, which counts as far away.
OptionContext::OptionContext(const MatchPlayer& player, bool isFirstTime)
    : holder(player), firstTime(isFirstTime), view(CPUAI_snapshotOf(player)),
      liking(CPUAI_getOptionSet(player)), values(match().tuning[player.team->index].values),
      maxScore(values.maxOptionValue), position(PLAYER_getPosition(player)), facing(PLAYER_getFacing(player)),
      goal(TEAM_attackedGoal(*player.team)), third(PLAYER_getThird(player)),
      line(LINEUP_groupOf(player.positionCode)), challenger(AISPACE_ownerAtPlayer(player)),
      challengerDistance(challenger ? view.opponents[challenger->slot].distance : match().pitch.length)
{
}

bool OptionContext::isJostled() const
{
    return challenger && challenger->task == Task::tackleJostle;
}

bool OptionContext::canBeTackled() const
{
    return challenger && AI_startConsTackle(*challenger, true);
}

float OptionContext::forwardGain(Vector3 point) const
{
    return std::fabs(goal.z - view.reference.z) - std::fabs(goal.z - point.z);
}

float OptionContext::inwardGain(Vector3 point) const
{
    return std::fabs(view.reference.x) - std::fabs(point.x);
}

float CPUAI_passFacingFactor(float turn)
{
    constexpr float aheadDegrees = 67, asideDegrees = 112, behindDegrees = 157;
    constexpr float asideFactor = 0.9f, behindFactor = 0.8f;
    // The turn counts alike to either side: 0.3 of a turn is 108 degrees and gives 0.9, while 157
    // degrees or more gives 0.
    const float degrees = MATCHMATH_absWrapTurn(turn) * 360;
    return degrees < aheadDegrees    ? 1
           : degrees < asideDegrees  ? asideFactor
           : degrees < behindDegrees ? behindFactor
                                     : 0;
}

GoalApproach CPUAI_goalApproach(const MatchTeam& team, Vector3 point)
{
    const Vector3 goal = TEAM_attackedGoal(team);
    GoalApproach approach{.distance = PLANE_approxdistance(point, goal).length};
    for (const PlayerRef opponent : team.opponent->onPitch())
    {
        if (PLANE_approxdistance(PLAYER_getPosition(*opponent), goal).length >= approach.distance)
            continue;
        if (opponent->isKeeper())
            approach.keeperAhead = true;
        else
            approach.defendersAhead++;
    }
    return approach;
}

float CPUAI_clearShotPassFactor(const OptionContext& context, Vector3 point)
{
    constexpr float toBetterPlace = 0.8f, toWorsePlace = 0.5f;
    const ShotLine& shot = context.view.shot;
    if (shot.blockers > 0)
        return 1;
    // With nobody guarding a goal this near, no pass may compete with the shot.
    if (!shot.guard && shot.goal.distance < match().pitch.thirdLength)
        return 0;
    const GoalApproach approach = CPUAI_goalApproach(*context.holder.team, point);
    if (!approach.keeperAhead)
        return 1;
    // From here the keeper is nearer to the goal than the point. One defender there too rules the
    // pass out.
    if (approach.defendersAhead > 0)
        return 0;
    return approach.distance < shot.goal.distance ? toBetterPlace : toWorsePlace;
}

bool CPUAI_isWidePlayer(const MatchPlayer& player)
{
    const WingSetting wings = match().tuning[player.team->index].wingSetting;
    const WingSetting own = LINEUP_laneOf(player.positionCode) == 0 ? WingSetting::right : WingSetting::left;
    return (LINEUP_isOnFlank(player.positionCode) && (wings == WingSetting::both || wings == own)) ||
           std::fabs(PLAYER_getPosition(player).x) > match().pitch.quarterWidth;
}
