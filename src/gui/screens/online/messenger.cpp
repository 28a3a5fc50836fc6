/*
 * Keeps the people of the online screens and their latest messages in one object, made by the
 * first Get. SyncWithRoster brings the list in line with the roster and sorts it; chat messages
 * and challenges add whoever is still missing. Totals are bounded, so adding somebody can fail
 * with null. The users lie in a vector, so a pointer to one holds only until the list is next
 * added to or synchronised.
 */
#include "gui/screens/online/messenger.h"

#include "comm/service/tag_field.h"
#include "gui/screens/online/lobby_state.h"

namespace GUI
{
namespace
{

constexpr std::size_t kMessagesOfStranger = 1, kMessagesOfFriend = 5;

std::unique_ptr<QvMessenger> s_messenger;

std::string cut(std::string_view text, std::size_t longest)
{
    return TagFieldGetString({}, longest + 1, text); // between two characters
}

const RosterUser* findIn(std::span<const RosterUser> roster, std::string_view name)
{
    const auto found = std::ranges::find(roster, name, &RosterUser::name);
    return found == roster.end() ? nullptr : &*found;
}

// If five messages meet a new limit of one, the four oldest go and the newest stays.
void limitMessages(QvMessageList& list, std::size_t limit)
{
    list.limit = limit;
    while (list.messages.size() > limit)
        list.messages.pop_front();
}

} // namespace

QvMessenger& QvMessenger::Get()
{
    if (!s_messenger)
        s_messenger = std::make_unique<QvMessenger>();
    return *s_messenger;
}

QvMessenger* QvMessenger::Find()
{
    return s_messenger.get();
}

void QvMessenger::Destroy()
{
    s_messenger.reset();
}

QvBuddy* QvMessenger::FindUser(std::string_view name)
{
    const auto found = std::ranges::find(m_users, name, &QvBuddy::name);
    return found == m_users.end() ? nullptr : &*found;
}

QvBuddy* QvMessenger::AddUser(std::string_view name, bool temporary)
{
    // Once 50 strangers are here another is refused, even if fewer than 90 people are listed. The
    // name is not looked up, so callers try FindUser first to avoid duplicates.
    const auto strangers = std::size_t(std::ranges::count(m_users, true, &QvBuddy::temporary));
    if (m_users.size() == kMostUsers || (temporary && strangers >= kMostTemporaryUsers))
        return nullptr;
    return &m_users.emplace_back(QvBuddy{
        cut(name, kLongestName), temporary, {temporary ? kMessagesOfStranger : kMessagesOfFriend, {}}});
}

// Friends and blocked people follow the player's lists; strangers stay as long as the messenger does.
void QvMessenger::SyncWithRoster(std::span<const RosterUser> roster)
{
    // Done before the loop, so that the places of those who have gone are free for newcomers.
    std::erase_if(m_users,
                  [&](const QvBuddy& user) { return !user.temporary && !findIn(roster, user.name); });
    for (const RosterUser& known : roster)
    {
        const bool temporary = known.kind == RosterUser::Kind::other;
        QvBuddy* user = FindUser(known.name);
        if (!user)
            user = AddUser(known.name, temporary);
        if (!user)
            continue;
        user->temporary = temporary;
        limitMessages(user->messageList, temporary ? kMessagesOfStranger : kMessagesOfFriend);
    }
    const auto isBefore = [&](const QvBuddy& a, const QvBuddy& b)
    {
        const RosterUser *first = findIn(roster, a.name), *second = findIn(roster, b.name);
        // Only people known to be offline go last; whoever is missing from the roster is sorted
        // among those online.
        const bool firstAway = first && !first->isOnline, secondAway = second && !second->isOnline;
        return firstAway != secondAway ? secondAway : a.name < b.name;
    };
    std::ranges::sort(m_users, isBefore);
}

void QvMessenger::OnChatMessage(std::string_view name, std::string_view body)
{
    // A message may come before the list was ever filled. Without this a friend would be entered
    // as a stranger, with room for one message instead of five.
    if (m_users.empty())
        SyncWithRoster(ONLINE_roster());
    QvBuddy* user = FindUser(name);
    if (!user && CountMessages() < kMostMessages)
        user = AddUser(name, true);
    if (!user)
        return;
    newMessage = true;
    QvMessageList& list = user->messageList;
    // A full list swaps its oldest message for the new one, which leaves the total as it was; only
    // a list that grows has to respect the total of 50.
    if (list.messages.size() >= list.limit)
        list.messages.pop_front();
    else if (CountMessages() >= kMostMessages)
        return;
    list.messages.push_back(cut(body, kLongestMessage));
}

std::size_t QvMessenger::CountMessages() const
{
    std::size_t count = 0;
    for (const QvBuddy& user : m_users)
        count += user.messageList.messages.size();
    return count;
}

Comm::CommLobbyChallenge* QvMessenger::GetChallenge()
{
    if (m_challenge)
        return m_challenge;
    Comm::CommLobbyChallenge* const challenge = Comm::CommLobby::Get().HeldChallenge();
    if (!challenge)
        return nullptr;
    challenge->Take();
    m_challenge = challenge;
    const std::string& challenger = challenge->Challenger();
    if (!FindUser(challenger))
        AddUser(challenger, true);
    const std::vector<RosterUser> roster = ONLINE_roster();
    const RosterUser* const known = findIn(roster, challenger);
    if (known && known->kind == RosterUser::Kind::blocked)
    {
        // Releasing also clears m_challenge, so the caller gets null and never sees a blocked
        // person's challenge.
        challenge->Block();
        ReleaseChallenge();
    }
    return m_challenge;
}

void QvMessenger::ReleaseChallenge()
{
    // The member is emptied before the release, so a second call, such as the destructor's, does
    // nothing.
    if (Comm::CommLobbyChallenge* const challenge = std::exchange(m_challenge, nullptr))
        challenge->Release();
}

} // namespace GUI
