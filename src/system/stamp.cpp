// The low word's fields from the lowest bit on: seconds (6 bits), minutes (6), hour (5), day (5), month (4),
// years since 1900 (6).
#include "system/stamp.h"
#include "platform/clock.h"
#include "system/random.h"

std::uint64_t TIME_stamp()
{
    const LocalTime now = PLATFORM_localTime();
    const auto time =
        std::uint32_t(now.second | now.minute << 6 | now.hour << 12 | now.day << 17 | now.month << 22) |
        std::uint32_t(now.year - 1900) << 26;
    return std::uint64_t(RAND_next()) << 32 | time;
}
