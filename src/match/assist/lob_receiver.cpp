#include "match/assist/lob_receiver.h"

#include "ai/team/levels.h"
#include "ai/team/space/space.h"
#include "match/assist/interception.h"
#include "match/control/queries.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "system/random.h"
#include "system/settings.h"

// Returns by how much the kicker's team-mate may be farther from the target than an opponent and still get
// the ball. It shrinks towards the opponents' goal and grows by chance with the kicker's skill.
static float ASSIST_lobAdvantage(const MatchPlayer& kicker, Vector3 target)
{
    constexpr float intoArea = -80, fromOwnHalf = 160, fromMiddle = 80, perfectKick = 120, goodKick = 60;
    const MatchTeam& opponents = *kicker.team->opponent;
    float base = 0;
    if (FIELD_isInPenaltyArea(target, opponents.defendedEnd))
        base = intoArea;
    else if (PLAYER_getThird(kicker) != Third::attacking)
        base = PLAYER_isInOwnHalf(kicker) ? fromOwnHalf : fromMiddle;

    const int skill = PLAYER_meanAttribute(kicker, Attribute::longBalls, Attribute::awareness);
    const int scale = opponents.humanControllers
                          ? skill
                          : DIFFICULTY_value(DifficultyColumn::cpuBadMarkBallPercent, opponents.index) + 50;
    const int percent = scale * (skill * skill / 100) / 100, roll = RAND_percent();
    return base + (roll < percent * percent / 100 ? perfectKick : roll < percent ? goodKick : 0);
}

PlayerRef ASSIST_predictLobReceiver(const MatchPlayer& kicker, Vector3 target)
{
    constexpr float farthestRun = 480;
    const PlayerRef mate = AISPACE_ownerAt(kicker.team->index, target);
    const PlayerRef opponent = AISPACE_ownerAt(kicker.team->opponent->index, target);
    if (!mate || !opponent)
        return nullptr;
    const float advantage = ASSIST_lobAdvantage(kicker, target), shortest = ASSIST_lobRange().shortest;
    const auto canMeetIt = [&](const MatchPlayer& player)
    {
        return PLAYER_distanceTo(player, target) <= farthestRun &&
               PLAYER_distanceTo(player, match().ball.position) >= shortest;
    };
    if (!canMeetIt(*mate) && !canMeetIt(*opponent))
        return nullptr;
    if (PLAYER_distanceTo(*opponent, target) <= PLAYER_distanceTo(*mate, target) - advantage)
        return opponent->isKeeper() ? nullptr : opponent;
    return mate->isKeeper() && std::fabs(target.z) > match().pitch.halfLength ? nullptr : mate;
}

static bool isCrossToForward(const MatchPlayer& receiver, const MatchPlayer& kicker, Vector3 target)
{
    constexpr float insideLines = 32, nearestToGoal = 384, farthestFromGoal = 1200;
    const float toGoal = PLAYER_distanceTo(receiver, TEAM_attackedGoal(*kicker.team));
    return CONTROL_isInCrossingZone(PLAYER_getPosition(kicker), *kicker.team) &&
           AI_isInsidePitch(target, insideLines) && toGoal >= nearestToGoal && toGoal <= farthestFromGoal;
}

// Tells whether the ball and the receiver would come to the point at an angle of 30 to 135 degrees.
static bool meetsFromTheSide(const MatchPlayer& receiver, const MatchPlayer& kicker, Vector3 point)
{
    const float angle =
        MATCHMATH_absWrapTurn(PLAYER_angleToPoint(kicker, point) - PLAYER_angleToPoint(receiver, point));
    return angle >= 1.0f / 12 && angle <= 0.375f;
}

static bool getsCrossFromTheSide(const MatchPlayer& receiver, const MatchPlayer& kicker)
{
    constexpr float stepsBack = 240;
    const float back = PLAYER_angleToPoint(receiver, TEAM_attackedGoal(*kicker.team->opponent));
    return meetsFromTheSide(receiver, kicker, PLANE_offset(PLAYER_getPosition(receiver), stepsBack, back));
}

static bool crossesFromDeep(const MatchPlayer& kicker)
{
    return CONTROL_isInDeepCrossingZone(PLAYER_getPosition(kicker), *kicker.team);
}

bool ASSIST_isGoodPassReceiver(const MatchPlayer& receiver, const MatchPlayer& kicker, LobAim cross)
{
    constexpr float runningSpeed = 7, leastRunUp = 144;
    if (!isCrossToForward(receiver, kicker, cross.target) || !getsCrossFromTheSide(receiver, kicker))
        return false;
    const int skill = (PLAYER_getAttribute(kicker, Attribute::longBalls) +
                       PLAYER_getAttribute(receiver, Attribute::heading)) /
                      2;
    const bool master = PLAYER_hasTrait(kicker, Attribute::crossingMaster);
    if (RAND_percent() < (crossesFromDeep(kicker) ? skill / 20 : skill / 10 + 5) + (master ? skill / 10 : 0))
        return true;

    // He has a second chance if he can run onto a ball that drops between him and the goal.
    const Vector3 goal = TEAM_attackedGoal(*kicker.team);
    const float targetToGoal = MATCHMATH_planarDistance(cross.target, goal);
    return targetToGoal <= PitchModel::kPenaltyAreaDepth &&
           meetsFromTheSide(receiver, kicker, cross.target) &&
           PLAYER_timeToReachPoint(receiver, cross.target, runningSpeed) <= float(cross.frames) &&
           targetToGoal + leastRunUp <= PLAYER_distanceTo(receiver, goal) &&
           RAND_percent() >= (150 - skill) / (master ? 2 : 1);
}

bool ASSIST_tryBicycleKick(const MatchPlayer& receiver, const MatchPlayer& kicker, LobAim cross)
{
    constexpr float farthestAhead = 240;
    if (!isCrossToForward(receiver, kicker, cross.target))
        return false;
    if (VAR_getint("DEBUG_ALWAYS_BICYCLE_KICK"))
        return true;
    const PitchModel& pitch = match().pitch;
    const Vector3 position = PLAYER_getPosition(receiver);
    if (std::fabs(position.x) > PitchModel::kGoalAreaHalfWidth ||
        std::fabs(position.z) < pitch.penaltyAreaLine || std::fabs(position.z) > pitch.goalAreaLine ||
        (position.z - PLAYER_getPosition(kicker).z) * TEAM_forwardSign(*kicker.team) > farthestAhead ||
        !getsCrossFromTheSide(receiver, kicker))
        return false;

    const int skills = PLAYER_getAttribute(kicker, Attribute::longBalls) +
                       PLAYER_getAttribute(receiver, Attribute::shotAccuracy);
    int percent = skills / 10 + 5;
    if (VAR_getint("ALWAYS_DO_BCK"))
        percent = 100;
    else if (crossesFromDeep(kicker))
        percent = skills / (PLAYER_hasTrait(kicker, Attribute::crossingMaster) ? 20 : 40);
    return RAND_percent() < percent;
}
