/*
 * A Shell sort, largest key first, that repeats each move in the values, which must be at least as
 * many as the keys.
 */
#include "system/sort.h"

void SORT_shellpairs(std::span<std::int32_t> keys, std::span<std::int32_t> values)
{
    // Gaps run 1, 4, 13, 40: 14 keys start with 13, but 13 keys with 4. Other gaps would reorder
    // equal keys.
    std::size_t gap = 1;
    while (gap * 3 + 1 < keys.size())
        gap = gap * 3 + 1;
    for (; gap > 0; gap /= 3)
        for (std::size_t i = gap; i < keys.size(); i++)
        {
            const std::int32_t key = keys[i], value = values[i];
            std::size_t place = i;
            for (; place >= gap && keys[place - gap] < key; place -= gap)
            {
                keys[place] = keys[place - gap];
                values[place] = values[place - gap];
            }
            keys[place] = key;
            values[place] = value;
        }
}
