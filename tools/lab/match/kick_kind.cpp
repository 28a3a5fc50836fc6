#include "lab/match/kick_kind.h"

#include "ai/player/receive/reception.h"
#include "match/assist/lob_aim.h"
#include "match/ball/predict.h"
#include "match/core/movement.h"
#include "match/rules/offside.h"

namespace Lab
{

KickKind classifyKick(const MatchPlayer& kicker)
{
    constexpr float kHeadHeight = 80, kRising = 3;
    const BallState& ball = match().ball;
    const auto pass = AI_pendingReception();
    const bool high = ball.velocity.y > kRising;
    const Vector3 target = pass ? pass->point : BALL_getFirstListedPathEntry().position;
    const float forward = TEAM_forwardSign(*kicker.team);
    if (ball.position.y > kHeadHeight)
        return KickKind::header;
    if (high && ASSIST_isCutBackSituation(kicker, target))
        return KickKind::cross;
    if (target.z * forward > TEAM_getOffsideLine(*kicker.team).value_or(0) * forward + BallState::kRadius &&
        !PLAYER_isInOwnHalf(kicker))
        return high ? KickKind::lobOverDefence : KickKind::throughBall;
    if (!high)
        return KickKind::groundPass;
    return PLAYER_getThird(kicker) == Third::defensive && !pass ? KickKind::clearance : KickKind::highBall;
}

} // namespace Lab
