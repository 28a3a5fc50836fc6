#include "comm/lobby/session.h"

#include "comm/lobby/polls.h"
#include "comm/net_version.h"
#include "comm/service/lobby_idle.h"
#include "comm/service/tag_field.h"
#include "system/periodic.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/shutdown.h"

namespace Comm
{

namespace
{

struct Region
{
    std::string_view textLanguage, region;
    const char *country, *language;
};
constexpr Region kRegions[] = {
    {"eng", "NA", "us", "en"}, {"eng", "EU", "gb", "en"}, {"fre", "EU", "fr", "fr"},
    {"fre", "NA", "ca", "fr"}, {"ger", "EU", "de", "de"}, {"ita", "EU", "it", "it"},
    {"spa", "NA", "us", "es"}, {"spa", "EU", "es", "es"}, {"swe", "EU", "se", "sv"},
    {"dut", "EU", "nl", "nl"}, {"por", "EU", "pt", "pt"}, {"por", "NA", "br", "pt"},
    {"brp", "NA", "br", "pt"}, {"pol", "EU", "pl", "pl"}, {"jpn", "JP", "jp", "ja"},
    {"eng", "JP", "jp", "en"}, {"kor", "KO", "kr", "ko"}, {"eng", "KO", "kr", "en"},
    {"dan", "EU", "dk", "da"}};

bool isSameWord(std::string_view a, std::string_view b)
{
    return std::ranges::equal(a, b, {}, System::lowerCase, System::lowerCase);
}

std::string settingOr(const char* name, const char* otherwise)
{
    const std::string value = VAR_format(name);
    return value.empty() ? otherwise : value;
}

const Region* findRegion()
{
    const std::string language = settingOr("OPTIONS/TEXT_LANGUAGE", "eng"),
                      region = settingOr("REGION_CODE", "NA");
    const auto found = std::ranges::find_if(
        kRegions, [&](const Region& one)
        { return isSameWord(one.textLanguage, language) && isSameWord(one.region, region); });
    return found == std::end(kRegions) ? nullptr : found;
}

void updateSession()
{
    CommLobby::Get().Update();
}

void updateWhileIdle(void* session, NetTick)
{
    static_cast<CommLobby*>(session)->Update();
}

} // namespace

CommLobby& CommLobby::Get()
{
    // Static objects are not destroyed at the program's end, so the shutdown list ends the session.
    static CommLobby* const session = []
    {
        SHUTDOWN_add([] { Get().Disconnect(); });
        return new CommLobby;
    }();
    return *session;
}

CommLobby::CommLobby()
    : m_snapshots{LobbySnapshot(*this, LobbyApi::kFirstChannel),
                  LobbySnapshot(*this, LobbyApi::kFirstChannel + 1),
                  LobbySnapshot(*this, LobbyApi::kFirstChannel + 2)}
{
}

CommLobby::~CommLobby()
{
    Disconnect();
}

// ---- What every log-in tells about the game

void CommLobby::productFields(std::span<char> body) const
{
    static constexpr struct
    {
        const char *tag, *setting;
    } kFields[] = {{"PROD", VAR_name("PRODUCT_REG").data()},
                   {"VERS", VAR_name("PRODUCT_REG").data()},
                   {"PCOD", VAR_name("PRODUCT_CODE").data()},
                   {"REGN", VAR_name("REGION_CODE").data()}};
    regionFields(body);
    for (const auto& [tag, setting] : kFields)
        if (VAR_exists(setting))
            TagFieldPutString(body, tag, VAR_format(setting));
    TagFieldPutString(body, "NETV", COMM_getNetVersion());
    TagFieldPutInt(body, "CLST", VAR_getint("CHANGELIST_NUMBER"));
}

void CommLobby::regionFields(std::span<char> body) const
{
    if (const Region* const region = findRegion())
    {
        TagFieldPutString(body, "FROM", region->country);
        TagFieldPutString(body, "LANG", region->language);
    }
}

std::string CommLobby::LanguageSuffix()
{
    const Region* const region = findRegion();
    return region ? region->language : "en";
}

// ---- The connection

std::string CommLobby::ServerName()
{
    const std::string server = VAR_format("COMM_LOBBY_SERVER");
    return server.empty() ? server : server + ':' + std::to_string(ServerPort());
}

std::uint16_t CommLobby::ServerPort()
{
    return std::uint16_t(VAR_getint("COMM_LOBBY_PORT"));
}

bool CommLobby::Connect(int timeOut)
{
    Disconnect();
    m_endReason = 0;
    m_isReplaced = false;
    m_downText.clear();
    m_serverKey.clear();
    const std::string server = VAR_format("COMM_LOBBY_SERVER");
    if (server.empty() || !NET_startup())
    {
        PRINT_message("CommLobby::Connect - COMM_LOBBY_SERVER names no lobby\n");
        return false;
    }

    std::array<char, 512> product{};
    productFields(product);
    PRINT_message("CommLobby::Connect: LobbyApiCreate\n%s", product.data());
    m_keys = ServerKeys::ofPlayer();
    m_client = std::make_unique<LobbyApi>(
        product.data(), *m_keys,
        [](std::string_view text)
        { PRINT_channelmessage(PrintChannel::connection, "%.*s", int(text.size()), text.data()); });
    PRINT_message("\nCommLobby::Connect: LobbyApiCreate : done\n");
    m_client->onChat = [this](const LobbyApi::Event& event) { receiveLine(event); };
    m_client->onMessage = [this](const LobbyApi::Event& event)
    { m_isReplaced |= event.code == LobbyCommand::kLogIn && event.status == LobbyError::kLoggedIn; };
    m_client->onConnection = [this](const LobbyApi::Event& event)
    {
        if (event.code == LobbyNotice::kDisconnected)
            m_endReason = event.status;
    };

    PRINT_message("CommLobby::Connect: Connecting to server: %s\n", server.c_str());
    m_client->connect(server, ServerPort());
    m_deadline = deadlineAfter(timeOut);
    m_state = LobbyState::connecting;
    using Kind = System::CommLobbyNews::Kind;
    for (const Kind kind : {Kind::news, Kind::rosters, Kind::settings})
        m_news.emplace_back(*this, kind);

    constexpr int kTicksBetweenUpdates = 2;
    LobbyIdleAdd(updateWhileIdle, this);
    SYNCTASK_add(updateSession, kTicksBetweenUpdates, 0);
    return true;
}

void CommLobby::Update()
{
    // Whoever connects asks for himself what becomes of it. Later, nobody may be asking.
    if (m_state > LobbyState::connecting)
        ConnectionPoll();
    if (m_client)
        m_client->update();
    refuseLateMatch();
}

LobbyConnection CommLobby::ConnectionPoll()
{
    if (!m_client || m_state == LobbyState::offline)
        return LobbyConnection::none;
    const bool hasEnded = m_client->state() == LobbyApi::State::ended;
    if (m_state != LobbyState::connecting)
    {
        if (!hasEnded && m_client->state() != LobbyApi::State::offline)
            return LobbyConnection::connected;
        Disconnect(Abort::yes);
        return LobbyConnection::none;
    }

    const unsigned change = m_client->takeChange();
    if (change == LobbyApi::kReady)
    {
        m_state = LobbyState::connected;
        return LobbyConnection::connected;
    }
    if (change == LobbyApi::kDown || hasEnded)
    {
        Disconnect(Abort::yes);
        return LobbyConnection::failed;
    }
    if (!hasPassed(m_deadline))
        return LobbyConnection::connecting;
    m_endReason = LobbyApi::kTimeOut;
    Disconnect(Abort::yes);
    return LobbyConnection::timedOut;
}

void CommLobby::Disconnect(Abort abort)
{
    if (!m_client)
        return;
    m_news.clear();
    m_locator = nullptr;
    if (!m_personas.empty())
        PRINT_message("UninitializePersonas\n");
    m_personas.clear();
    if (onRelease)
        onRelease();
    SYNCTASK_remove(updateSession);
    LobbyIdleRemove(updateWhileIdle, this);
    m_downText = m_client->downText();
    m_serverKey = m_client->connection().serverKey();
    m_answeringServer = m_client->connection().serverName();
    m_client = nullptr;

    m_challenge.endSession();
    m_state = LobbyState::offline;
    m_reply = {};
    m_expected = 0;
    m_foundUser = {};
    m_peekedRoom.clear();
    m_lines.clear();
    PRINT_message("Disconnect called with abortFE = %d\n", int(abort));
    if (abort == Abort::yes && onLost)
    {
        PRINT_message("Calling disconnect FE callback\n");
        onLost();
    }
}

bool CommLobby::checkConnection()
{
    if (ConnectionPoll() == LobbyConnection::connected)
        return true;
    Disconnect();
    return false;
}

bool CommLobby::isFree()
{
    const bool isOver = m_reply || hasPassed(m_deadline);
    if (m_state == LobbyState::newsSent)
        RostersPoll();
    else if (m_state == LobbyState::roomSent && isOver)
        CreateRoomPoll();
    else if (m_state == LobbyState::moveSent && isOver)
        MoveToRoomPoll();
    else if (m_state == LobbyState::searchingUser && isOver)
        SearchUserPoll();
    return m_state == LobbyState::idle;
}

// ---- Requests

bool CommLobby::request(TagCode command, std::string_view body)
{
    return m_client && m_client->request(command, body) >= 0;
}

bool CommLobby::requestWithReply(TagCode command, std::string_view body)
{
    if (!m_client)
        return false;
    m_reply = {};
    m_expected = command;
    // The reply to an earlier request of the same kind may still be on its way.
    const auto keep = [this, number = ++m_replyNumber](const LobbyApi::Event& event)
    {
        if (number != m_replyNumber || event.code != m_expected)
            return;
        m_reply = {event.code, event.status, std::string(event.text)};
        PRINT_message("recv: %s\n", TagMessageWithoutSecrets(event.text).c_str());
    };
    return m_client->request(command, body, keep) >= 0;
}

bool CommLobby::requestWithReply(TagCode command, std::string_view body, int timeOut, LobbyState next)
{
    if (!requestWithReply(command, body))
        return false;
    m_deadline = deadlineAfter(timeOut);
    m_pendingCommand = command;
    m_state = next;
    return true;
}

std::optional<CommLobby::Reply> CommLobby::takeReply(TagCode command)
{
    std::optional<Reply> reply = std::exchange(m_reply, std::nullopt);
    return reply && reply->command == command ? std::move(reply) : std::nullopt;
}

// ---- Texts

System::CommLobbyNews* CommLobby::News(System::CommLobbyNews::Kind kind)
{
    return m_news.empty() ? nullptr : &m_news[std::size_t(kind) - 1];
}

bool CommLobby::RequestRosters(int timeOut)
{
    if (!isFree() || !News(System::CommLobbyNews::Kind::rosters)->Request(timeOut))
        return false;
    m_state = LobbyState::newsSent;
    return true;
}

NewsState CommLobby::RostersPoll()
{
    if (!checkConnection())
        return NewsState::disconnected;
    const NewsState state = News(System::CommLobbyNews::Kind::rosters)->Poll();
    if (state != NewsState::pending && m_state == LobbyState::newsSent)
        m_state = LobbyState::idle;
    return state;
}

} // namespace Comm
