/*
 * Sends echo requests to the loopback host from a network of the test's own and checks that
 * number, source and data come back. The helper ping reports failure as a number instead of an
 * assertion, and runOnOwnNetwork sums the run up as an Outcome.
 */
#include "comm/net/pinger.h"

#include "lab/link/own_network.h"
#include "system/threads.h"

#include <fstream>
#include <gtest/gtest.h>

namespace
{

// Returns 0 if the data comes back from the host, else how far it got.
int ping(std::uint32_t host)
{
    std::ofstream("/proc/sys/net/ipv4/ping_group_range") << "0 0"; // of this network alone
    const std::unique_ptr<Pinger> pinger = Pinger::create();
    if (!pinger)
        return 1;
    // The refused 1025 bytes use up no number, so the next two packets are still 1 and 2.
    if (pinger->result() || pinger->send(host, std::string(1025, 'x')) != -1 ||
        pinger->send(host, "first") != 1 || pinger->send(host, "") != 2)
        return 2;
    for (const int number : {1, 2})
    {
        std::optional<Pinger::Result> result;
        for (int i = 0; i < 2000 && !(result = pinger->result()); ++i)
            THREAD_sleep(1);
        // Gives 3 if the first answer fails and 4 if the second does.
        if (!result || result->number != number || result->source != host || result->roundTrip < 1 ||
            result->data != (number == 1 ? "first" : ""))
            return 2 + number;
    }
    return 0;
}

TEST(Pinger, getsItsDataBack)
{
    const Lab::Outcome outcome = Lab::runOnOwnNetwork(
        Lab::OwnNetwork::loopback, 10, [](int machine) { return machine == 0 ? ping(kLoopbackHost) : 0; });
    if (outcome == Lab::Outcome::skipped)
        GTEST_SKIP();
    EXPECT_EQ(outcome, Lab::Outcome::good);
}

} // namespace
