#include "comm/service/tag_conn.h"

#include "comm/net/address.h"

int TagConn::connect(SocketAddress server, std::string_view name)
{
    if (m_socket.isOpen() || m_stream.isOpen())
        return -1;
    m_server = server;
    m_name =
        (name.empty() ? NetAddrText(server.host) : std::string(name)) + ':' + std::to_string(server.port);
    m_serverKey.clear();
    m_wrongKey = false;
    m_input.clear();
    m_notice.reset();
    m_state = State::connecting;
    m_nextAttempt = NetNow();
    return 0;
}

void TagConn::drop()
{
    m_socket = Socket();
    m_stream = TlsSocket();
}

void TagConn::close()
{
    drop();
    m_output = {};
    m_sent = 0;
    m_state = State::closed;
}

int TagConn::descriptor() const
{
    return m_state == State::connected && m_stream.isOpen() ? m_stream.socket().descriptor() : -1;
}

void TagConn::notify(TagCode status)
{
    m_input.clear();
    m_notice = status;
}

// The delays vary, so that not everybody comes back at the same moment after a service has been away.
void TagConn::retryLater()
{
    static std::uint32_t s_random = NetNow();
    constexpr NetTick kShortestDelay = 1000;
    m_nextAttempt = NetNow() + kShortestDelay + (s_random & 0xFFF);
    s_random = s_random * 1664525 + 1013904223;
    drop();
}

void TagConn::tryToConnect()
{
    constexpr NetTick kLongestAttempt = 30'000;
    if (std::int32_t(NetNow() - m_nextAttempt) >= 0)
    {
        drop();
        m_socket = Socket(SocketKind::stream);
        m_nextAttempt = NetNow() + kLongestAttempt;
        if (!m_socket.isOpen() || m_socket.connect(m_server) < 0)
            return retryLater();
    }
    if (m_socket.isOpen())
    {
        const int result = m_socket.connectResult();
        if (result < 0)
            return retryLater();
        if (result > 0)
            m_stream = TlsSocket(std::exchange(m_socket, Socket()));
    }
    if (m_stream.isOpen())
    {
        const int result = m_stream.handshake();
        if (result < 0)
            return retryLater();
        if (result > 0)
            established();
    }
}

void TagConn::established()
{
    m_serverKey = m_stream.peerKey();
    m_wrongKey = m_serverKey.empty() || m_keys.check(m_name, m_serverKey) == ServerKeys::Match::changed;
    if (m_wrongKey)
    {
        close();
        notify(kTagDisconnected);
        return;
    }
    m_local = m_stream.socket().localAddress();
    m_state = State::connected;
    m_sent = 0; // what the last connection had not finished goes out again
    notify(kTagConnected);
}

void TagConn::update()
{
    if (m_state == State::connected && !m_stream.isOpen())
    {
        notify(kTagDisconnected);
        m_state = State::closed;
    }
    if (m_state == State::closed && !m_output.empty())
    {
        m_state = State::connecting;
        m_nextAttempt = NetNow();
    }
    if (m_state == State::connecting)
        tryToConnect();
    if (m_state != State::connected)
        return;
    sendSome();
    if (!m_notice)
        receiveSome();
}

void TagConn::sendSome()
{
    while (m_stream.isOpen() && m_sent < m_output.size())
    {
        const int sent = m_stream.send(std::span(m_output).subspan(m_sent));
        if (sent == kSocketNothing)
            return;
        if (sent < 0)
            return drop();
        m_sent += std::size_t(sent);
    }
    if (m_sent == m_output.size())
    {
        m_output.clear();
        m_sent = 0;
    }
}

void TagConn::receiveSome()
{
    while (m_stream.isOpen() && !m_input.isComplete())
    {
        const int received = m_stream.receive(m_input.room());
        if (received == kSocketNothing)
            return;
        if (received < 0 || !m_input.add(std::size_t(received)))
            return drop();
    }
}

int TagConn::send(TagCode command, TagCode status, std::string_view text)
{
    if (text.size() + 1 > kLongestTagMessage - kTagHeaderSize)
        return -1;
    update();
    // What has been sent completely need not be sent again by the next connection.
    std::size_t done = 0;
    while (done < m_sent)
    {
        const std::size_t length =
            TagHeaderRead(std::span(m_output).subspan(done).first<kTagHeaderSize>()).length;
        if (done + length > m_sent)
            break;
        done += length;
    }
    m_output.erase(m_output.begin(), m_output.begin() + std::ptrdiff_t(done));
    m_sent -= done;
    TagMessageAppend(m_output, command, status, text);
    update();
    return 0;
}

std::optional<TagMessage> TagConn::receive()
{
    if (!m_notice && !m_input.isComplete())
        update();
    if (m_notice)
        return TagMessage{kTagNotice, *std::exchange(m_notice, std::nullopt), {}};
    if (!m_input.isComplete())
        return {};
    const TagHeader header = m_input.header();
    return TagMessage{header.command, header.status, m_input.takeText()};
}
