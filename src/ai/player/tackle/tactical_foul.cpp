#include "ai/player/tackle/tactical_foul.h"

#include "ai/player/receive/chances.h"
#include "ai/player/situation.h"
#include "ai/player/tackle/slide.h"
#include "ai/player/tackle/tackle_state.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/decide/snapshot.h"
#include "ai/team/manager/manager.h"
#include "match/ball/predict.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "system/random.h"

namespace
{

// A side fouls on purpose only while the result is open, and the more freely the later it is.
bool canAffordFoul(const MatchTeam& team)
{
    constexpr int kDecided = 3, kFewestPlayers = 10;
    constexpr float kEarly = 0.3f, kBeforeHalfTime = 0.45f, kLate = 0.7f; // shares of the match
    if (team.humanControllers > 0 || std::abs(TEAMMGR_goalDifference(team.index)) >= kDecided ||
        team.playerCount < kFewestPlayers)
        return false;
    const float played = TEAMMGR_matchFraction();
    const TeamStatistics& record = match().statistics.teams[team.index];
    const int offences = record.bookings + record.fouls;
    if (played < kEarly)
        return false;
    if (played < kBeforeHalfTime)
        return record.fouls < 2 && record.bookings == 0;
    return played < kLate ? offences < 3 && record.bookings < 2 : offences < 4 && record.bookings < 3;
}

PlayerRef nearestOutfieldPlayer(const MatchTeam& team, Vector3 point)
{
    PlayerRef nearest;
    float smallest = 2000;
    for (const PlayerRef player : team.onPitch())
        if (const float distance = PLANE_approxdistance(PLAYER_getPosition(*player), point).length;
            !player->isKeeper() && distance < smallest)
        {
            nearest = player;
            smallest = distance;
        }
    return nearest;
}

int countNearerThanBall(const MatchTeam& team, int end)
{
    const float ballDepth = FIELD_getDepth(end, match().ball.position.z);
    return int(std::ranges::count_if(
        team.onPitch(), [&](PlayerRef player)
        { return !player->isKeeper() && FIELD_getDepth(end, PLAYER_getPosition(*player).z) < ballDepth; }));
}

bool isPlacedToSlide(const MatchPlayer& challenger, const MatchPlayer& holder)
{
    constexpr float kNearest = 100, kFarthest = 150, kGoalSideMargin = 20;
    const Vector3 at = PLAYER_getPosition(challenger), holderAt = PLAYER_getPosition(holder);
    const float distance = PLANE_approxdistance(at, match().ball.position).length;
    const bool chasesDownWing = std::fabs(holderAt.x) > PitchModel::kPenaltyAreaHalfWidth &&
                                std::fabs(at.z) < std::fabs(holderAt.z) + kGoalSideMargin;
    return distance > kNearest && distance < kFarthest && !chasesDownWing &&
           FIELD_getThird(challenger.team->defendedEnd, at.z) != Third::attacking;
}

} // namespace

bool CPUAI_tryTacticalFoul()
{
    constexpr int kPause = 90, kLookAhead = 5;
    constexpr float kHighestBall = 16;
    const int roll = RAND_percent();
    const BallState& ball = match().ball;
    const PlayerRef holder = ball.possessor;
    int& lastFoulFrame = match().contest.lastTacticalFoulFrame;
    const int now = match().state.clock.frame;
    if (now - lastFoulFrame < kPause || !holder || holder->isKeeper() || ball.position.y > kHighestBall)
        return false;
    const MatchTeam& defence = *holder->team->opponent;
    const int end = defence.defendedEnd;
    if (!canAffordFoul(defence))
        return false;

    const PlayerRef challenger = nearestOutfieldPlayer(defence, AI_ballTargetPoint());
    if (!challenger || STATS_hasCard(*challenger) || AITASK_isOutOfPlay(challenger->task) ||
        challenger->task == Task::tackleContact)
        return false;
    const int chance = PLAYER_getAttribute(*challenger, Attribute::aggression) / 10 + 15;
    if (roll < 100 - chance || !isPlacedToSlide(*challenger, *holder) ||
        countNearerThanBall(defence, end) > countNearerThanBall(*holder->team, end))
        return false;
    // A foul must cost neither a penalty nor a red card.
    if (FIELD_isInPenaltyArea(PLAYER_getPosition(*holder), end) ||
        FIELD_isInPenaltyArea(BALL_predictPosition(kLookAhead, Extend::yes), end) ||
        AI_isInScoringRange(*holder) || CPUAI_snapshotOf(*holder).shot.blockers == 0)
        return false;
    lastFoulFrame = now;
    AI_startSlideAt(*challenger, *holder);
    return true;
}
