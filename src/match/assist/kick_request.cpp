#include "match/assist/kick_request.h"

#include "geom2d/geometry.h"
#include "match/control/control_state.h"
#include "match/control/cues.h"
#include "match/control/queries.h"
#include "match/control/sniper.h"
#include "match/control/stick.h"
#include "match/core/movement.h"

static float pushedDirection(const MatchPlayer& player)
{
    if (player.controller && !CONTROL_isDigitalAction(*player.controller, PadAction::stickX))
        return player.controller->smoothedDirection;
    return CONTROL_getRunDirection(player.controller).value_or(PLAYER_getFacing(player));
}

// Tells whether a ball that the player sends this way goes into his own goal, or only just past it.
static bool leadsIntoOwnGoal(const MatchPlayer& player, float direction)
{
    constexpr float nearMouth = 1.5f * PitchModel::kGoalMouthHalfWidth;
    const Vector3 way = MATCHMATH_fromHeading(direction, 1);
    const Vector3 toGoal = match().pitch.goalCentres[player.team->defendedEnd] - PLAYER_getPosition(player);
    return way.z * toGoal.z > 0 && std::fabs(way.x * toGoal.z / way.z - toGoal.x) < nearMouth;
}

float ASSIST_wantedDirection(const MatchPlayer& player)
{
    const float direction = pushedDirection(player);
    return player.isKeeper() && leadsIntoOwnGoal(player, direction) ? TEAM_attackHeading(*player.team)
                                                                    : direction;
}

float ASSIST_gaugePower(const MatchPlayer& player)
{
    return match().gauges[player.team->index].value;
}

bool ASSIST_isBallRunningAway(const MatchPlayer& player)
{
    constexpr float outOfReach = 480, fasterThanRunner = 9;
    const BallState& ball = match().ball;
    return PLAYER_distanceTo(player, ball.position) > outOfReach && ball.horizontalSpeed > fasterThanRunner &&
           AI_dotXZ(ball.velocity, ball.position - PLAYER_getPosition(player)) > 0;
}

bool ASSIST_isSniperKick(const MatchPlayer& player)
{
    const PlayerRef chosen = SNIPER_chosenCandidate();
    return match().control.sniper.active && chosen && chosen != player;
}
