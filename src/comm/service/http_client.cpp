/*
 * Fetches documents over HTTP without blocking, as a state machine that update() moves on as far
 * as the socket allows. get() and getInSession() write the request, start() puts it on the open
 * connection or looks up the host for a new one, and read() hands out what has arrived. One buffer
 * holds the header and then the body between m_begin and m_end; while it is full, reception rests
 * until somebody reads, except in Mode::beginning. Trouble before the first byte of the answer
 * leads to another connection while tries are left; after that byte it is final.
 */
#include "comm/service/http_client.h"

#include "comm/service/http_header.h"

#include <charconv>

namespace
{

constexpr NetTick kConnectTime = 30'000;
constexpr int kTries = 3;
constexpr std::size_t kLongestHost = 255;
constexpr std::uint16_t kUsualPort = 80;

bool hasPassed(NetTick deadline)
{
    // The signed difference stays right when the tick counter wraps: with deadline 0xFFFFFFF0 and
    // now 0x10 it is 32, so the deadline has passed. It holds for distances below 2^31 ticks.
    return std::int32_t(NetNow() - deadline) >= 0;
}

struct Url
{
    // Views into the text that was parsed, which has to outlive them.
    std::string_view host, path;
    std::uint16_t port = kUsualPort;
};

// Returns 0 or an error of HttpClient::get().
int parseUrl(std::string_view text, Url& url)
{
    // The find functions return npos if nothing is found; min() turns that into the whole length,
    // so a text of blanks becomes empty and ends as kNoHost.
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    const std::size_t scheme = std::min(text.find_first_not_of("abcdefghijklmnopqrstuvwxyz"), text.size());
    if (scheme > 0 && text.substr(scheme).starts_with(':'))
    {
        if (text.substr(0, scheme) != "http")
            return HttpClient::kBadAddress;
        text.remove_prefix(scheme + 1);
    }
    if (!text.starts_with("//"))
        return HttpClient::kNoHost;
    text.remove_prefix(2);
    const auto endsHost = [](char c) { return c <= ' ' || c == '/' || c == ':' || c == '?'; }; // or above 127
    url.host = text.substr(0, std::size_t(std::ranges::find_if(text, endsHost) - text.begin()));
    text.remove_prefix(url.host.size());
    if (text.starts_with(':'))
    {
        const auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), url.port);
        // from_chars leaves the port at 80 when it fails, so the failure is noted as 0, which is
        // refused below. ":8080/x" gives port 8080 and path "/x"; ":70000" doesn't fit and is
        // refused.
        if (error != std::errc())
            url.port = 0;
        text.remove_prefix(std::size_t(end - text.data()));
    }
    url.path = text;
    // Other characters could end the line and add a header of their own.
    const bool goodPath = std::ranges::all_of(text, [](char c) { return c > ' ' && c < 127; });
    return url.host.empty() || url.host.size() > kLongestHost || url.port == 0 || !goodPath
               ? int(HttpClient::kBadAddress)
               : 0;
}

} // namespace

int HttpClient::get(std::string_view url, Mode mode)
{
    Url parts;
    if (const int error = parseUrl(url, parts))
    {
        m_state = State::failed;
        return error;
    }
    m_mode = mode;
    constexpr int kRequestsOnOneConnection = 2; // before it is worth asking to keep it
    std::string request = mode == Mode::head ? "HEAD " : "GET ";
    request.append(parts.path.empty() ? "/" : parts.path).append(" HTTP/1.0\r\nAccept: */*\r\n");
    // start() counts the request after this test, so with two begun before, the third is the first
    // to ask. HTTP/1.0 closes after each answer unless asked.
    if (m_requests >= kRequestsOnOneConnection)
        request += "Connection: Keep-Alive\r\n";
    request += "Content-Length: 0\r\nUser-Agent: Custom/1.0\r\n\r\n";
    return start(parts.host, parts.port, request);
}

// HTTP/1.1 keeps the connection by default, so this needs no Keep-Alive line, but it demands a
// Host line.
int HttpClient::getInSession(std::string_view host, std::uint16_t port, std::string_view path,
                             std::string_view session)
{
    m_mode = Mode::get;
    std::string request = "GET ";
    request.append(path).append(" HTTP/1.1\r\nCookie: sessionID=").append(session);
    request += "\r\nAccept: */*\r\nContent-Length: 0\r\nUser-Agent: Custom/1.0\r\nHost: ";
    return start(host, port, request.append(host).append("\r\n\r\n"));
}

int HttpClient::start(std::string_view host, std::uint16_t port, std::string_view request)
{
    if (request.size() > m_buffer.size())
    {
        m_state = State::failed;
        return kNoHost;
    }
    std::byte unexpected; // also if the server has ended the connection meanwhile
    // The last answer must have been read from the socket to its end, and nothing may be waiting
    // there: a stray byte would be taken for the start of the next answer. The host is compared as
    // text, not by address. peek() comes last because it needs an open socket.
    const bool reuses = m_state == State::done && !m_closes && m_socket.isOpen() && m_server.port == port &&
                        m_host == host && m_socket.peek({&unexpected, 1}) == kSocketNothing;
    m_request = request;
    // Counts new connections only. A request on a reused connection that breaks still has all
    // three.
    m_triesLeft = kTries;
    ++m_requests;
    if (reuses)
    {
        // While sending, m_begin is the place in m_request, not in the buffer. m_server keeps its
        // address, so a retry needs no new lookup.
        m_begin = 0;
        m_state = State::sending;
    }
    else
    {
        close();
        m_host = host;
        m_server = {0, port};
        m_lookup.emplace(host);
        m_state = State::resolving;
    }
    // Takes the first steps at once. They may fail already, and 0 is returned all the same, so the
    // caller has to look at the state.
    update();
    return 0;
}

void HttpClient::close()
{
    m_socket = Socket();
}

void HttpClient::fail()
{
    close();
    m_state = State::failed;
}

void HttpClient::update()
{
    // Goes on until a pass leaves the state as it was, which means that the network has to be
    // waited for or the work is over. One call can thus run from connecting to the body. In
    // State::created the loop isn't entered.
    for (State before = State::created; before != m_state;)
    {
        before = m_state;
        switch (m_state)
        {
        case State::resolving:
            tryToConnect();
            break;
        case State::connecting:
            // A failed or overdue attempt goes back to resolving, where the next try is taken. A
            // result of 0 changes nothing and ends the loop in update().
            if (const int result = m_socket.connectResult(); result < 0 || hasPassed(m_connectDeadline))
                m_state = State::resolving;
            else if (result > 0)
                m_state = State::sending;
            break;
        case State::sending:
            sendRequest();
            break;
        case State::waiting:
            awaitAnswer();
            break;
        case State::readingHeader:
            receiveHeader();
            break;
        case State::readingBody:
            receiveBody();
            break;
        case State::created:
        case State::done:
        case State::failed:
            break;
        }
    }
}

void HttpClient::tryToConnect()
{
    // Only the first attempt has a lookup to wait for; later ones find it reset and use the
    // address it gave.
    if (m_lookup)
    {
        const auto status = m_lookup->status();
        if (status == NetHostLookup::Status::pending)
            return;
        m_server.host = m_lookup->address(); // 0 if there is no such host
        m_lookup.reset();
    }
    const bool mayBeAsked = NetAddrThrough(m_server.host, m_askingHost) == m_server.host;
    // The count goes 3, 2, 1 for three connections, and the fourth arrival here finds 0 and fails.
    // It is only touched once the address has been accepted.
    if (m_server.host == 0 || !mayBeAsked || m_triesLeft-- == 0)
        return fail();
    m_socket = Socket(SocketKind::stream);
    // A new connection gets the whole request again, even if part of it went out on the one
    // before.
    m_begin = 0;
    m_connectDeadline = NetNow() + kConnectTime;
    if (!m_socket.isOpen() || m_socket.connect(m_server) < 0)
        return fail();
    m_state = State::connecting;
}

void HttpClient::sendRequest()
{
    // A socket may take only part: if 100 of 180 bytes went out, m_begin is 100 and the next
    // update() sends the other 80.
    while (m_begin < m_request.size())
    {
        const int sent = m_socket.send(std::as_bytes(std::span(m_request)).subspan(m_begin));
        if (sent == kSocketNothing)
            return;
        if (sent < 0)
        {
            m_state = State::resolving;
            return;
        }
        m_begin += std::size_t(sent);
    }
    m_state = State::waiting;
}

void HttpClient::awaitAnswer()
{
    // A single byte tells whether the server answers at all. Until it comes, the request can be
    // repeated on a new connection, which also covers a kept connection that the server has just
    // ended. The byte stays at the front of the buffer, where the header is parsed.
    const int received = m_socket.receive(std::span(m_buffer).first(1));
    if (received == kSocketNothing)
        return;
    m_begin = 0;
    m_end = 1;
    m_headerLength = m_bodyReceived = 0;
    m_bodyLength.reset();
    m_state = received > 0 ? State::readingHeader : State::resolving;
}

void HttpClient::receiveHeader()
{
    int received = 0;
    while ((received = m_socket.receive(room())) > 0)
    {
        m_end += std::size_t(received);
        const std::string_view text(reinterpret_cast<const char*>(m_buffer.data()), m_end);
        // The header may come in pieces, and its end may be split between two of them, so all that
        // has arrived is searched each time.
        const std::size_t end = text.find(kEndOfHttpHeader);
        if (end == text.npos)
            continue;
        m_headerLength = end + kEndOfHttpHeader.size();
        if (!parseHeader(text.substr(0, m_headerLength)))
            return fail();
        // In Mode::withHeader read() delivers the header too; otherwise reading begins behind it.
        if (m_mode != Mode::withHeader)
            m_begin = m_headerLength;
        // Has to precede noteBody(), which finishes a body only in State::readingBody. With
        // "Content-Length: 0" that happens right here. After HEAD no body is awaited, whatever
        // length the header names.
        m_state = m_mode == Mode::head ? State::done : State::readingBody;
        noteBody(m_end - m_headerLength);
        return;
    }
    if (received < 0 || m_end == m_buffer.size()) // or the header has no end
        fail();
}

bool HttpClient::parseHeader(std::string_view header)
{
    const std::size_t blank = header.find(' ');
    if (!header.starts_with("HTTP") || blank == header.npos)
        return false;
    m_code = 0;
    // "HTTP/1.1 404 Not Found" gives 404. If no number follows the blank, the code stays 0 and the
    // header is still accepted.
    std::from_chars(header.data() + blank + 1, header.data() + header.size(), m_code);
    const auto connection = findHttpLine(header, "Connection");
    m_closes =
        connection && std::ranges::equal(*connection, std::string_view("close"), {}, System::lowerCase);
    const auto length = findHttpLine(header, "Content-Length");
    // Without a length the body lasts until the server ends the connection, see receiveBody().
    if (!length)
        return true;
    std::uint32_t bytes = 0;
    const char* const end = length->data() + length->size();
    const auto parsed = std::from_chars(length->data(), end, bytes);
    m_bodyLength = bytes;
    // The whole value must be a number that fits 32 bits. "12a" makes the request fail, as a wrong
    // length would spoil the end of the body.
    return parsed.ec == std::errc() && parsed.ptr == end;
}

// Bytes of the body have been added to the buffer.
void HttpClient::noteBody(std::size_t received)
{
    m_bodyReceived += received;
    // Leaves a running body with a known length short of that length, so the subtraction in
    // receiveBody() can't go below zero.
    if (m_state != State::readingBody || !m_bodyLength || m_bodyReceived < *m_bodyLength)
        return;
    m_state = State::done;
    // Happens if more came along with the header than the body has: with length 100 and 120 bytes
    // received, the last 20 are cut off. What follows on this connection can no longer be matched
    // to an answer, so it isn't reused.
    if (const std::size_t tooMuch = m_bodyReceived - *m_bodyLength; tooMuch > 0)
    {
        m_end -= tooMuch;
        m_closes = true;
    }
}

void HttpClient::receiveBody()
{
    std::array<std::byte, 256> thrownAway;
    while (m_state == State::readingBody)
    {
        // All has been read, so the buffer can be filled from the front again. Mode::beginning
        // keeps what it has; once it is full, the rest goes to thrownAway, so that the body still
        // reaches its end.
        if (m_begin == m_end && m_mode != Mode::beginning)
            m_begin = m_end = 0;
        const bool full = m_end == m_buffer.size();
        if (full && m_mode != Mode::beginning)
            return; // until somebody has read
        std::span<std::byte> wanted = full ? std::span<std::byte>(thrownAway) : room();
        // Asks for no byte beyond the body.
        if (m_bodyLength)
            wanted = wanted.first(std::min(wanted.size(), *m_bodyLength - m_bodyReceived));
        const int received = m_socket.receive(wanted);
        if (received == kSocketNothing)
            return;
        // Here the end of the connection is the regular end of the body, so one that was cut short
        // can't be told from a complete one.
        if (received == kSocketClosed && !m_bodyLength)
        {
            m_bodyLength = m_bodyReceived;
            close();
            m_state = State::done;
        }
        else if (received < 0)
            fail();
        else
        {
            // Discarded bytes don't move m_end but still count towards the length in noteBody().
            m_end += full ? 0 : std::size_t(received);
            noteBody(std::size_t(received));
        }
    }
}

int HttpClient::read(std::span<std::byte> destination, std::size_t least)
{
    if (!hasHeader())
        return hasFailed() ? kFailed : kNotYet;
    if (m_mode == Mode::head)
        return kOnlyHeader;
    // Has to come before the clamp, whose upper limit would be 0 and thus below its lower limit of
    // 1.
    if (destination.empty())
        return 0;
    least = std::clamp<std::size_t>(least, 1, std::min(m_buffer.size(), destination.size()));
    // Moves the unread rest to the front to make room: with m_begin 900, m_end 1000 and `least`
    // 200, the 100 bytes go to 0 and m_end becomes 100. The update() then continues a reception
    // that a full buffer had stopped.
    if (m_end - m_begin < least && m_state == State::readingBody)
    {
        std::copy(m_buffer.begin() + std::ptrdiff_t(m_begin), m_buffer.begin() + std::ptrdiff_t(m_end),
                  m_buffer.begin());
        m_end -= std::exchange(m_begin, 0);
        update();
    }
    const std::size_t held = m_end - m_begin;
    // Tested after update(), which may have failed just now. Bytes that are still held are not
    // given out then.
    if (hasFailed())
        return kFailed;
    if (held == 0 && isDone())
        return kEnd;
    // With 100 bytes held and `least` 200 the caller gets 0 and the bytes stay; once the body is
    // complete, he gets the 100.
    if (held < least && !isDone())
        return 0;
    const std::size_t count = std::min(held, destination.size());
    std::copy_n(m_buffer.begin() + std::ptrdiff_t(m_begin), count, destination.begin());
    m_begin += count;
    return int(count);
}
