/*
 * Answers short HTTP requests from many connections without waiting on any of them, and gives
 * connections that begin with TLS back to the caller. A connection enters through accept(), and
 * serve() then moves it on whenever it is called: exchange() sends what is pending, reads a
 * request and has handle() prepare the answer. A request for a peer's address may have to wait; it
 * stays in the visitor as a question until m_meetings has an answer, which datagrams or other
 * visitors can bring about. Connections without progress are dropped in doRegularWork().
 */
#include "server/web.h"

#include "comm/net/address.h"
#include "comm/service/http_header.h"

#include <charconv>

namespace Server
{

namespace
{

constexpr std::byte kEncrypted{0x16}; // the first byte of a TLS handshake; no HTTP request begins with it
// Checked only while the end of the header is missing. As one read can add 4096 bytes to 4095
// waiting ones, a complete request may be somewhat longer.
constexpr std::size_t kLongestRequest = 4096;
constexpr int kMostRequests = 100; // on one connection
constexpr Milliseconds kLongestPause = 60'000;
// Stands for an empty body, because answer() dereferences its content and must not get a null
// pointer.
const auto kNothing = std::make_shared<const std::string>();

// Returns what follows "name=" among the parameters behind the path's "?".
std::string_view parameterOf(std::string_view path, std::string_view name)
{
    path.remove_prefix(std::min(path.find('?'), path.size()));
    while (!path.empty())
    {
        // Removes the "?" or "&" in front of the parameter. With "?a=1&myPort=5730" the first
        // round skips "a=1", the second returns "5730". The first of several equal names wins.
        path.remove_prefix(1);
        const std::string_view parameter = path.substr(0, path.find('&'));
        if (parameter.starts_with(name) && parameter.substr(name.size()).starts_with('='))
            return parameter.substr(name.size() + 1);
        path.remove_prefix(parameter.size());
    }
    return {};
}

} // namespace

void Web::accept(std::uint64_t number, Socket accepted, Milliseconds now)
{
    // Has to be read before the socket is moved away below.
    const std::uint32_t address = accepted.peerAddress().host;
    m_visitors.emplace(number,
                       Visitor{.socket = std::move(accepted), .address = address, .lastProgress = now});
}

// Ends a connection and takes it off the count in m_limits. The iterator and references to the
// visitor are invalid afterwards.
void Web::remove(std::unordered_map<std::uint64_t, Visitor>::iterator visitor)
{
    m_limits.disconnect(visitor->second.address);
    m_visitors.erase(visitor);
}

Socket Web::serve(std::uint64_t number, Milliseconds now)
{
    const auto found = m_visitors.find(number);
    if (found == m_visitors.end())
        return {};
    Visitor& visitor = found->second;
    if (!visitor.speaksHttp)
    {
        std::byte first;
        // Peeking leaves the byte in the socket, so whoever goes on with TLS still gets the whole
        // handshake.
        const int count = visitor.socket.peek({&first, 1});
        if (count == kSocketNothing)
            return {};
        if (count > 0 && first == kEncrypted)
        {
            // Not done through remove(), which would report a disconnect to m_limits although the
            // connection lives on in the returned socket.
            Socket socket = std::move(visitor.socket);
            m_visitors.erase(found);
            return socket;
        }
        visitor.speaksHttp = true;
    }
    // Both branches may erase the visitor, so neither it nor the iterator may be used after this.
    if (!exchange(visitor, now))
        remove(found);
    else if (visitor.question)
        answerQuestions(now);
    return {};
}

// Returns false when the connection is to be removed. Requests are taken strictly one after
// another: the next is not looked at before the last answer has gone out completely, so requests
// sent in one go are answered in their order.
bool Web::exchange(Visitor& visitor, Milliseconds now)
{
    for (;;)
    {
        if (!sendSome(visitor, now))
            return false;
        // Nothing more is read while the question is open; the peek only finds out whether the
        // player is still there.
        if (visitor.question)
        {
            std::byte next;
            return visitor.socket.peek({&next, 1}) >= 0;
        }
        if (!visitor.header.empty()) // he reads slowly, so the rest of the last answer is still waiting
            return true;
        if (const std::size_t end = visitor.received.find(kEndOfHttpHeader); end != std::string::npos)
        {
            // A copy, since the erasing below would change the text under the views that handle()
            // takes of it.
            const std::string request = visitor.received.substr(0, end + kEndOfHttpHeader.size());
            visitor.received.erase(0, request.size());
            handle(visitor, request);
            continue;
        }
        if (visitor.received.size() >= kLongestRequest)
            return false;
        std::array<char, kLongestRequest> buffer;
        const int count = visitor.socket.receive(std::as_writable_bytes(std::span(buffer)));
        if (count <= 0)
            return count == 0;
        visitor.received.append(buffer.data(), std::size_t(count));
        visitor.lastProgress = now;
    }
}

// Returns false when the connection has ended.
bool Web::sendSome(Visitor& visitor, Milliseconds now)
{
    if (visitor.header.empty())
        return true;
    const std::size_t size = visitor.header.size() + visitor.content->size();
    // The count runs through header and content as if they were one text. With a header of 90
    // bytes and 120 sent, sending goes on at byte 30 of the content. If the socket takes no more,
    // the next call resumes there.
    while (visitor.sent < size)
    {
        const bool inHeader = visitor.sent < visitor.header.size();
        const std::string& part = inHeader ? visitor.header : *visitor.content;
        const std::size_t from = visitor.sent - (inHeader ? 0 : visitor.header.size());
        const int count = visitor.socket.send(std::as_bytes(std::span(part)).subspan(from));
        if (count <= 0)
            return count == 0;
        visitor.sent += std::size_t(count);
        visitor.lastProgress = now;
    }
    // An empty header is the sign that no answer is pending, which exchange() relies on.
    visitor.header.clear();
    visitor.content.reset();
    visitor.sent = 0;
    return !visitor.closes;
}

// Only prepares the answer; sendSome() sends it. The visitor's "closes" must be settled before,
// and no earlier answer may be pending, as it would be overwritten.
void Web::answer(Visitor& visitor, std::string_view status, std::shared_ptr<const std::string> content)
{
    visitor.header = "HTTP/1.1 ";
    visitor.header.append(status).append("\r\nContent-Type: text/plain; charset=utf-8\r\nContent-Length: ");
    visitor.header += std::to_string(content->size());
    visitor.header += visitor.closes ? "\r\nConnection: close\r\n\r\n" : "\r\nConnection: keep-alive\r\n\r\n";
    visitor.content = std::move(content);
}

void Web::handle(Visitor& visitor, std::string_view request)
{
    const std::string_view line = request.substr(0, request.find('\r'));
    const std::size_t blank = std::min(line.find(' '), line.size());
    const std::string_view method = line.substr(0, blank),
                           rest = line.substr(std::min(blank + 1, line.size()));
    const std::string_view path = rest.substr(0, rest.find(' '));

    // HTTP/1.0 ends the connection unless the client asks for the contrary, 1.1 keeps it.
    const std::string_view connection = findHttpLine(request, "Connection").value_or("");
    const auto wants = [&](std::string_view word)
    { return std::ranges::equal(connection, word, {}, System::lowerCase); };
    const std::string_view length = findHttpLine(request, "Content-Length").value_or("0");
    const bool keeps = line.ends_with("HTTP/1.1") ? !wants("close") : wants("keep-alive");
    // A body announced by Content-Length is not read, so the connection must end, or its bytes
    // would be taken for the next request.
    visitor.closes = !keeps || length != "0" || ++visitor.requests == kMostRequests;

    // The version must follow directly after the path: in "GET /news HTTP/1.1" it is found at 5,
    // the length of "/news". Without a version, or with two blanks after the method, the positions
    // differ.
    if (length != "0" || rest.find(" HTTP/1.") != path.size())
        return answer(visitor, "400 Bad Request", kNothing);
    if (method != "GET")
        return answer(visitor, "405 Method Not Allowed", kNothing);
    if (path.substr(0, path.find('?')) == "/getPeerAddress")
    {
        visitor.question = readQuestion(visitor, path, request);
        // With a question set, no answer is prepared yet; exchange() sees it and waits.
        return visitor.question ? void() : answer(visitor, "400 Bad Request", kNothing);
    }
    const auto document = m_documents.find(path);
    answer(visitor, document ? "200 OK" : "404 Not Found", document ? document : kNothing);
}

// Returns nothing if something is missing.
std::optional<AddressQuestion> Web::readQuestion(const Visitor& visitor, std::string_view path,
                                                 std::string_view request)
{
    constexpr std::string_view kCookie = "sessionID=";
    constexpr std::size_t kLongestKey = 64;
    const std::string_view cookie = findHttpLine(request, "Cookie").value_or("");
    // Behind the match's key stands the player's port.
    const std::string_view key = cookie.substr(std::min(kCookie.size(), cookie.size()));
    const std::string_view host = findHttpLine(request, "Host").value_or("");
    const std::string_view portText = parameterOf(path, "myPort");
    // The key ends at the last "-", so it may contain others: "sessionID=ab-c-5730" gives "ab-c".
    AddressQuestion question{.key = std::string(key.substr(0, key.rfind('-'))),
                             .from = visitor.address,
                             .own = {NetAddrFromText(parameterOf(path, "myIP")), 0},
                             .asked = NetAddrFromText(host.substr(0, host.find(':')))};
    // Text that is no number, or one too large, leaves the port at 0, and the question then counts
    // as incomplete.
    std::from_chars(portText.data(), portText.data() + portText.size(), question.own.port);
    if (question.asked == 0) // the player connects by the service's name, not by its address
        question.asked = visitor.socket.localAddress().host;
    const bool isComplete = cookie.starts_with(kCookie) && !question.key.empty() &&
                            key.size() <= kLongestKey && question.own.host && question.own.port;
    return isComplete ? std::optional(question) : std::nullopt;
}

void Web::answerQuestions(Milliseconds now)
{
    // Goes round until a whole pass has answered nobody. This also catches a new question that
    // exchange() has read from a visitor just answered.
    for (bool anyAnswered = true; anyAnswered;) // which may be what another player has waited for
    {
        anyAnswered = false;
        for (auto next = m_visitors.begin(); next != m_visitors.end();)
        {
            // Moves on first, because remove() invalidates the iterator of the erased visitor
            // only.
            const auto current = next++;
            Visitor& visitor = current->second;
            const auto text = visitor.question ? m_meetings.answer(*visitor.question, now) : std::nullopt;
            if (!text)
                continue;
            anyAnswered = true;
            visitor.question.reset();
            answer(visitor, "200 OK", std::make_shared<const std::string>(*text));
            if (!exchange(visitor, now))
                remove(current);
        }
    }
}

void Web::takeDatagrams(Socket& socket, Milliseconds now)
{
    // The bound keeps a stream of datagrams from holding up the other connections.
    constexpr int kMostAtOnce = 1000; // the rest is read with the next one that comes
    std::array<char, 512> text;
    SocketAddress from;
    for (int i = 0; i < kMostAtOnce; ++i)
    {
        const int size = socket.receive(std::as_writable_bytes(std::span(text)), &from);
        if (size <= 0)
            break;
        m_meetings.takeDatagram(from, {text.data(), std::size_t(size)}, now);
    }
    // Once after the whole batch, as the datagrams may have brought what open questions wait for.
    answerQuestions(now);
}

void Web::doRegularWork(Milliseconds now)
{
    answerQuestions(now);
    m_meetings.forgetOld(now);
    for (auto next = m_visitors.begin(); next != m_visitors.end();)
        if (const auto current = next++; now > current->second.lastProgress + kLongestPause)
            remove(current);
}

} // namespace Server
