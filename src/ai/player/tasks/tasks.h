// Every player runs exactly one task, whose handler is called once a frame. This file switches between tasks;
// task_table.h says what each task is like and how a handler joins.
#pragma once

#include "match/core/player.h"

struct TaskSwitch
{
    bool runNow = false; // runs the new handler inside the call
    bool force = false;  // starts again even if the player is in that task already
    std::array<std::int32_t, 2> arguments{};
};
// Switches the player to a task, and keeps the old task's scratch block. A keeper gets Task::keeperAlert in
// place of Task::openPlay. The switch is refused while an injury holds the player down in open play.
void AITASK_set(MatchPlayer& player, Task task, TaskSwitch options = {});
// Ends the player's task, zeroes its scratch block, takes the ball from him in open play, and leaves him in
// his idle task.
void AITASK_reset(MatchPlayer& player);
// Resets the player and switches him to the task. The caller then fills AITASK_data().
void AITASK_start(MatchPlayer& player, Task task, TaskSwitch options = {});
// The usual end of a task: back to open play, whose handler runs at once.
void AITASK_finish(MatchPlayer& player);

// A handler names its steps with an enum class that starts at 0.
template<class Step>
Step AITASK_step(const MatchPlayer& player)
{
    return Step(player.subState);
}
template<class Step>
void AITASK_goToStep(MatchPlayer& player, Step step)
{
    player.subState = int(step);
    player.subStateFrames = 0;
}

// Replaces the player's one timed callback. It survives task switches.
void PLAYER_setTimedCallback(MatchPlayer& player, int delayFrames, TimedCallback callback);
// Runs the player's task for one frame, and then his timed callback if it is due.
void PLAYER_runCallbacks(MatchPlayer& player);

// Tells whether searches for a player pass over one in this task, because he is hurt or on the ground.
bool AITASK_isOutOfPlay(Task task);
// These tell what the task costs the player beside the running.
bool AITASK_isBurst(const MatchPlayer& player);    // he goes for the ball or runs with it
bool AITASK_isStruggle(const MatchPlayer& player); // he is body against body
