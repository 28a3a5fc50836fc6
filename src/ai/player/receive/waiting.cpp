// Stand-in: waits for the reception task. This holds for every function in this file.

#include "ai/player/receive/dribbling.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/reception.h"

void AI_startGroundPass(MatchPlayer&, Vector3, int, PlayerRef, ReceiverMode, LeadForcing) {}
void AI_startLoftedKick(MatchPlayer&, Vector3, int, float, PlayerRef, CrossKind) {}
void AI_startPoweredKick(MatchPlayer&, float, float) {}
void AI_requestDribbleTurn(MatchPlayer&, float, bool, FeintId) {}
int AI_passFrames(float distance, Vector3)
{
    return int(distance / 20);
}
int AI_loftFrames(Vector3, Vector3)
{
    return 90;
}
bool AI_isPlayingKickMove(const MatchPlayer&)
{
    return false;
}
bool AI_isDribbleKicking(const MatchPlayer&)
{
    return false;
}
PlayerRef AI_announceReception(MatchPlayer& player, int, Vector3)
{
    return player;
}
void AI_cancelPendingReception(const MatchPlayer&) {}
PlayerRef AI_teamReceiver(int)
{
    return nullptr;
}
void AI_startReception(MatchPlayer&, int) {}
void AI_enterReceiveTask(MatchPlayer&) {}
void AI_endReceiveTask(MatchPlayer&, int) {}
void AI_abortReception(MatchPlayer&) {}
void AI_claimBall(MatchPlayer&) {}
void MOVEGROUP_startDefault(MatchPlayer&) {}
void AI_startDribble(MatchPlayer&, float, float, bool) {}
void AI_gainBallAfterMove(MatchPlayer&, int) {}
bool AI_canControlBall(const MatchPlayer&)
{
    return false;
}
bool AI_setTurnMode(MatchPlayer&, bool, int, float)
{
    return false;
}
bool AI_turnIsNegative(const MatchPlayer&, float)
{
    return false;
}
bool AI_letBallRunOut(const MatchPlayer&, Vector3, float)
{
    return false;
}
