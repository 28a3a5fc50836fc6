/*
 * Checks the modem transport in two settings: against a terminal on which nobody answers, and
 * through a simulated telephone exchange that joins two modems. In the second setting the test
 * itself has to keep calling serve while it waits, since both devices belong to the exchange. The
 * transports show progress through their state, so the tests poll it.
 */
#include "comm/net/modem_transport.h"

#include "lab/link/telephone.h"
#include "system/settings.h"

#include <gtest/gtest.h>

namespace
{

// Serves the exchange meanwhile, if there is one.
bool becomes(Transport& transport, TransportState state, Lab::TelephoneExchange* exchange = nullptr)
{
    // Gives up after 10000 waits of at least a millisecond each, so a state that doesn't come
    // costs ten seconds or more and then yields false.
    for (int i = 0; i < 10000 && transport.state() != state; ++i)
    {
        if (exchange)
            exchange->serve();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return transport.state() == state;
}

TEST(ModemTransport, needsAModem)
{
    EXPECT_FALSE(TransportCreateModem(254, 32, 32));
    VAR_setstring("MODEM", "/dev/no such modem");
    EXPECT_FALSE(TransportCreateModem(254, 32, 32));

    const Lab::PseudoTerminal silent;
    VAR_setstring("MODEM", silent.device());
    const auto transport = TransportCreateModem(300, 32, 32);
    VAR_unset("MODEM");
    ASSERT_TRUE(transport);
    std::string name, number;
    EXPECT_EQ(transport->resolve("localhost", name, ":"), 1);
    EXPECT_EQ(transport->resolve(name, number, ":"), 1);
    EXPECT_EQ(number, "0");
    EXPECT_EQ(transport->connect("0"), kTransportBadAddress);
    EXPECT_EQ(transport->connect("0:555 0100;&F"), kTransportBadAddress); // a second command
    // The device is called by the terminal's file name, which is a number.
    EXPECT_EQ(transport->connect("another:555 0100"), kTransportNoDevice);
    EXPECT_EQ(transport->connect("0:555 0100"), 0);
    EXPECT_EQ(transport->listen("0:"), kTransportWrongState);
    EXPECT_EQ(transport->state(), TransportState::connecting);
    EXPECT_TRUE(becomes(*transport, TransportState::idle)); // the modem doesn't answer
}

TEST(ModemTransport, endsACallOnlyWhenItIsOver)
{
    Lab::TelephoneExchange exchange({.baud = 115200});
    TransportModem caller({exchange.device(0), 57600}, 254, 32, 32);
    TransportModem host({exchange.device(1), 57600}, 254, 32, 32);
    ASSERT_EQ(host.listen("0:"), 0);
    ASSERT_EQ(caller.connect("0:" + Lab::TelephoneExchange::number(1)), 0);
    ASSERT_TRUE(becomes(caller, TransportState::connected, &exchange));
    ASSERT_TRUE(becomes(host, TransportState::connected, &exchange));

    // These 14 bytes are what a modem prints when the line drops. Sent as data, they must arrive
    // as a packet and leave the call standing.
    const std::string_view words = "\r\nNO CARRIER\r\n";
    EXPECT_GT(caller.send(std::as_bytes(std::span(words)), Delivery::reliable), 0);
    // Three seconds or more of service give a mistaken hang-up time to show before the calls are
    // counted.
    for (int i = 0; i < 3000; ++i)
    {
        exchange.serve();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    std::array<std::byte, 254> packet;
    EXPECT_EQ(host.receive(packet, nullptr), int(words.size()));
    EXPECT_EQ(exchange.connectedCalls(), 1);

    caller.disconnect();
    EXPECT_TRUE(becomes(host, TransportState::idle, &exchange));
    host.disconnect();
    EXPECT_EQ(host.listen("0:"), 0);
}

} // namespace
