#include "ai/player/tasks/tasks.h"

void AITASK_set(MatchPlayer& player, Task task)
{
    player.previousTask = player.task;
    player.task = int(task);
    player.subState = player.subStateFrames = 0;
}

void AITASK_reset(MatchPlayer& player)
{
    player.taskScratch = {};
    AITASK_set(player, player.positionCode == 0 ? Task::keeperAlert : Task::stoppageIdle);
}

bool AITASK_isOutOfPlay(int task)
{
    return task >= 6 && task <= 9;
}

void AITASK_runFrame(MatchPlayer&) {}

bool AITASK_isBurst(const MatchPlayer&)
{
    return false;
}

bool AITASK_isStruggle(const MatchPlayer&)
{
    return false;
}
