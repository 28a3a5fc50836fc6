/*
 * Prints each fault on a line of its own as the checks report it, and hands back how many there
 * were.
 */
#include "lab/db/db_check.h"

#include <cstdarg>

void WorldFaults::report(const char* format, ...)
{
    ++m_count;
    va_list values;
    va_start(values, format);
    std::vprintf(format, values);
    va_end(values);
    std::printf("\n");
}

int countFaultsOfWorld()
{
    WorldFaults faults;
    checkLinks(faults);
    checkSides(faults);
    std::printf("%d faults in the world\n", faults.count());
    return faults.count();
}
