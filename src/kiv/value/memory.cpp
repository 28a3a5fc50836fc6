/*
 * Passes the player's allocations on to the host, ending the program when it has no memory left,
 * and logs each distinct report once.
 */
#include "kiv/value/memory.h"

#include "system/print.h"

void* KivAllocate(std::size_t size)
{
    if (void* memory = KivHost.alloc(size))
        return memory;
    KivHost.assertFailed("Out of memory", __FILE_NAME__, __LINE__);
    ERROR_report("KivAllocate - no room for %zu bytes\n", size);
}

void KivFree(void* memory, std::size_t size)
{
    KivHost.freeSized(memory, size);
}

static std::set<std::string, std::less<>> g_reported;

void KivReport(std::string_view what)
{
    constexpr std::size_t kMost = 100;
    // The size is tested first: after 100 texts, new ones are neither kept nor printed.
    if (g_reported.size() < kMost && g_reported.emplace(what).second)
        PRINT_message("Kiv - %.*s\n", int(what.size()), what.data());
}

const std::set<std::string, std::less<>>& KivReports()
{
    return g_reported;
}

void KivForgetReports()
{
    g_reported.clear();
}
