// Fetches one document, such as the lobby's news or squads, and tells how far it is. Its owner calls poll()
// until the download is complete or has failed, and gives up by destroying it.
#pragma once

#include "comm/service/http_client.h"

#include <memory>

constexpr std::size_t kLongestDownload = 499'999; // what the lobby offers, and what the game takes

// The lobby gives addresses on its own server as paths, such as "/news.en", because it can't know by which
// address it is reached. Returns the whole address; others stay as they are.
std::string resolveLobbyUrl(std::string_view url, SocketAddress lobby);

class HttpDownload
{
public:
    enum class State
    {
        receiving = 0, // also when complete
        waiting = 1,   // for the server's answer. An answer without a length can stay in this state.
        failed = 3
    };

    // Returns null if the address is malformed. `lobby` is the host that has named it, which can't send this
    // machine to devices in its own network (HttpClient::askOnBehalfOf()).
    static std::unique_ptr<HttpDownload> start(std::string_view url, std::uint32_t lobby = kLoopbackHost,
                                               std::size_t longest = kLongestDownload);

    State poll();
    int percent() const { return m_total ? int(m_body.size() * 100 / m_total) : 0; }
    bool isComplete() const { return m_total > 0 && m_body.size() == m_total; }
    const std::string& body() const { return m_body; } // what has arrived so far

private:
    explicit HttpDownload(std::size_t longest) : m_longest(longest) {}

    static constexpr std::size_t kBuffer = 4096;
    HttpClient m_client{kBuffer};
    State m_state = State::waiting;
    std::size_t m_longest, m_total = 0;
    std::string m_body;
};
