/*
 * Ends a failed VORN_ASSERT: reports it on stderr, then aborts without running destructors.
 */
#include "system/assert.h"

#include <cstdio>
#include <cstdlib>

void ASSERT_fail(const char* condition, const char* file, int line)
{
    std::fprintf(stderr, "%s:%d: assertion failed: %s\n", file, line, condition);
    std::abort();
}
