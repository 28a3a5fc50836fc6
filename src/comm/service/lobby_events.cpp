// What the lobby's service says by itself, and the round trips of packets.
#include "comm/service/lobby_api.h"
#include "comm/service/tag_field.h"

#include <charconv>

namespace
{

constexpr std::size_t kShortText = 32, kLongText = 128;
constexpr std::int32_t kLowestPlace = 8191;

constexpr std::string_view kServerName = "@server";
constexpr NetTick kServerPingInterval = 30'000, kServerPingTime = 3000;
constexpr int kServerPingTries = 3;
constexpr std::size_t kMostPings = 63;

// The service's own estimate.
std::string pingText(std::int32_t milliseconds)
{
    return milliseconds <= 0 ? "---" : '~' + std::to_string(std::min(milliseconds, 9999)) + "ms";
}

bool isMeasured(std::string_view ping)
{
    return !ping.empty() && ping.front() >= '0' && ping.front() <= '9';
}

} // namespace

void LobbyApi::handleEvent(const TagMessage& message)
{
    switch (message.command)
    {
    case LobbyEvent::kMatch:
        return handleMatch(message.text);
    case LobbyEvent::kMessage:
        return handleChat(message.text);
    case LobbyEvent::kSelf:
        return handleSelf(message.text);
    case LobbyEvent::kRoom:
        return handleRoom(message.text);
    case LobbyEvent::kCounts:
        return handleCounts(message.text);
    case LobbyEvent::kUser:
        return handleUser(message.text);
    case LobbyEvent::kRanking:
        return handleRanking(message.text);
    case LobbyEvent::kSnapshotRow:
        return handleSnapshotRow(message.text);
    default:
        return;
    }
}

void LobbyApi::handleMatch(std::string_view text)
{
    const auto value = [&](std::string_view tag) { return TagFieldFind(text, tag); };
    m_match = {.name = TagFieldGetString(value("NAME"), kShortText),
               .self = TagFieldGetString(value("SELF"), kShortText),
               .host = TagFieldGetString(value("HOST"), kShortText),
               .opponent = TagFieldGetString(value("OPPO"), kShortText),
               .address = NetAddrThrough(TagFieldGetAddr(value("ADDR")), m_connection.serverAddress().host),
               .from = TagFieldGetAddr(value("FROM")),
               .seed = TagFieldGetInt(value("SEED")),
               .when = TagFieldGetDate(value("WHEN")),
               .authority = TagFieldGetString(value("AUTH"), 64)};
    for (std::size_t i = 0; i < m_match.parameters.size(); ++i)
        m_match.parameters[i] = TagFieldGetString(value("P" + std::to_string(i + 1)), 16);

    std::array<char, 80> session;
    std::snprintf(session.data(), session.size(), "%s-%s-%08x", m_match.host.c_str(),
                  m_match.opponent.c_str(), m_match.when);
    m_match.session = TagFieldGetString(value("SESS"), 64, session.data());
    m_changes |= kMatchArranged;
    notify(onMatch, {LobbyNotice::kPlay, 0, text});
}

void LobbyApi::handleChat(std::string_view text)
{
    const std::uint32_t flags = TagFieldGetFlags(TagFieldFind(text, "F"));
    const TagCode kind = flags & LobbyFlag::kPrivate     ? LobbyNotice::kPrivate
                         : flags & LobbyFlag::kBroadcast ? LobbyNotice::kBroadcast
                                                         : LobbyNotice::kChat;
    notify(onChat, {kind, flags, text});
}

void LobbyApi::setPeople(std::int32_t room, std::int32_t people)
{
    LobbyRoom* const known = m_rooms.find(room);
    if (!known || known->people == people)
        return;
    LobbyRoom changed = *known;
    changed.people = people;
    m_rooms.put(room, std::move(changed));
}

void LobbyApi::enterRoom(std::int32_t id, std::int32_t people, std::string name, std::uint32_t flags)
{
    if (id == m_roomId)
        return;
    m_roomId = id;
    m_roomName = std::move(name);
    m_roomFlags = flags;
    setPeople(id, people);
    m_users.clear();
    m_changes |= kRoomChanged | kUsersChanged;
}

void LobbyApi::handleSelf(std::string_view text)
{
    const auto value = [&](std::string_view tag) { return TagFieldFind(text, tag); };
    m_persona = TagFieldGetString(value("N"), 64);
    m_flags = TagFieldGetFlags(value("F"));
    enterRoom(TagFieldGetInt(value("RI"), m_roomId), TagFieldGetInt(value("RT")),
              TagFieldGetString(value("R"), 64), TagFieldGetFlags(value("RF")));
}

void LobbyApi::handleMove(std::string_view text, bool own)
{
    const auto value = [&](std::string_view tag) { return TagFieldFind(text, tag); };
    if (const std::int32_t left = TagFieldGetInt(value("LIDENT"), -1); left >= 0)
        setPeople(left, TagFieldGetInt(value("LCOUNT")));
    if (own)
        enterRoom(TagFieldGetInt(value("IDENT")), TagFieldGetInt(value("COUNT")),
                  TagFieldGetString(value("NAME"), 64), TagFieldGetFlags(value("FLAGS")));
}

void LobbyApi::handleRoom(std::string_view text)
{
    const auto value = [&](std::string_view tag) { return TagFieldFind(text, tag); };
    const std::int32_t id = TagFieldGetInt(value("I"), -1);
    if (!m_rooms.isOpen() || id < 0)
        return;
    if (value("N"))
    {
        LobbyRoom room{.id = id,
                       .flags = TagFieldGetFlags(value("F")),
                       .places = TagFieldGetInt(value("L")),
                       .people = TagFieldGetInt(value("T")),
                       .name = TagFieldGetString(value("N"), kShortText),
                       .host = TagFieldGetString(value("H"), kShortText),
                       .ping = pingText(TagFieldGetInt(value("P"))),
                       .address = TagFieldGetAddr(value("A"))};
        if (const LobbyRoom* const known = m_rooms.find(id); known && isMeasured(known->ping))
            room.ping = known->ping;
        m_rooms.put(id, std::move(room));
    }
    else
        m_rooms.remove(id);
    m_changes |= kRoomsChanged;
}

void LobbyApi::handleCounts(std::string_view text)
{
    const std::string_view list = TagFieldFind(text, "Z").value_or("");
    const char *at = list.data(), *const end = at + list.size();
    const auto take = [&]() -> std::optional<std::int32_t>
    {
        std::int32_t number = 0;
        const auto [next, error] = std::from_chars(at, end, number);
        if (error != std::errc())
            return {};
        at = next + (next != end); // and the separator
        return number;
    };
    while (const auto room = take())
    {
        const auto people = take();
        if (!people)
            return;
        if (*room != m_roomId) // the messages about its people tell exactly
            setPeople(*room, *people);
    }
}

void LobbyApi::handleUser(std::string_view text)
{
    const auto value = [&](std::string_view tag) { return TagFieldFind(text, tag); };
    const std::int32_t id = TagFieldGetInt(value("I"), -1);
    if (!m_users.isOpen() || id < 0)
        return;
    if (value("N"))
    {
        LobbyUser user{.id = id,
                       .flags = TagFieldGetFlags(value("F")),
                       .name = TagFieldGetString(value("N"), kShortText),
                       .ping = pingText(TagFieldGetInt(value("P"))),
                       .address =
                           NetAddrThrough(TagFieldGetAddr(value("A")), m_connection.serverAddress().host),
                       .rank = TagFieldGetInt(value("R")),
                       .statistics = TagFieldGetString(value("S"), kLongText),
                       .extra = TagFieldGetString(value("X"), kLongText)};
        if (user.flags & LobbyFlag::kOwn)
            m_flags = user.flags;
        m_users.put(id, std::move(user));
    }
    else
        m_users.remove(id);
    if (const TagValue people = value("T"))
        setPeople(m_roomId, TagFieldGetInt(people));
    m_changes |= kUsersChanged;
}

void LobbyApi::handleRanking(std::string_view text)
{
    const auto value = [&](std::string_view tag) { return TagFieldFind(text, tag); };
    if (!m_rankings.isOpen())
        return;
    constexpr std::int32_t kEmptyTheList = -2;
    if (TagFieldGetInt(value("D")) == kEmptyTheList)
        m_rankings.clear();
    else
    {
        LobbyRanking row{.place = std::min(TagFieldGetInt(value("A")), kLowestPlace),
                         .name = TagFieldGetString(value("N"), kShortText),
                         .statistics = TagFieldGetString(value("S"), kLongText)};
        const std::string name = row.name;
        if (row.place >= 1)
            m_rankings.put(name, std::move(row));
        else
            m_rankings.remove(name);
    }
    m_changes |= kRankingChanged;
}

void LobbyApi::beginSnapshot(std::string_view request)
{
    const std::int32_t channel = TagFieldGetInt(TagFieldFind(request, "CHAN"));
    if (channel < kFirstChannel || channel > kLastChannel)
        return;
    snapshot(channel).clear();
    ++m_pendingSnapshots;
    m_snapshotChannel = 0;
}

void LobbyApi::handleSnapshotRow(std::string_view text)
{
    if (m_snapshotChannel < kFirstChannel || m_snapshotChannel > kLastChannel ||
        !snapshot(m_snapshotChannel).isOpen())
        return;
    const auto value = [&](std::string_view tag) { return TagFieldFind(text, tag); };
    LobbyRanking row{.place = std::min(TagFieldGetInt(value("P")), kLowestPlace),
                     .rank = TagFieldGetInt(value("R")),
                     .name = TagFieldGetString(value("N"), kShortText),
                     .statistics = TagFieldGetString(value("S"), kLongText)};
    const std::string name = row.name;
    snapshot(m_snapshotChannel).put(name, std::move(row));
    m_changes |= kRankingChanged;
}

void LobbyApi::clearLists()
{
    m_rooms.clear();
    m_users.clear();
    m_rankings.clear();
    for (LobbyRankings& snapshot : m_snapshots)
        snapshot.clear();
    m_snapshotChannel = m_pendingSnapshots = 0;
}

int LobbyApi::ping(std::string_view name, std::uint32_t address, NetTick timeOut, Callback answered)
{
    if (m_state != State::hasAccount && m_state != State::loggedIn && m_state != State::connecting &&
        m_state != State::connected)
        return -1;
    if (!m_pinger)
        return -2;
    if (m_pings.size() >= kMostPings)
        return -3;
    m_pings.push_back(
        {std::string(name.substr(0, kShortText - 1)), address, NetNow() + timeOut, std::move(answered)});
    std::array<char, 256> data{};
    TagFieldPutString(data, "NAME", m_pings.back().name);
    TagFieldPutAddr(data, "ADDR", address);
    m_pinger->send(address, data.data());
    return nextNumber();
}

void LobbyApi::answerPing(const PendingPing& ping, int roundTrip) const
{
    std::array<char, 256> text{};
    TagFieldPutString(text, "NAME", ping.name);
    TagFieldPutAddr(text, "ADDR", ping.address);
    TagFieldPutInt(text, "PING", roundTrip);
    notify(ping.answered, {LobbyNotice::kPinged, roundTrip ? 0 : TagCode(-1), text.data()});
}

void LobbyApi::updatePings()
{
    const auto takePing = [&](auto isMeant) -> std::optional<PendingPing>
    {
        const auto at = std::ranges::find_if(m_pings, isMeant);
        if (at == m_pings.end())
            return {};
        PendingPing ping = std::move(*at);
        m_pings.erase(at);
        return ping;
    };

    for (int i = 0; m_pinger && i < kMostMessagesAtOnce; ++i)
    {
        const auto result = m_pinger->result();
        if (!result)
            break;
        const std::uint32_t address = TagFieldGetAddr(TagFieldFind(result->data, "ORIG"), result->source);
        const std::string name = TagFieldGetString(TagFieldFind(result->data, "NAME"), kShortText);
        if (const auto ping =
                takePing([&](const PendingPing& one) { return one.address == address && one.name == name; }))
            answerPing(*ping, result->roundTrip);

        const std::string text = std::to_string(result->roundTrip) + "ms";
        for (LobbyRoom* room : m_rooms.sorted().all())
            if (room->address == address)
            {
                room->ping = text;
                m_rooms.sorted().touch(*room);
            }
        for (LobbyUser* user : m_users.sorted().all())
            if (KeyTableEqual()(user->name, name))
            {
                user->ping = text;
                m_users.sorted().touch(*user);
            }
    }
    while (const auto late =
               takePing([](const PendingPing& one) { return std::int32_t(NetNow() - one.deadline) >= 0; }))
        answerPing(*late, 0);
}

void LobbyApi::pingServer()
{
    m_nextServerPing = NetNow() + kServerPingInterval;
    ping(kServerName, m_server.host, kServerPingTime,
         [this](const Event& event) { handleServerPing(TagFieldGetInt(TagFieldFind(event.text, "PING"))); });
}

void LobbyApi::handleServerPing(int roundTrip)
{
    if (roundTrip)
    {
        m_serverPing = roundTrip;
        m_serverPingFailures = 0;
        return;
    }
    print("server ICMP timeout\n");
    if (++m_serverPingFailures < kServerPingTries)
        pingServer();
    else
        m_serverPingFailures = 0;
}
