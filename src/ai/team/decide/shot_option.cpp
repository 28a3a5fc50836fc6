/*
 * Rates a shot by the player on the ball so that it can be compared with his other options.
 * CPUAI_buildShotOption rules out places to shoot from and drops a keeper who has left his area,
 * so that the chance is then rated as unguarded. CPUAI_scoreShot gives 0 to a shot that is too
 * early or too far, a fixed share of the top score to an obvious chance, and a weighted sum of
 * angle, distances and blockers to the others. The order matters, since the first match ends the
 * rating.
 */
#include "ai/team/decide/shot_option.h"

#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/line_up/management.h"

namespace
{

// Open angles, in turns.
constexpr float kTightOpening = 1.0f / 36, kFairOpening = 1.0f / 24, kWideOpening = 1.0f / 18;

struct ShotChance
{
    bool guarded = false;
    float opening = 0; // the angle from the keeper to the nearer end of a window twice the goal's width
    float keeperDistance = 0; // without a guard: the goal's
    int blockers = 0;
};

ShotChance viewShotChance(const OptionContext& context, PlayerRef guard)
{
    const CpuSnapshot& view = context.view;
    const Vector3 aside{2 * PitchModel::kGoalMouthHalfWidth, 0, 0};
    const float one = MATCHMATH_heading(view.reference, context.goal + aside);
    const float other = MATCHMATH_heading(view.reference, context.goal - aside);
    const float window = MATCHMATH_absWrapTurn(one - other);
    // Blockers stay at 0 here even if the snapshot has counted some.
    if (!guard)
        return {.opening = window, .keeperDistance = view.shot.goal.distance};
    const OffsetRecord keeper = view.opponents[guard->slot];
    // With ends at 0.05 and -0.05 and the keeper at 0.02 the candidates are 0.10, 0.03 and 0.07,
    // so the opening is 0.03. The window itself is the limit when the keeper stands far outside
    // it.
    return {true,
            std::min({window, MATCHMATH_absWrapTurn(keeper.direction - one),
                      MATCHMATH_absWrapTurn(keeper.direction - other)}),
            keeper.distance, view.shot.blockers};
}

int framesInPossession()
{
    return match().state.clock.frame - match().ball.possessionChangeFrame;
}

// Tells whether the player should first control the ball, or run on with it.
bool isTooEarlyToShoot(const OptionContext& context, float keeperDistance)
{
    constexpr float longVolley = 1000, longestVolley = 1500, keeperOffLine = 500, keeperFar = 800;
    constexpr float keeperOutOfSight = 1500, roomToRun = 1200;
    constexpr int justGained = 10;
    const float distance = context.view.shot.goal.distance;
    // A first-time shot from beyond 1500 always waits. From 1000 to 1500 it waits if the keeper is
    // more than 500 away, and from nearer if he is more than 800 away.
    if (context.firstTime &&
        (distance > longestVolley || keeperDistance > (distance > longVolley ? keeperOffLine : keeperFar)))
        return true;
    return (keeperDistance > keeperOutOfSight && framesInPossession() < justGained) ||
           (context.view.clearShot && keeperDistance > roomToRun);
}

// Returns the share of a sure thing that a plain chance is worth, or nothing if the shot must be weighed up.
std::optional<double> rateObviousChance(const OptionContext& context, const ShotChance& chance)
{
    constexpr float pointBlank = 400, close = 600, near = 800, inRange = 1056;
    constexpr float hurriedPointBlank = 480, hurriedClose = 720;
    const float distance = chance.keeperDistance;
    // With a clear lane and a tackle threatening, distance alone decides and the opening is not
    // looked at.
    if (context.view.clearShot && distance < inRange && context.canBeTackled())
        return distance < hurriedPointBlank ? 1 : distance < hurriedClose ? 1.0 / 3 : 1.0 / 6;
    // At point-blank range 10 degrees are enough with nobody in the way, and 15 are needed
    // otherwise.
    if (distance < pointBlank && chance.opening > (chance.blockers ? kFairOpening : kTightOpening))
        return 1;
    if (!chance.blockers && distance < close && chance.opening > kFairOpening)
        return 1.0 / 3;
    if (!chance.blockers && distance < near && chance.opening > kWideOpening)
        return 1.0 / 6;
    if (match().decision.triesBlockedShot && chance.blockers && !context.view.clearShot &&
        distance < inRange && chance.opening > kTightOpening)
        return 1.0 / 5;
    return {};
}

// Returns about 0.75 to 1.8: higher for a good shooter, and when he has settled on the ball and faces the
// keeper.
double shotComposure(const OptionContext& context)
{
    constexpr int settledFrames = 25, framesAfterTurn = 12;
    constexpr float facesKeeper = 1.0f / 6;
    const MatchPlayer& holder = context.holder;
    // Three skills that sum to 240 give 0.8 + 0.8 = 1.6 when settled and 0.75 + 0.4 = 1.15 when
    // not.
    const int skills = PLAYER_getAttribute(holder, Attribute::shotPower) +
                       PLAYER_getAttribute(holder, Attribute::shotAccuracy) +
                       PLAYER_getAttribute(holder, Attribute::longBalls);
    const PlayerRef keeper = TEAM_getGoalkeeper(holder.team->opponent->index);
    const float toKeeper =
        keeper ? context.view.opponents[keeper->slot].direction : context.view.shot.goal.direction;
    const bool settled = !context.firstTime && framesInPossession() > settledFrames &&
                         match().state.clock.frame - match().ball.lastTurnFrame > framesAfterTurn &&
                         MATCHMATH_absWrapTurn(context.facing - toKeeper) < facesKeeper;
    return settled ? 0.8 + skills / 300.0 : 0.75 + skills / 600.0;
}

bool isBeyondHisRange(const OptionContext& context)
{
    constexpr float yard = 48;
    const std::optional<int> range = INMATCH_shootingRange(context.holder.id);
    // A player without a range has no limit. A range of 25 reaches 25 * 48 = 1200.
    return range && context.view.shot.goal.distance > float(*range) * yard;
}

double CPUAI_scoreShot(const OptionContext& context, PlayerRef guard)
{
    constexpr double leastAngleDivisor = 40, angleWeight = 11, distanceWeight = 15;
    const ShotChance chance = viewShotChance(context, guard);
    // Without a guard there is no reason to wait, so the test is skipped.
    if (chance.guarded && isTooEarlyToShoot(context, chance.keeperDistance))
        return 0;
    if (isBeyondHisRange(context))
        return 0;
    if (const auto share = rateObviousChance(context, chance))
        return context.maxScore * *share;

    const CpuTeamValues& values = context.values;
    const double composure = shotComposure(context), opening = CPUAI_angleSteps(chance.opening);
    // Composure above 1 shrinks this divisor and stretches `range` below, so both terms favour a
    // composed shooter: a liking of 90 at composure 1.5 gives 60 + 1 = 61. The added 1 keeps both
    // divisors above zero.
    const double angleDivisor =
        std::max(std::trunc(context.liking.shotAngle / composure), leastAngleDivisor) + 1;
    const double range = std::max(std::trunc(context.liking.shotDistance * composure), 0.0) + 1;
    double score = context.maxScore / (chance.guarded ? 4 : 2) +
                   angleWeight * values.shotAngle * opening / angleDivisor -
                   double(values.shotDefenders) * chance.blockers;
    // Only a guarded goal makes distance count. With 900 to the goal, 600 to the keeper and a
    // range of 1501 the quotient is about 1, so nearly 15 * shotDistance is taken off.
    if (chance.guarded)
        score -= distanceWeight * values.shotDistance *
                 (context.view.shot.goal.distance + chance.keeperDistance) / range;
    // Under 10 degrees a further share is lost, which grows as the opening closes: at three steps
    // it is a quarter of the maximum.
    if (chance.opening < kTightOpening)
        score -= context.maxScore / (opening + 1);
    return score;
}

} // namespace

std::optional<CpuOption> CPUAI_buildShotOption(const OptionContext& context)
{
    PlayerRef guard = context.view.shot.guard;
    if (guard && !FIELD_isInPenaltyArea(PLAYER_getPosition(*guard), guard->team->defendedEnd))
        guard = nullptr;
    if (PLAYER_isInOwnHalf(context.holder) || (guard && context.third != Third::attacking))
        return {};
    // A score of 0 or below still yields an option; only the checks above return none.
    return CpuOption{.kind = OPTION_SHOT,
                     .score = CPUAI_weigh(10 * CPUAI_scoreShot(context, guard), context.liking.shot)};
}
