#include "comm/net/modem_call.h"

#include "system/print.h"

namespace
{

using ModemClock = std::chrono::steady_clock;
using Words = std::initializer_list<std::string_view>;

constexpr std::chrono::seconds kCommandTime(1);
constexpr std::chrono::seconds kConnectTime(90); // the modem itself gives up after 50 seconds, as a rule

// A modem that takes commands.
class ModemCommands
{
public:
    explicit ModemCommands(const ModemWanted& isWanted) : m_isWanted(isWanted) {}

    bool open(const ModemDevice& modem)
    {
        m_port = SERIAL_open(modem.path, {.baud = modem.baud, .handshake = true});
        if (!m_port)
        {
            PRINT_channelmessage(PrintChannel::connection, "TransportModem - %s: %s\n", modem.path.c_str(),
                                 std::strerror(errno));
            return false;
        }
        // Answers in words, without an echo. The modem may miss the first command while it finds the baud
        // rate.
        for (int i = 0; i < 3 && m_isWanted(); ++i)
            if (ask("ATE0Q0V1", {"OK"}, kCommandTime) == "OK")
            {
                // The carrier line follows the carrier, and closing the port hangs up. Some do nothing else.
                ask("AT&C1&D2", {"OK", "ERROR"}, kCommandTime);
                return true;
            }
        if (m_isWanted())
            PRINT_channelmessage(PrintChannel::connection, "TransportModem - no answer from %s\n",
                                 modem.path.c_str());
        return false;
    }

    // Returns the next line that starts with one of these words, or "" if none comes in time.
    std::string waitFor(Words words, ModemClock::duration atMost)
    {
        const auto end = ModemClock::now() + atMost;
        while (!m_gone && m_isWanted() && ModemClock::now() < end)
        {
            const std::string line = readLine();
            if (std::ranges::any_of(words, [&](std::string_view word) { return line.starts_with(word); }))
                return line;
        }
        return "";
    }
    std::string ask(std::string_view command, Words answers, ModemClock::duration atMost)
    {
        const std::string line = std::string(command) + "\r";
        m_port->write(std::as_bytes(std::span(line)));
        return waitFor(answers, atMost);
    }

    ModemCall call(std::string_view command)
    {
        const std::string answer = ask(command, {"CONNECT", "BUSY", "NO ", "ERROR"}, kConnectTime);
        if (!m_isWanted())
            return {ModemCall::Outcome::cancelled};
        PRINT_channelmessage(PrintChannel::connection, "TransportModem - %s\n",
                             answer.empty() ? "no answer" : answer.c_str());
        if (answer.starts_with("CONNECT"))
            return {ModemCall::Outcome::connected, std::move(m_port)};
        return {answer == "ERROR" || m_gone ? ModemCall::Outcome::noModem : ModemCall::Outcome::noConnection};
    }

    ModemCall failure() const
    {
        return {m_isWanted() ? ModemCall::Outcome::noModem : ModemCall::Outcome::cancelled};
    }

private:
    // Returns "" while the next line is incomplete. Reads byte by byte: what follows "CONNECT" isn't the
    // modem's.
    std::string readLine()
    {
        std::byte byte;
        while (const auto count = m_port->read({&byte, 1}))
        {
            if (*count == 0)
            {
                m_port->wait(std::chrono::milliseconds(100));
                return "";
            }
            if (byte == std::byte('\n'))
                return std::exchange(m_line, "");
            if (byte != std::byte('\r') && m_line.size() < 80)
                m_line += char(byte);
        }
        m_gone = true;
        return "";
    }

    const ModemWanted& m_isWanted;
    std::unique_ptr<SerialPort> m_port;
    std::string m_line;
    bool m_gone = false;
};

} // namespace

ModemCall MODEM_dial(const ModemDevice& modem, std::string_view number, const ModemWanted& isWanted)
{
    ModemCommands commands(isWanted);
    return commands.open(modem) ? commands.call("ATDT" + std::string(number)) : commands.failure();
}

ModemCall MODEM_answer(const ModemDevice& modem, const ModemWanted& isWanted)
{
    ModemCommands commands(isWanted);
    if (!commands.open(modem) || commands.waitFor({"RING"}, std::chrono::years(1)).empty())
        return commands.failure();
    return commands.call("ATA");
}

bool MODEM_isNumber(std::string_view text)
{
    return !text.empty() && text.find_first_not_of("0123456789*#+-,() ") == std::string_view::npos;
}
