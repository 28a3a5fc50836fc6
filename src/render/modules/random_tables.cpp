/*
 * Fills two tables with numbers from one generator and then hands them out in a circle, so that a
 * number costs only a lookup.
 */
#include "render/modules/random_tables.h"

#include "system/random.h"
#include "system/timer.h"

namespace
{

struct RandomTable
{
    std::array<float, 1000> values{};
    std::size_t cursor = 0;

    // The cursor moves before the read, and element 999 is followed by element 0.
    float next() { return values[cursor = (cursor + 1) % values.size()]; }
};
RandomTable s_unitTable, s_signedTable;

} // namespace

void RM_fillRandomTables()
{
    constexpr float kRange = 32768;
    Random15 random{TIMER_getticks()};
    std::ranges::generate(s_signedTable.values, [&] { return 2 * float(random.next()) / kRange - 1; });
    std::ranges::generate(s_unitTable.values, [&] { return float(random.next()) / kRange; });
}

float RM_nextUnitRandom()
{
    return s_unitTable.next();
}

float RM_nextSignedRandom()
{
    return s_signedTable.next();
}
