// A hot path's benchmark: a line with figure, unit and budget. Any file in this folder adds its own:
//
//     HOT_PATH("arena: allocate and free, mixed sizes", at_most(50, "ns"))
//     {
//         for (auto _ : state) { … }
//     }
//
// at_most is the time of one pass of the loop; at_least is a rate: count the work with
// state.SetItemsProcessed
// ("M/s", "/s") or state.SetBytesProcessed ("GB/s", "MB/s"). A path that takes its own time sets
// state.counters["seconds"]. Each runs in a process of its own.
#pragma once

#include <benchmark/benchmark.h>

struct HotPathBudget
{
    double figure;
    const char* unit; // ns us ms | /s M/s MB/s GB/s
    bool most;
};
constexpr HotPathBudget at_most(double figure, const char* unit)
{
    return {figure, unit, true};
}
constexpr HotPathBudget at_least(double figure, const char* unit)
{
    return {figure, unit, false};
}

bool registerHotPath(const char* name, HotPathBudget budget, void (*run)(benchmark::State&));

#define HOT_PATH_JOIN(a, b) a##b
#define HOT_PATH_AT(line, name, budget)                                                                      \
    static void HOT_PATH_JOIN(hotPath, line)(benchmark::State&);                                             \
    static const bool HOT_PATH_JOIN(hotPathKnown, line) =                                                    \
        registerHotPath(name, budget, HOT_PATH_JOIN(hotPath, line));                                         \
    static void HOT_PATH_JOIN(hotPath, line)(benchmark::State & state)
#define HOT_PATH_LINE(line, name, budget) HOT_PATH_AT(line, name, budget)
#define HOT_PATH(name, budget) HOT_PATH_LINE(__LINE__, name, budget)
