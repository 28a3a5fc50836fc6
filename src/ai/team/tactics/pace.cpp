/*
 * Turns a player's distance to his target and the state of play into a pace and an urgency. For
 * defenders and attackers alike a ramp is first set up from the places of ball, player and target
 * and the counts of players beyond the ball. The ramp is then read at the player's distance, cut
 * down close to the target, and lowered again if he is tired. Urgency does not use the ramp.
 * Nothing is stored here: the caller gets plain values.
 */
#include "ai/team/tactics/pace.h"

#include "match/rules/offside.h"

namespace
{

// The pace rises from `least` at the target to `most` at the distance `fullFrom`. It falls again for a player
// who is farther from the ball than `ballRange`.
struct PaceRamp
{
    // Whoever builds a ramp must set fullFrom and ballRange above zero, because paceOnRamp divides
    // by them.
    float least = 0, most = kPaceSprint;
    float fullFrom = 0, ballRange = 0;

    void shift(float pace)
    {
        least += pace;
        most += pace;
    }
};

bool standsClearlyOffside(const MatchPlayer& player)
{
    constexpr float margin = 96;
    const GoalEnd goal = GoalEnd::attackedBy(*player.team);
    const Vector3 position = PLAYER_getPosition(player);
    const auto line = TEAM_getOffsideLine(*player.team);
    return line && goal.isInHalf(position) && goal.depthOf(position) < goal.depthOf(*line) - margin;
}

// A player who is out of breath walks or stands where he would otherwise jog.
float capByTiredness(const MatchPlayer& player, float pace, float most)
{
    // The limit of 4.6 lies just above kPaceJog, so a jog is still cut but a run is not. The
    // smaller of pace and most is tested because least can exceed most on a long way. A player
    // clearly offside keeps his pace, so that he gets back.
    constexpr float tired = 0.75f, exhausted = 0.25f, leisurely = 4.6f;
    if (player.energy >= tired || std::min(pace, most) > leisurely || standsClearlyOffside(player))
        return pace;
    return std::min(pace, player.energy < exhausted ? 0 : kPaceWalk);
}

float paceOnRamp(const MatchPlayer& player, float distance, PaceRamp ramp)
{
    constexpr float there = 100, near = 200, far = 500;
    if (distance < far)
    {
        ramp.most = std::min(ramp.most, distance < there  ? kPaceTrot
                                        : distance < near ? kPaceRun
                                                          : kPaceFast);
        ramp.least = std::clamp(ramp.least, 0.0f, ramp.most);
    }
    else
        ramp.least = std::max(ramp.least, kPaceWalk);
    // The smaller of the two shares counts. With fullFrom 600 and ballRange 2000, a target 300
    // away gives 0.5 and a ball 2500 away gives 0.8; most is 7.5 at that distance, so from a least
    // of 0 the pace is 3.75.
    const float share = std::min(std::min(distance, ramp.fullFrom) / ramp.fullFrom,
                                 ramp.ballRange / std::max(TACTICS_ballDistance(player), ramp.ballRange));
    return capByTiredness(player, ramp.least + (ramp.most - ramp.least) * share, ramp.most);
}

PaceRamp attackingRamp(const GoalEnd& goal, Vector3 position, Vector3 ball)
{
    // Thirds are named from the side of the goal's defenders, so "attacking" here is the third
    // farthest from the goal under attack. As play nears that goal, full pace is reached closer to
    // the target and kept farther from the ball.
    if (goal.thirdOf(ball) == Third::attacking)
        return {.fullFrom = 800, .ballRange = 600};
    if (!goal.isInHalf(ball) || !goal.isInHalf(position))
        return {.fullFrom = 600, .ballRange = 800};
    if (goal.thirdOf(ball) != Third::defensive)
        return {.fullFrom = 400, .ballRange = 1000};
    if (goal.thirdOf(position) != Third::defensive)
        return {.fullFrom = 300, .ballRange = 1200};
    return {.fullFrom = 200, .ballRange = 1400};
}

// In the opponents' half the others hurry if few are ahead of the ball, and ease off if many are.
void adjustForPlayersAhead(PaceRamp& ramp, bool targetIsAhead)
{
    const int ahead = match().tactics.attackersBeyondBall;
    if (ahead >= 2)
    {
        const float ease = ahead == 2 ? 1 : 2;
        ramp.fullFrom += 150 * ease;
        ramp.ballRange -= 200 * ease;
        // This can push least below zero; paceOnRamp brings it back to zero or more.
        ramp.shift(-kPaceWalk * ease);
        return;
    }
    ramp.fullFrom = 200;
    ramp.ballRange = targetIsAhead ? 2000 : 1400;
    if (targetIsAhead)
        ramp.least = kPaceRun;
}

} // namespace

float TACTICS_formationPace(const MatchPlayer& defender, Vector3 target)
{
    constexpr float nearBall = 800, levelWithBall = 100, farFromPlace = 1000;
    constexpr float backOutOfPlace = 800, backFarOutOfPlace = 1500; // for a central defender
    const TacticsState& tactics = match().tactics;
    const GoalEnd goal = GoalEnd::defendedBy(*defender.team);
    const float ballToGoal = goal.roughDistanceTo(match().ball.position);
    const float ownToGoal = goal.roughDistanceTo(PLAYER_getPosition(defender));
    const bool targetIsGoalSide = goal.roughDistanceTo(target) < ballToGoal;
    const float distance = PLAYER_distanceTo(defender, target);
    const int spareDefenders = tactics.defendersBeyondBall - tactics.attackersBeyondBall;

    PaceRamp ramp{.fullFrom = 600, .ballRange = 2000};
    // With enough cover the top pace drops. Otherwise a defender near the ball who is not yet 100
    // units goal-side of it must at least run, so that he gets back behind it.
    if (spareDefenders >= 2)
        ramp.most = spareDefenders >= 3 && ownToGoal > ballToGoal ? kPaceJog : kPaceRun;
    else if (targetIsGoalSide && TACTICS_ballDistance(defender) < nearBall &&
             ownToGoal + levelWithBall > ballToGoal)
    {
        ramp.least = kPaceRun;
        ramp.fullFrom = 200;
    }
    else if (targetIsGoalSide && AI_isCentralDefender(defender) && distance > backOutOfPlace)
        ramp.least = distance > backFarOutOfPlace ? kPaceJog : kPaceTrot;
    if (distance >= farFromPlace)
        ramp.least = std::max(ramp.least, kPaceTrot);
    return paceOnRamp(defender, distance, ramp);
}

float TACTICS_attackingPace(const MatchPlayer& attacker, Vector3 target)
{
    constexpr float longWay = 600, wellAhead = 200;
    const GoalEnd goal = GoalEnd::attackedBy(*attacker.team);
    const Vector3 position = PLAYER_getPosition(attacker), ball = match().ball.position;
    const float distance = PLAYER_distanceTo(attacker, target);
    const float aheadOfBall = goal.depthOf(ball) - goal.depthOf(target);

    PaceRamp ramp = attackingRamp(goal, position, ball);
    if (goal.isInHalf(position))
        ramp.least += goal.thirdOf(position) == Third::defensive ? kPaceTrot : kPaceWalk;
    if (distance > longWay && aheadOfBall > wellAhead)
        ramp.least += kPaceJog;
    if (!TACTICS_isDefender(attacker) && !attacker.team->humanControllers)
        ramp = {.least = ramp.least + kPaceJog, .fullFrom = 200, .ballRange = 2000};
    if (goal.isInHalf(ball) && goal.isInHalf(position))
        adjustForPlayersAhead(ramp, aheadOfBall > 0);
    // The additions to least can pass the top pace, for example 3 + 4.5 + 4.5 = 12, and paceOnRamp
    // does not clamp least from 500 units on.
    return std::min(paceOnRamp(attacker, distance, ramp), kPaceSprint);
}

float TACTICS_formationUrgency(const MatchPlayer& player, Vector3 target)
{
    constexpr float remote = 2000, awayFromBall = 1000, targetAwayFromBall = 800, awayFromGoal = 1200;
    constexpr float involvedScale = 600, awayScale = 300, remoteScale = 150, least = 0.01f;
    const float toBall = TACTICS_ballDistance(player);
    const float targetToBall = MATCHMATH_planarDistance(target, match().ball.position);
    const float depth = std::fabs(GoalEnd::defendedBy(TACTICS_defenders()).depthOf(target));
    float scale = involvedScale;
    // All three distances must exceed the limit here. Distances of 1200, 900 and 1500 take the
    // middle scale instead and give 300 / 3600, about 0.08.
    if (std::min({toBall, targetToBall, depth}) > remote)
        scale = remoteScale;
    else if (toBall >= awayFromBall && targetToBall >= targetAwayFromBall && depth >= awayFromGoal)
        scale = awayScale;
    return std::clamp(scale / std::max(toBall + targetToBall + depth, 1.0f), least, kUrgencyKeen);
}

bool TACTICS_isTargetAcrossBall(const MatchPlayer& player, Vector3 target, const GoalEnd& goal)
{
    constexpr float clearly = 200;
    const float ballDepth = goal.depthOf(match().ball.position);
    const float ahead = ballDepth - goal.depthOf(PLAYER_getPosition(player));
    // With the ball at depth 1000 and the player at 700 he is 300 ahead, so a target at depth 1300
    // or more counts as across the ball.
    return ahead > clearly && goal.depthOf(target) - ballDepth >= ahead && !AI_isCentralDefender(player);
}
