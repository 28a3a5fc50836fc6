// Measures how long packets take to other machines and back (ICMP echo). Many systems let ordinary programs
// send none: then there is no pinger.
#pragma once

#include "platform/sockets.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

class Pinger
{
public:
    static std::unique_ptr<Pinger> create(); // null if the system allows none

    // Sends up to 1,024 characters, which come back. Returns the packet's number, from 1, or -1.
    int send(std::uint32_t host, std::string_view data);

    struct Result
    {
        int roundTrip = 0; // in milliseconds, at least 1
        std::uint32_t source = 0;
        int number = 0;
        std::string data;
    };
    std::optional<Result> result(); // the oldest answer; ask often, since it is only timed then

private:
    explicit Pinger(Socket socket) : m_socket(std::move(socket)) {}

    Socket m_socket;
    std::uint16_t m_lastNumber = 0;
};
