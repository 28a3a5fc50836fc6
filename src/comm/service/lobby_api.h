// The client of the lobby. It asks for the lobby's address, connects, exchanges keys, and then sends its
// owner's requests and keeps lists of rooms and people up to date. messages.h tells what can be asked.
//
//     ServerKeys keys(file);
//     LobbyApi lobby("VERS=1.0", keys);
//     lobby.connect("192.168.1.20", kLobbyPort, [&](const LobbyApi::Event&) { … log in … });
//     for (;;)
//         lobby.update();
//
// Main thread only. Callbacks run within update() and may make requests, but must neither destroy the client
// nor replace themselves.
#pragma once

#include "comm/net/address.h"
#include "comm/net/pinger.h"
#include "comm/service/lobby_records.h"
#include "comm/service/tag_conn.h"

#include <deque>

class LobbyApi
{
public:
    enum class State : TagCode
    {
        offline = tagCode("offl"),
        redirecting = tagCode("rdir"), // asks for the lobby's address
        connecting = tagCode("conn"),
        exchangingKeys = tagCode("skey"),
        connected = tagCode("idle"),
        loggedIn = tagCode("auth"),
        hasAccount = tagCode("acct"), // a new account has been made
        ended = tagCode("term")
    };

    enum Change : unsigned
    {
        kReady = 0x1,    // the keys have been exchanged
        kAnswered = 0x2, // an account or a log-in
        kRoomChanged = 0x8,
        kRoomsChanged = 0x20,
        kUsersChanged = 0x40,
        kRankingChanged = 0x80,
        kMatchArranged = 0x200,
        kDown = 0x400, // the lobby takes nobody in; downText() says why
        kEnded = 0x800
    };

    // Why a session has ended: the status of the event LobbyNotice::kDisconnected.
    static constexpr TagCode kTimeOut = tagCode("time");
    static constexpr TagCode kRefused = LobbyError::kRefused;
    static constexpr TagCode kConnectionLost = kTagDisconnected;
    static constexpr TagCode kNoSuchHost = tagCode("host");
    // Somebody answers under the server's address who hasn't its key. ServerKeys::trust() lets a new key in.
    static constexpr TagCode kWrongKey = tagCode("keys");

    // A message that has arrived, or a LobbyNotice.
    struct Event
    {
        TagCode code = 0;
        TagCode status = 0;
        std::string_view text;
    };
    using Callback = std::function<void(const Event&)>;
    using Output = std::function<void(std::string_view)>;

    // The product is a text of "TAG=value" lines for the service, or just the version. The keys must outlive
    // the client. What it sends and receives is written to the log, without passwords.
    LobbyApi(std::string_view product, ServerKeys& keys, Output log = {});

    // Starts anew. The callback is told when requests can be made.
    void connect(std::string_view host, std::uint16_t port, Callback ready = {});
    void logOff();
    void update();

    // Sends a command. The callback gets the answer. Returns the request's number, or -1 if there is no
    // connection or a password in the text that cannot be sent (PassCipherCanEncode()).
    int request(TagCode command, std::string_view text, Callback answered = {});

    // Measures the way to a machine. The callback gets a LobbyNotice::kPinged with NAME, ADDR and PING, in
    // milliseconds: 0, with the status -1, if nothing has come back in time. Returns the request's number, -1
    // if there is no connection, -2 if this system sends no pings, or -3 if too many are on their way.
    int ping(std::string_view name, std::uint32_t address, NetTick timeOut, Callback answered);

    Callback onMessage;    // every message from the service, before anything else happens with it
    Callback onChat;       // LobbyNotice::kChat, kBroadcast or kPrivate; the status holds the LobbyFlags
    Callback onConnection; // LobbyNotice::kConnected or kDisconnected
    Callback onMatch;      // LobbyNotice::kPlay

    State state() const { return m_state; }
    unsigned takeChange(); // the lowest Change that has happened since the last call, or 0

    const std::string& userName() const { return m_userName; }
    const std::string& persona() const { return m_persona; }
    const std::string& buddyKey() const { return m_buddyKey; } // lets the persona in to the friends' service
    std::uint32_t flags() const { return m_flags; }            // of this player
    std::int32_t roomId() const { return m_roomId; }           // 0 in no room
    const std::string& roomName() const { return m_roomName; }
    std::uint32_t roomFlags() const { return m_roomFlags; }
    const std::string& downText() const { return m_downText; }
    const LobbyMatch* match() const { return m_match.when ? &m_match : nullptr; } // null if none is arranged
    void clearMatch() { m_match.when = 0; }

    LobbyRooms& rooms() { return m_rooms; }
    LobbyUsers& users() { return m_users; } // of the own room
    LobbyRankings& rankings() { return m_rankings; }
    static constexpr int kFirstChannel = 4, kLastChannel = 7;
    LobbyRankings& snapshot(int channel) { return m_snapshots[channel - kFirstChannel]; }

    const TagConn& connection() const { return m_connection; }
    std::uint32_t redirectorAddress() const { return m_server.host; }
    std::uint32_t localAddress() const { return m_localAddress; }
    std::uint32_t externalAddress() const { return m_externalAddress; } // as the service sees this machine
    bool isBehindRouter() const
    {
        return m_localAddress && m_externalAddress && m_localAddress != m_externalAddress;
    }
    std::int32_t more() const { return m_more; } // MORE and SLOTS of the last answer to kSelectLists
    std::int32_t slots() const { return m_slots; }

private:
    struct Request
    {
        int number = 0;
        TagCode command = 0;
        Callback answered;
    };
    struct PendingPing
    {
        std::string name;
        std::uint32_t address = 0;
        NetTick deadline = 0;
        Callback answered;
    };

    int nextNumber();
    void send(TagCode command, TagCode status, std::string_view text);
    void print(std::string_view text) const;
    void notify(const Callback& callback, const Event& event) const;
    void connectTo(SocketAddress server, std::string_view name);
    void end(Change change, TagCode reason);
    bool addPassword(std::span<char> text) const;

    void updateLookup();
    bool handle(const TagMessage& message); // returns false when no other message may be looked at now
    void handleNotice(TagCode status);
    void handleDirectory(std::string_view text);
    void handleReply(const TagMessage& message);

    void handleEvent(const TagMessage& message); // lobby_events.cpp
    void handleMatch(std::string_view text);
    void handleChat(std::string_view text);
    void handleSelf(std::string_view text);
    void handleRoom(std::string_view text);
    void handleCounts(std::string_view text);
    void handleUser(std::string_view text);
    void handleRanking(std::string_view text);
    void handleSnapshotRow(std::string_view text);
    void handleMove(std::string_view text, bool own);
    void enterRoom(std::int32_t id, std::int32_t people, std::string name, std::uint32_t flags);
    void setPeople(std::int32_t room, std::int32_t people);
    void beginSnapshot(std::string_view request);
    void clearLists();

    void updatePings();
    void answerPing(const PendingPing& ping, int roundTrip) const;
    void pingServer();
    void handleServerPing(int roundTrip);

    std::string m_product;
    Output m_log;
    TagConn m_connection;
    std::unique_ptr<Pinger> m_pinger;
    std::optional<NetHostLookup> m_lookup;
    NetTick m_lookupDeadline = 0;
    std::string m_serverName;
    SocketAddress m_server; // the redirector

    unsigned m_changes = 0;
    State m_state = State::offline;
    NetTick m_deadline = 0, m_lastUpdate = 0;

    std::deque<Request> m_requests;
    std::vector<PendingPing> m_pings;
    int m_requestCounter = 0;
    std::optional<NetTick> m_nextServerPing;
    int m_serverPing = 0; // round trip in ms, 0 if not known
    int m_serverPingFailures = 0;

    std::array<std::byte, 16> m_sessionKey{}; // zeros if there is none
    std::int32_t m_sessionNumber = 0;
    std::string m_mask, m_downText;
    std::uint32_t m_localAddress = 0, m_externalAddress = 0;
    std::int32_t m_more = 0, m_slots = 0;

    std::string m_userName, m_persona, m_buddyKey, m_roomName;
    std::uint32_t m_flags = 0, m_roomFlags = 0;
    std::int32_t m_roomId = 0;
    LobbyMatch m_match;
    LobbyRooms m_rooms;
    LobbyUsers m_users;
    LobbyRankings m_rankings;
    std::array<LobbyRankings, kLastChannel - kFirstChannel + 1> m_snapshots;
    int m_snapshotChannel = 0, m_pendingSnapshots = 0; // channel 0 is none
};
