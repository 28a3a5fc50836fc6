// Names are looked up while matches run: animations, camera shots and scene variables.
#include "hot_path.h"
#include "system/hash_table.h"

HOT_PATH("hash table: find one of 2,000 names", at_most(60, "ns"))
{
    System::HASHTABLE<int> table;
    std::vector<std::string> names;
    for (int i = 1; i <= 2000; i++)
    {
        names.push_back("player[" + std::to_string(i % 25) + "].bSleeve" + std::to_string(i));
        HASHTABLE_insert(table, names.back(), i);
    }
    std::size_t next = 0;
    for (auto _ : state)
    {
        benchmark::DoNotOptimize(HASHTABLE_find(table, names[next]));
        next = (next + 37) % names.size();
    }
}
