/*
 * Answers questions about the ball and the players from the current match state and changes
 * nothing. Where a reception is pending, its meeting point takes precedence over present
 * positions.
 */
#include "ai/player/situation.h"

#include "ai/player/receive/reception.h"
#include "match/control/queries.h"
#include "match/core/movement.h"

Vector3 AI_ballTargetPoint()
{
    const auto pass = AI_pendingReception();
    return pass ? pass->point : match().ball.position;
}

PlayerRef AI_lastPossessor()
{
    const BallState& ball = match().ball;
    return ball.possessor ? ball.possessor : ball.previousPossessor;
}

bool AI_isCentralDefender(const MatchPlayer& player)
{
    return LINEUP_groupOf(player.positionCode) == PositionGroup::defence &&
           !LINEUP_isOnFlank(player.positionCode);
}

bool AI_isInWideAttackZone(const MatchPlayer& player)
{
    constexpr float sprintLead = 540, insideArea = 320, beforeArea = 480;
    const Vector3 position = PLAYER_getPosition(player);
    const auto pass = AI_pendingReception();
    // The zone is tested at the pass's meeting point, or where he stands if no pass is pending.
    // The action below moves that point 540 units on, but the half is still judged by his present
    // position.
    Vector3 point = pass ? pass->point : position;
    if (CONTROL_isAction11Active(player))
        point = PLANE_offset(point, sprintLead,
                             pass ? PLAYER_angleToPoint(player, point) : PLAYER_getFacing(player));
    return match().state.playState == PlayState::open &&
           !FIELD_isInHalf(player.team->defendedEnd, position.z) &&
           std::fabs(point.x) > PitchModel::kPenaltyAreaHalfWidth - insideArea &&
           std::fabs(point.z) > match().pitch.penaltyAreaLine - beforeArea;
}

// The result is null if nobody on the pitch is in the task.
PlayerRef TEAM_findPlayerInTask(const MatchTeam& team, Task task)
{
    for (const PlayerRef player : team.onPitch())
        if (player->task == task)
            return player;
    return nullptr;
}
