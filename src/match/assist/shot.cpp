#include "match/assist/shot.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/scales.h"
#include "ai/team/decide/shot_target.h"
#include "ai/team/decide/state.h"
#include "match/assist/kick_request.h"
#include "match/assist/lob_aim.h"
#include "match/assist/pass.h"
#include "match/control/aim.h"
#include "match/control/control_state.h"
#include "match/control/queries.h"
#include "match/control/stick.h"
#include "match/control/waiting_press.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

// The goal as a shooter sees it.
struct GoalView
{
    float middle;    // its direction
    float halfMouth; // the angle from there to a point just inside a post
    float distance;
    float nearness; // about 1 at the goal area and 0 at 40 yards
    float spread;   // in half mouths: how far from the middle a miss goes
};

GoalView viewGoal(const MatchPlayer& player)
{
    constexpr float insidePost = 24, longRange = 1920;
    const Vector3 goal = TEAM_attackedGoal(*player.team),
                  aside{PitchModel::kGoalMouthHalfWidth - insidePost, 0, 0};
    const float first = PLAYER_angleToPoint(player, goal - aside);
    const float half = MATCHMATH_wrapTurn(PLAYER_angleToPoint(player, goal + aside) - first) / 2;
    const float distance = PLAYER_distanceTo(player, goal - aside);
    const float nearness = (longRange - distance) / longRange + 2 * std::fabs(half);
    return {MATCHMATH_wrapTurn(first + half), std::fabs(half), distance, nearness, 3 * (1 - nearness)};
}

float signOfAngle(float angle)
{
    return float((angle > 0) - (angle < 0));
}

// Maps an offset from the goal's middle that lies within the assisted cone to one within the mouth. Small
// offsets are magnified, so that a slight push of the stick already picks a side.
float offsetInMouth(float offset, float halfMouth, float cone)
{
    const float size = std::fabs(offset);
    if (size > halfMouth)
        return halfMouth * (offset / (3 * cone) + signOfAngle(offset) * 2 / 3);
    if (size <= halfMouth / 6)
        return 2 * offset;
    return signOfAngle(offset) * (halfMouth / 3 + 0.4f * (size - halfMouth / 6));
}

// Returns how far a shot at full power veers away from the goalkeeper.
float veerFromKeeper(const MatchPlayer& player, float aim, const GoalView& goal)
{
    constexpr float closeRange = 1000;
    const PlayerRef keeper = TEAM_getGoalkeeper(player.team->opponent->index);
    if (!keeper)
        return 0;
    const float off = MATCHMATH_wrapTurn(aim - PLAYER_angleToPoint(player, PLAYER_getPosition(*keeper)));
    const bool close = PLAYER_distanceTo(player, TEAM_attackedGoal(*player.team)) < closeRange;
    return signOfAngle(off) *
           (close
                ? AI_clampFloat(std::fabs(off), 0.2f * goal.halfMouth, goal.halfMouth / 3)
                : AI_clampFloat(std::fabs(off), 0.15f * goal.halfMouth, 0.6f * goal.halfMouth * goal.spread));
}

// A shot with a full gauge is pushed towards the post, and from afar beyond it.
float pushOverhitWide(float aim, const GoalView& goal)
{
    constexpr float longShot = 1200, pointBlank = 320;
    const float spread = goal.spread + (goal.distance > longShot ? 0.02f * float(RAND_percent()) : 0);
    const float offset = MATCHMATH_wrapTurn(aim - goal.middle);
    const float pushed = std::copysign(std::max(std::fabs(offset), goal.halfMouth * spread), offset);
    return goal.distance > pointBlank && std::fabs(pushed - offset) < kAssistAngle
               ? MATCHMATH_wrapTurn(goal.middle + pushed)
               : aim;
}

bool ASSIST_isShotOverhit(const MatchPlayer& player)
{
    constexpr float safeHalfWidth = 1.5f * PitchModel::kGoalMouthHalfWidth,
                    safeDepth = 1.15f * PitchModel::kPenaltyAreaDepth;
    constexpr float nearGoal = 1200;
    int skill = PLAYER_meanAttribute(player, Attribute::shotPower, Attribute::shotAccuracy);
    if (!match().ball.possessor)
        skill = (skill + PLAYER_getAttribute(player, Attribute::balance)) / 2;
    const Vector3 toGoal = TEAM_attackedGoal(*player.team) - PLAYER_getPosition(player);
    if (skill > VAR_getint("ATTRIBUTE_EX") ||
        (std::fabs(toGoal.x) < safeHalfWidth && std::fabs(toGoal.z) < safeDepth))
        return false;
    const int percent = skill > VAR_getint("ATTRIBUTE_GOOD")  ? 5
                        : skill > VAR_getint("ATTRIBUTE_AVG") ? 10
                                                              : 20;
    return RAND_percent() <= percent + (MATCHMATH_planarLength(toGoal) < nearGoal ? 10 : 0);
}

// The faster the gauge fills, the less exactly its value is taken.
float drawShotPower(const MatchPlayer& player)
{
    const int perMille = std::clamp(VAR_getint("SHOT_POWERUP_RATE"), 0, 1000) * 85 / 100;
    const float factor = float(1000 - perMille + RAND_next16() % (2 * perMille + 1)) / 1000;
    return ASSIST_isShotOverhit(player) ? 1 : std::clamp(ASSIST_gaugePower(player) * factor, 0.0f, 1.0f);
}

void kickAwayFromGoal(MatchPlayer& player, float direction, float power)
{
    constexpr float leastLobPower = 0.6f;
    if (power <= leastLobPower)
        return ASSIST_passIntoSpace(player, (1 + power) / 2, direction);
    const LobAim lob = ASSIST_aimUserLob(player, direction, power);
    AI_startLoftedKick(player, lob.target, lob.frames);
}

// The nearer the keeper is to the shooter and the farther from his goal, the longer he is caught out.
void delayKeeperForChip(const MatchPlayer& shooter)
{
    constexpr float nearShooter = 480, offHisLine = 384, unitsPerFrame = 16, longestDelay = 50;
    const MatchTeam& defenders = *shooter.team->opponent;
    const PlayerRef keeper = TEAM_getGoalkeeper(defenders.index);
    if (!keeper)
        return;
    const float toShooter =
        MATCHMATH_octagonalDistance(PLAYER_getPosition(shooter), PLAYER_getPosition(*keeper));
    const float toGoal = PLAYER_distanceTo(*keeper, TEAM_attackedGoal(*shooter.team));
    const float delay =
        (std::max(nearShooter - toShooter, 0.0f) + std::max(toGoal - offHisLine, 0.0f)) / unitsPerFrame;
    match().keepers[defenders.index].holdUntilFrame =
        match().state.clock.frame + int(std::min(delay, longestDelay));
}

// Whoever waits for the ball faces it. Without a direction he means the goal all the same.
float wantedShotDirection(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    const bool waitsForBall = plan && plan->touchCount == 0;
    return waitsForBall && !CONTROL_getRunDirection(player.controller)
               ? PLAYER_angleToPoint(player, TEAM_attackedGoal(*player.team))
               : ASSIST_wantedDirection(player);
}

} // namespace

std::optional<float> ASSIST_aimShot(const MatchPlayer& player, float wanted, float power)
{
    constexpr float narrowestCone = 1.0f / 36, narrowestMissBand = 0.125f, sideways = 0.25f,
                    facingWithin = 0.125f;
    const GoalView goal = viewGoal(player);
    const float offset = MATCHMATH_wrapTurn(wanted - goal.middle), size = std::fabs(offset);
    const float cone =
        std::clamp(goal.nearness * MATCHMATH_degreesToTurns(VAR_getfloat("SHOT_ASSISTED_ANGLE")),
                   narrowestCone, sideways);
    if (size > cone && size <= sideways)
    {
        const float missBand =
            std::max(2 * goal.nearness * MATCHMATH_degreesToTurns(VAR_getfloat("SHOT_NEARMISS_ANGLE")),
                     narrowestMissBand);
        const float nearMiss =
            goal.middle + goal.halfMouth * (offset / missBand + goal.spread * signOfAngle(offset));
        return MATCHMATH_wrapTurn(size < missBand ? nearMiss : wanted);
    }
    if (size > cone && MATCHMATH_absWrapTurn(PLAYER_getFacing(player) - wanted) <= facingWithin)
        return {};

    float aim = goal.middle + offsetInMouth(offset, goal.halfMouth, cone);
    aim = MATCHMATH_wrapTurn(aim + veerFromKeeper(player, aim, goal) * power * power);
    return power < 1 ? aim : pushOverhitWide(aim, goal);
}

float ASSIST_getAimOffset(const MatchPlayer& shooter, float aim, float planned, float power)
{
    const auto stick = CONTROL_getStickDirection(shooter.controller);
    // The arrow may still be down from the pass before this shot.
    if (stick && shooter.controller->lastKick.ignoresArrow && CONTROL_isArrowLeftOver(shooter, *stick))
        return planned;
    const auto steered = stick ? ASSIST_aimShot(shooter, *stick, power) : std::nullopt;
    return steered && MATCHMATH_absWrapTurn(*steered - aim) <= kAssistAngle ? *steered : planned;
}

void ASSIST_userShot(MatchPlayer& player)
{
    if (!CONTROL_acceptsKick(player))
        return;
    const float power = drawShotPower(player), wanted = wantedShotDirection(player);
    match().decision.shotTarget.placedShot = CONTROL_teamAction12(player);
    if (const auto aim = ASSIST_aimShot(player, wanted, power))
        AI_startPoweredKick(player, *aim, power);
    else
        kickAwayFromGoal(player, wanted, power);
}

void ASSIST_userShotB(MatchPlayer& player)
{
    if (player.task == Task::receiveBall)
        ASSIST_userShot(player);
}

void ASSIST_startChip(MatchPlayer& player, float direction, float power)
{
    constexpr LobRange range{.shortest = 288, .longest = 1488, .lowest = 160, .highest = 240};
    const LobAim chip = ASSIST_lobWithApex(
        PLANE_offset(PLAYER_getPosition(player), range.length(power), direction), range.apex(power));
    AI_startLoftedKick(player, chip.target, chip.frames);
    delayKeeperForChip(player);
}

void ASSIST_chipShot(MatchPlayer& player)
{
    if (!match().control.sniper.active)
        ASSIST_startChip(player, ASSIST_wantedDirection(player), ASSIST_gaugePower(player));
}

bool CPUAI_isAssistedOrCloseRange(const MatchPlayer& shooter)
{
    constexpr float weakPower = 0.33f;
    const ShotTargetRecord& shot = match().decision.shotTarget;
    return shot.placedShot || CPUAI_isCloseRangeChance(shooter) || shot.loft < weakPower;
}

float ASSIST_shotLiftAngle(const MatchPlayer& shooter, float power, float distance)
{
    constexpr float longShot = 1000, longest = 4000, longestLowShot = 2000;
    constexpr float overhitDegrees = 12.5f, ownHalfDegrees = 20, usualDegrees = 5, degreesPerPower = 8,
                    lowDegrees = 2;
    constexpr float degreesPerUnit = 0.0015f, degreesPerPowerAndUnit = 0.001f, lowDegreesPerUnit = 0.002f;
    const float lift = std::max(power - 0.1f, 0.0f),
                range = distance > longShot ? std::min(distance, longest) : 0;
    float degrees;
    if (power >= 1 && !CPUAI_isAssistedOrCloseRange(shooter))
        degrees = overhitDegrees + range * degreesPerUnit;
    else if (CPUAI_isAssistedOrCloseRange(shooter))
        degrees = lift + (range > 0 ? std::min(range, longestLowShot) * lowDegreesPerUnit : lowDegrees);
    else if (PLAYER_isInOwnHalf(shooter))
        degrees = ownHalfDegrees;
    else
        degrees =
            usualDegrees + range * degreesPerUnit + lift * (degreesPerPower + range * degreesPerPowerAndUnit);
    return MATCHMATH_degreesToTurns(degrees);
}

float ASSIST_getPressureFactor(const MatchPlayer& player, float direction)
{
    constexpr float pressingDistance = 400;
    float factor = 1;
    for (const PlayerRef opponent : player.team->opponent->onPitch())
        if (const Vector3 position = PLAYER_getPosition(*opponent);
            MATCHMATH_octagonalDistance(PLAYER_getPosition(player), position) < pressingDistance)
            factor -= MATH_cos(PLAYER_angleToPoint(player, position) - direction);
    return std::clamp(factor, 0.0f, 1.0f);
}
