// A telephone exchange with two simulated modems. Programs open a modem's device, give it AT commands and
// call the other one.
#pragma once

#include "lab/link/serial_line.h"

#include <array>

namespace Lab
{

class TelephoneExchange
{
public:
    explicit TelephoneExchange(const LineFaults& faults);

    const std::string& device(int modem) const { return m_modems[modem].terminal.device(); }
    static std::string number(int modem) { return modem == 0 ? "555 0100" : "555 0101"; }

    void serve();    // obeys the programs' commands and carries their bytes; to be called all the time
    void dropCall(); // the modems lose their carriers
    int connectedCalls() const { return m_connectedCalls; } // since the start

private:
    enum class State
    {
        command, // takes commands; also while its telephone rings
        dialling,
        answering,
        connected
    };
    struct Modem
    {
        PseudoTerminal terminal;
        SerialLine outgoing;
        State state = State::command;
        std::string line; // the command so far
        bool echo = true;
        std::uint64_t since = 0, lastRing = 0; // ns
    };

    void takeCommands(Modem& modem);
    void obey(Modem& modem, std::string_view command);
    void dial(Modem& modem, std::string_view number);
    void ringOther(Modem& caller);
    void hangUp(Modem& modem);
    Modem& other(Modem& modem) { return &modem == &m_modems[0] ? m_modems[1] : m_modems[0]; }

    std::array<Modem, 2> m_modems;
    const int m_baud;
    int m_connectedCalls = 0;
};

} // namespace Lab
