/*
 * Checks that the timer makes up for ticks missed in a stall, and that removing a callback returns
 * only when it no longer runs. Callbacks run while the test goes on, so the two share atomics
 * alone.
 */
#include "system/timer.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

class Timer : public testing::Test
{
protected:
    void SetUp() override { TIMER_init(); }
    void TearDown() override { TIMER_shutdown(); }
};

static std::atomic<int> s_calls;
static std::atomic<std::uint32_t> s_firstTick;

TEST_F(Timer, callsOnceForEveryTickAlsoAfterAStall)
{
    s_calls = 0;
    const auto count = []
    {
        // Counting begins with the first call, as ticks before it are owed nothing.
        if (s_calls == 0)
            s_firstTick = TIMER_getticks();
        if (++s_calls == 3)
            std::this_thread::sleep_for(100ms); // ten ticks, which would be missing for ever
    };
    ASSERT_TRUE(TIMER_addcallback(count));
    const std::uint32_t begin = TIMER_getticks();
    TIMER_wait(20);
    EXPECT_GE(int(TIMER_getticks() - begin), 20);
    // Ticks since the first call less the calls made; ticks lost in the stall would keep this near
    // ten.
    const auto owed = [] { return int(TIMER_getticks() - s_firstTick) - s_calls; };
    for (int i = 0; (s_calls < 20 || owed() > 2) && i < 5000; ++i)
        std::this_thread::sleep_for(1ms); // a busy machine
    EXPECT_GE(s_calls, 20);
    EXPECT_LE(owed(), 5);
    TIMER_removecallback(count);
}

// Each callback may only run while its owner has it on the list.
static std::array<std::atomic<bool>, 4> s_listed;
static std::atomic<int> s_runs, s_faults;

template<int N>
static void slowCallback()
{
    ++s_runs;
    s_faults += !s_listed[N];
    std::this_thread::sleep_for(500us);
    // Looking again after the sleep catches a removal that returned while the callback was still
    // running.
    s_faults += !s_listed[N];
}

template<int N>
static void addAndRemove()
{
    for (const auto end = std::chrono::steady_clock::now() + 300ms; std::chrono::steady_clock::now() < end;)
    {
        s_listed[N] = true;
        TIMER_addcallback(slowCallback<N>);
        // The four owners wait 0, 700, 1400 and 2100 microseconds, so removals meet the callback
        // at different stages.
        std::this_thread::sleep_for(std::chrono::microseconds(N * 700));
        // Two threads remove the same callback at once. This one is joined at the end of the turn,
        // so a late removal can't take out the entry that the next turn adds.
        std::jthread other([] { TIMER_removecallback(slowCallback<N>); });
        TIMER_removecallback(slowCallback<N>);
        s_listed[N] = false;
    }
}

static void leave()
{
    // Called from the callback itself, this must not wait for the callback to end.
    TIMER_removecallback(leave);
}
static void leaveTogether()
{
    TIMER_removecallback(leave);
    TIMER_removecallback(leaveTogether);
    ++s_runs;
}

TEST_F(Timer, removalWaitsForTheCallback)
{
    {
        // The owners are joined at the end of the block, before the counts are read and the timer
        // is shut down.
        const std::jthread owners[] = {std::jthread(addAndRemove<0>), std::jthread(addAndRemove<1>),
                                       std::jthread(addAndRemove<2>), std::jthread(addAndRemove<3>)};
        for (int i = 0; i < 20; ++i)
        {
            TIMER_addcallback(leaveTogether);
            TIMER_addcallback(leave);
            std::this_thread::sleep_for(10ms);
        }
        TIMER_removecallback(leaveTogether);
        TIMER_removecallback(leave);
    }
    EXPECT_GT(s_runs, 10);
    EXPECT_EQ(s_faults, 0);
}
