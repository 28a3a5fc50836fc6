// How the core waits for other machines. Only for its own files.
#pragma once

#include "comm/core.h"
#include "system/periodic.h"
#include "system/timer.h"

namespace Comm
{

template<class Use>
void Core::forActive(Use use)
{
    for (int id = 0; id < kMachines; ++id)
        if (MACHINE& machine = m_machines[id]; machine.state == MACHINE::State::active)
            use(id, machine);
}

// The condition is called with the lock held and returns the machines that are missing, one bit each. Returns
// false if all others have left or were given up.
template<class Condition>
bool Core::waitUntil(const char* reason, Condition isMissing)
{
    const std::uint32_t began = TIMER_getticks();
    for (;;)
    {
        int missing;
        {
            const std::lock_guard guard(m_lock);
            if (!m_connected)
                return false;
            missing = isMissing();
        }
        if (missing == 0)
            return true;
        if (onWaiting && !onWaiting({reason, std::uint8_t(missing), int(TIMER_getticks() - began)}))
        {
            stop();
            return false;
        }
        SYNCTASK_run();
        THREAD_sleep(1);
    }
}

} // namespace Comm
