#include "ai/player/tasks/tasks.h"

void AITASK_set(MatchPlayer& player, Task task)
{
    player.previousTask = player.task;
    player.task = task;
    player.subState = player.subStateFrames = 0;
}

void AITASK_reset(MatchPlayer& player)
{
    player.taskScratch = {};
    AITASK_set(player, player.isKeeper() ? Task::keeperAlert : Task::stoppageIdle);
}

bool AITASK_isOutOfPlay(Task task)
{
    return task >= Task::waitInjured && task <= Task::knockedDown;
}

// Stand-in: waits for the task table.
void AITASK_runFrame(MatchPlayer&) {}

// Stand-in: waits for dribbling.
bool AITASK_isBurst(const MatchPlayer&)
{
    return false;
}

// Stand-in: waits for jostling.
bool AITASK_isStruggle(const MatchPlayer&)
{
    return false;
}
