// The online player's friends and blocked people, as the menus use them: logs in beside the lobby, tells
// friends what the player does, and exchanges short messages. The log-in lasts while a match is played.
//
// Main thread only.
#pragma once

#include "comm/service/buddy_api.h"

namespace System
{

class CommBuddyList
{
public:
    enum class State
    {
        loggedOut = 0,
        loggingIn,
        loggedIn,
        refused, // the key was wrong or too old
        unknownUser,
        networkProblem,
        otherFailure,
        timedOut
    };
    enum class Answer // to the last request
    {
        none = 0,
        sent,
        done,
        failed // or refused
    };
    enum class Kind
    {
        pending = 0,
        isFriend = 1,
        other = 2, // wrote a message or sent a challenge; only his presence is watched
        blocked = 3
    };

    CommBuddyList();
    // The game's own list, which is made on first use and runs by itself while it is logged in.
    static CommBuddyList& Create();
    static void Destroy();

    // With the name and port by which the lobby was entered, and the persona and the key that it gave
    // (LobbyApi::buddyKey()). Whoever reads that key can write in the player's name, so it is only sent to a
    // lobby that `serverKeys` knows. Returns false if a log-in has begun already.
    bool logIn(std::string_view lobby, std::uint16_t port, std::string_view persona, std::string_view key,
               ServerKeys serverKeys);
    void logOut();
    State state() const { return m_state; }
    void update(); // for lists other than the game's own

    // What friends see. In the lobby the roster is up to date, in a match it is empty.
    void showInLobby();
    void showInMatch();
    void setPresence(int show); // BuddyEntry::show
    // Both are sent with the next setPresence().
    void setStatusText(std::string_view text) { m_statusText = text.substr(0, kLongestText); }
    void setProductText(std::string_view text) { m_productText = text.substr(0, kLongestText); }

    // Returns false if the message can't be sent: it may have 63 bytes and no subject. The service may still
    // refuse it, which sendResult() tells.
    bool sendChat(std::string_view user, std::string_view subject, std::string_view body);
    Answer sendResult() const { return m_sendResult; }
    using ChatHandler =
        std::function<void(std::string_view user, std::string_view subject, std::string_view body)>;
    ChatHandler onChat; // set it before the log-in: messages that were waiting come at once

    // Return whether the wish was sent; addResult() and removeResult() tell what has become of it.
    bool add(std::string_view name, Kind kind);
    bool remove(std::string_view name, Kind kind);
    Answer addResult() const { return m_addResult; }
    Answer removeResult() const { return m_removeResult; }

    bool takeRosterChanged() { return std::exchange(m_rosterChanged, false); }
    std::span<BuddyEntry* const> roster(); // by name
    BuddyEntry* find(std::string_view name) { return m_client.find(name); }
    static Kind kindOf(const BuddyEntry& entry);
    static int presenceOf(const BuddyEntry& entry) { return entry.show; }

private:
    static constexpr std::size_t kLongestText = 47;

    void handleConnection(const BuddyApi::Event& event);
    void handleLogIn(TagCode status);
    void handleChat(std::string_view text);
    void fetchRoster();
    bool isActive() const { return m_state == State::loggingIn || m_state == State::loggedIn; }

    ServerKeys m_keys; // by which the client knows the lobby
    State m_state = State::loggedOut;
    Answer m_addResult = Answer::none, m_removeResult = Answer::none, m_sendResult = Answer::none;
    bool m_rosterChanged = false;
    int m_show = 1;
    std::string m_statusText, m_productText;
    BuddyApi m_client;
};

} // namespace System
