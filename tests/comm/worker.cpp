#include "comm/net/worker.h"

#include <gtest/gtest.h>

namespace
{

struct Counted
{
    std::atomic<int> calls;
    static void call(void* context) { ++static_cast<Counted*>(context)->calls; }
};

TEST(NetWorker, callsWhatIsOnTheIdleListAndNothingElse)
{
    ASSERT_TRUE(NetWorkerStart());
    ASSERT_TRUE(NetWorkerStart()); // changes nothing: one stop is enough
    Counted kept{}, removed{};
    EXPECT_GT(NetIdleAdd(Counted::call, &removed), 0);
    EXPECT_GT(NetIdleAdd(Counted::call, &kept), 0);
    EXPECT_EQ(NetIdleAdd(nullptr, &kept), 0);
    EXPECT_EQ(NetIdleAdd(Counted::call, nullptr), 0);
    NetIdleRemove(Counted::call, &removed);
    const int callsBefore = removed.calls;
    for (int i = 0; i < 1000 && kept.calls < 3; ++i)
        THREAD_sleep(10);
    EXPECT_GE(kept.calls, 3);
    EXPECT_EQ(removed.calls, callsBefore);
    NetIdleRemove(Counted::call, &kept);
    NetWorkerStop();
}

TEST(NetWorker, refusesMoreCallbacksThanTheListHolds)
{
    std::array<Counted, kMostIdleCallbacks + 1> counted{};
    int added = 0;
    for (Counted& one : counted)
        added += NetIdleAdd(Counted::call, &one) > 0;
    EXPECT_LE(added, kMostIdleCallbacks);
    EXPECT_EQ(NetIdleAdd(Counted::call, &counted.back()), 0);
    for (Counted& one : counted)
        NetIdleRemove(Counted::call, &one);
    EXPECT_GT(NetIdleAdd(Counted::call, &counted[0]), 0); // the removed callbacks' places can be used at once
    NetIdleRemove(Counted::call, &counted[0]);
}

TEST(NetWorker, stopsAtOnceAfterItsStart)
{
    for (int i = 0; i < 200; ++i)
    {
        ASSERT_TRUE(NetWorkerStart());
        NetWorkerStop();
    }
}

} // namespace
