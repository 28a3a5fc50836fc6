#include "system/settings.h"

#include "hot_path.h"

// As many settings as a match finds, and the names that menus and rules ask for each frame.
HOT_PATH("settings: VAR_getint by name, 700 settings", at_most(20, "ns"))
{
    for (int i = 0; i < 700; ++i)
        VAR_setint("OPTIONS/SOME_TUNABLE_" + std::to_string(i), i);
    const std::string_view names[] = {"OPTIONS/HALF_LENGTH", "GAME_SPEED", "OPTIONS/TIEMODE", "STADIUM"};
    for (const std::string_view name : names)
        VAR_setint(name, 1);
    std::size_t next = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(VAR_getint(names[next++ % std::size(names)]));
}
