/*
 * Builds the options that play the ball far: through balls, lobs, crosses and clearances. The
 * builders work alike: they rule out situations and receivers first, then compute a raw score as a
 * share of the context's maxScore or from tuning values, and most weigh it by the player's liking.
 * For a through ball, every runner offers up to three points, which are filtered against the
 * offside line and then compete for one best pass. Crosses go into the caller's list one by one,
 * while the other builders return a single option, and the first-time clearance returns one in
 * every case.
 */
#include "ai/team/decide/long_balls.h"

#include "ai/player/receive/reach.h"
#include "ai/player/receive/reception.h"
#include "ai/team/levels.h"
#include "ai/team/space/space.h"
#include "ai/team/tactics/state.h"
#include "match/assist/kick_request.h"
#include "match/assist/lanes.h"
#include "match/assist/receiver_rating.h"
#include "match/ball/predict.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/rules/offside.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

// Returns the points to which the runner could be sent: in his region, towards the goal and straight ahead.
std::array<Vector3, 3> throughPointsFor(const OptionContext& context, const MatchPlayer& runner)
{
    constexpr int longWait = 15;
    constexpr float share = 2.0f / 3, insideLines = 400;
    const Vector3 position = PLAYER_getPosition(runner);
    // Without a region point the runner's own position stands in, so the points made from it fall
    // together on the spot where he is, apart from the clamping.
    Vector3 nearGoal = AISPACE_regionPointNearGoal(runner).value_or(position);
    // The runner gets farther while the passer is still on his way to the ball.
    if (const auto touch = AI_pendingReception();
        !context.firstTime && touch && touch->arrivalFrame - match().state.clock.frame > longWait)
        nearGoal =
            PLANE_offset(nearGoal, PLANE_approxdistance(context.view.reference, context.position).length,
                         MATCHMATH_heading(position, nearGoal));
    const Vector3 forward = AISPACE_regionForwardPoint(runner).value_or(position);
    // The second and third points lie two thirds of the way, so a runner at z 1000 with a region
    // point at z 2500 is also offered z 2000. All three are kept 400 inside the lines.
    return {AI_clampToPitch(nearGoal, insideLines),
            AI_clampToPitch(position + (nearGoal - position) * share, insideLines),
            AI_clampToPitch(position + (forward - position) * share, insideLines)};
}

// `line` is the z of the offside line.
bool CPUAI_filterThroughPoint(const OptionContext& context, Vector3 point, const MatchPlayer& runner,
                              float line)
{
    const float forward = TEAM_forwardSign(*runner.team);
    // Multiplying by the forward sign makes larger values lie nearer the attacked goal for either
    // team. The point must be beyond the offside line, and a passer who stands in a penalty area
    // may only aim into one. The runner himself must not be past the line unless the setting
    // allows it.
    return point.z * forward > std::fabs(line) &&
           (FIELD_isInAnyPenaltyArea(point) || !FIELD_isInAnyPenaltyArea(context.position)) &&
           (PLAYER_getPosition(runner).z * forward <= std::fabs(line) || VAR_getint("CPURUNOFFSIDE"));
}

double scoreThroughLength(const OptionContext& context, const CpuOption& pass, float safety)
{
    const CpuTeamValues& values = context.values;
    // A first-time pass has both distance limits halved.
    const double reach = context.firstTime ? 0.5 : 1;
    const bool inRange = pass.length > values.minThroughPassDistance * reach &&
                         pass.length < values.maxThroughPassDistance * reach;
    if (inRange &&
        (context.firstTime ? !PLAYER_isInOwnHalf(context.holder) : context.third != Third::defensive))
    {
        // Distance to the side counts half: a point 600 aside and 400 short of the goal line is
        // rated as 500 away, the root of 300 squared plus 400 squared.
        const double toGoal = MATCHMATH_planarLength({pass.point.x / 2, 0, context.goal.z - pass.point.z});
        // The safety sets the starting value: 0 gives a quarter of the maximum, 0.5 gives 1 / 2.5
        // or 40 percent, and 1 gives all of it. Distance left to the goal and length of the pass
        // are then taken off, so the result can be negative.
        return context.maxScore / (4 - 3 * safety) - values.throughPassForward * toGoal -
               double(values.throughPassSafe) * pass.length;
    }
    // A pass beyond the range is still possible, even out of the defensive third, but fades with
    // length. At twice the maximum distance and a liking of 100 it gets a quarter of the maximum
    // score.
    if (!context.firstTime && pass.length > float(values.maxThroughPassDistance))
        return context.maxScore / 2 * values.maxThroughPassDistance / pass.length *
               context.liking.throughPass / 100;
    return 0;
}

double CPUAI_scoreThroughPoint(const OptionContext& context, const CpuOption& pass, float safety)
{
    constexpr float widthPerBlocker = 400;
    constexpr int mostBlockers = 2;
    const CpuSnapshot& view = context.view;
    // The nearer he is to being through himself, the less far aside he plays the ball.
    const float widest = widthPerBlocker * float(std::min(view.shot.blockers, mostBlockers) + 1);
    // The permitted width is 400 with no blocker, 800 with one and 1200 with two or more. With a
    // clear shot, a pass without any safety is dropped outright.
    if ((view.clearShot && safety == 0) || std::fabs(pass.point.x - view.reference.x) > widest)
        return 0;
    double score = scoreThroughLength(context, pass, safety) *
                   CPUAI_passFacingFactor(MATCHMATH_heading(view.reference, pass.point) - context.facing);
    if (score >= 1)
        score *= CPUAI_clearShotPassFactor(context, pass.point);
    return view.clearShot ? score / 4 : score;
}

// Replaces `best` by a pass to this point, if that scores higher before the passer's skill and the risk
// count.
void CPUAI_offerThroughPoint(const OptionContext& context, const PassRater& rater, const MatchPlayer& runner,
                             Vector3 point, CpuOption& best)
{
    constexpr float fastest = 30, slowest = 10, shortest = 50, safe = 0.6f, risky = 0.3f, shortPass = 1200,
                    farBack = 480;
    const MatchPlayer& holder = context.holder;
    CpuOption pass{.kind = OPTION_THROUGH_BALL,
                   .receiver = runner,
                   .point = {point.x, 0, point.z},
                   .length = MATCHMATH_planarDistance(context.view.reference, point)};
    // The pass takes as long as the runner needs, but the ball covers no more than 30 per frame. A
    // length of 1200 therefore takes at least 40 frames. If the runner needs 130, the ball would
    // have to go slower than 10 per frame (1200 < 1300), and the point is dropped.
    pass.frames = std::max(AI_timeToReach(runner, point), pass.length / fastest);
    if (pass.length < shortest || pass.length < slowest * pass.frames)
        return;
    const float safety = context.view.clearShot
                             ? ASSIST_isLaneOpen(holder, point, pass.length, 2 * pass.frames)
                             : rater.rate(PLANE_distanceheading(point, context.position), pass.frames);
    // This raw score is compared with a stored one that already includes skill and risk, so the
    // order in which points are offered can affect the result.
    double score = CPUAI_scoreThroughPoint(context, pass, safety);
    if (CPUAI_toScore(score) <= best.score)
        return;

    pass.lofted = safety <= safe && (pass.length >= shortPass || context.view.shot.blockers <= 1);
    const double skill = PLAYER_getAttribute(holder, Attribute::passing) / 100.0;
    // Passing 80 gives 0.64 + 0.5 = 1.14, or 0.57 for a lofted ball. A pass along the ground with
    // a safety of 0.6 or less is left as it is.
    if (pass.lofted || safety > safe)
        score *= (skill * skill + 0.5) / (pass.lofted ? 2 : 1);
    if (safety < risky)
        score /= match().ball.olderPossessor == holder ? 8 : 2;
    if (MATCHMATH_planarDistance(point, context.goal) > PLAYER_distanceTo(holder, context.goal) + farBack)
        score /= 4;
    pass.score = CPUAI_toScore(score);
    best = pass;
}

double CPUAI_scoreLobTarget(const OptionContext& context, const MatchPlayer& mate)
{
    constexpr float leastGain = 1500;
    constexpr int poorHeader = 33;
    const float gain = std::fabs(context.goal.z - context.position.z) -
                       std::fabs(context.goal.z - PLAYER_getPosition(mate).z);
    if (LINEUP_groupOf(mate.positionCode) != PositionGroup::attack || gain < leastGain ||
        context.view.mates[mate.slot].distance < float(context.values.minLobPassDistance))
        return 0;

    OptionScore percent = context.liking.lobPass;
    // In the middle half of the pitch the liking is doubled or tripled, and the cap of 100 below
    // limits it: 40 becomes 80, or 100 for a dangerous target. Elsewhere a poor header is ruled
    // out, and a lob from the defensive third keeps a quarter of the liking.
    if (std::fabs(context.position.z) < match().pitch.quarterLength)
        percent *= CPUAI_isDangerousTarget(mate) ? 3 : 2;
    else if (PLAYER_getAttribute(mate, Attribute::heading) <= poorHeader)
        return 0;
    else if (context.third == Third::defensive)
        percent /= 4;
    const Mentality mentality = match().tactics.plans[mate.team->index].mentality;
    const double urgency = mentality == Mentality::desperate ? 2 : mentality == Mentality::attack ? 1 : 0.5;
    return double(std::min<OptionScore>(percent, 100)) * context.values.diagonalCross * urgency / 100;
}

// Returns the distance along the pitch from the holder to his team's last outfield player.
float distanceToLastMan(const OptionContext& context)
{
    const PlayerRef last = context.holder.team->deepestOutfield;
    // The result is 0 both when there is no such player and when the holder is the last man
    // himself.
    return last ? std::fabs(context.position.z - PLAYER_getPosition(*last).z) : 0;
}

bool standsInOwnArea(const OptionContext& context)
{
    return FIELD_isInPenaltyArea(context.position, context.holder.team->defendedEnd);
}

} // namespace

std::optional<CpuOption> CPUAI_buildThroughBallOptions(const MatchPlayer& holder, bool firstTime)
{
    const MatchTeam& team = *holder.team;
    // A computer-controlled outfield player misses the chance for a through ball in a share of
    // cases set by the difficulty. Goalkeepers and players with a controller are exempt.
    if (!holder.controller && !holder.isKeeper() &&
        RAND_percent() < DIFFICULTY_value(DifficultyColumn::cpuBadPassPercent, team.index))
        return {};
    const auto isRunner = [&](PlayerRef mate) {
        return mate != holder && PLAYER_getThird(*mate) == Third::attacking &&
               PLAYER_offsideDepth(*mate) <= 0;
    };
    // This is checked before the context and the rater are built, so that nothing is computed when
    // nobody can run.
    if (std::ranges::none_of(team.onPitch(), isRunner))
        return {};

    const OptionContext context(holder, firstTime);
    const PassRater rater(context.position, *team.opponent, kAssistAngle);
    // Without an offside line the halfway line at z 0 takes its place, so points must at least be
    // in the opponents' half.
    const float line = TEAM_getOffsideLine(team).value_or(0);
    CpuOption best;
    for (const PlayerRef mate : team.onPitch())
        if (isRunner(mate))
            for (const Vector3 point : throughPointsFor(context, *mate))
                if (CPUAI_filterThroughPoint(context, point, *mate, line))
                    CPUAI_offerThroughPoint(context, rater, *mate, point, best);
    if (best.score <= 0)
        return {};
    best.score = CPUAI_weigh(10 * double(best.score), context.liking.pass, context.liking.throughPass);
    return best;
}

bool CPUAI_isDangerousTarget(const MatchPlayer& player)
{
    return std::fabs(PLAYER_getPosition(player).x) < PitchModel::kPenaltyAreaHalfWidth &&
           PLAYER_getThird(player) == Third::attacking;
}

std::optional<CpuOption> CPUAI_buildLobPassOptions(const OptionContext& context)
{
    const MatchTeam& team = *context.holder.team;
    if (context.third == Third::attacking)
        return {};
    PlayerRef receiver;
    double best = 0;
    for (const PlayerRef mate : team.onPitch())
        if (const double score = CPUAI_scoreLobTarget(context, *mate); score > best)
        {
            receiver = mate;
            best = score;
        }
    if (!receiver)
        return {};
    // A team that plays safe gives the lob a minimum value for using up time. A forward who
    // qualifies is still needed, and the option is marked as time wasting only if this minimum
    // exceeds his own score.
    const double timeWasting =
        match().tactics.plans[team.index].mentality == Mentality::safe ? context.values.longPassKillTime : 0;
    const float facing =
        CPUAI_passFacingFactor(context.view.mates[receiver->slot].direction - context.facing);
    return CpuOption{.kind = OPTION_LOB_PASS,
                     .score = CPUAI_weigh(20 * std::max(best, timeWasting) * facing, context.liking.pass,
                                          context.liking.lobPass),
                     .receiver = receiver,
                     .wastesTime = best < timeWasting};
}

void CPUAI_buildCrossOptions(const OptionContext& context, OptionList& options)
{
    constexpr float shortest = 960, leastDepth = 2100;
    const MatchTeam& team = *context.holder.team;
    if (context.view.clearShot ||
        context.position.z * TEAM_forwardSign(team) <= match().pitch.halfLength - match().pitch.fifthLength ||
        std::fabs(context.position.x) <= PitchModel::kPenaltyAreaHalfWidth)
        return;
    const PlayerRef keeper = TEAM_getGoalkeeper(team.opponent->index);
    const Vector3 danger = keeper ? PLAYER_getPosition(*keeper) : context.goal;
    bool anybody = false;
    for (const PlayerRef mate : team.onPitch())
    {
        const float length = PLAYER_distanceTo(*mate, context.position);
        // The minimum length also rules out the holder, whose distance from his own position is 0.
        // Receivers must be nearer than he is to the keeper, or to the goal if there is no keeper.
        if (length <= shortest || std::fabs(PLAYER_getPosition(*mate).z) <= leastDepth ||
            PLAYER_distanceTo(*mate, danger) >= PLAYER_distanceTo(context.holder, danger))
            continue;
        options.add(
            CpuOption{.kind = OPTION_CROSS,
                      .score = CPUAI_toScore(context.maxScore / 2 - double(context.values.cross) * length),
                      .receiver = mate});
        anybody = true;
    }
    if (!anybody && AI_isWellInsidePitch(context.view.reference))
        options.add(CpuOption{.kind = OPTION_DRIBBLE,
                              .score = CPUAI_toScore(context.maxScore / 3),
                              .dribble = DRIBBLE_HOLD,
                              .direction = context.facing});
}

std::optional<CpuOption> CPUAI_buildClearanceOption(const OptionContext& context)
{
    const MatchPlayer& holder = context.holder;
    if (!PLAYER_isInOwnHalf(holder))
        return {};
    const double sure = context.maxScore;
    // Half the maximum is the base, with an eighth more for the last man. The distances to the
    // last man and to the challenger are taken off. A negative result does no harm, because the
    // weighing raises it to 100.
    const double danger =
        sure / 2 + (holder.team->deepestOutfield == holder ? sure / 8 : 0) -
        double(context.values.clearance) * (distanceToLastMan(context) + context.challengerDistance);
    double score = double(CPUAI_weigh(20 * danger, context.liking.pass, context.liking.clearance));
    // These additions come after the weighing, so a low liking for clearances does not reduce
    // them. The same holds for the goalkeeper's bonus below.
    if (BALL_getMaxHeight() > kHighBallHeight && context.third == Third::defensive)
        score = std::max(score + (standsInOwnArea(context) ? sure / 3 : 0), sure / 8);
    return CpuOption{.kind = OPTION_CLEARANCE,
                     .score = CPUAI_toScore(score + (holder.isKeeper() ? sure : 0))};
}

CpuOption CPUAI_buildFirstTimeClearance(const OptionContext& context)
{
    constexpr float pressed = 200;
    const double sure = context.maxScore;
    double score = 0;
    if (context.challenger &&
        PLANE_approxdistance(context.position, PLAYER_getPosition(*context.challenger)).length < pressed)
        score = sure - double(context.values.clearance) * distanceToLastMan(context);
    if (context.holder.isKeeper())
        score = std::max(score, sure / 10);
    // The cap must come before the high-ball case, which may exceed it: in the own penalty area
    // the score is set to a third of the maximum, whatever the pressure was.
    score = std::min(score, sure / 4);
    if (BALL_getMaxHeight() > kHighBallHeight && context.third == Third::defensive)
        score = standsInOwnArea(context) ? sure / 3 : std::max(score, sure / 8);
    return {.kind = OPTION_CLEARANCE, .score = CPUAI_toScore(score)};
}
