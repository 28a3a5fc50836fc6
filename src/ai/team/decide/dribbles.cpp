#include "ai/team/decide/dribbles.h"

#include "ai/player/receive/receive_plan.h"
#include "ai/team/manager/plan.h"
#include "ai/team/tactics/state.h"
#include "match/assist/kick_request.h"
#include "match/assist/lanes.h"
#include "match/body/ball_control_moves.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"

namespace
{

// A dribble must end well inside the pitch, or at least lead away from the lines that it is near.
bool staysOnPitch(Vector3 from, Vector3 to)
{
    constexpr float margin = 400;
    const PitchModel& pitch = match().pitch;
    return std::fabs(to.x) < std::max(pitch.halfWidth - margin, std::fabs(from.x)) &&
           std::fabs(to.z) < std::max(pitch.halfLength - margin, std::fabs(from.z));
}

// The opponents near the ball, each with a weight that falls with his distance.
class DribbleThreats
{
public:
    explicit DribbleThreats(const OptionContext& context)
    {
        constexpr float leastRadius = 400, firstTouchExtra = 200;
        const float radius = leastRadius +
                             float(100 - PLAYER_getAttribute(context.holder, Attribute::ballControl)) +
                             (context.firstTime ? firstTouchExtra : 0);
        for (const PlayerRef opponent : context.holder.team->opponent->onPitch())
        {
            const OffsetRecord way = context.view.opponents[opponent->slot];
            if (way.distance > radius)
                continue;
            const float share = way.distance / radius;
            const float weight =
                std::clamp(1 - (1.05f * share - 0.05f) * share, 0.0f, 1.0f) * (opponent->isKeeper() ? 2 : 1);
            m_weight += weight;
            m_towards += MATCHMATH_fromHeading(way.direction, weight);
            m_count++;
        }
    }

    // Returns the mean of weight * (1 - cos(angle to the opponent)) / 2, or 1 with nobody near. `ahead` is a
    // unit vector.
    float safety(Vector3 ahead) const
    {
        return m_count ? (m_weight - VEC3_dot(m_towards, ahead)) / float(2 * m_count) : 1;
    }

private:
    float m_weight = 0;
    Vector3 m_towards;
    int m_count = 0;
};

// Returns how far the challenger will move across the pitch in the next quarter of a second, if he can be
// caught on the wrong foot: he is near, and level with the ball or running across it.
std::optional<float> CPUAI_challengerMotion(const OptionContext& context)
{
    constexpr float nearChallenger = 800, slowest = 3, frames = 15, level = 50;
    if (context.challengerDistance >= nearChallenger)
        return {};
    const float motion = ACTOR_of(*context.challenger).getRootMotion().x;
    const float offset = PLAYER_getPosition(*context.challenger).x - context.view.reference.x;
    if (std::fabs(motion) <= slowest || (std::fabs(offset) >= level && (motion > 0) == (offset > 0)))
        return {};
    return motion * frames;
}

// Tells whether the team waits for more players to move up before it goes forward.
bool CPUAI_isBuildUp(const OptionContext& context)
{
    const TacticsState& tactics = match().tactics;
    const int mates = tactics.attackersBeyondBall, defenders = tactics.defendersBeyondBall;
    const AttackSetting setting = tactics.plans[context.holder.team->index].attackSetting;
    return context.view.shot.blockers >= 2 &&
           ((setting == AttackSetting::normal && mates == 0 && defenders >= 2) ||
            (setting == AttackSetting::cautious && mates <= 1 && defenders >= 3));
}

// What a dribble's score is made of, in the holder's situation.
struct DribbleWeights
{
    double safety, gain;
    bool countsInwardGain;
};

DribbleWeights dribbleWeights(const OptionContext& context)
{
    const double safety = context.values.dribble;
    const double gain = double(context.liking.dribbleRisky) * context.values.dribbleForward / 100;
    const bool comesInside = LINEUP_laneOf(context.holder.positionCode) != kOverlappingLane;
    if (context.view.clearShot)
        return {safety, 10 * gain, comesInside};
    if (context.third == Third::defensive || context.line == PositionGroup::defence)
        return {safety, 2 * gain, false};
    if (CPUAI_isBuildUp(context))
        return {1.5 * safety, 3 * gain, false};
    return {safety, 8 * gain, comesInside};
}

float CPUAI_dribbleTurnFactor(float turn)
{
    constexpr float sideways = 0.25f, backwards = 0.375f, sharpTurnFactor = 0.33f, aboutTurnFactor = 0.1f;
    const float size = MATCHMATH_absWrapTurn(turn);
    return size < sideways ? 1 : size < backwards ? sharpTurnFactor : aboutTurnFactor;
}

double CPUAI_scoreDribbleDirection(const OptionContext& context, const DribbleWeights& weights, Vector3 probe,
                                   float direction, float safety, std::optional<float> challengerMotion)
{
    constexpr float nearGoalLine = 300;
    const Vector3 from = context.view.reference;
    float gain = context.forwardGain(probe);
    if (gain < 0 && std::fabs(from.z) > match().pitch.halfLength - nearGoalLine)
        gain /= 4;
    if (weights.countsInwardGain)
        gain += context.inwardGain(probe) / 2;
    double score = weights.safety * safety + weights.gain * gain;
    if (challengerMotion)
        score +=
            double(context.values.dribbleMomentum) * std::fabs(probe.x - from.x - *challengerMotion) * safety;
    if (!context.firstTime)
        score *= CPUAI_dribbleTurnFactor(direction - context.facing);
    return context.holder.isKeeper() ? score / 8 : score;
}

// Returns the least angle that a dribble must keep from the challenger.
float angleToKeepFromChallenger(const OptionContext& context)
{
    constexpr float turnedAway = 5.0f / 12, outOfReach = 0.25f;
    const CpuDecisionState& state = match().decision;
    if (state.flair && context.isJostled())
        return turnedAway;
    return !state.badDribbleSpell && context.canBeTackled() ? outOfReach : 0;
}

// The stretch of the goal line that a sprint may head for, and the free angle that it needs.
struct SprintFan
{
    float halfWidth;
    float leastDegrees;
};

SprintFan sprintFan(const OptionContext& context)
{
    constexpr float usualDegrees = 45, clearDegrees = 30, attackingDegrees = 35, defendingDegrees = 60;
    SprintFan fan{match().pitch.halfWidth, usualDegrees};
    if (context.view.clearShot)
        fan = {2 * PitchModel::kGoalMouthHalfWidth, clearDegrees};
    else if (context.third == Third::attacking)
    {
        fan.leastDegrees = attackingDegrees;
        if (FIELD_isInPenaltyArea(context.view.reference, 1 - context.holder.team->defendedEnd))
            fan.halfWidth = std::fabs(context.view.reference.x);
    }
    if (context.third == Third::defensive)
        fan.leastDegrees = defendingDegrees;
    if (context.firstTime)
        fan.leastDegrees = usualDegrees;
    return fan;
}

constexpr float kSprintLength = 600, kSprintLookAhead = 800;

float sprintClearance(const OptionContext& context, float direction)
{
    FreeLane lane;
    for (const PlayerRef opponent : context.holder.team->opponent->onPitch())
        if (const OffsetRecord way = context.view.opponentsAhead[opponent->slot];
            way.distance < kSprintLookAhead && !opponent->isKeeper())
            lane.narrow(MATCHMATH_wrapTurn(way.direction - direction));
    return lane.clearance();
}

// Returns the worth of the run's end. A player on the flank who has an opponent near gains nothing by coming
// closer to the goal, outside the penalty area.
double scoreSprintEnd(const OptionContext& context, Vector3 end)
{
    const MatchPlayer& holder = context.holder;
    const double base = context.values.sprintDribble, perUnit = context.values.sprintDribbleNetDistance;
    if (context.view.clearShot)
        return 2 * base - perUnit * context.view.shot.goal.distance;
    if (LINEUP_isOnFlank(holder.positionCode) && context.challenger &&
        context.view.opponentsAhead[context.challenger->slot].distance <= kSprintLookAhead &&
        !FIELD_isInPenaltyArea(end, 1 - holder.team->defendedEnd))
        return base;
    const GoalApproach approach = CPUAI_goalApproach(*holder.team, end);
    return (approach.defendersAhead == 0 ? 2 * base : base) - perUnit * approach.distance;
}

double CPUAI_scoreSprintDirection(const OptionContext& context, Vector3 end, float clearance, float turn)
{
    constexpr double wingBonus = 1000;
    constexpr float keeperFar = 400;
    const CpuSnapshot& view = context.view;
    const double perStep =
        context.values.sprintDribbleSafe + (CPUAI_isWidePlayer(context.holder) ? wingBonus : 0);
    double score = scoreSprintEnd(context, end) + CPUAI_angleSteps(clearance) * perStep;
    if (view.clearShot && view.shot.guard && view.opponentsAhead[view.shot.guard->slot].distance > keeperFar)
        score += context.values.dribbleBreakaway;
    return context.firstTime || turn < kAssistAngle ? score : score / 2;
}

// A player who is through on goal sprints while the keeper is far, and keeps the ball close as he comes near.
void slowDownBeforeKeeper(const OptionContext& context, CpuOption& sprint)
{
    constexpr float keeperClose = 400, keeperNear = 600;
    const MatchPlayer& keeper = *context.view.shot.guard;
    const Vector3 end = PLANE_offset(context.view.reference, kSprintLength, sprint.direction);
    const float distance = PLANE_approxdistance(PLAYER_getPosition(keeper), end).length;
    if (distance < keeperClose || keeper.task == Task::keeperCharge)
    {
        sprint.dribble = DRIBBLE_PLAIN;
        sprint.score /= 2;
    }
    else
        sprint.score = distance < keeperNear ? sprint.score / 4 : sprint.score * 2;
}

std::optional<int> CPUAI_knockRating(const OptionContext& context)
{
    constexpr float facesForward = 5.0f / 24, knockTurn = 0.125f;
    constexpr int expert = 1500000, average = 100000, poor = 50000, expertAbove = 75, averageAbove = 50;
    const MatchPlayer& holder = context.holder;
    if (MATCHMATH_absWrapTurn(context.facing - TEAM_attackHeading(*holder.team)) > facesForward)
        return {};
    const float side = context.position.x * TEAM_forwardSign(*holder.team);
    if (!Animation::ANIM_chooseBallControlMove(holder, side == 0 ? 0 : std::copysign(knockTurn, side), true)
             .feint)
        return {};
    const int skill = PLAYER_getAttribute(holder, Attribute::dribbling);
    return skill > expertAbove ? expert : skill > averageAbove ? average : poor;
}

} // namespace

CpuOption CPUAI_buildDribbleOptions(const OptionContext& context)
{
    constexpr int directions = 24;
    constexpr float probeDistance = 90, plainlySafe = 0.8f;
    constexpr OptionScore leastInAttack = 100;
    const CpuDecisionState& state = match().decision;
    const DribbleThreats threats(context);
    const DribbleWeights weights = dribbleWeights(context);
    const std::optional<float> motion = CPUAI_challengerMotion(context);
    const float keptAngle = angleToKeepFromChallenger(context);
    const float toChallenger =
        keptAngle > 0 ? PLAYER_angleToPoint(context.holder, PLAYER_getPosition(*context.challenger)) : 0;

    double best = -context.maxScore;
    CpuOption option{.kind = OPTION_DRIBBLE, .direction = state.dribble.direction};
    for (int i = 0; i < directions; i++)
    {
        const float direction = MATCHMATH_wrapTurn(float(i) / directions);
        const Vector3 ahead = MATCHMATH_fromHeading(direction, 1),
                      probe = context.view.reference + ahead * probeDistance;
        if (MATCHMATH_absWrapTurn(direction - toChallenger) < keptAngle ||
            !staysOnPitch(context.view.reference, probe))
            continue;
        float safety = threats.safety(ahead);
        if (state.badDribbleSpell && safety < plainlySafe)
            safety = 1 - safety;
        if (const double score =
                CPUAI_scoreDribbleDirection(context, weights, probe, direction, safety, motion);
            score > best)
        {
            best = score;
            option.direction = direction;
        }
    }
    option.score = context.view.clearShot
                       ? CPUAI_toScore(best)
                       : CPUAI_weigh(2 * best, context.liking.dribble, context.liking.plainDribble);
    if (context.third == Third::attacking)
        option.score = std::max(option.score, leastInAttack);
    return option;
}

std::optional<CpuOption> CPUAI_buildSprintDribbleOption(const OptionContext& context)
{
    constexpr int targets = 8;
    constexpr float turnAtSpeed = 0.125f;
    if (context.isJostled())
        return {};
    const SprintFan fan = sprintFan(context);
    const float widestTurn =
        context.firstTime || AI_isReceiverSprinting(context.holder) ? turnAtSpeed : kAssistAngle;

    double best = 0;
    CpuOption option{.kind = OPTION_DRIBBLE, .dribble = DRIBBLE_SPRINT};
    for (int i = 0; i < targets; i++)
    {
        const float x = std::lerp(-fan.halfWidth, fan.halfWidth, float(i) / (targets - 1));
        const float direction = PLAYER_angleToPoint(context.holder, {x, 0, context.goal.z});
        const float turn = MATCHMATH_absWrapTurn(direction - context.facing);
        if (turn > widestTurn)
            continue;
        const float clearance = sprintClearance(context, direction);
        const Vector3 end = PLANE_offset(context.view.reference, kSprintLength, direction);
        if ((context.view.shot.blockers > 0 && clearance <= fan.leastDegrees / 360) ||
            !staysOnPitch(context.view.reference, end))
            continue;
        if (const double score = CPUAI_scoreSprintDirection(context, end, clearance, turn); score > best)
        {
            best = score;
            option.direction = direction;
        }
    }
    if (best < 1)
        return {};
    option.score = CPUAI_weigh(10 * best, context.liking.dribble, context.liking.sprintDribble);
    if (context.view.clearShot && context.view.shot.guard)
        slowDownBeforeKeeper(context, option);
    return option;
}

std::optional<CpuOption> CPUAI_buildKnockOption(const OptionContext& context)
{
    const auto rating = context.view.clearShot ? std::nullopt : CPUAI_knockRating(context);
    if (!rating)
        return {};
    return CpuOption{
        .kind = OPTION_DRIBBLE,
        .score = 100 * CPUAI_weigh(10.0 * *rating, context.liking.dribble, context.liking.sprintDribble),
        .dribble = DRIBBLE_KNOCK,
        .direction = MATCHMATH_wrapTurn(context.facing)};
}

std::optional<CpuOption> CPUAI_buildHoldOption(const OptionContext& context)
{
    constexpr int outnumberedBy = 3;
    constexpr OptionScore score = 300000;
    const TacticsState& tactics = match().tactics;
    if (tactics.attackersBeyondBall > 0 || tactics.defendersBeyondBall < outnumberedBy ||
        !AI_isWellInsidePitch(context.view.reference))
        return {};
    return CpuOption{
        .kind = OPTION_DRIBBLE, .score = score, .dribble = DRIBBLE_HOLD, .direction = context.facing};
}
