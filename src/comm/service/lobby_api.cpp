#include "comm/service/lobby_api.h"

#include "comm/service/pass_cipher.h"
#include "comm/service/tag_field.h"

namespace
{

constexpr NetTick kLookupTime = 5000;
constexpr NetTick kRedirectorTime = 120'000;
constexpr NetTick kSilenceTime = 60'000;
constexpr NetTick kLongestUpdateGap = 5000; // after which the game has stood still, and not the service

constexpr std::size_t kLongestLogIn = 1024;
constexpr std::size_t kNameSize = 64;

// The service has no use for the client's part of the key exchange.
constexpr std::string_view kClientKey = "Vorn lobby";

bool hasPassed(NetTick deadline)
{
    return std::int32_t(NetNow() - deadline) >= 0;
}

} // namespace

LobbyApi::LobbyApi(std::string_view product, ServerKeys& keys, Output log)
    : m_log(std::move(log)), m_connection(keys), m_pinger(Pinger::create())
{
    if (product.find('=') != product.npos)
        m_product = product;
    else
    {
        std::array<char, 256> text{};
        TagFieldPutString(text, "VERS", product);
        m_product = text.data();
    }
}

int LobbyApi::nextNumber()
{
    m_requestCounter = (m_requestCounter + 1) & 0x7FFFFFFF;
    return m_requestCounter;
}

void LobbyApi::print(std::string_view text) const
{
    if (m_log)
        m_log(text);
}

void LobbyApi::notify(const Callback& callback, const Event& event) const
{
    if (callback)
        callback(event);
}

void LobbyApi::send(TagCode command, TagCode status, std::string_view text)
{
    if (m_log)
        m_log(TagMessageDump("send: ", command, status, text));
    m_connection.send(command, status, text);
}

void LobbyApi::connect(std::string_view host, std::uint16_t port, Callback ready)
{
    logOff();
    m_changes = 0;
    m_requests.push_back({nextNumber(), LobbyCommand::kSessionKey, std::move(ready)});
    m_serverName = host;
    m_server = {0, port};
    m_lookup.emplace(host);
    m_lookupDeadline = NetNow() + kLookupTime;
}

void LobbyApi::logOff()
{
    m_state = State::offline;
    m_lookup.reset();
    m_connection.close();
    clearLists();
    m_requests.clear();
    m_pings.clear();
    m_requestCounter = 0;
    m_nextServerPing.reset();
    m_serverPing = m_serverPingFailures = 0;
    m_sessionKey = {};
    m_roomId = 0;
    m_roomName.clear();
    m_persona.clear();
    clearMatch();
}

void LobbyApi::end(Change change, TagCode reason)
{
    m_changes |= change;
    m_state = State::ended;
    m_lookup.reset();
    m_nextServerPing.reset();
    m_serverPing = m_serverPingFailures = 0;
    notify(onConnection, {LobbyNotice::kDisconnected, reason});
}

unsigned LobbyApi::takeChange()
{
    const unsigned lowest = m_changes & (0 - m_changes);
    m_changes ^= lowest;
    return lowest;
}

// Adds the product's tags and replaces the password by its enciphered form. Returns false if that can't be
// done.
bool LobbyApi::addPassword(std::span<char> text) const
{
    TagFieldMerge(text, m_product);
    const TagValue value = TagFieldFind(text.data(), "PASS");
    if (!value)
        return true;
    const std::string password = TagFieldGetString(value, text.size());
    if (!PassCipherCanEncode(password))
        return false;
    TagFieldDelete(text, "PASS");
    if (m_sessionKey != decltype(m_sessionKey)())
        return TagFieldPutString(text, "PASS", '~' + PassCipherEncode(password, m_sessionKey)) > 0;
    return TagFieldPutScrambled(text, "PASS", m_mask, password) > 0 &&
           TagFieldPutInt(text, "MASK", m_sessionNumber) > 0;
}

int LobbyApi::request(TagCode command, std::string_view text, Callback answered)
{
    if (m_state != State::hasAccount && m_state != State::loggedIn && m_state != State::connected &&
        m_state != State::exchangingKeys)
        return -1;

    std::array<char, kLongestLogIn> logIn{};
    if (command == LobbyCommand::kCreateAccount || command == LobbyCommand::kLogIn ||
        command == LobbyCommand::kCheckPassword)
    {
        if (text.size() >= logIn.size())
            return -1;
        TagFieldCopy(logIn, text);
        if (!addPassword(logIn))
            return -1;
        text = logIn.data();
    }
    else if (command == LobbyCommand::kSnapshot)
        beginSnapshot(text);

    const int number = nextNumber();
    m_requests.push_back({number, command, std::move(answered)});
    send(command, 0, text);
    return number;
}

void LobbyApi::connectTo(SocketAddress server, std::string_view name)
{
    char line[40];
    std::snprintf(line, sizeof line, "connecting to %08x:%d\n", server.host, server.port);
    print(line);
    m_connection.connect(server, name);
}

void LobbyApi::updateLookup()
{
    using Status = NetHostLookup::Status;
    const Status status = m_lookup->status();
    if (status == Status::done)
    {
        m_server.host = m_lookup->address();
        m_lookup.reset();
        m_connection.close();
        connectTo(m_server, m_serverName);
        m_state = State::redirecting;
        m_deadline = NetNow() + kRedirectorTime;
        m_downText.clear();
        send(LobbyCommand::kDirectory, 0, m_product);
    }
    else if (status != Status::pending || hasPassed(m_lookupDeadline))
        end(kEnded, kNoSuchHost);
}

void LobbyApi::update()
{
    const NetTick gap = NetNow() - m_lastUpdate;
    m_lastUpdate = NetNow();
    if (m_state != State::offline && m_state != State::ended)
    {
        if (gap > kLongestUpdateGap)
            m_deadline += gap;
        if (hasPassed(m_deadline))
            end(kEnded, kTimeOut);
    }
    if (m_lookup)
        updateLookup();
    if (m_state == State::offline || m_state == State::ended)
        return;

    updatePings();
    for (int i = 0; i < kMostMessagesAtOnce; ++i)
        if (const auto message = m_connection.receive(); !message || !handle(*message))
            break;

    m_rooms.tellChanges();
    m_users.tellChanges();
    m_rankings.tellChanges();
    for (LobbyRankings& snapshot : m_snapshots)
        snapshot.tellChanges();
    if (m_nextServerPing && hasPassed(*m_nextServerPing))
        pingServer();
}

bool LobbyApi::handle(const TagMessage& message)
{
    const auto& [command, status, text] = message;
    if (m_log)
        m_log(TagMessageDump("recv: ", command, status, text));
    m_deadline = NetNow() + kSilenceTime;

    if (command == LobbyEvent::kPing)
    {
        std::array<char, 256> answer{};
        TagFieldCopy(answer, text);
        if (m_serverPing)
            TagFieldPutInt(answer, "TIME", m_serverPing);
        send(command, status, answer.data());
        return true;
    }

    // The first request, which may hold a password, can be made by one of the callbacks.
    if (m_state == State::exchangingKeys && command == LobbyCommand::kSessionKey && status == 0)
        TagFieldGetBinary(TagFieldFind(text, "SKEY"), m_sessionKey);

    const State before = m_state;
    const Event event{command, status, text};
    notify(onMessage, event);
    if (!m_requests.empty() && m_requests.front().command == command)
    {
        const Callback answered = std::move(m_requests.front().answered);
        m_requests.pop_front();
        notify(answered, event);
    }
    if (m_state != before) // a callback has logged off
        return false;

    if (command == kTagNotice)
        handleNotice(status);
    else if (status == kRefused)
        end(kAnswered, kRefused);
    else if (m_state == State::redirecting)
    {
        if (command != LobbyCommand::kDirectory)
            return true;
        handleDirectory(text);
        return false;
    }
    else
    {
        if (status == 0)
            handleReply(message);
        handleEvent(message);
    }
    return m_state != State::ended && m_state != State::offline;
}

void LobbyApi::handleNotice(TagCode status)
{
    if (m_connection.hasWrongKey())
        end(kEnded, kWrongKey);
    else if (status == kTagDisconnected)
    {
        if (m_state != State::connecting)
            end(kEnded, kConnectionLost);
    }
    else if (m_state != State::redirecting)
    {
        std::array<char, 64> text{};
        TagFieldPutBinary(text, "SKEY", std::as_bytes(std::span(kClientKey)));
        TagFieldPutInt(text, "MORE", 1);
        send(LobbyCommand::kSessionKey, 0, text.data());
        m_state = State::exchangingKeys;
    }
}

void LobbyApi::handleDirectory(std::string_view text)
{
    const SocketAddress local = m_connection.localAddress();
    m_localAddress = local.host;
    SocketAddress lobby = m_server;
    std::string name = m_serverName;
    if (!TagFieldFind(text, "DIRECT"))
    {
        lobby = {TagFieldGetAddr(TagFieldFind(text, "ADDR")),
                 std::uint16_t(TagFieldGetInt(TagFieldFind(text, "PORT")))};
        name += ServerKeys::kPassedOn + NetAddrText(lobby.host);
    }
    m_sessionNumber = TagFieldGetInt(TagFieldFind(text, "SESS"));
    m_mask = TagFieldGetString(TagFieldFind(text, "MASK"), kNameSize);
    m_connection.close();
    if (lobby.host == 0)
    {
        m_downText = TagFieldGetString(TagFieldFind(text, "DOWN"), 256);
        m_changes |= kDown;
        return;
    }

    m_state = State::connecting;
    connectTo(lobby, name);
    pingServer();
    std::array<char, 64> own{};
    TagFieldPutAddr(own, "ADDR", local.host);
    TagFieldPutInt(own, "PORT", local.port);
    send(LobbyCommand::kAddress, 0, own.data());
}

// A successful answer to one of the client's requests.
void LobbyApi::handleReply(const TagMessage& message)
{
    const std::string_view text = message.text;
    const auto value = [&](std::string_view tag) { return TagFieldFind(text, tag); };
    if (m_state == State::exchangingKeys &&
        (message.command == LobbyCommand::kSessionKey || message.command == LobbyCommand::kSelectLists))
    {
        m_changes |= kReady;
        m_state = State::connected;
        m_nextServerPing = NetNow();
        notify(onConnection, {LobbyNotice::kConnected});
    }
    switch (message.command)
    {
    case LobbyCommand::kLogIn:
        m_state = State::loggedIn;
        m_changes |= kAnswered;
        m_userName = TagFieldGetString(value("NAME"), kNameSize);
        m_externalAddress = TagFieldGetAddr(value("ADDR"));
        break;
    case LobbyCommand::kCreateAccount:
        m_state = State::hasAccount;
        m_changes |= kAnswered;
        break;
    case LobbyCommand::kSelectLists:
        m_more = TagFieldGetInt(value("MORE"));
        m_slots = TagFieldGetInt(value("SLOTS"));
        break;
    case LobbyCommand::kSelectPersona:
        m_persona = TagFieldGetString(value("PERS"), kNameSize);
        m_buddyKey = TagFieldGetString(value("LKEY"), kNameSize);
        m_nextServerPing = NetNow();
        break;
    case LobbyCommand::kMove:
    case LobbyCommand::kCreateRoom:
        handleMove(text, message.command == LobbyCommand::kMove);
        break;
    case LobbyCommand::kSnapshot:
        if (m_pendingSnapshots > 0 && --m_pendingSnapshots == 0)
            m_snapshotChannel = TagFieldGetInt(value("CHAN"));
        break;
    default:
        break;
    }
}
