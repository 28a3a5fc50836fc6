#include "server/friends.h"

#include "server/names.h"

namespace Server
{

namespace
{

constexpr std::size_t kNameSize = 64, kPresenceSize = 256, kBodySize = 1024;
constexpr std::size_t kLongestList = 500;
constexpr const char* kAway = "DISC"; // how clients show somebody who isn't there

std::string textOf(std::string_view message, std::string_view tag, std::size_t size)
{
    return TagFieldGetString(TagFieldFind(message, tag), size);
}

// The name before "@" and "/".
std::string personaOf(std::string_view message)
{
    const std::string user = textOf(message, "USER", kNameSize);
    return user.substr(0, user.find_first_of("@/"));
}

std::optional<FriendList> listOf(std::string_view request)
{
    const std::string list = textOf(request, "LIST", 4);
    return list == "B"   ? std::optional(FriendList::friends)
           : list == "I" ? std::optional(FriendList::blocked)
                         : std::nullopt;
}

std::int32_t idOf(std::string_view request)
{
    return TagFieldGetInt(TagFieldFind(request, "ID"));
}

void refuse(Client& client, TagCode command, TagCode reason, std::int32_t id)
{
    client.send(Message(command, reason).number("ID", id).bytes());
}

} // namespace

// ---- Keys and the log-in

void Friends::enterLobby(const std::string& persona, const std::string& key)
{
    m_keys[inLowerCase(persona)] = {key};
}

void Friends::leaveLobby(const std::string& persona, Milliseconds now)
{
    constexpr Milliseconds kTwoHours = 2 * 60 * 60'000;
    if (const auto key = m_keys.find(inLowerCase(persona)); key != m_keys.end())
        key->second.validUntil = now + kTwoHours;
}

void Friends::forgetOldKeys(Milliseconds now)
{
    std::erase_if(m_keys, [now](const auto& entry)
                  { return entry.second.validUntil > 0 && entry.second.validUntil < now; });
}

void Friends::forget(const std::string& persona)
{
    m_keys.erase(inLowerCase(persona));
    if (const Session* const session = find(persona))
        leave(*session->client);
}

Friends::Session* Friends::find(std::string_view persona)
{
    const auto found = m_sessions.find(inLowerCase(persona));
    return found != m_sessions.end() ? &found->second : nullptr;
}

void Friends::logIn(Client& client, std::string_view text, Milliseconds now)
{
    const std::string user = textOf(text, "USER", kNameSize);
    const auto persona = m_store.findPersona(personaOf(text));
    if (!persona)
        return client.send(Message(BuddyCommand::kLogIn, BuddyError::kNoSuchUser).bytes());
    forgetOldKeys(now);
    const auto key = m_keys.find(inLowerCase(*persona));
    const auto owner = m_store.findOwner(*persona); // who may have been banned since he got the key
    if (!owner || owner->banned || key == m_keys.end() || key->second.text != textOf(text, "LKEY", kNameSize))
        return client.send(Message(BuddyCommand::kLogIn, BuddyError::kRefused).bytes());
    if (const Session* const other = find(*persona)) // perhaps of a game that has crashed
        leave(*other->client);
    client.isFriend = true;
    client.persona = *persona;
    Session& session = m_sessions[key->first];
    session = {.client = &client,
               .persona = *persona,
               .resource = user.substr(std::min(user.find('/'), user.size()))};
    client.send(Message(BuddyCommand::kLogIn).bytes());
    deliverWaiting(session);
}

void Friends::leave(Client& client)
{
    if (!std::exchange(client.isFriend, false))
        return;
    const auto found = m_sessions.find(inLowerCase(client.persona));
    Session gone = std::move(found->second);
    m_sessions.erase(found);
    client.stage = Stage::connecting;
    client.loginDeadline = 0; // so the connection ends soon
    gone.show = kAway;
    gone.status.clear();
    gone.product.clear();
    tellPresence(gone);
}

void Friends::handle(Client& client, TagCode command, std::string_view text, Milliseconds now)
{
    if (!client.isFriend)
        return client.stage == Stage::connected && command == BuddyCommand::kLogIn
                   ? logIn(client, text, now)
                   : client.send(Message(command, BuddyError::kRefused).bytes());
    Session& session = *find(client.persona);
    switch (command)
    {
    case BuddyCommand::kPing: // everything that was sent before it has arrived
        if (const std::int64_t newest = std::exchange(session.newestDelivered, 0))
            m_store.removeWaitingMessages(session.persona, newest);
        return;
    case BuddyCommand::kLeave:
        return leave(client);
    case BuddyCommand::kGetList:
        return sendList(session, text);
    case BuddyCommand::kAdd:
        return add(session, text);
    case BuddyCommand::kRemove:
        return remove(session, text);
    case BuddyCommand::kWatch:
    case BuddyCommand::kUnwatch:
        return watch(session, personaOf(text), command == BuddyCommand::kWatch);
    case BuddyCommand::kSetPresence:
        return setPresence(session, text);
    case BuddyCommand::kSend:
        return send(session, text, now);
    default:
        return client.send(Message(command, LobbyError::kUnknownCommand).bytes());
    }
}

// ---- The lists

void Friends::sendList(Session& session, std::string_view request)
{
    const auto list = listOf(request);
    const std::int32_t id = idOf(request);
    const std::vector<std::string> names =
        list ? m_store.listed(session.persona, *list) : std::vector<std::string>();
    Client& client = *session.client;
    client.send(Message(BuddyCommand::kGetList).number("ID", id).number("SIZE", int(names.size())).bytes());
    for (const std::string& name : names)
        client.send(
            Message(BuddyCommand::kListEntry).number("ID", id).text("USER", name).text("GROUP", "").bytes());
    if (list == FriendList::friends)
        for (const std::string& name : names)
            if (find(name)) // clients take the others for away
                showPresence(session, name);
}

void Friends::add(Session& session, std::string_view request)
{
    const auto list = listOf(request);
    const std::int32_t id = idOf(request);
    const auto name = m_store.findPersona(personaOf(request));
    if (!list || !name || isSameName(*name, session.persona))
        return refuse(*session.client, BuddyCommand::kAdd, BuddyError::kNoSuchUser, id);
    if (m_store.listed(session.persona, *list).size() >= kLongestList)
        return refuse(*session.client, BuddyCommand::kAdd, BuddyError::kFull, id);
    m_store.addListed(session.persona, *list, *name);
    m_replyWhenStored(*session.client, Message(BuddyCommand::kAdd).number("ID", id).text("FUSR", *name));
    if (list == FriendList::friends)
        showPresence(session, *name);
    else if (const Session* const blocked = find(*name))
        showPresence(*blocked, session.persona);
}

void Friends::remove(Session& session, std::string_view request)
{
    const auto list = listOf(request);
    const std::int32_t id = idOf(request);
    const std::string name = personaOf(request);
    if (!list)
        return refuse(*session.client, BuddyCommand::kRemove, BuddyError::kNoSuchUser, id);
    m_store.removeListed(session.persona, *list, name);
    m_replyWhenStored(*session.client, Message(BuddyCommand::kRemove).number("ID", id));
    if (const Session* const other = find(name); other && list == FriendList::blocked)
        showPresence(*other, session.persona);
}

void Friends::watch(Session& session, const std::string& name, bool watches)
{
    constexpr std::size_t kMostWatched = 100;
    std::erase_if(session.watched, [&](const std::string& one) { return isSameName(one, name); });
    if (!watches || session.watched.size() == kMostWatched || name.empty())
        return;
    session.watched.push_back(name);
    showPresence(session, name);
}

// ---- Presence

void Friends::setPresence(Session& session, std::string_view text)
{
    session.show = textOf(text, "SHOW", 8);
    session.status = textOf(text, "STAT", kPresenceSize);
    session.product = textOf(text, "PROD", kPresenceSize);
    tellPresence(session);
}

void Friends::tellPresence(const Session& session)
{
    std::vector<const Session*> viewers;
    for (const std::string& name : m_store.whoLists(session.persona, FriendList::friends))
        if (const Session* const viewer = find(name))
            viewers.push_back(viewer);
    for (const auto& [name, viewer] : m_sessions)
        if (std::ranges::any_of(viewer.watched,
                                [&](const std::string& one) { return isSameName(one, session.persona); }) &&
            std::ranges::find(viewers, &viewer) == viewers.end())
            viewers.push_back(&viewer);
    for (const Session* const viewer : viewers) // blocked people get no message about it
        if (!m_store.isListed(session.persona, FriendList::blocked, viewer->persona))
            showPresence(*viewer, session.persona);
}

void Friends::showPresence(const Session& viewer, std::string_view persona)
{
    const Session* const shown = find(persona);
    const bool isVisible = shown && !shown->show.empty() &&
                           !m_store.isListed(shown->persona, FriendList::blocked, viewer.persona);
    Message message(BuddyCommand::kPresence);
    message.text("USER", persona).text("SHOW", isVisible ? shown->show : kAway);
    if (isVisible && !shown->status.empty())
        message.text("STAT", shown->status);
    if (isVisible && !shown->product.empty())
        message.text("PROD", shown->product);
    viewer.client->send(message.bytes());
}

// ---- Messages

void Friends::send(Session& session, std::string_view request, Milliseconds now)
{
    constexpr std::size_t kMostWaiting = 20;
    constexpr int kLongestWait = 86'400; // seconds
    Client& client = *session.client;
    const auto answer = [&](TagCode status) { client.send(Message(BuddyCommand::kSend, status).bytes()); };
    const auto receiver = m_store.findPersona(personaOf(request));
    if (!receiver)
        return answer(BuddyError::kNoSuchUser);
    if (!client.lines.take(now))
        return answer(BuddyError::kTooFast);
    if (m_store.isListed(*receiver, FriendList::blocked, session.persona))
        return answer(0); // the sender isn't to know

    Message message(BuddyCommand::kReceive);
    message.text("USER", session.persona + "@vorn" + session.resource)
        .text("TYPE", textOf(request, "TYPE", 16))
        .text("SUBJ", textOf(request, "SUBJ", 128))
        .text("BODY", textOf(request, "BODY", kBodySize));
    if (const Session* const online = find(*receiver))
    {
        online->client->send(message.bytes());
        return answer(0);
    }
    const int seconds = std::min(TagFieldGetInt(TagFieldFind(request, "SECS")), kLongestWait);
    if (seconds <= 0)
        return answer(BuddyError::kAway);
    if (m_store.waitingMessages(*receiver).size() >= kMostWaiting)
        return answer(BuddyError::kFull);
    m_store.addWaitingMessage(*receiver, message.body(), seconds);
    m_replyWhenStored(client, Message(BuddyCommand::kSend));
}

// They are deleted when the client has answered the ping behind them.
void Friends::deliverWaiting(Session& session)
{
    for (const WaitingMessage& waiting : m_store.waitingMessages(session.persona))
    {
        session.client->send(Message(BuddyCommand::kReceive).lines(waiting.message).bytes());
        session.newestDelivered = waiting.id;
    }
    if (session.newestDelivered)
        session.client->send(Message(BuddyCommand::kPing).bytes());
}

} // namespace Server
