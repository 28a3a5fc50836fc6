// A small client for plain HTTP, which fetches news, squads and the address of an opponent. Nothing blocks:
// its owner calls update() until the answer is there.
//
//     HttpClient client;
//     client.get("http://192.168.1.20:10400/news.en");
//     while (!client.isDone() && !client.hasFailed())
//         client.update();
//
// Main thread only.
#pragma once

#include "comm/net/address.h"
#include "comm/net/worker.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class HttpClient
{
public:
    enum class Mode
    {
        get,
        head,       // asks for the answer's header alone
        withHeader, // what is read begins with the header
        beginning   // what doesn't fit in the buffer is thrown away
    };
    enum class State
    {
        created,
        resolving,
        connecting,
        sending,
        waiting, // for the answer's first byte
        readingHeader,
        readingBody,
        done,
        failed
    };
    enum Result : int // of get() and read()
    {
        kEnd = -1, // everything has been read
        kBadAddress = -1,
        kNoHost = -2, // "//" is missing, or the request is too long
        kFailed = -2,
        kNotYet = -3,
        kOnlyHeader = -4
    };

    static constexpr std::size_t kLeastBuffer = 2048;
    // The buffer takes the request and the answer's header, and then the body piece by piece.
    explicit HttpClient(std::size_t bufferSize = kLeastBuffer) : m_buffer(bufferSize) {}

    // Starts a request for "http://host:port/path" and ends the one before. Returns 0 or an error. The same
    // server gets it on the same connection, if it allows that.
    int get(std::string_view url, Mode mode = Mode::get);
    // The same with a session's cookie, in HTTP/1.1.
    int getInSession(std::string_view host, std::uint16_t port, std::string_view path,
                     std::string_view session);
    // Another host has named the addresses of the requests that follow. Those that lead to this machine or
    // into its private network fail, unless that host is there, too.
    void askOnBehalfOf(std::uint32_t host) { m_askingHost = host; }
    void close();
    void update();

    State state() const { return m_state; }
    bool isDone() const { return m_state == State::done; }
    bool hasFailed() const { return m_state == State::failed; }

    // These are known once the body begins.
    bool hasHeader() const { return m_state == State::readingBody || m_state == State::done; }
    int code() const { return m_code; } // 200 if the server has what was asked for
    std::size_t headerLength() const { return m_headerLength; }
    // Nothing if the server doesn't tell: then the end of the connection ends the body.
    std::optional<std::size_t> bodyLength() const { return m_bodyLength; }

    // Copies bytes of the body. Returns their number, or 0 while fewer than `least` are there, or an error.
    // `least` is at most the buffer's size.
    int read(std::span<std::byte> destination, std::size_t least = 1);

private:
    int start(std::string_view host, std::uint16_t port, std::string_view request);
    void fail();
    void tryToConnect();
    void sendRequest();
    void awaitAnswer();
    void receiveHeader();
    bool parseHeader(std::string_view header); // false for nonsense
    void receiveBody();
    void noteBody(std::size_t received);
    std::span<std::byte> room() { return std::span(m_buffer).subspan(m_end); }

    State m_state = State::created;
    Mode m_mode = Mode::get;
    Socket m_socket;
    std::optional<NetHostLookup> m_lookup;
    std::string m_host;
    SocketAddress m_server;
    std::uint32_t m_askingHost = kLoopbackHost;
    int m_triesLeft = 0, m_requests = 0;
    NetTick m_connectDeadline = 0;

    std::vector<std::byte> m_buffer;
    std::size_t m_begin = 0, m_end = 0; // the request that is still to be sent, or what can be read
    std::string m_request;              // for the next try

    int m_code = 0;
    std::size_t m_headerLength = 0, m_bodyReceived = 0;
    std::optional<std::size_t> m_bodyLength;
    bool m_closes = false; // the server ends the connection after this answer
};
