/*
 * Stores what is known when a shot is planned, so that the kick can later slow it for a turn or an
 * early touch, and answers two questions from the ball's flight and the keeper's distance.
 */
#include "ai/team/decide/shot_target.h"

#include "ai/player/receive/reception.h"
#include "ai/team/decide/state.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "system/random.h"

void CPUAI_setShotTarget(const MatchPlayer& shooter, float runSpeed, float direction, int touchCount,
                         float loft)
{
    ShotTargetRecord& record = match().decision.shotTarget;
    record.shooter = shooter;
    record.runSpeed = runSpeed;
    // Measured from the present facing, so it must be taken before he turns. The sign is dropped,
    // as both ways count alike.
    record.turn = MATCHMATH_absWrapTurn(direction - PLAYER_getFacing(shooter));
    record.touchCount = touchCount;
    record.flightHeight = match().ball.apexHeight;
    record.loft = loft;
    // A human has just set or cleared the flag. The computer must not inherit it from an earlier shot.
    if (!shooter.controller)
        record.placedShot = false;
}

bool CPUAI_shotWindowOpen(const MatchPlayer& receiver, float heightLimit)
{
    const BallState& ball = match().ball;
    if (ball.apexHeight <= heightLimit)
        return true;
    const auto pass = AI_pendingReception();
    // Only an opponent's pending reception counts, and its meeting point must be nearer to the
    // ball than the receiver is.
    return pass && pass->receiver->team != receiver.team &&
           MATCHMATH_planarDistance(pass->point, ball.position) < PLAYER_distanceTo(receiver, ball.position);
}

bool CPUAI_isCloseRangeChance(const MatchPlayer& player)
{
    constexpr float keeperFar = 800, keeperClose = 300;
    constexpr int usualPercent = 30, percentWithKeeperClose = 60;
    if (player.controller)
        return false;
    // Drawn before the other tests, so each call for a computer player uses one number whatever
    // the answer.
    const int roll = RAND_percent();
    const PlayerRef keeper = TEAM_getGoalkeeper(player.team->opponent->index);
    if (!keeper || PLAYER_distanceTo(player, TEAM_attackedGoal(*player.team)) > PitchModel::kPenaltyAreaDepth)
        return false;
    const float toKeeper = PLAYER_distanceTo(*keeper, match().decision.snapshot.reference);
    return toKeeper <= keeperFar && roll < (toKeeper < keeperClose ? percentWithKeeperClose : usualPercent);
}
