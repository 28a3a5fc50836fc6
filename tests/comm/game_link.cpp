#include "comm/net/game_link.h"

#include "system/byte_order.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<std::byte>;

// Keeps what is sent, and hands out what the test lets arrive.
struct FakeTransport : Transport
{
    std::string_view kind() const override { return "FAKE"; }
    int resolve(std::string_view, std::string&, std::string_view) override { return 0; }
    int listen(std::string_view) override { return 0; }
    int connect(std::string_view) override { return 0; }
    void stopListening() override {}
    void disconnect() override { connected = false; }
    TransportState state() override { return connected ? TransportState::connected : TransportState::idle; }
    int send(std::span<const std::byte> packet, Delivery delivery) override
    {
        if (!packet.empty())
            sent.emplace_back(packet.begin(), packet.end());
        unreliable = delivery == Delivery::unreliable;
        return 1;
    }
    int peek(std::span<std::byte>, NetTick*) override { return kTransportNothing; }
    int receive(std::span<std::byte> buffer, NetTick* arrival) override
    {
        if (arriving.empty())
            return kTransportNothing;
        const Bytes packet = std::move(arriving.front());
        arriving.pop_front();
        std::copy_n(packet.begin(), std::min(packet.size(), buffer.size()), buffer.begin());
        *arrival = NetNow();
        return int(packet.size());
    }
    void setEventCallback(EventCallback callback) override { event = std::move(callback); }
    TransportCounters counters() override { return {}; }

    bool connected = true, unreliable = false;
    std::vector<Bytes> sent;
    std::deque<Bytes> arriving;
    EventCallback event;
};

constexpr std::uint8_t kTiming = 0x40;

// As the other machine sends it.
Bytes timed(NetTick echo, std::uint8_t kind = kLinkKeepAlive)
{
    Bytes packet(13);
    BYTES_writeBig<std::uint32_t>(&packet[0], echo);
    BYTES_writeBig<std::uint32_t>(&packet[4], 1000);
    BYTES_writeBig<std::uint16_t>(&packet[8], 21);
    packet[12] = std::byte(kind | kTiming);
    return packet;
}

struct GameLink : testing::Test
{
    FakeTransport* const transport = new FakeTransport;
    NetGameLink link{std::unique_ptr<Transport>(transport)};
};

TEST_F(GameLink, framesPacketsAndMeasuresTheRoundTrip)
{
    const Bytes longest(LinkPacket::kMostBytes, std::byte(7));
    EXPECT_EQ(link.send(kLinkData, longest), 1);
    EXPECT_EQ(transport->sent.back().size(), 241u); // payload and kind
    EXPECT_EQ(link.send(kLinkUnreliable, std::span(longest).first(1)), 1);
    EXPECT_TRUE(transport->unreliable);
    EXPECT_EQ(link.send(kLinkData, Bytes(LinkPacket::kMostBytes + 1)), kTransportTooLong);

    transport->arriving = {{std::byte(1), std::byte(2), std::byte(kLinkData)},
                           timed(NetNow() - 100),
                           timed(NetNow() - 3000), // too old to count
                           timed(5)};              // the other machine hasn't received this one's time yet
    const std::optional<LinkPacket> packet = link.receive();
    ASSERT_TRUE(packet);
    EXPECT_EQ(packet->kind, kLinkData);
    EXPECT_TRUE(std::ranges::equal(packet->bytes(), Bytes{std::byte(1), std::byte(2)}));
    EXPECT_FALSE(link.receive());
    EXPECT_EQ(link.status().peerLatencyHalf, 21);
    // The first sample moves the estimate by 10/1024 of its way, at least.
    EXPECT_GT(link.latencyHistory().slots[0].least, 99);
    EXPECT_EQ(link.latencyHistory().slots[0].count, 2);

    // After a quarter of a second, a packet carries the time; after half a second's silence, one comes by
    // itself.
    THREAD_sleep(260);
    link.send(kLinkData, longest);
    EXPECT_EQ(transport->sent.back().size(), 253u);
    EXPECT_EQ(transport->sent.back().back(), std::byte(kLinkData | kTiming));
    const std::size_t sentBefore = transport->sent.size();
    transport->event();
    EXPECT_EQ(transport->sent.size(), sentBefore);
    THREAD_sleep(510);
    transport->event();
    ASSERT_EQ(transport->sent.size(), sentBefore + 1);
    EXPECT_EQ(transport->sent.back().back(), std::byte(kLinkKeepAlive | kTiming));
}

TEST_F(GameLink, answersEchoesAndDropsWhatIsMalformed)
{
    const auto echo = [](std::uint8_t hops) {
        return Bytes{std::byte(hops), std::byte(0), std::byte(9), std::byte(kLinkEcho)};
    };
    transport->arriving = {echo(3),
                           echo(0),
                           {std::byte(1), std::byte(kLinkEcho)},
                           Bytes(12, std::byte(kLinkData | kTiming)),
                           Bytes(250, std::byte(kLinkData)),
                           Bytes(400, std::byte(kLinkData))};
    EXPECT_FALSE(link.receive());
    EXPECT_EQ(transport->sent, std::vector<Bytes>{echo(2)});

    // A flood of packets that aren't for the game doesn't hold it up.
    transport->arriving.assign(10'000, {std::byte(kLinkKeepAlive)});
    EXPECT_FALSE(link.receive());
    EXPECT_FALSE(transport->arriving.empty());

    transport->arriving = {{std::byte(kLinkDisconnect)}};
    link.receive();
    EXPECT_FALSE(link.status().open);
}

} // namespace
