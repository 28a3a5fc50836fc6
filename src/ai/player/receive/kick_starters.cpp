#include "ai/player/receive/kick_starters.h"

#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/core/match.h"

// Stand-in: waits for planned touches and for the receiver's reception.
void AI_startFirstTouch(MatchPlayer& player, Vector3 target, int frames, PlayerRef receiver, KickKind kind)
{
    BALL_setPossessor(player, Touch::plain);
    if (kind == KickKind::groundPass)
        BALL_kickToTarget(target, frames, player, kKickPass);
    else
        BALL_kickWithCurl(target, frames, player, kKickPass, {.corrects = true});
    BALL_clearPossessor(player);
    player.struckKickCount = match().ball.kickCount;
    match().ball.controlPlayer = player.team->designatedReceiver = receiver;
}
