#include "match/assist/pass_target.h"

#include "ai/player/receive/reach.h"
#include "ai/team/decide/snapshot.h"
#include "ai/team/levels.h"
#include "match/assist/lanes.h"
#include "match/ball/tables.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "system/random.h"
#include "system/sort.h"

namespace
{

constexpr int kLeadPoints = 9;
using LeadPoints = std::array<Vector3, kLeadPoints>;

// What kind of point a pass looks for.
enum class PassIntent
{
    safe,
    misplaced
};

bool ASSIST_isWithinTurnOf(const MatchPlayer& player, Vector3 point, float direction, float limit)
{
    return MATCHMATH_absWrapTurn(PLAYER_angleToPoint(player, point) - direction) < limit;
}

PlayerRef findMateNear(const MatchPlayer& passer, Vector3 point, float direction, float limit)
{
    std::array<std::int32_t, MatchTeam::kPlayers> keys, numbers;
    std::size_t count = 0;
    for (const PlayerRef mate : passer.team->onPitch())
        if (mate != passer && ASSIST_isWithinTurnOf(passer, PLAYER_getPosition(*mate), direction, limit))
        {
            keys[count] = -int(PLAYER_distanceTo(*mate, point));
            numbers[count++] = mate.number();
        }
    SORT_shellpairs(std::span(keys).first(count), std::span(numbers).first(count));
    return count ? PlayerRef::fromNumber(numbers[0]) : nullptr;
}

// Returns points beside and beyond the receiver that he can reach while the ball travels, the best first: the
// nearest to him or, in the attacking third, to the goal.
LeadPoints ASSIST_leadPointsAround(const MatchPlayer& receiver, const MatchPlayer& passer, float speed)
{
    constexpr struct
    {
        float turn, share;
    } fan[kLeadPoints] = {{0.25f, 1},     {0.25f, 0.5f}, {-0.25f, 1},     {-0.25f, 0.5f}, {0.375f, 1},
                          {0.375f, 0.5f}, {-0.375f, 1},  {-0.375f, 0.5f}, {0, 0.25f}};
    constexpr float reactionFrames = 5, shortestLead = 50, longestLead = 300, insideLines = 800;
    const MatchTeam& team = *receiver.team;
    const Vector3 position = PLAYER_getPosition(receiver);
    const float direction = PLAYER_angleToPoint(passer, position);
    const float frames = std::max(
        1.0f, MATCHMATH_octagonalDistance(PLAYER_getPosition(passer), position) / speed - reactionFrames);
    const float meanSpeed = (PLAYER_getSpeed(receiver) + ACTOR_of(receiver).getCruiseSpeed()) / 2;
    const float lead = std::clamp(meanSpeed * frames, shortestLead, longestLead);
    const Vector3 base = PLAYER_getThird(receiver) == Third::attacking ? TEAM_attackedGoal(team) : position;

    LeadPoints points;
    std::array<std::int32_t, kLeadPoints> keys, order;
    for (int i = 0; i < kLeadPoints; i++)
    {
        Vector3& point = points[i];
        point = AI_clampToPitch(PLANE_offset(position, lead * fan[i].share, direction + fan[i].turn),
                                insideLines);
        point.y = 0;
        if ((point.z - position.z) * TEAM_forwardSign(team) < 0)
            point.z = PLAYER_isInOwnHalf(receiver) ? (point.z + position.z) / 2 : position.z;
        keys[i] = -int(MATCHMATH_octagonalDistance(base, point));
        order[i] = i;
    }
    SORT_shellpairs(keys, order);
    LeadPoints sorted;
    std::ranges::transform(order, sorted.begin(), [&](int i) { return points[i]; });
    return sorted;
}

bool ASSIST_isPointSafe(Vector3 point, const MatchPlayer& receiver, float frames, PassIntent intent)
{
    constexpr float margin = 15;
    if (!AI_isWellInsidePitch(point))
        return false;
    const PlayerRef opponent = TEAM_findNearestPlayer(receiver.team->opponent->index, point);
    const bool safe = !opponent || AI_timeToReach(opponent, point) - frames >= margin;
    return safe == (intent == PassIntent::safe);
}

bool ASSIST_testLeadPoint(const MatchPlayer& passer, const PassTarget& pass, PassIntent intent)
{
    const float laneFrames =
        PLAYER_getThird(*pass.receiver) == Third::attacking ? pass.frames / 2 : pass.frames;
    return ASSIST_isPointSafe(pass.point, *pass.receiver, pass.frames, intent) &&
           ASSIST_isLaneOpen(passer, pass.point, PLAYER_distanceTo(passer, pass.point), laneFrames) ==
               (intent == PassIntent::safe);
}

// Returns the angle between the way to the point and the opponent nearest to it, however far away he is.
float ASSIST_laneOpenness(const MatchPlayer& passer, Vector3 point)
{
    const CpuSnapshot& view = CPUAI_snapshotOf(passer);
    const float direction = PLAYER_angleToPoint(passer, point);
    FreeLane lane;
    for (const PlayerRef opponent : passer.team->opponent->onPitch())
        lane.narrow(MATCHMATH_wrapTurn(view.opponentsAhead[opponent->slot].direction - direction));
    return lane.clearance();
}

PassIntent drawIntent(const MatchPlayer& passer)
{
    const bool misplaced =
        !passer.controller && !passer.isKeeper() &&
        RAND_percent() < DIFFICULTY_value(DifficultyColumn::cpuBadPassPercent, passer.team->index);
    return misplaced ? PassIntent::misplaced : PassIntent::safe;
}

// Returns the opponent to whom a misplaced pass goes. The ball is never given away near either goal.
PlayerRef findOpponentToReceive(const MatchPlayer& passer, const PassTarget& pass)
{
    constexpr float mostFramesLate = 10;
    const PlayerRef opponent = TEAM_findNearestPlayer(passer.team->opponent->index, pass.point);
    if (!opponent || PLAYER_getThird(passer) == Third::defensive ||
        PLAYER_getThird(*opponent) == Third::defensive || opponent->task == Task::tackleContact ||
        AI_timeToReach(opponent, pass.point) - pass.frames >= mostFramesLate)
        return nullptr;
    return opponent;
}

} // namespace

PassTarget ASSIST_evaluatePassTarget(const MatchPlayer& passer, PassTarget planned, float angleLimit,
                                     float direction, float tolerance, float speed)
{
    const PassIntent intent = drawIntent(passer);
    planned.point.y = 0;
    if (const PlayerRef mate = findMateNear(passer, planned.point, direction, 2 * angleLimit))
    {
        float widestLane = -1;
        for (const Vector3 point : ASSIST_leadPointsAround(*mate, passer, speed))
        {
            if (!ASSIST_isWithinTurnOf(passer, point, direction, angleLimit))
                continue;
            const PassTarget pass{mate, point,
                                  std::max(PLAYER_distanceTo(*mate, point) / ACTOR_of(*mate).getCruiseSpeed(),
                                           PLAYER_distanceTo(passer, point) / (speed + tolerance))};
            if (ASSIST_testLeadPoint(passer, pass, intent))
            {
                planned = pass;
                break;
            }
            if (intent == PassIntent::misplaced)
                continue;
            // Should no point be safe, the one with the widest lane is taken.
            planned.frames = pass.frames;
            if (const float lane = ASSIST_laneOpenness(passer, point); lane > widestLane)
            {
                widestLane = lane;
                planned = pass;
            }
        }
    }
    if (intent == PassIntent::misplaced)
        if (const PlayerRef opponent = findOpponentToReceive(passer, planned))
            planned.receiver = opponent;
    return planned;
}

int ASSIST_clampKickSpeedByDistance(const MatchPlayer& keeper, float speed, Vector3 target)
{
    constexpr float longKick = 1800, middleKick = 1000;
    const float distance = PLAYER_distanceTo(keeper, target);
    const float limited = distance > longKick     ? std::clamp(speed, 25.0f, 40.0f)
                          : distance > middleKick ? std::clamp(speed, 20.0f, 30.0f)
                                                  : std::clamp(speed, 15.0f, 25.0f);
    return BALL_findTrajectoryIndex(distance, limited);
}
