// Whom the player's online screens show: his friends, those he has blocked, and those who have written to him
// or challenged him, with what they have written. Main thread only.
#pragma once

#include "comm/lobby/session.h"

#include <deque>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace GUI
{

// What one person has written, the oldest message first.
struct QvMessageList
{
    std::size_t limit = 0;
    std::deque<std::string> messages;
};

struct QvBuddy
{
    std::string name;
    bool temporary = true; // on neither of the player's lists
    QvMessageList messageList;
};

// A person as the friends' service knows him.
struct RosterUser
{
    enum class Kind
    {
        other,
        isFriend,
        blocked
    };
    std::string name;
    Kind kind = Kind::other;
    bool isOnline = false;
};

class QvMessenger
{
public:
    static constexpr std::size_t kMostUsers = 90, kMostTemporaryUsers = 50, kMostMessages = 50;
    static constexpr std::size_t kLongestName = 32, kLongestMessage = 65; // bytes

    static QvMessenger& Get();  // made on first use
    static QvMessenger* Find(); // null before that
    static void Destroy();

    QvMessenger() = default;
    ~QvMessenger() { ReleaseChallenge(); }
    QvMessenger(const QvMessenger&) = delete;
    QvMessenger& operator=(const QvMessenger&) = delete;

    // In the order in which they are shown.
    const std::vector<QvBuddy>& Users() const { return m_users; }
    QvBuddy* FindUser(std::string_view name);                // case matters
    QvBuddy* AddUser(std::string_view name, bool temporary); // null if there is no room
    void SyncWithRoster(std::span<const RosterUser> roster);
    void OnChatMessage(std::string_view user, std::string_view body);
    std::size_t CountMessages() const;

    // The challenge that waits for the player's answer, or null.
    Comm::CommLobbyChallenge* GetChallenge();
    void ReleaseChallenge();

    // News that no screen has told the player yet.
    bool newMessage = false, newChallenge = false;

private:
    std::vector<QvBuddy> m_users;
    Comm::CommLobbyChallenge* m_challenge = nullptr;
};

} // namespace GUI
