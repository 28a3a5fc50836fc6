// Telephone calls from modem to modem, by the usual AT commands.
#pragma once

#include "platform/serial_port.h"

#include <functional>
#include <string_view>

struct ModemDevice
{
    std::string path;
    int baud; // between this machine and the modem
};

struct ModemCall
{
    enum class Outcome
    {
        connected,
        noConnection, // busy, no answer and the like: worth another try
        noModem,      // it can't be opened, doesn't answer or refuses the command
        cancelled
    };
    Outcome outcome;
    std::unique_ptr<SerialPort> port; // if connected: carries the other machine's bytes from now on
};

// Both return when the call is connected, has failed, or `isWanted` returns false, which they ask ten times a
// second. To hang up, close the port.
using ModemWanted = std::function<bool()>;
ModemCall MODEM_dial(const ModemDevice& modem, std::string_view number, const ModemWanted& isWanted);
ModemCall MODEM_answer(const ModemDevice& modem, const ModemWanted& isWanted);

// False for texts that would tell the modem to do something else as well.
bool MODEM_isNumber(std::string_view text);
