/*
 * Chooses where on the goal line a computer player's shot is aimed and how hard it is struck, or
 * makes it miss on purpose. An empty result from CPUAI_badShotAim means that the shot is good, and
 * the aim then comes from CPUAI_aimShot. Both measure distances from the shooter's snapshot and
 * take the goal as open when that snapshot has no guard.
 */
#include "ai/team/decide/shot_aim.h"

#include "ai/team/decide/snapshot.h"
#include "ai/team/levels.h"
#include "ai/team/manager/manager.h"
#include "ai/team/space/space.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "system/random.h"

namespace
{

constexpr float kGoalWidth = 2 * PitchModel::kGoalMouthHalfWidth;

int goalsAhead(const MatchTeam& team)
{
    const auto& teams = match().statistics.teams;
    return teams[team.index].goals - teams[team.opponent->index].goals;
}

// Returns the sign of x of the side that the keeper leaves open. If he covers both alike, it is drawn: an
// expert mostly picks the side away from him.
float chooseOpenSide(const MatchPlayer& keeper, Vector3 goal, int skill)
{
    constexpr float clearlyOff = 1.0f / 72;
    constexpr int expert = 90;
    const Vector3 ball = match().ball.position, position = PLAYER_getPosition(keeper);
    const auto angleTo = [&](float x)
    {
        return MATCHMATH_absWrapTurn(MATCHMATH_heading(ball, {x, 0, goal.z}) -
                                     MATCHMATH_heading(ball, position));
    };
    // A positive lead means that the keeper is farther in angle from the +x side. With angles of
    // 0.10 and 0.06 turns the lead of 0.04 is above 1/72, so the result is 1.
    if (const float lead = angleTo(kGoalWidth) - angleTo(-kGoalWidth); std::fabs(lead) > clearlyOff)
        return std::copysign(1.0f, lead);
    const bool atHisSide = RAND_next16() % (skill < expert ? 2 : 4) == 1;
    return std::copysign(1.0f, atHisSide ? position.x : -position.x);
}

float CPUAI_shotPowerByDistance(float distance)
{
    constexpr float usualDistance = 600, usualPower = 0.86f, powerPerUnit = 0.00005f, least = 0.8f,
                    most = 0.95f;
    return std::clamp(usualPower + (distance - usualDistance) * powerPerUnit, least, most);
}

// Returns how likely a shot goes astray. A team in the lead misses more, and so does either early in a level
// match.
float missPercent(const MatchTeam& team, bool firstTime)
{
    constexpr float lateInMatch = 0.9f, earlyInMatch = 1.0f / 3, least = 10, most = 80;
    constexpr float firstTimeByLead[] = {0.2f, 0.3f, 0.5f, 0.6f, 0.8f},
                    controlledByLead[] = {0.1f, 0.2f, 0.3f, 0.45f, 0.65f};
    const float usual = float(DIFFICULTY_value(DifficultyColumn::cpuBadShotPercent, team.index));
    const float played = TEAMMGR_matchFraction();
    // The cap keeps the index inside the five entries, so a lead of six goals counts as four. A
    // negative lead has to be caught before the lookup.
    const int lead = std::min(goalsAhead(team), int(std::size(controlledByLead)) - 1);
    if (lead < 0 || played >= lateInMatch)
        return usual;
    // Closes part of the gap to 100: a usual 20 with a controlled ball and a lead of two becomes
    // 20 + 80 * 0.3 = 44, and a strength ratio of 2 then halves it to 22.
    const float raised = usual + (100 - usual) * (firstTime ? firstTimeByLead : controlledByLead)[lead];
    const float percent =
        std::clamp(raised / std::clamp(TEAMMGR_strengthRatio(team.index), 0.5f, 2.0f), least, most);
    // This comes after the clamp, so the result may exceed `most`: 80 becomes 90.
    return lead == 0 && played < earlyInMatch ? (percent + 100) / 2 : percent;
}

} // namespace

ShotAim CPUAI_aimShot(const MatchPlayer& shooter, bool firstTime)
{
    constexpr float headHeight = 112, tightlyMarked = 200, keeperOnBall = 100;
    constexpr float usualWidth = 0.47f, trailingWidth = 0.46f,
                    firstTimeWidth = 0.42f; // shares of the goal's width
    constexpr float pokePower = 0.7f, markedHeaderPower = 0.8f, headerPower = 0.9f, emptyGoalEasing = 0.1f;
    const CpuSnapshot& view = CPUAI_snapshotOf(shooter);
    const Vector3 goal = TEAM_attackedGoal(*shooter.team);
    const bool high = match().ball.position.y > headHeight;
    const PlayerRef challenger = AISPACE_ownerAtPlayer(shooter);
    const bool markedHeader = high && challenger && view.opponents[challenger->slot].distance < tightlyMarked;

    ShotAim aim{.power = markedHeader ? markedHeaderPower : high ? headerPower : pokePower};
    if (view.shot.guard)
    {
        // Half the goal's width is the post, so 0.47 aims 94 percent of the way to it and 0.42
        // only 84 percent.
        const float width = firstTime                       ? firstTimeWidth
                            : goalsAhead(*shooter.team) < 0 ? trailingWidth
                                                            : usualWidth;
        const int skill =
            PLAYER_getAttribute(shooter, markedHeader ? Attribute::heading : Attribute::shotAccuracy);
        aim.x = kGoalWidth * width * chooseOpenSide(*view.shot.guard, goal, skill);
    }
    const PlayerRef keeper = TEAM_getGoalkeeper(shooter.team->opponent->index);
    // Needs the final aim.x, since the distance is measured to the chosen point. For a high ball,
    // or with the keeper within 100, the power set above stays.
    if (!high && (!keeper || view.opponents[keeper->slot].distance > keeperOnBall))
        aim.power =
            CPUAI_shotPowerByDistance(PLANE_approxdistance(view.reference, {aim.x, 0, goal.z}).length);
    if (!view.shot.guard)
        aim.power -= emptyGoalEasing;
    return aim;
}

std::optional<ShotAim> CPUAI_badShotAim(const MatchPlayer& shooter, bool firstTime)
{
    constexpr int widePercent = 25;
    constexpr float leastWide = 10, keeperNear = 600, scuffedPower = 0.6f, widePower = 0.9f,
                    overhitPower = 1.2f;
    const CpuSnapshot& view = CPUAI_snapshotOf(shooter);
    if ((view.clearShot && !view.shot.guard) ||
        float(RAND_percent()) >= missPercent(*shooter.team, firstTime))
        return {};
    const int roll = RAND_percent();
    if (roll >= widePercent)
    {
        // A higher roll keeps the shot nearer the middle: 40 takes 20 off each side. The remainder
        // then gives whole numbers from -halfRange to halfRange.
        const int halfRange = int(PitchModel::kGoalMouthHalfWidth) - roll / 2;
        return ShotAim{float(RAND_next16() % (2 * halfRange + 1) - halfRange), overhitPower};
    }
    const PlayerRef keeper = TEAM_getGoalkeeper(shooter.team->opponent->index);
    const bool hurried = keeper && view.opponents[keeper->slot].distance < keeperNear;
    // Aims 10 to 58 outside the post, as the roll is below 25. x is positive here;
    // CPUAI_cpuShotAim mirrors it if the other side suits the move better.
    return ShotAim{PitchModel::kGoalMouthHalfWidth + leastWide + float(2 * roll),
                   hurried ? scuffedPower : widePower};
}
