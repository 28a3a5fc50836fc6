// lab link over a serial cable and over the telephone.

#include "comm/net/modem_transport.h"
#include "lab/link/check.h"
#include "lab/link/telephone.h"
#include "lab/link/traffic.h"
#include "system/settings.h"

namespace
{

// Joins two pseudo terminals by one SerialLine for each direction, so what a machine writes to
// COM1 comes out of COM2 and the other way round.
class CableLine final : public Lab::LinkLine
{
public:
    explicit CableLine(const Lab::LineFaults& faults)
        : m_directions{Lab::SerialLine(faults, 0), Lab::SerialLine(faults, 1)}
    {
    }

    std::unique_ptr<Transport> createTransport(int) const override
    {
        // Both machines get both settings; the address, COM1 for the host and COM2 for the guest,
        // then picks the end.
        VAR_setstring("COM1", m_ends[0].device());
        VAR_setstring("COM2", m_ends[1].device());
        return TransportCreateSerial(254, 32, 32);
    }
    std::string hostAddress() const override { return "COM1"; }
    std::string guestAddress() const override { return "COM2"; }

    void carry(int) override
    {
        // The results are ignored, since an end that no program has open merely carries nothing
        // this turn.
        m_directions[0].carry(m_ends[0], m_ends[1]);
        m_directions[1].carry(m_ends[1], m_ends[0]);
        THREAD_sleep(1);
    }

private:
    std::array<Lab::PseudoTerminal, 2> m_ends;
    std::array<Lab::SerialLine, 2> m_directions;
};

// Joins the machines by the two modems of a TelephoneExchange, and can cut their calls to make
// them dial again.
class TelephoneLine final : public Lab::LinkLine
{
public:
    // Each call drops after that time, as long as there are drops left.
    explicit TelephoneLine(const Lab::LineFaults& faults, int drops = 0, NetTick millisecondsToDrop = 0)
        : m_exchange(faults), m_drops(drops), m_millisecondsToDrop(millisecondsToDrop)
    {
    }

    std::unique_ptr<Transport> createTransport(int machine) const override
    {
        VAR_setstring("MODEM", m_exchange.device(machine));
        return TransportCreateModem(254, 32, 32);
    }
    std::string hostAddress() const override { return "0:"; }
    std::string guestAddress() const override { return "0:" + Lab::TelephoneExchange::number(0); }

    void carry(int) override
    {
        m_exchange.serve();
        // The count differs from the stored one just in the turn in which a call has connected,
        // and that restarts the clock.
        if (std::exchange(m_calls, m_exchange.connectedCalls()) != m_exchange.connectedCalls())
            m_callStart = NetNow();
        // With three drops, calls 1 to 3 end this way and the fourth stays. The condition goes on
        // holding until the next call connects, but dropCall then finds no connected modem.
        if (m_drops >= m_calls && m_calls > 0 && NetNow() - m_callStart > m_millisecondsToDrop)
            m_exchange.dropCall();
        THREAD_sleep(1);
    }
    int calls() const { return m_calls; }

private:
    Lab::TelephoneExchange m_exchange;
    int m_drops, m_calls = 0;
    NetTick m_millisecondsToDrop, m_callStart = 0;
};

constexpr Lab::LineFaults kFlippedBytes{.damaged = 0.01};

const Lab::LinkLineKind kSerial("serial", kFlippedBytes,
                                [](const Lab::LineFaults& faults)
                                { return std::make_unique<CableLine>(faults); });
const Lab::LinkLineKind kModem("modem", kFlippedBytes,
                               [](const Lab::LineFaults& faults)
                               { return std::make_unique<TelephoneLine>(faults); });

const Lab::LinkCheck kRedial("a dropped call is dialled again, and the packets go on where they stopped",
                             [](bool brief)
                             {
                                 // Three calls of two seconds make six, while 900 packets at 100 a
                                 // second take about nine, which leaves time for dialling while
                                 // the traffic still runs.
                                 const int drops = brief ? 1 : 3;
                                 TelephoneLine line(kFlippedBytes, drops, 2000);
                                 const auto result = exchangePackets(
                                     line, {.packets = 300 * drops, .perSecond = 100, .asMatch = false});
                                 std::printf("  %d calls, %d and %d packets\n", line.calls(),
                                             result.arrived[0], result.arrived[1]);
                                 // Fewer calls would mean that a drop didn't lead to a new one,
                                 // more that a call broke for another reason.
                                 return result.complete && line.calls() == drops + 1 ? Lab::Outcome::good
                                                                                     : Lab::Outcome::bad;
                             });

} // namespace
