#include "system/load_timing.h"

#include "platform/clock.h"
#include "system/print.h"
#include "system/settings.h"

void CDTIMING_print(const char* label)
{
    if (!VAR_getint("CD_TIMING_ON"))
        return;
    const std::uint64_t now = PLATFORM_nanoseconds();
    static int s_marks;
    static const std::uint64_t s_first = now;
    static std::uint64_t s_last = now;
    PRINT_message("TIME {%3d} (%2.2f)[%2.2f] (%s)\n", ++s_marks, double(now - s_first) / 1e9,
                  double(now - s_last) / 1e9, label);
    s_last = now;
}
