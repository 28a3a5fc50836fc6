/*
 * Counts down injuries and fatigue in two database tables, row by row, and stops both at 0.
 */
#include "tm/people/condition.h"

#include "db/database.h"

namespace TM
{

void restPlayers(int days)
{
    constexpr float fatiguePerDay = 3.5f;
    DB::Table& health = DB::OpenTable("playerstasis");
    const std::size_t daysOut = health.GetColumn("injurydaysout"), type = health.GetColumn("injurytype");
    for (std::uint32_t row = 0; row < health.Count(); row++)
    {
        const int left = health.ReadIntColumn(row, daysOut);
        if (left > 0)
            health.WriteIntColumn(row, daysOut, std::max(left - days, 0));
        // Tests the days read before the subtraction, so a type that was left with no days is
        // cleared too. With 5 days left and 7 passing, both columns become 0.
        if (left <= days && health.ReadIntColumn(row, type) > 0)
            health.WriteIntColumn(row, type, 0);
    }
    DB::Table& statistics = DB::OpenTable("playerstats");
    const std::size_t fatigue = statistics.GetColumn("fatigue");
    // Drops the fraction: 3 days give 10, not 10.5.
    const int recovered = int(fatiguePerDay * float(days));
    for (std::uint32_t row = 0; row < statistics.Count(); row++)
        if (const int value = statistics.ReadIntColumn(row, fatigue); value > 0)
            statistics.WriteIntColumn(row, fatigue, std::max(value - recovered, 0));
}

} // namespace TM
