/*
 * Plays the far end of a serial cable through a pseudo terminal and checks how the transport
 * connects, numbers, resends and ends. Peer writes and reads single frames while the transport
 * works on its own, so results are polled for with comesTrue. In a frame's first number, 1 to 4
 * are control words (request, acceptance, goodbye, resend) and packets count from 101. The second
 * number is the session for the first three words, the wanted packet for a resend, and otherwise
 * an acknowledgement.
 */
#include "comm/net/serial_transport.h"

#include "lab/link/pseudo_terminal.h"
#include "system/random.h"
#include "system/settings.h"

#include <gtest/gtest.h>

namespace
{

template<class Condition>
bool comesTrue(const Condition& condition)
{
    for (int i = 0; i < 10000; ++i)
    {
        if (condition())
            return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return false;
}

// The other end of the cable, controlled by the test.
class Peer
{
public:
    // The transport finds the terminal through the setting COM2, so a Peer must exist before the
    // port is opened, and two at once would overwrite each other's setting.
    Peer() { VAR_setstring("COM2", m_terminal.device()); }
    ~Peer() { VAR_unset("COM2"); }

    void send(std::uint32_t sequence, std::uint32_t acknowledgement, std::string_view packet = {})
    {
        std::array<std::byte, 300> bytes;
        const std::size_t size =
            SERIALFRAME_write(bytes, {sequence, acknowledgement, std::as_bytes(std::span(packet))});
        m_terminal.write(std::span(bytes).first(size));
    }
    // "SEQUENCE ACKNOWLEDGEMENT PACKET" of the next frame that the transport sends.
    std::string hear()
    {
        std::optional<SerialFrame> frame;
        const auto hears = [&]
        {
            // A failed read counts as no bytes, so the waiting simply goes on.
            m_reader.add(m_terminal.read(m_reader.room()).value_or(0));
            return (frame = m_reader.next()).has_value();
        };
        if (!comesTrue(hears))
            return "nothing";
        const auto* const text = reinterpret_cast<const char*>(frame->packet.data());
        return std::to_string(frame->sequence) + " " + std::to_string(frame->acknowledgement) + " " +
               std::string(text, frame->packet.size());
    }

    // Bypasses m_reader, so a frame may be cut and a later hear could start in its middle.
    void skip()
    {
        std::array<std::byte, 4096> ignored;
        m_terminal.read(ignored);
    }

private:
    Lab::PseudoTerminal m_terminal;
    SerialFrameReader m_reader;
};

std::string receive(Transport& transport)
{
    std::array<std::byte, 300> buffer;
    int length = 0;
    // A negative result keeps it waiting, whereas 0 is an empty packet and ends the wait.
    if (!comesTrue([&] { return (length = transport.receive(buffer, nullptr)) >= 0; }))
        return "nothing";
    return {reinterpret_cast<const char*>(buffer.data()), std::size_t(length)};
}

int send(Transport& transport, std::string_view packet)
{
    return transport.send(std::as_bytes(std::span(packet)), Delivery::reliable);
}

TEST(SerialTransport, opensFreePortsThatTheSettingsName)
{
    const Peer peer;
    TransportSerial first(254, 32, 32), second(254, 32, 32);
    std::string ports;
    EXPECT_EQ(first.resolve("localhost", ports, "|"), 1);
    // The added bars make whole names match: COM2 isn't found in a list that holds just COM21.
    EXPECT_NE(("|" + ports + "|").find("|COM2|"), std::string::npos) << ports;

    EXPECT_EQ(first.listen("COM7"), kTransportNoDevice);
    EXPECT_EQ(first.listen("COM2:57"), kTransportNoDevice);
    EXPECT_EQ(first.listen("COM2:fast"), kTransportBadAddress);
    EXPECT_EQ(send(first, "early"), kTransportWrongState);
    // The second round shows that disconnect gives the port back.
    for (int i = 0; i < 2; ++i)
    {
        EXPECT_EQ(first.listen("COM2:57600,+RTS"), 0);
        EXPECT_EQ(first.listen("COM2"), kTransportWrongState);
        EXPECT_EQ(second.connect("COM2"), kTransportNoDevice);
        EXPECT_EQ(second.resolve("localhost", ports, "|"), 1);
        EXPECT_EQ(ports.find("COM2"), std::string::npos);
        first.disconnect();
    }
}

TEST(SerialTransport, keepsPacketsInOrder)
{
    Peer peer;
    TransportSerial transport(254, 32, 32);
    ASSERT_EQ(transport.listen("COM2"), 0);
    // No session exists yet, so this packet is dropped, and the 101 sent further down is accepted
    // as the first.
    peer.send(101, 100, "stranger");
    peer.send(1, 5555);
    EXPECT_EQ(peer.hear(), "2 5555 ");
    EXPECT_EQ(transport.state(), TransportState::connected);

    const std::string all = "\r\n\x11\x13\x03\x04\x7F\xFF\x1A"; // a terminal that isn't raw acts on these
    EXPECT_EQ(send(transport, all), 1);
    // Nothing has been received so far, which the acknowledgement 100 expresses: it is one below
    // the first packet's number.
    EXPECT_EQ(peer.hear(), "101 100 " + all);
    EXPECT_EQ(send(transport, std::string(255, 'x')), kTransportTooLong);

    // The packets behind a gap cause one request; so does the repeated gap.
    peer.send(101, 100, all);
    peer.send(103, 100, "3");
    peer.send(104, 100, "4");
    EXPECT_EQ(peer.hear(), "4 102 ");
    peer.send(103, 100, "3");
    EXPECT_EQ(peer.hear(), "4 102 ");
    peer.send(102, 7777, "2"); // confirms packets that were never sent
    peer.send(102, 100, "2");
    peer.send(103, 100, std::string(255, 'x')); // longer than any packet
    peer.send(103, 100, "3");
    // The two bad frames used up no number, so the good 102 and 103 sent after them fill the gap.
    for (const std::string& packet : {all, std::string("2"), std::string("3")})
        EXPECT_EQ(receive(transport), packet);

    EXPECT_EQ(send(transport, "next"), 2);
    EXPECT_EQ(peer.hear(), "102 103 next");
    peer.send(4, 102); // asks for a resend
    EXPECT_EQ(peer.hear(), "102 103 next");
    EXPECT_EQ(send(transport, ""), 2);

    transport.disconnect();
    EXPECT_EQ(peer.hear(), "3 5555 ");
}

TEST(SerialTransport, repeatsARequestOnlyWhenItOrThePacketWasLost)
{
    struct Arrival
    {
        std::uint32_t number;
        bool hasPacket;
        NetTick time;
        bool asks;
    };
    // Measured from the request before, 960 ticks (40 to 1000) are too few and 1060 are enough.
    // After the repeat at 1100, another 1100 are too few and 2100 are enough.
    constexpr Arrival kArrivals[] = {
        {103, true, 0, true},     // 102 is missing
        {104, true, 10, false},   // it was already on its way, so it is no reason to ask again
        {105, false, 20, false},  // no packet: the next one will be 105
        {105, true, 30, false},   //
        {103, true, 40, true},    // the numbers have started over, again without 102
        {104, true, 50, false},   //
        {106, true, 1000, false}, // the other machine goes on, so it hasn't received the request
        {107, true, 1100, true},  //
        {108, true, 2200, false}, // now it gets twice the time
        {109, true, 3200, true},  //
    };
    MissingPacket missing;
    for (const Arrival& arrival : kArrivals)
        EXPECT_EQ(missing.isToBeRequested(arrival.number, arrival.hasPacket, arrival.time), arrival.asks)
            << arrival.number << " at " << arrival.time;
}

TEST(SerialTransport, endsWithTheOtherMachine)
{
    constexpr std::uint32_t kGoodbye = 3, kRequest = 1;
    // A goodbye counts only with the session's own number, 5555, whereas a request with a new
    // number, 6666, ends the old session.
    for (const auto& [word, session] : {std::pair(kGoodbye, 5555u), std::pair(kRequest, 6666u)})
    {
        Peer peer;
        TransportSerial transport(254, 32, 32);
        ASSERT_EQ(transport.listen("COM2"), 0);
        peer.send(kRequest, 5555);
        ASSERT_EQ(peer.hear(), "2 5555 ");
        peer.send(kGoodbye, 4444); // of another session
        // Bytes arrive in order, so once this packet is out, the foreign goodbye before it has
        // been read and ignored.
        peer.send(101, 100, "last");
        EXPECT_EQ(receive(transport), "last");
        EXPECT_EQ(transport.state(), TransportState::connected);
        peer.send(word, session);
        EXPECT_TRUE(comesTrue([&] { return transport.state() == TransportState::idle; }));
    }
}

TEST(SerialTransport, doesNotWaitForALineThatTakesNothing)
{
    const Lab::PseudoTerminal stopped;
    auto port = SERIAL_open(stopped.device());
    ASSERT_TRUE(port);
    const std::array<std::byte, 1000> bytes{};
    // Fills the line until the terminal accepts no more, so that the transport's own writes get
    // stuck.
    while (port->write(bytes) > 0)
    {
    }
    TransportSerial transport(254, 32, 32);
    ASSERT_EQ(transport.connect(std::move(port)), 0);
    std::this_thread::sleep_for(std::chrono::milliseconds(200)); // meanwhile it asks for a connection
    const NetTick begin = NetNow();
    transport.disconnect();
    EXPECT_LT(NetNow() - begin, 1000u);
}

// Undamaged frames with anything in them, from a machine that follows no rules.
TEST(SerialTransport, survivesAnyFrame)
{
    Peer peer;
    TransportSerial transport(100, 8, 8);
    Random32 random;
    const std::string longest(255, 'x');
    for (int i = 0; i < 5000; ++i)
    {
        if (transport.state() == TransportState::idle)
        {
            transport.disconnect();
            ASSERT_EQ(transport.listen("COM2"), 0);
            peer.send(1, 5555);
        }
        // Three words in four lie below 130, which hits the control words and the packets from 101
        // on far more often than 32 random bits would. The rest can be anything.
        const auto word = [&] { return random.next() % 4 ? random.next() % 130 : random.next(); };
        const std::uint32_t sequence = word(), acknowledgement = word();
        peer.send(sequence, acknowledgement, std::string_view(longest).substr(random.next() % 256));
        send(transport, "packet");
        // Shorter than many of the packets, so receive can also meet one that doesn't fit.
        std::array<std::byte, 20> buffer;
        transport.receive(buffer, nullptr);
        // Unless the test empties the terminal, the line fills up with what the transport sends.
        peer.skip();
        if (i % 10 == 0)
            std::this_thread::sleep_for(std::chrono::milliseconds(1)); // the transport reads meanwhile
    }
}

} // namespace
