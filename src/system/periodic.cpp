#include "system/periodic.h"

#include "system/print.h"
#include "system/shutdown.h"
#include "system/threads.h"
#include "system/timer.h"

using Task = void (*)();

struct Slot
{
    Task task = nullptr;
    std::uint32_t period = 0, due = 0;
};
static std::array<Slot, 16> s_slots;

// The tasks that are running now, one inside the other, the innermost first. They are noted here and not in
// their slots, because a task can remove and add itself while it runs.
struct Call
{
    Task task;
    const Call* outer;
};
static const Call* s_calls;

static bool isRunning(Task task)
{
    for (const Call* call = s_calls; call; call = call->outer)
        if (call->task == task)
            return true;
    return false;
}

int SYNCTASK_add(Task task, int period, int delay)
{
    auto slot = std::ranges::find(s_slots, task, &Slot::task);
    if (slot == s_slots.end())
        slot = std::ranges::find(s_slots, nullptr, &Slot::task);
    if (slot == s_slots.end())
        ERROR_report("SYNCTASK_add - LIST FULL\n");
    *slot = {task, std::uint32_t(period), TIMER_getticks() + std::uint32_t(delay)};
    return int(slot - s_slots.begin());
}

void SYNCTASK_remove(Task task)
{
    if (const auto slot = std::ranges::find(s_slots, task, &Slot::task); slot != s_slots.end())
        *slot = {};
}

void SYNCTASK_run()
{
    if (!THREAD_ismain())
        return;
    SHUTDOWN_check();
    for (Slot& slot : s_slots)
    {
        if (!slot.task)
            continue;
        const std::uint32_t now = TIMER_getticks();
        if (std::int32_t(now - slot.due) < 0 || isRunning(slot.task))
            continue;
        // A slightly late call doesn't shift the following ones. After a long stall, the missed calls are
        // skipped.
        slot.due += slot.period;
        if (std::int32_t(now - slot.due) >= 0)
            slot.due = now + slot.period;
        const Call call{slot.task, s_calls};
        s_calls = &call;
        call.task();
        s_calls = call.outer;
    }
}
