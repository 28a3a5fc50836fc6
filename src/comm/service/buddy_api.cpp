#include "comm/service/buddy_api.h"

#include "comm/service/tag_field.h"

namespace
{

constexpr std::size_t kLongestName = 31, kNameSize = kLongestName + 1;
constexpr std::size_t kLogInSize = 256, kPresenceSize = 80, kPlayerTextSize = 64, kChatSize = 2048;
constexpr std::size_t kLongestBody = 63;
constexpr int kFriendList = 1, kBlockedList = 2; // the IDs of the requests for the two lists

constexpr std::array<const char*, 6> kShowNames = {"DISC", "CHAT", "AWAY", "XA", "DND", "PASS"};

bool hasPassed(NetTick deadline)
{
    return std::int32_t(NetNow() - deadline) >= 0;
}

struct FullName // "name@domain/resource"
{
    std::string name, domain, resource;

    explicit FullName(std::string_view text)
    {
        const std::size_t slash = std::min(text.find_first_of("/"), text.size());
        const std::string_view person = text.substr(0, slash);
        const std::size_t at = std::min(person.find_first_of("@"), person.size());
        name = person.substr(0, at);
        domain = person.substr(std::min(at + 1, person.size()));
        resource = text.substr(std::min(slash + 1, text.size()));
    }
};

const char* listOf(unsigned flags)
{
    return flags & BuddyEntry::kFriend ? "B" : "I";
}

} // namespace

BuddyApi::BuddyApi(std::string_view product, std::string_view version, ServerKeys& keys)
    : m_product(product.substr(0, kPlayerTextSize - 1)), m_version(version.substr(0, kPlayerTextSize - 1)),
      m_connection(keys)
{
    m_requests[kAdd].code = tagCode("addu");
    m_requests[kRemove].code = tagCode("delu");
    m_requests[kSend].code = tagCode("send");
    m_roster.setOrder(
        [](const BuddyEntry& a, const BuddyEntry& b)
        {
            return std::ranges::lexicographical_compare(b.name, a.name, {}, System::lowerCase,
                                                        System::lowerCase)
                       ? 1
                       : 0;
        });
}

void BuddyApi::print(std::string_view text) const
{
    if (log)
        log(text);
}

void BuddyApi::sendMessage(TagCode command, TagCode status, std::string_view text)
{
    if (m_state != State::online && command != BuddyCommand::kLogIn)
        return; // the connection would be made again, without a log-in
    if (log)
        log(TagMessageDump("send: ", command, status, text));
    m_connection.send(command, status, text);
}

void BuddyApi::changeState(State state)
{
    m_state = state;
    if (const Callback told = m_onState) // a copy, since it may disconnect
        told({.code = tagCode("conn"), .status = std::int32_t(state)});
}

void BuddyApi::endConnecting(State state)
{
    m_lookup.reset();
    m_connectDeadline.reset();
    m_connection.close();
    changeState(state);
    m_onState = {};
}

// ---- The connection

void BuddyApi::setProduct(std::string_view presence, TagCode product, std::string_view languages,
                          bool dotsAllowed)
{
    constexpr std::size_t kMostLanguages = 4;
    m_loginPresence = presence.substr(0, kPlayerTextSize - 1);
    m_presenceProduct = product;
    m_dotsAllowed = dotsAllowed;
    m_languages.clear();
    std::string language;
    for (const char c : languages)
    {
        language = c >= 'a' && c <= 'z' ? language + c : "";
        if (language.size() == 2 && m_languages.size() < kMostLanguages)
            m_languages.push_back(std::exchange(language, {}));
    }
}

void BuddyApi::connect(std::string_view host, std::uint16_t port, int seconds, std::string_view login,
                       std::string_view user, Callback onState)
{
    disconnect();
    std::array<char, kLogInSize * 2> body{};
    TagFieldPutString(body, "PROD", m_product);
    TagFieldPutString(body, "VERS", m_version);
    TagFieldPutString(body, "PRES", m_loginPresence);
    const std::size_t colon = login.find(':');
    std::string name(colon == login.npos ? user : login.substr(0, colon));
    std::string_view secret = colon == login.npos ? login : login.substr(colon + 1);
    const bool isKey = colon == login.npos || secret.starts_with('$');
    if (colon != login.npos)
    {
        if (name.size() + user.size() < kLogInSize)
            name += user;
        secret.remove_prefix(isKey ? 1 : 0);
    }
    TagFieldPutString(body, "USER", name);
    TagFieldPutString(body, isKey ? "LKEY" : "PASS", secret);
    m_login = body.data();

    m_resource = user.substr(user.starts_with('/') ? 1 : 0);
    m_resource.resize(std::min(m_resource.find('/'), m_resource.size()));
    m_host = host;
    m_port = port;
    m_onState = std::move(onState);
    m_lookup.emplace(host);
    m_connectDeadline = NetNow() + NetTick(seconds) * 1000;
    m_lastShow = -1;
    changeState(State::connecting);
}

void BuddyApi::disconnect()
{
    const State before = m_state;
    sendMessage(BuddyCommand::kLeave, 0, {});
    m_connection.close();
    m_lookup.reset();
    m_connectDeadline.reset();
    m_nextPresence.reset();
    for (Request& request : m_requests)
        request.answered = {}; // or else its deadline would end the next connection
    if (before == State::online)
        changeState(State::lost);
    if (before != State::disconnected)
        changeState(State::disconnected);
    m_onState = {};
    dropRoster();
}

void BuddyApi::updateLookup()
{
    const auto status = m_lookup->status();
    if (status == NetHostLookup::Status::pending)
        return;
    const SocketAddress server{m_lookup->address(), m_port};
    m_lookup.reset();
    if (status != NetHostLookup::Status::done)
        return endConnecting(State::noSuchHost);
    char line[40];
    std::snprintf(line, sizeof line, "connecting to %08x:%d\n", server.host, server.port);
    print(line);
    m_connection.close();
    m_connection.connect(server, m_host);
    sendMessage(BuddyCommand::kLogIn, 0, m_login);
}

void BuddyApi::update()
{
    m_connection.update();
    if (m_lookup)
        updateLookup();
    if (m_connectDeadline && hasPassed(*m_connectDeadline))
        endConnecting(State::timedOut);
    if (m_state == State::online && m_nextPresence && hasPassed(*m_nextPresence))
        sendPresence();
    updateRequests();

    for (int i = 0; i < kMostMessagesAtOnce; ++i)
    {
        const auto message = m_connection.receive();
        if (!message)
            break;
        if (m_onState)
            handle(*message);
    }

    if (!m_hasRoster || !m_onRoster)
        return;
    const Callback told = m_onRoster;
    if (std::exchange(m_rosterComplete, false))
        told({.code = tagCode("rend"), .roster = &m_roster});
    if (m_hasRoster && m_roster.refresh() != ListChange::none)
        told({.code = tagCode("rost"), .roster = &m_roster});
}

// ---- Requests

BuddyApi::Request& BuddyApi::arm(RequestKind kind, Callback answered, int seconds)
{
    Request& request = m_requests[kind];
    request.number = ++m_lastRequest;
    request.deadline = seconds >= 1 ? std::optional(NetNow() + NetTick(seconds) * 1000) : std::nullopt;
    request.answered = std::move(answered);
    return request;
}

void BuddyApi::finish(RequestKind kind, const Event& event)
{
    Request& request = m_requests[kind];
    if (const Callback told = std::exchange(request.answered, {}))
        told({request.code, event.status, event.text, event.entry});
}

void BuddyApi::updateRequests()
{
    const auto isLate = [](const Request& request)
    { return request.answered && request.deadline && hasPassed(*request.deadline); };
    if (m_state == State::online && std::ranges::any_of(m_requests, isLate))
    {
        m_connection.close();
        changeState(State::lost);
    }
    if (m_state == State::lost || m_state == State::timedOut)
        for (const RequestKind kind : {kAdd, kRemove, kSend})
            finish(kind, {.status = kUnanswered});
}

bool BuddyApi::isValidName(std::string_view name) const
{
    return !name.empty() && name.size() <= kLongestName &&
           name.find_first_of(m_dotsAllowed ? "/@" : "/@.") == name.npos;
}

int BuddyApi::add(const BuddyEntry& entry, Callback answered, int seconds)
{
    const bool isListed = entry.flags & (BuddyEntry::kFriend | BuddyEntry::kBlocked);
    if (!entry.flags || !isValidName(entry.name))
        return kBadRequest;
    const int number = isListed ? arm(kAdd, std::move(answered), seconds).number : 0;
    if (!m_hasRoster)
        return 0;
    BuddyEntry& known = findOrMake(entry.name);
    const unsigned before = known.flags;
    known.flags |= entry.flags;
    m_roster.touch(known);

    std::array<char, 256> body{};
    if (!isListed)
    {
        TagFieldPutString(body, "USER", entry.name);
        sendMessage(BuddyCommand::kWatch, 0, body.data());
        return 0;
    }
    known.flags |= BuddyEntry::kAddPending;
    known.addRequest = number;
    known.addedFlags = entry.flags & ~before;
    TagFieldPutString(body, "LRSC", m_resource);
    TagFieldPutInt(body, "ID", number);
    TagFieldPutString(body, "LIST", listOf(entry.flags));
    if (entry.flags & BuddyEntry::kFriend)
        TagFieldPutString(body, "PRES", "Y");
    TagFieldPutString(body, "USER", entry.name);
    if (entry.flags & BuddyEntry::kFriend)
        TagFieldPutString(body, "GROUP", entry.group);
    sendMessage(BuddyCommand::kAdd, 0, body.data());
    return 0;
}

int BuddyApi::remove(const BuddyEntry& entry, Callback answered, int seconds)
{
    BuddyEntry* const known = find(entry.name);
    if (!known)
        return kNoEntry;
    if (!isValidName(entry.name))
        return kBadRequest;
    const std::string name = known->name, group = known->group; // the entry may leave the roster
    const unsigned flags = entry.flags;
    std::array<char, 256> body{};
    if (flags & (BuddyEntry::kFriend | BuddyEntry::kBlocked))
    {
        // The service may fail to do it. Then the entry comes back.
        const auto told =
            [this, name, removed = known->flags & flags, next = std::move(answered)](const Event& event)
        {
            if (event.status == kRefusedRequest && m_hasRoster)
                findOrMake(name).flags |= removed;
            if (next)
                next(event);
        };
        TagFieldPutInt(body, "ID", arm(kRemove, told, seconds).number);
        TagFieldPutString(body, "LRSC", m_resource);
        TagFieldPutString(body, "LIST", listOf(flags));
        if (flags & BuddyEntry::kFriend)
            TagFieldPutString(body, "PRES", "Y");
        TagFieldPutString(body, "USER", name);
        if (flags & BuddyEntry::kFriend)
            TagFieldPutString(body, "GROUP", group);
        sendMessage(BuddyCommand::kRemove, 0, body.data());
    }
    else if (flags & BuddyEntry::kWatched)
    {
        TagFieldPutString(body, "LRSC", m_resource);
        TagFieldPutString(body, "USER", name);
        sendMessage(BuddyCommand::kUnwatch, 0, body.data());
    }
    known->flags &= ~flags;
    m_roster.touch(*known);
    eraseIfUnused(*known);
    return 0;
}

int BuddyApi::send(std::string_view message, Callback answered, int seconds)
{
    const std::string body = TagFieldGetString(TagFieldFind(message, "BODY"), kChatSize);
    if (body.size() > kLongestBody || !TagFieldGetString(TagFieldFind(message, "SUBJ"), 2).empty())
        return kBadRequest;
    arm(kSend, std::move(answered), seconds);
    sendMessage(BuddyCommand::kSend, 0, message);
    return 0;
}

// ---- The player's own presence

void BuddyApi::setPresence(std::string_view resource, int show, NetTick delay)
{
    std::array<char, 128> body{};
    TagFieldPutString(body, "RSRC", resource);
    TagFieldPutString(body, "SHOW", kShowNames[show >= 1 && show <= 5 ? std::size_t(show) : 0]);
    m_presence = body.data();
    if (std::exchange(m_lastShow, show) != show)
        m_nextPresence = NetNow();
    else if (!m_nextPresence)
        m_nextPresence = NetNow() + delay;
}

void BuddyApi::clearPresence()
{
    m_productText.clear();
    m_status[0] = '\0';
}

void BuddyApi::setPresenceProduct(std::string_view text)
{
    if (!m_loginPresence.empty())
        m_productText = text.substr(0, 255);
}

void BuddyApi::setPresenceStatus(std::string_view text, std::string_view language)
{
    if (language.size() == 2)
        TagFieldPutString(m_status, language, text);
}

void BuddyApi::sendPresence()
{
    std::array<char, 1024> body{};
    TagFieldCopy(body, m_presence);
    if (m_presenceProduct)
        TagFieldPutToken(m_status, "P", m_presenceProduct);
    TagFieldPutString(body, "STAT", m_status.data());
    if (!m_productText.empty())
        TagFieldPutString(body, "PROD", m_productText);
    sendMessage(BuddyCommand::kSetPresence, 0, body.data());
    m_nextPresence.reset();
}

// ---- The roster

BuddyApi::Roster& BuddyApi::fetchRoster(Callback changed)
{
    m_onRoster = std::move(changed);
    if (std::exchange(m_hasRoster, true))
        return m_roster;
    for (const int list : {kFriendList, kBlockedList})
    {
        std::array<char, 128> body{};
        TagFieldPutString(body, "LRSC", m_resource);
        TagFieldPutString(body, "LIST", list == kFriendList ? "B" : "I");
        TagFieldPutString(body, "PRES", "Y");
        TagFieldPutInt(body, "ID", list);
        sendMessage(BuddyCommand::kGetList, 0, body.data());
    }
    return m_roster;
}

void BuddyApi::dropRoster()
{
    if (!std::exchange(m_hasRoster, false))
        return;
    m_roster.clear();
    m_roster.refresh();
    m_entries.clear();
    m_blockedExpected = 0;
    m_rosterComplete = false;
    if (const Callback told = std::exchange(m_onRoster, {}))
        told({.code = tagCode("rost")});
}

BuddyEntry* BuddyApi::find(std::string_view name)
{
    return KeyTableFind(m_entries, name);
}

BuddyEntry& BuddyApi::findOrMake(std::string_view name)
{
    if (BuddyEntry* const known = find(name))
        return *known;
    BuddyEntry& made = m_entries[std::string(name)];
    made.name = name;
    m_roster.add(made);
    return made;
}

void BuddyApi::eraseIfUnused(BuddyEntry& entry)
{
    if (entry.flags & (BuddyEntry::kFriend | BuddyEntry::kBlocked | BuddyEntry::kPresenceOnly))
        return;
    m_roster.remove(entry);
    m_entries.erase(m_entries.find(entry.name));
}

// ---- What the service says

void BuddyApi::handle(const TagMessage& message)
{
    const auto& [command, status, text] = message;
    if (log)
        log(TagMessageDump("recv: ", command, status, text));
    const auto value = [&](std::string_view tag) { return TagFieldFind(text, tag); };
    if (command == kTagNotice)
    {
        if (status == kTagConnected)
            return changeState(State::online);
        m_connection.close();
        m_connectDeadline.reset();
        return changeState(State::lost);
    }
    switch (command)
    {
    case BuddyCommand::kPing:
        return sendMessage(command, status, text);
    case BuddyCommand::kLogIn:
        m_connectDeadline.reset();
        if (const Callback told = m_onState)
            told({tagCode("auth"), std::int32_t(status), text});
        return status ? disconnect() : void();
    case BuddyCommand::kReceive:
        return handleChat(text);
    case BuddyCommand::kAnnouncement:
        return onMessage ? onMessage({tagCode("admn"), std::int32_t(status), text}) : void();
    case BuddyCommand::kSend:
        return finish(kSend, {.status = status ? kRefusedRequest : 0, .text = text});
    case BuddyCommand::kRemove:
        if (TagFieldGetInt(value("ID")) == m_requests[kRemove].number)
            finish(kRemove, {.status = status ? kRefusedRequest : 0, .text = text});
        return;
    default:
        break;
    }
    if (!m_hasRoster)
        return;
    switch (command)
    {
    case BuddyCommand::kGetList:
        if (TagFieldGetInt(value("ID")) != kBlockedList)
            return;
        m_blockedExpected = TagFieldGetInt(value("SIZE"));
        m_rosterComplete = m_blockedExpected == 0;
        return;
    case BuddyCommand::kListEntry:
        return handleListEntry(text);
    case BuddyCommand::kPresence:
        return handlePresence(text);
    case BuddyCommand::kAdd:
        return handleAdded(message);
    default:
        return;
    }
}

void BuddyApi::handleChat(std::string_view text)
{
    if (!onMessage)
        return;
    std::array<char, kChatSize> body{};
    TagFieldCopy(body, text);
    const FullName sender(TagFieldGetString(TagFieldFind(text, "USER"), kChatSize));
    TagFieldPutString(body, "USER", sender.name);
    TagFieldPutString(body, "DOMN", sender.domain);
    TagFieldPutString(body, "RSRC", sender.resource);
    onMessage({tagCode("chat"), 0, body.data()});
}

void BuddyApi::handleListEntry(std::string_view text)
{
    const int list = TagFieldGetInt(TagFieldFind(text, "ID"));
    if (list == kBlockedList && m_blockedExpected > 0 && --m_blockedExpected == 0)
        m_rosterComplete = true;
    const std::string name = FullName(TagFieldGetString(TagFieldFind(text, "USER"), 256)).name;
    if (!isValidName(name) || (list != kFriendList && list != kBlockedList) ||
        m_entries.size() >= kMostListed)
        return;
    BuddyEntry& entry = findOrMake(name);
    entry.group = TagFieldGetString(TagFieldFind(text, "GROUP"), kNameSize);
    entry.flags |= list == kFriendList ? BuddyEntry::kFriend : BuddyEntry::kBlocked;
    entry.flags &= ~unsigned(BuddyEntry::kPresenceOnly);
    m_roster.touch(entry);
}

void BuddyApi::handlePresence(std::string_view text)
{
    const auto value = [&](std::string_view tag) { return TagFieldFind(text, tag); };
    BuddyEntry* const entry = find(FullName(TagFieldGetString(value("USER"), 256)).name);
    if (!entry)
        return;
    const BuddyEntry before = *entry;
    const auto show = std::ranges::find(kShowNames, TagFieldGetString(value("SHOW"), 8));
    entry->show = show == kShowNames.end() ? 0 : int(show - kShowNames.begin());
    entry->flags &= ~unsigned(BuddyEntry::kHasProduct);
    entry->presence.clear();
    entry->language.clear();
    if (value("PROD"))
    {
        entry->flags |= BuddyEntry::kHasProduct;
        entry->presence = TagFieldGetLine(value("PROD"), kPresenceSize);
    }
    else
    {
        const std::string status = TagFieldGetString(value("STAT"), 256);
        for (const std::string& language : m_languages)
            if (const TagValue told = TagFieldFind(status, language))
            {
                entry->presence = TagFieldGetLine(told, kPresenceSize);
                entry->language = language;
                break;
            }
    }
    if (entry->flags == before.flags && entry->show == before.show && entry->presence == before.presence &&
        entry->language == before.language)
        return;
    m_roster.touch(*entry);
    std::array<char, 256> line;
    std::snprintf(line.data(), line.size(), "PRES: buddy=%s, show=%d, prod=, pres=%s, lang=%s\n",
                  entry->name.c_str(), entry->show, entry->presence.c_str(), entry->language.c_str());
    print(line.data());
}

void BuddyApi::handleAdded(const TagMessage& message)
{
    const int number = TagFieldGetInt(TagFieldFind(message.text, "ID"));
    const auto found = std::ranges::find_if(
        m_entries, [&](const auto& one)
        { return one.second.flags & BuddyEntry::kAddPending && one.second.addRequest == number; });
    if (found == m_entries.end())
        return;
    BuddyEntry* entry = &found->second;
    entry->flags &= ~unsigned(BuddyEntry::kAddPending);
    const bool isLatest = number == m_requests[kAdd].number;
    if (message.status)
    {
        // It may have been on the roster before for another reason.
        entry->flags &= ~entry->addedFlags;
        const BuddyEntry refused = *entry;
        m_roster.touch(*entry);
        eraseIfUnused(*entry);
        if (isLatest)
            finish(kAdd, {.status = kRefusedRequest, .text = message.text, .entry = &refused});
        return;
    }
    // Its owner may write the name in another case.
    if (const std::string name = TagFieldGetString(TagFieldFind(message.text, "FUSR"), kNameSize);
        isValidName(name) && KeyTableEqual()(name, entry->name))
        entry->name = name;
    m_roster.touch(*entry);
    if (isLatest)
        finish(kAdd, {.text = message.text, .entry = entry});
}
