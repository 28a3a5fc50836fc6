#include "shell/jobs.h"

#include "system/print.h"

static constexpr std::size_t kMostJobs = 10;
static std::deque<FEJobHandle> s_jobs;
static bool s_running;

bool FEJOBS_push(FEJobHandle job)
{
    if (s_jobs.size() >= kMostJobs)
    {
        PRINT_message("FEJOBS_push - LIST FULL\n");
        return false;
    }
    s_jobs.push_back(std::move(job));
    return true;
}

void FEJOBS_runAll()
{
    if (s_running) // a job shows its progress, and the menus go on meanwhile
        return;
    s_running = true;
    while (!s_jobs.empty())
    {
        const FEJobHandle job = std::move(s_jobs.front());
        s_jobs.pop_front();
        job();
    }
    s_running = false;
}

bool FEJOBS_isRunning()
{
    return s_running;
}
