#include "ai/player/tasks/forward_run.h"

#include "ai/player/move_groups.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/tasks.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "system/random.h"

static bool mayBeSentOnRun(const MatchPlayer& player)
{
    return match().state.playState == PlayState::open && !player.controller && !player.isKeeper() &&
           player.task != Task::receiveBall && player.task != Task::shield &&
           player.task != Task::injuredDown && player.task != Task::knockedDown;
}

void AI_cpuRunOffside(MatchPlayer& player, Vector3 point)
{
    constexpr float shortestRun = 48;
    if (!mayBeSentOnRun(player))
        return;
    RAND_next16(); // the value is not used, but the draw is part of the match's random sequence
    if (PLAYER_distanceTo(player, point) < shortestRun)
        return;
    player.runTarget = point;
    player.runStage = int(RunStage::timed);
    AI_beginRunToPoint(player);
}

void AI_beginRunToPoint(MatchPlayer& player)
{
    constexpr int longestHold = 60, earliestCall = 5, callSpread = 30;
    player.runDuration = PLAYER_getAttribute(player, Attribute::awareness) * longestHold / 100;
    if (const PlayerRef holder = match().ball.possessor; holder && holder->team == player.team)
    {
        const int delay = earliestCall + RAND_next16() % callSpread;
        // A player has only one timed callback, and an arm that is up already needs it to come down.
        if (!MOVEGROUP_isPlaying(player, kArmUpGroup))
            PLAYER_setTimedCallback(player, delay, TimedCallback::armUpForRun);
    }
    AI_setSteerTarget(player, player.runTarget);
    AITASK_set(player, Task::runToPoint);
}
