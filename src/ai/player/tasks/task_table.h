// The properties and handlers of all tasks. A task joins from its own source file with one line:
//
//     static const TaskRegistration kTackleTask(Task::tackle, {.run = AITASK_tackle});
#pragma once

#include "match/core/player.h"

enum TaskFlag : std::uint32_t
{
    kTaskYieldsToDefault = 0x001, // PLAYER_chooseDefaultTask may replace it
    kTaskLetsBallThrough = 0x002, // the ball does not hit the player
    kTaskOwnsHead = 0x004,        // the head does not turn to a point of interest
    kTaskOwnsAcceleration = 0x008,
    kTaskUnavailable = 0x020,      // searches for the nearest player pass over him
    kTaskChallenge = 0x040,        // in contact with the ball's holder
    kTaskTacticsFree = 0x080,      // the tactics may give him a role
    kTaskKeepsTacticsFree = 0x100, // whether they may stays as it was in the task before
    kTaskNoTurnMoves = 0x200,      // he turns on the spot even far from the ball
    kTaskNoIdles = 0x400
};
bool AITASK_hasFlag(Task task, TaskFlag flag);

struct TaskHandlers
{
    using Handler = void (*)(MatchPlayer&);

    Handler run = nullptr;   // once a frame
    Handler leave = nullptr; // before every switch away from the task, even one that is then refused
    Handler reset = nullptr; // before AITASK_reset zeroes the task's scratch block
};
// All are null for a task that nothing has registered.
const TaskHandlers& AITASK_handlers(Task task);

struct TaskRegistration
{
    TaskRegistration(Task task, TaskHandlers handlers);
};
