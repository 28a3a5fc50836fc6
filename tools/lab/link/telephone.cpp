/*
 * Simulates two modems and the exchange between them, one step for each call of serve. While a
 * modem isn't connected, its program's bytes are gathered into a line, which obey carries out at
 * the carriage return. Dialling makes the other modem ring until its program answers; after the
 * carrier time ringOther connects both, and from then on serve passes their bytes through the
 * serial lines. A closed device or dropCall brings them back to taking commands.
 */
#include "lab/link/telephone.h"

#include "platform/clock.h"
#include "system/text.h"

namespace Lab
{

// Much shorter than in real life, where nobody waits for a test.
constexpr std::uint64_t kRingInterval = 500'000'000; // ns
// The first ring comes at once, so rings at 0, 0.5 and so on up to 2.5 seconds make six before the
// caller gives up.
constexpr std::uint64_t kLongestRinging = 3'000'000'000;
constexpr std::uint64_t kCarrierTime = 300'000'000; // until two modems understand each other

static void reply(PseudoTerminal& terminal, std::string_view words)
{
    const std::string line = "\r\n" + std::string(words) + "\r\n";
    terminal.write(std::as_bytes(std::span(line)));
}

// "T555-0101" and "555 0101" both become 5550101, so the T for tone dialling and the spelling
// don't matter.
static std::string digitsOf(std::string_view number)
{
    std::string digits(number);
    std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
    return digits;
}

TelephoneExchange::TelephoneExchange(const LineFaults& faults)
    : m_modems{Modem{.outgoing = SerialLine(faults, 0)}, Modem{.outgoing = SerialLine(faults, 1)}},
      m_baud(faults.baud)
{
}

void TelephoneExchange::serve()
{
    for (Modem& modem : m_modems)
        if (modem.state != State::connected)
        {
            takeCommands(modem);
            if (modem.state == State::dialling)
                ringOther(modem);
        }
        else if (!modem.outgoing.carry(modem.terminal, other(modem).terminal))
            hangUp(modem);
}

void TelephoneExchange::dropCall()
{
    for (Modem& modem : m_modems)
        if (modem.state == State::connected)
        {
            modem.state = State::command;
            reply(modem.terminal, "NO CARRIER");
        }
}

void TelephoneExchange::takeCommands(Modem& modem)
{
    std::byte byte;
    std::optional<std::size_t> count;
    while ((count = modem.terminal.read({&byte, 1})) == 1)
    {
        // A line feed after the carriage return counts as a key too, so a dial command must end
        // with the carriage return alone.
        if (modem.state != State::command) // any key ends the attempt
        {
            modem.state = State::command;
            reply(modem.terminal, "NO CARRIER");
        }
        if (modem.echo)
            modem.terminal.write({&byte, 1});
        if (byte == std::byte('\r'))
            obey(modem, std::exchange(modem.line, ""));
        else if (byte != std::byte(' ') && modem.line.size() < 80)
            modem.line += System::upperCase(char(byte));
    }
    if (!count)
        hangUp(modem);
}

void TelephoneExchange::obey(Modem& modem, std::string_view command)
{
    if (!command.starts_with("AT"))
        return;
    command.remove_prefix(2);
    while (!command.empty())
    {
        // In "E0&C1" the first turn takes E with its 0, which switches the echo off, and the
        // second takes &C with its 1, which changes nothing. One OK then answers the whole line.
        const std::size_t letters = command.starts_with('&') ? 2 : 1;
        const std::string_view name = command.substr(0, letters);
        command.remove_prefix(std::min(letters, command.size()));
        if (name == "D")
            return dial(modem, command);
        // There is no reply yet: CONNECT follows from ringOther once the carrier time is over.
        // Without a caller, A gets NO CARRIER below.
        if (name == "A" && other(modem).state == State::dialling)
        {
            modem.state = State::answering;
            modem.since = PLATFORM_nanoseconds();
            return;
        }
        const bool zero = command.starts_with('0');
        command.remove_prefix(std::min(command.find_first_not_of("0123456789"), command.size()));
        constexpr std::string_view kWithoutEffect[] = {"Q", "V", "H", "&C", "&D"};
        if (name == "E")
            modem.echo = !zero;
        else if (std::ranges::count(kWithoutEffect, name) == 0)
            return reply(modem.terminal, name == "A" ? "NO CARRIER" : "ERROR");
    }
    reply(modem.terminal, "OK");
}

// The other modem must be taking commands, so the two are never dialling at the same time; the
// second one to try gets BUSY.
void TelephoneExchange::dial(Modem& modem, std::string_view number)
{
    const int callee = &modem == &m_modems[0] ? 1 : 0;
    if (digitsOf(number) != digitsOf(TelephoneExchange::number(callee)))
        reply(modem.terminal, "NO CARRIER");
    else if (m_modems[callee].state != State::command)
        reply(modem.terminal, "BUSY");
    else
    {
        modem.state = State::dialling;
        modem.since = PLATFORM_nanoseconds();
        modem.lastRing = 0;
    }
}

void TelephoneExchange::ringOther(Modem& caller)
{
    const std::uint64_t now = PLATFORM_nanoseconds();
    Modem& callee = other(caller);
    if (callee.state == State::answering)
    {
        if (now - callee.since < kCarrierTime)
            return;
        ++m_connectedCalls;
        for (Modem& modem : m_modems)
        {
            modem.state = State::connected;
            reply(modem.terminal, "CONNECT " + std::to_string(m_baud));
        }
    }
    else if (now - caller.since >= kLongestRinging)
    {
        caller.state = State::command;
        reply(caller.terminal, "NO ANSWER");
    }
    else if (now - caller.lastRing >= kRingInterval)
    {
        caller.lastRing = now;
        reply(callee.terminal, "RING");
    }
}

// The program has closed the device.
void TelephoneExchange::hangUp(Modem& modem)
{
    if (modem.state == State::connected)
    {
        other(modem).state = State::command;
        reply(other(modem).terminal, "NO CARRIER");
    }
    // This also runs on each turn while the device stays closed. The next program finds a fresh
    // modem, with echo on and no half-typed line.
    modem.state = State::command;
    modem.echo = true;
    modem.line.clear();
}

} // namespace Lab
