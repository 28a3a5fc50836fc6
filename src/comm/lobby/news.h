// One of the three texts that the lobby hands out on request.
#pragma once

#include "comm/lobby/results.h"

#include <cstdint>
#include <string>

namespace Comm
{
class CommLobby;
}

namespace System
{

class CommLobbyNews
{
public:
    enum class Kind
    {
        news = 1,    // URL= where the news for players lie
        rosters = 2, // a line for each squad that can be downloaded
        settings = 3 // how patient clients are (connection_check.h)
    };

    CommLobbyNews(Comm::CommLobby& session, Kind kind) : m_session(session), m_kind(kind) {}

    // Returns whether the request has gone out: not without a connection, nor while one is pending.
    bool Request(int timeOut); // in ticks
    Comm::NewsState Poll();

    const std::string& Text() const { return m_text; } // once it has arrived

    // Of the roster list, line by line from 0.
    int LineCount() const;
    std::string LineName(int line) const { return lineField(line, "NAME", 30); }
    std::string LineVersion(int line) const { return lineField(line, "VERSION", 30); }
    std::string LineUrl(int line) const { return lineField(line, "URL", 128); }

private:
    std::string lineField(int line, std::string_view tag, std::size_t size) const;

    Comm::CommLobby& m_session;
    Kind m_kind;
    Comm::NewsState m_state = Comm::NewsState::none;
    std::uint32_t m_deadline = 0;
    int m_number = 0; // of the last request: the reply to an earlier one may still be on its way
    std::string m_text;
};

} // namespace System
