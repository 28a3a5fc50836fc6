#include "match/assist/kick_request.h"

#include "geom2d/geometry.h"
#include "match/control/control_state.h"
#include "match/control/cues.h"
#include "match/control/queries.h"
#include "match/control/sniper.h"
#include "match/control/stick.h"
#include "match/core/movement.h"

float ASSIST_wantedDirection(const MatchPlayer& player)
{
    if (player.controller && !CONTROL_isDigitalAction(*player.controller, PadAction::stickX))
        return player.controller->smoothedDirection;
    return CONTROL_getRunDirection(player.controller).value_or(PLAYER_getFacing(player));
}

float ASSIST_gaugePower(const MatchPlayer& player)
{
    return match().gauges[player.team->index].value;
}

bool ASSIST_isTooFarFromBall(const MatchPlayer& player)
{
    constexpr float farthest = 1200;
    return PLAYER_distanceTo(player, match().ball.position) > farthest;
}

bool ASSIST_isBallRunningAway(const MatchPlayer& player)
{
    constexpr float outOfReach = 480, fasterThanRunner = 9;
    const BallState& ball = match().ball;
    return PLAYER_distanceTo(player, ball.position) > outOfReach && ball.horizontalSpeed > fasterThanRunner &&
           AI_dotXZ(ball.velocity, ball.position - PLAYER_getPosition(player)) > 0;
}

bool ASSIST_acceptsKick(const MatchPlayer& player)
{
    return !CONTROL_isBallJustPlayed(player) && !ASSIST_isTooFarFromBall(player) &&
           match().state.clock.frame >= player.passReadyFrame;
}

bool ASSIST_isSniperKick(const MatchPlayer& player)
{
    const PlayerRef chosen = SNIPER_chosenCandidate();
    return match().control.sniper.active && chosen && chosen != player;
}
