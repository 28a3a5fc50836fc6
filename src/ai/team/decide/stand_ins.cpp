// Stand-in: waits for the computer's decisions and the kick assistance.
#include "ai/team/decide/decide.h"
#include "ai/team/decide/long_balls.h"
#include "ai/team/decide/shot_kick.h"
#include "match/assist/interception.h"
#include "match/assist/pass.h"
#include "match/assist/pass_target.h"

// The arguments play no part in the answer and no decision state is read or changed, so repeated
// calls give the same result.
Decision CPUAI_decide(MatchPlayer&, bool, int, PlayerRef)
{
    return Decision::kickOrWait;
}
void CPUAI_executeShot(MatchPlayer&, float, float, float, std::uint32_t) {}
std::uint32_t CPUAI_shotEventFlags(const MatchPlayer&)
{
    return 0;
}
std::optional<CpuOption> CPUAI_buildThroughBallOptions(const MatchPlayer&, bool)
{
    // Empty means that there is no option, so the caller must test the result before reading it.
    return {};
}
float PLAYER_timeToReachPoint(const MatchPlayer&, Vector3, float)
{
    return 0;
}
PlayerRef ASSIST_getPendingReceiver()
{
    // A null reference: the caller must allow for a pass without a receiver.
    return nullptr;
}
PlayerRef ASSIST_findReceiverNearPoint(const MatchPlayer&, Vector3)
{
    return nullptr;
}
PlayerRef ASSIST_findFastestOpponent(const MatchPlayer&, Vector3, float)
{
    return nullptr;
}
PlayerRef ASSIST_forceTeammateAdvantage(PlayerRef, Vector3, OpponentHandicap)
{
    return nullptr;
}
int ASSIST_clampKickSpeedByDistance(const MatchPlayer&, float, Vector3)
{
    // The speed comes back as 60 at every distance, even if a slower one was passed in.
    return 60;
}
std::optional<PassLaneRecord> ASSIST_findSmartPassReceiver(const MatchPlayer&, float, bool, PassMode)
{
    return {};
}
