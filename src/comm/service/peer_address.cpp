#include "comm/service/peer_address.h"

#include "system/settings.h"

#include <charconv>

namespace
{

constexpr std::size_t kLongestAnswer = 1024, kLongestSession = 31;
constexpr NetTick kSessionTime = 60'000;
constexpr int kMostProbeRounds = 60; // no service may use players to flood somebody

// The answer is a text of lines "key=value". Returns what follows the key's next "=".
std::string_view valueOf(std::string_view text, std::string_view key)
{
    const std::size_t equals = text.find('=', std::min(text.find(key), text.size()));
    if (equals == text.npos)
        return {};
    const std::string_view value = text.substr(equals + 1);
    return value.substr(0, value.find_first_of("\r\n"));
}

int numberOf(std::string_view value)
{
    int number = 0;
    std::from_chars(value.data(), value.data() + value.size(), number);
    return number;
}

std::uint16_t portOf(std::string_view value)
{
    const int port = numberOf(value);
    return port > 0 && port <= 0xFFFF ? std::uint16_t(port) : std::uint16_t(0);
}

// Instructions to send datagrams. Each of their keys ends in "-" and the same digit.
struct ProbeBlock
{
    SocketAddress target;
    std::string_view tag;
    int count = 0;
    std::uint16_t sourcePort = 0; // 0 for any

    bool isComplete() const
    {
        constexpr std::size_t kLongestTag = 63;
        constexpr int kLeast = 2, kMost = 31;
        return target.host && target.port && !tag.empty() && tag.size() <= kLongestTag && count >= kLeast &&
               count <= kMost;
    }
};

ProbeBlock parseBlock(std::string_view block)
{
    constexpr std::string_view kFirstKey = "targetIP-";
    const std::size_t first = block.find(kFirstKey);
    if (first == block.npos || first + kFirstKey.size() == block.size())
        return {};
    const char digit = block[first + kFirstKey.size()];
    const auto value = [&](std::string_view key) { return valueOf(block, std::string(key) + '-' + digit); };
    return {{NetAddrFromText(value("targetIP")), portOf(value("targetPort"))},
            value("tag"),
            numberOf(value("sendCount")),
            portOf(value("sourcePort"))};
}

// "host" or "host:port"
std::string_view hostOf(std::string_view server)
{
    return server.substr(0, server.rfind(':'));
}

std::string_view serverSetting()
{
    const char* const server = VAR_getstring("COMM_KORVAL_SERVER");
    return server ? server : "";
}

} // namespace

PeerAddr::PeerAddr(std::string service, std::uint16_t servicePort)
    : m_service(std::move(service)), m_servicePort(servicePort),
      m_nextPort(std::uint16_t(2000 + NetNow() % 8000))
{
}

void PeerAddr::start(std::uint16_t gamePort, std::string_view session)
{
    m_gamePort = gamePort;
    m_session = session.substr(0, kLongestSession);
    m_localHost = NetAddrLocal();
    if (m_localHost == 0) // on a machine without a network, the service can only be here, too
        m_localHost = kLoopbackHost;
    m_state = State::asking;
    ask();
}

void PeerAddr::ask()
{
    m_answer.clear();
    const std::string path = "/getPeerAddress?myIP=" + NetAddrText(m_localHost) +
                             "&myPort=" + std::to_string(m_gamePort) + "&version=1.0";
    if (m_client.getInSession(m_service, m_servicePort, path, m_session) != 0)
        m_state = State::failed;
}

void PeerAddr::update()
{
    if (m_state != State::asking)
        return;
    m_client.update();
    std::array<char, kLongestAnswer> piece;
    int count = 0;
    while ((count = m_client.read(std::as_writable_bytes(std::span(piece)))) > 0 &&
           m_answer.size() <= kLongestAnswer)
        m_answer.append(piece.data(), std::size_t(count));
    constexpr int kBadRequest = 400;
    if (m_client.hasFailed() || m_answer.size() > kLongestAnswer ||
        (m_client.hasHeader() && m_client.code() == kBadRequest))
        m_state = State::failed;
    else if (m_client.isDone() && count == HttpClient::kEnd)
        take(m_answer);
}

void PeerAddr::take(std::string_view answer)
{
    const std::string_view status = valueOf(answer, "status");
    if (status.starts_with("success"))
    {
        m_peer = {NetAddrFromText(valueOf(answer, "peerIP")), portOf(valueOf(answer, "peerPort"))};
        m_state = m_peer.host && m_peer.port ? State::found : State::failed;
    }
    else if (status.starts_with("probe") && m_probeRounds++ < kMostProbeRounds && sendProbes(answer))
        ask();
    else
        m_state = State::failed;
}

// Returns false if the datagrams can't be sent.
bool PeerAddr::sendProbes(std::string_view answer)
{
    for (ProbeBlock block; (block = parseBlock(answer)).isComplete();)
    {
        Socket socket(SocketKind::datagram);
        if (socket.bind({0, block.sourcePort ? block.sourcePort : std::uint16_t(m_nextPort + 1)}) != 0)
            return false;
        m_nextPort = std::uint16_t(m_nextPort + (block.sourcePort ? 0 : 2));
        for (int i = 0; i < block.count; ++i)
        {
            std::array<char, 256> text;
            const int length = std::snprintf(text.data(), text.size(),
                                             "sourceIP=%s\r\nsourcePort=%d\r\ntag=%.*s\r\nsendCount=%d\r\n",
                                             NetAddrText(m_localHost).c_str(), socket.localAddress().port,
                                             int(block.tag.size()), block.tag.data(), i);
            if (socket.sendTo(std::as_bytes(std::span(text).first(std::size_t(length) + 1)), block.target) <
                0)
                return false;
        }
        const std::size_t end = answer.find("\n\n");
        answer.remove_prefix(end == answer.npos ? answer.size() : end + 2);
    }
    return true;
}

AddressSession::AddressSession(SocketAddress lobby, std::string_view key, std::uint16_t gamePort)
    : m_session(std::string(key) + '-' + std::to_string(gamePort)), m_gamePort(gamePort),
      m_servicePort(lobby.port),
      m_lookup(serverSetting().empty() ? NetAddrText(lobby.host) : std::string(hostOf(serverSetting()))),
      m_deadline(NetNow() + kSessionTime)
{
    constexpr std::uint16_t kUsualServicePort = 3658;
    if (const std::string_view server = serverSetting(); !server.empty())
    {
        const std::uint16_t port = portOf(server.substr(std::min(hostOf(server).size() + 1, server.size())));
        m_servicePort = port ? port : kUsualServicePort;
    }
}

AddressSession::State AddressSession::poll()
{
    if (m_client)
        m_client->update();
    else if (m_lookup.status() == NetHostLookup::Status::done)
        m_client.emplace(NetAddrText(m_lookup.address()), m_servicePort).start(m_gamePort, m_session);
    if (m_client && m_client->state() == PeerAddr::State::found)
        return State::found;
    const bool failed = m_client ? m_client->state() == PeerAddr::State::failed
                                 : m_lookup.status() != NetHostLookup::Status::pending;
    return failed || std::int32_t(NetNow() - m_deadline) >= 0 ? State::failed : State::pending;
}
