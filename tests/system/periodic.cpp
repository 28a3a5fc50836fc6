/*
 * Runs the task list from inside its own tasks: a task that waits lets the others run meanwhile
 * but is not entered a second time, and a timed task keeps its rhythm. The tasks report through
 * static counters, which a test clears before it adds them.
 */
#include "system/periodic.h"
#include "system/timer.h"

#include <gtest/gtest.h>

static int s_depth, s_deepest, s_others, s_once;

static void other()
{
    ++s_others;
}
// Waits, and leaves and joins the list meanwhile, as a task that restarts itself does.
static void waits()
{
    // A second entry during the wait below would make the depth 2.
    s_deepest = std::max(s_deepest, ++s_depth);
    SYNCTASK_remove(waits);
    SYNCTASK_add(waits, 0, 0);
    TIMER_wait(2);
    --s_depth;
}
static void once()
{
    ++s_once;
    SYNCTASK_remove(once);
}

TEST(Periodic, runsOthersInsideAWaitingTaskButNeverItself)
{
    s_deepest = s_others = s_once = 0;
    SYNCTASK_add(once, 0, 0);
    SYNCTASK_add(waits, 0, 0);
    SYNCTASK_add(other, 0, 0);
    SYNCTASK_run();
    SYNCTASK_remove(waits);
    SYNCTASK_remove(other);
    SYNCTASK_run();
    EXPECT_EQ(s_deepest, 1);
    EXPECT_GT(s_others, 1);
    EXPECT_EQ(s_once, 1);
}

static std::vector<std::uint32_t> s_times;
static void noteTime()
{
    s_times.push_back(TIMER_getticks());
}

TEST(Periodic, keepsTheRhythmFromTheFirstDelay)
{
    s_times.clear();
    const std::uint32_t begin = TIMER_getticks();
    SYNCTASK_add(noteTime, 4, 8);
    TIMER_wait(21);
    SYNCTASK_run(); // on a busy machine the wait may have slept through
    SYNCTASK_remove(noteTime);
    ASSERT_FALSE(s_times.empty());
    for (std::size_t turn = 0; turn < s_times.size(); ++turn)
        EXPECT_GE(s_times[turn] - begin, 8 + 4 * turn);
    // With 21 ticks gone, (21 - 8) / 4 + 1 = 4 runs at most: at 8, 12, 16 and 20.
    EXPECT_LE(s_times.size(), (TIMER_getticks() - begin - 8) / 4 + 1);
}
