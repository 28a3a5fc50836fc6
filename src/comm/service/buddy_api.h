// The client of the friends' service: whom the player has as friends, whom he has blocked, who of them is
// there, and short messages. BuddyList (buddy_list.h) is what the game uses.
//
// Main thread only. Callbacks run within update() and may make requests.
#pragma once

#include "comm/net/address.h"
#include "comm/service/buddy_messages.h"
#include "comm/service/key_table.h"
#include "comm/service/sorted_list.h"
#include "comm/service/tag_conn.h"

#include <functional>

struct BuddyEntry
{
    enum Flag : unsigned
    {
        kFriend = 0x4,
        kBlocked = 0x200,
        kHasProduct = 0x2000, // `presence` tells what he does in the game
        kAddPending = 0x10000,
        kPresenceOnly = 0x100000, // on neither list
        kWatched = 0x800000
    };

    std::string name, group;
    unsigned flags = 0;
    int show = 0; // how present: 0 offline, 1 there, 2 away, 3 away for long, 4 not to be disturbed, 5 hidden
    std::string presence;    // what he does
    std::string language;    // of `presence`: two letters
    int addRequest = 0;      // its number while kAddPending is set
    unsigned addedFlags = 0; // by that request
};

class BuddyApi
{
public:
    enum class State
    {
        disconnected = 0,
        connecting = 1,
        noSuchHost = 2,
        timedOut = 3,
        online = 5,
        lost = 6
    };
    enum Result : int
    {
        kNoEntry = -2,
        kBadRequest = -3 // a name or text that can't be sent
    };
    // The status of events about requests.
    static constexpr std::int32_t kRefusedRequest = -2, kUnanswered = -4;

    using Roster = SortedList<BuddyEntry>;

    struct Event
    {
        // "conn" (the status is the new State), "auth", "chat", "admn", "addu", "delu", "send", "rost" (the
        // roster has changed, or is null) or "rend" (it is complete)
        TagCode code = 0;
        std::int32_t status = 0; // 0 for success
        std::string_view text;
        const BuddyEntry* entry = nullptr;
        Roster* roster = nullptr;
    };
    using Callback = std::function<void(const Event&)>;
    using Output = std::function<void(std::string_view)>;

    BuddyApi(std::string_view product, std::string_view version, ServerKeys& keys);
    ~BuddyApi() { disconnect(); }
    BuddyApi(const BuddyApi&) = delete;
    BuddyApi& operator=(const BuddyApi&) = delete;

    Output log;         // gets every message that is sent or received, without keys and passwords
    Callback onMessage; // "chat" and "admn"

    // `languages`: up to four pairs of letters, for texts that friends send in several languages.
    void setProduct(std::string_view presence, TagCode product, std::string_view languages, bool dotsAllowed);

    // The login text is "name:$key", "name:password" or a key alone. The user name is "/resource", or the
    // whole name if the login text has none. Without an answer after so many seconds, the callback is told
    // State::timedOut.
    void connect(std::string_view host, std::uint16_t port, int seconds, std::string_view login,
                 std::string_view user, Callback onState);
    void disconnect();
    void update();
    State state() const { return m_state; }

    // Asks for both lists, the first time. The entries and the list are the client's.
    Roster& fetchRoster(Callback changed);
    void dropRoster();
    Roster* roster() { return m_hasRoster ? &m_roster : nullptr; }
    BuddyEntry* find(std::string_view name);

    // These return 0 or a Result. An answer that takes longer than so many seconds ends the connection; 0
    // waits for ever. Each of the three has room for one request: a new one takes the place of the one
    // before.
    int add(const BuddyEntry& entry, Callback answered, int seconds);
    int remove(const BuddyEntry& entry, Callback answered, int seconds);
    int send(std::string_view message, Callback answered, int seconds); // the text of a SEND

    // What friends see.
    void setPresence(std::string_view resource, int show, NetTick delay);
    void clearPresence();
    void setPresenceProduct(std::string_view text); // only after setProduct() with a presence text
    void setPresenceStatus(std::string_view text, std::string_view language);

private:
    enum RequestKind
    {
        kAdd,
        kRemove,
        kSend
    };
    struct Request
    {
        TagCode code = 0;
        int number = 0;
        std::optional<NetTick> deadline;
        Callback answered;
    };

    Request& arm(RequestKind kind, Callback answered, int seconds);
    void finish(RequestKind kind, const Event& event); // clears the request and tells its owner
    bool isValidName(std::string_view name) const;
    void sendMessage(TagCode command, TagCode status, std::string_view text);
    void print(std::string_view text) const;
    void changeState(State state);
    void endConnecting(State state); // it has failed

    void updateLookup();
    void updateRequests();
    void sendPresence();
    void handle(const TagMessage& message);
    void handleChat(std::string_view text);
    void handleListEntry(std::string_view text);
    void handlePresence(std::string_view text);
    void handleAdded(const TagMessage& message);
    BuddyEntry& findOrMake(std::string_view name);
    void eraseIfUnused(BuddyEntry& entry);

    std::string m_product, m_version;
    TagConn m_connection;
    State m_state = State::disconnected;
    std::optional<NetHostLookup> m_lookup;
    std::string m_host;
    std::uint16_t m_port = 0;
    std::optional<NetTick> m_connectDeadline; // until the log-in is answered
    Callback m_onState;
    std::string m_login, m_resource;

    bool m_dotsAllowed = true;
    std::string m_loginPresence; // 64 characters
    TagCode m_presenceProduct = 0;
    std::vector<std::string> m_languages;

    std::string m_presence, m_productText;
    std::array<char, 256> m_status{""};
    std::optional<NetTick> m_nextPresence;
    int m_lastShow = -1;

    bool m_hasRoster = false;
    int m_blockedExpected = -1; // entries that are still to come; -1 before their number is known
    bool m_rosterComplete = false;
    KeyTable<BuddyEntry> m_entries;
    Roster m_roster;
    Callback m_onRoster;

    int m_lastRequest = 100;
    std::array<Request, 3> m_requests;
};
