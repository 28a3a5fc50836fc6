/*
 * Maps the events of the friends' client onto a few states and results that the menus can poll. A
 * log-in starts in logIn(), goes on with every update(), and comes back through handleConnection()
 * and handleLogIn(), which then announces the player and asks for the roster. Requests to add,
 * remove or send are marked as failed first, as sent once the client has taken them, and get their
 * outcome from the client's callback. Roster changes only raise a flag, which the owner collects
 * when it suits him. The game's own list is driven by a periodic task between logIn() and
 * logOut(); other lists need update() from their owner.
 */
#include "comm/service/buddy_list.h"

#include "comm/service/tag_field.h"
#include "system/periodic.h"
#include "system/print.h"

namespace
{

constexpr int kPatience = 30; // seconds, for every answer
constexpr std::string_view kResource = "/CSO", kLanguage = "en";

std::unique_ptr<System::CommBuddyList> s_list;

// Uses s_list without a test, so the task may only be registered while the list exists.
void updateList()
{
    s_list->update();
}

// Which of the client's entries a kind means.
unsigned flagsOf(System::CommBuddyList::Kind kind)
{
    switch (kind)
    {
    case System::CommBuddyList::Kind::isFriend:
        return BuddyEntry::kFriend;
    case System::CommBuddyList::Kind::other:
        // add() wants both bits to be set before it calls somebody known, while remove() is
        // content with either of them.
        return BuddyEntry::kPresenceOnly | BuddyEntry::kWatched;
    case System::CommBuddyList::Kind::blocked:
        return BuddyEntry::kBlocked;
    case System::CommBuddyList::Kind::pending:
        break;
    }
    return 0;
}

} // namespace

namespace System
{

// m_keys is declared before m_client, so it exists when the client gets its reference and is
// destroyed after it. logIn() replaces the contents, not the object.
CommBuddyList::CommBuddyList() : m_client("GKLY-XP-9392", "1.0", m_keys)
{
    // A string_view need not end with a zero, so the length is passed along with the pointer.
    m_client.log = [](std::string_view text)
    { PRINT_channelmessage(PrintChannel::connection, "%.*s", int(text.size()), text.data()); };
    m_client.onMessage = [this](const BuddyApi::Event& event)
    {
        if (event.code == tagCode("chat"))
            handleChat(event.text);
    };
}

CommBuddyList& CommBuddyList::Create()
{
    if (!s_list)
        s_list = std::make_unique<CommBuddyList>();
    return *s_list;
}

void CommBuddyList::Destroy()
{
    // The task has to go first, because updateList() would otherwise use a list that is gone.
    // References from Create() are invalid after this.
    SYNCTASK_remove(updateList);
    s_list.reset();
}

// ---- The log-in

bool CommBuddyList::logIn(std::string_view lobby, std::uint16_t port, std::string_view persona,
                          std::string_view key, ServerKeys serverKeys)
{
    // Only a running or successful log-in stands in the way; after a refusal or a timeout another
    // attempt may begin.
    if (isActive())
        return false;
    m_keys = std::move(serverKeys);
    m_client.setProduct("gkly-xp-9392", tagCode("ohtc"), kLanguage, true);
    // handleLogIn() accepts an answer only in this state.
    m_state = State::loggingIn;
    // Persona "ann" with key "k1" gives "ann:$k1"; the dollar sign is what marks the second part
    // as a key and not a password.
    m_client.connect(lobby, port, kPatience, std::string(persona).append(":$").append(key), kResource,
                     [this](const BuddyApi::Event& event) { handleConnection(event); });
    if (this == s_list.get())
        SYNCTASK_add(updateList, 0, 0);
    return true;
}

void CommBuddyList::logOut()
{
    m_client.disconnect();
    m_state = State::loggedOut;
    if (this == s_list.get())
        SYNCTASK_remove(updateList);
}

void CommBuddyList::update()
{
    m_client.update();
}

void CommBuddyList::handleConnection(const BuddyApi::Event& event)
{
    // In an "auth" event the status is a TagCode, in the others handled here it is a
    // BuddyApi::State, so the two must be parted before the cast below.
    if (event.code == tagCode("auth"))
        return handleLogIn(TagCode(event.status));
    switch (BuddyApi::State(event.status))
    {
    case BuddyApi::State::noSuchHost:
        m_state = State::networkProblem;
        break;
    case BuddyApi::State::timedOut:
        m_state = State::timedOut;
        break;
    case BuddyApi::State::lost: // also behind a refused log-in, whose reason stays
        // A loss turns loggedIn into loggedOut and loggingIn into otherFailure. A state such as
        // refused is not active and is left alone.
        if (isActive())
            m_state = m_state == State::loggedIn ? State::loggedOut : State::otherFailure;
        break;
    case BuddyApi::State::disconnected:
    case BuddyApi::State::connecting:
    case BuddyApi::State::online:
        break;
    }
}

void CommBuddyList::handleLogIn(TagCode status)
{
    // An answer that comes after a timeout or a logOut() must not revive the log-in.
    if (m_state != State::loggingIn)
        return;
    switch (status)
    {
    case 0:
        m_state = State::loggedIn;
        setPresence(1);
        return fetchRoster();
    case BuddyError::kRefused:
        m_state = State::refused;
        return;
    case BuddyError::kNoSuchUser:
        m_state = State::unknownUser;
        return;
    case BuddyError::kNetwork:
        m_state = State::networkProblem;
        return;
    default:
        m_state = State::otherFailure;
        return;
    }
}

// ---- Presence

void CommBuddyList::setPresence(int show)
{
    // Any other state means that logIn() has called setProduct(), which setPresenceProduct()
    // depends on.
    if (m_state == State::loggedOut)
        return;
    m_show = show;
    // Both texts are given anew after clearing, so a change of `show` alone still sends the last
    // texts.
    m_client.clearPresence();
    m_client.setPresenceProduct(m_productText);
    m_client.setPresenceStatus(m_statusText, kLanguage);
    constexpr NetTick kDelay = 100; // several changes in a row go out together
    // The service wants the resource without its slash: "/CSO" becomes "CSO".
    m_client.setPresence(kResource.substr(1), m_show, kDelay);
}

void CommBuddyList::showInLobby()
{
    if (m_state != State::loggedIn)
        return;
    // The texts are only stored here and leave with setPresence(), so they must be set before it.
    setStatusText("Is Playing Quor 2004");
    setProductText("VORN:1");
    setPresence(1);
    fetchRoster();
}

void CommBuddyList::showInMatch()
{
    if (m_state != State::loggedIn)
        return;
    // Without a roster, roster() returns an empty span and add() turns down friends and blocked
    // people until showInLobby() fetches the lists again. The connection itself stays.
    m_client.dropRoster();
    setProductText("VORN:0");
    constexpr int kHidden = 5;
    setPresence(kHidden);
}

// ---- Friends and blocked people

void CommBuddyList::fetchRoster()
{
    m_client.fetchRoster(
        [this](const BuddyApi::Event&)
        {
            PRINT_channelmessage(PrintChannel::connection,
                                 "CommBuddyList::RosterCallback - Updated roster\n");
            // Several changes between two calls of takeRosterChanged() count as one.
            m_rosterChanged = true;
        });
}

std::span<BuddyEntry* const> CommBuddyList::roster()
{
    BuddyApi::Roster* const roster = m_client.roster();
    return roster ? roster->visible() : std::span<BuddyEntry* const>();
}

CommBuddyList::Kind CommBuddyList::kindOf(const BuddyEntry& entry)
{
    // Blocking comes first: an entry with both flags (0x204) is blocked. Kind::pending is not
    // returned, even for an entry with kAddPending.
    return entry.flags & BuddyEntry::kBlocked  ? Kind::blocked
           : entry.flags & BuddyEntry::kFriend ? Kind::isFriend
                                               : Kind::other;
}

bool CommBuddyList::add(std::string_view name, Kind kind)
{
    if (m_state != State::loggedIn)
        return false;
    const unsigned flags = flagsOf(kind);
    // For Kind::other the test below needs all of 0x900000: somebody with just 0x100000 is known
    // but not yet watched, and is requested again.
    const BuddyEntry* const known = find(name);
    // Nobody answers this request, and it must not hide the result of another one.
    if (kind == Kind::other)
        return !(known && (known->flags & flags) == flags) &&
               m_client.add({.name = std::string(name), .flags = flags}, {}, 0) == 0;
    // Stays like this on each early return below, so a false result and addResult() agree.
    m_addResult = Answer::failed;
    if (!m_client.roster()) // during a match
        return false;
    // A friend may be blocked, but a blocked person can't become a friend before he is removed
    // from that list: isFriend is hindered by 0x204, blocked by 0x200 alone.
    const unsigned hindrance = kind == Kind::isFriend ? BuddyEntry::kFriend | BuddyEntry::kBlocked : flags;
    if (known && known->flags & hindrance)
        return false;
    const auto answered = [this](const BuddyApi::Event& event)
    {
        // If a later add() was turned down meanwhile, the result is already failed and belongs to
        // that one; the answer to the earlier request must not overwrite it.
        if (m_addResult != Answer::sent)
            return;
        m_addResult = event.status ? Answer::failed : Answer::done;
        m_rosterChanged = true;
    };
    if (m_client.add({.name = std::string(name), .flags = flags}, answered, kPatience) != 0)
        return false;
    // May follow the call because callbacks run within update(), not within add().
    m_addResult = Answer::sent;
    return true;
}

bool CommBuddyList::remove(std::string_view name, Kind kind)
{
    if (m_state != State::loggedIn)
        return false;
    m_removeResult = Answer::failed;
    const unsigned flags = flagsOf(kind);
    const BuddyEntry* const known = find(name);
    // Kind::pending has no flags, so it ends here for every entry.
    if (!known || !(known->flags & flags))
        return false;
    const auto answered = [this](const BuddyApi::Event& event)
    {
        if (m_removeResult != Answer::sent)
            return;
        m_removeResult = event.status ? Answer::failed : Answer::done;
        m_rosterChanged = true;
    };
    if (m_client.remove({.name = std::string(name), .flags = flags}, answered, kPatience) != 0)
        return false;
    // Unwatching gets no answer, so waiting for one would leave the result at sent for ever.
    m_removeResult = kind == Kind::other ? Answer::done : Answer::sent;
    return true;
}

// ---- Messages

bool CommBuddyList::sendChat(std::string_view user, std::string_view subject, std::string_view body)
{
    constexpr int kKeptWhileAway = 86'400; // seconds
    // Must start as an empty text, since the calls below build the message in it. The chain stops
    // at the first field that finds no room.
    std::array<char, 512> message{};
    const bool fits =
        TagFieldPutString(message, "TYPE", "C") > 0 && TagFieldPutString(message, "USER", user) > 0 &&
        TagFieldPutString(message, "SUBJ", subject) > 0 && TagFieldPutString(message, "BODY", body) > 0 &&
        TagFieldPutInt(message, "SECS", kKeptWhileAway) > 0;
    // Set before the state is tested, so that, unlike in add(), a call without a log-in also
    // leaves failed behind.
    m_sendResult = Answer::failed;
    const auto answered = [this](const BuddyApi::Event& event)
    { m_sendResult = event.status ? Answer::failed : Answer::done; };
    if (m_state != State::loggedIn || !fits || m_client.send(message.data(), answered, kPatience) != 0)
        return false;
    m_sendResult = Answer::sent;
    return true;
}

void CommBuddyList::handleChat(std::string_view text)
{
    const auto value = [&](std::string_view tag, std::size_t size)
    { return TagFieldGetLine(TagFieldFind(text, tag), size); };
    // Takes the type that sendChat() writes, "C"; other types are dropped, and so is a message
    // that comes while onChat is empty.
    if (onChat && value("TYPE", 16).starts_with('C'))
        onChat(value("USER", 128), value("SUBJ", 128), value("BODY", 1024));
}

} // namespace System
