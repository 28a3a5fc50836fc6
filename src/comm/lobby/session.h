// The game's session in an online lobby. Menus send a request, then ask its poll again and again until that
// gives a final answer:
//
//     CommLobby& lobby = CommLobby::Get();
//     lobby.Connect(3000);
//     while (lobby.ConnectionPoll() == LobbyConnection::connecting) …
//     lobby.Login("vorn2005", password, 3000);
//     while (lobby.LoginPoll() == LoginResult::pending) …
//
// A session talks about one thing at a time: requests return false unless state() is the one that they need.
// A request whose poll nobody calls any more holds up others only until its answer has come. All time-outs
// are in ticks (system/timer.h). Between the calls, a periodic task keeps the session alive. Main thread
// only.
//
// The answers are in results.h. An operation that is followed by "Poll" belongs to the request of that name.
#pragma once

#include "comm/lobby/challenge.h"
#include "comm/lobby/news.h"
#include "comm/lobby/results.h"
#include "comm/lobby/snapshot.h"
#include "comm/lobby/users.h"
#include "comm/match_record.h"
#include "comm/net/transport_factory.h"
#include "comm/service/lobby_api.h"
#include "comm/service/tag_field.h"

#include <deque>
#include <optional>
#include <vector>

namespace Comm
{

using PersonaList = std::vector<std::string>;

struct LobbyAccount
{
    std::string name, password, newPassword;
    std::string mail;
    std::optional<std::string> parentMail;
    std::string born, gender, spam; // as the menus give them; the lobby keeps none of these
};

// As whom the player logs in, and where. A lobby is known by its key, whatever its address.
struct LobbyLogin
{
    std::string name;      // of the account
    std::string serverKey; // of the lobby
    friend bool operator==(const LobbyLogin&, const LobbyLogin&) = default;
};

// The match that the lobby has arranged last. It outlives the session, since it is played outside.
struct ArrangedMatch
{
    bool ranked = false;
    bool hosts = false; // this player was named as the host
    std::uint32_t when = 0;
    std::string key; // goes with the result; a secret of the two players
    std::string host, client;
    std::string session; // the same text on both machines
    std::uint32_t opponentAddress = 0;
    bool isCalledOff = false; // by the opponent, before the link stood
    LobbyLogin login;         // of this player
    // The lobby has been told neither the result nor that there is none. Until then, the opponent could
    // report alone that he has won.
    bool awaitsReport = false;

    const std::string& self() const { return hosts ? host : client; }
    const std::string& opponent() const { return hosts ? client : host; }
};

class CommLobby
{
public:
    static CommLobby& Get();

    CommLobby();
    ~CommLobby();
    CommLobby(const CommLobby&) = delete;
    CommLobby& operator=(const CommLobby&) = delete;

    LobbyState state() const { return m_state; }

    // ---- The connection

    // To the lobby of the settings COMM_LOBBY_SERVER and COMM_LOBBY_PORT. Returns false if none is set.
    bool Connect(int timeOut);
    static std::string ServerName(); // "address:port" from these settings; empty without an address
    static std::uint16_t ServerPort();
    LobbyConnection ConnectionPoll();
    // Where the lobby has answered; zeros without a connection
    SocketAddress ServerAddress() const
    {
        return m_client ? m_client->connection().serverAddress() : SocketAddress();
    }
    // Aborting also tells onLost.
    enum class Abort
    {
        no,
        yes
    };
    void Disconnect(Abort abort = Abort::no);
    void Update(); // what the periodic task does

    std::function<void()> onLost;    // the connection has failed or broken
    std::function<void()> onRelease; // a session ends: what others keep of its lists must go now

    // Why the last session has ended, or could not begin: one of LobbyApi's reasons, or 0.
    TagCode EndReason() const { return m_endReason; }
    // Whether the session has ended because another game has logged in with the same account.
    bool IsReplaced() const { return m_isReplaced; }
    // The lobby's own words if it takes nobody in.
    const std::string& DownText() const { return m_downText; }
    // The key with which the lobby has answered last
    const std::string& ServerKey() const
    {
        return m_client ? m_client->connection().serverKey() : m_serverKey;
    }
    // Under which name that lobby's key is known. It isn't ServerName() if the lobby there has sent the
    // player on to this one.
    const std::string& AnsweringServer() const
    {
        return m_client ? m_client->connection().serverName() : m_answeringServer;
    }

    // ---- Account and personas (account.cpp)

    bool Login(const std::string& name, const std::string& password, int timeOut);
    // With the name and password of the last log-in. Returns false if another lobby has answered than then.
    bool LoginAgain(int timeOut);
    LoginResult LoginPoll();
    const std::string& LoginName() const { return m_login.name; }
    const std::string& LoginServerKey() const { return m_login.serverKey; }
    // The player trusts that the lobby with this key has the new one which has answered last. So what is
    // still to be reported there goes to that one.
    void FollowKey(std::string_view formerKey);
    // What the lobby knows about the account.
    const std::string& AccountMail() const { return m_accountMail; }
    const std::string& AccountBorn() const { return m_accountBorn; }
    const std::string& AccountGender() const { return m_accountGender; }
    const std::string& AccountSpam() const { return m_accountSpam; }

    bool CreateAccount(const LobbyAccount& account, int timeOut);
    bool ChangeAccount(const LobbyAccount& account, int timeOut);
    AccountResult AccountPoll(); // of both
    // Name or mail may be empty.
    bool LostAccount(const std::string& name, const std::string& mail, int timeOut);
    LostAccountResult LostAccountPoll();

    const PersonaList& Personas() const { return m_personas; } // four at most
    void AskForPersonas();                                     // the list follows
    bool SelectPersona(const std::string& name, int timeOut);
    SelectPersonaResult SelectPersonaPoll();
    bool CreatePersona(const std::string& name, int timeOut);
    CreatePersonaResult CreatePersonaPoll();
    bool DeletePersona(const std::string& name, int timeOut);
    DeletePersonaResult DeletePersonaPoll();
    std::string Persona() const { return m_client ? m_client->persona() : std::string(); } // the chosen one
    const std::string& LobbyKey() const { return m_lobbyKey; }
    const std::string& TournamentText() const { return m_tournamentText; }

    // ---- Rooms and people (rooms.cpp)

    // In their order. The pointers are good until the next update.
    std::span<LobbyRoom* const> Rooms();
    std::span<LobbyUser* const> Users(); // of the own room
    int FindUser(std::string_view name); // its place among them, or -1
    std::string CurrentRoom() const { return m_client ? m_client->roomName() : std::string(); }
    // The room that the player has entered last, also in an earlier session.
    struct EnteredRoom
    {
        std::string name, password;
    };
    const EnteredRoom& LastRoom() const { return m_lastRoom; }

    struct NewRoom
    {
        std::string name, password;
        int places = 50;
        bool enterIfItExists = false, checkName = false;
    };
    bool CreateRoom(const NewRoom& room, int timeOut);
    CreateRoomResult CreateRoomPoll();
    // Without a name, the player leaves his room.
    bool MoveToRoom(const std::string& name, const std::string& password, int timeOut);
    MoveResult MoveToRoomPoll();

    enum class SearchKind
    {
        online, // those who are in the lobby, with their record
        known
    };
    bool SearchUser(const std::string& persona, SearchKind kind, int timeOut);
    SearchResult SearchUserPoll();
    const std::optional<LobbyUserRecord>& FoundUser() const { return m_foundUser; }
    void PeekRoom(const std::string& name); // shows its people while the player is in no room
    bool ReportUser(const std::string& persona);

    bool SendMessage(const std::string& text, const std::string& onlyTo = {});
    std::optional<LobbyLine> TakeMessage(); // the oldest that has arrived

    static constexpr int kQuickMessages = 10;
    const std::string& QuickMessage(int index) const;
    void SetQuickMessage(int index, std::string_view text);
    bool HasQuickMessageChanged(int index) const { return m_quickMessages.at(std::size_t(index)).changed; }

    static constexpr int kSnapshots = 3;
    LobbySnapshot& Snapshot(int view) { return m_snapshots[view]; } // of the ranking

    // ---- Matches (matches.cpp)

    void SetTournament(const LobbyTournament& tournament) { m_tournament = tournament; }

    // Sends the game's options with it.
    bool SendChallenge(const std::string& target);
    ChallengeResult GetChallengeState();
    void CancelChallenge();
    // The same for the player, who may press at the moment in which his opponent accepts: that one is told,
    // too, or he would look for the way to the match.
    void RevokeChallenge();
    const std::string& ChallengeTarget() const { return m_challengeTarget; }
    void LeaveMatchOffer();
    void CallOffMatch();                 // tells the opponent of Match(), who would wait otherwise
    CommLobbyChallenge* HeldChallenge(); // null if there is none

    bool StartQuickMatch();
    void CancelQuickMatch();
    QuickMatchResult GetQuickMatchState();

    // Takes the lobby's news of an arranged match. Returns false if there is none.
    bool CheckForPlayMessage();
    const ArrangedMatch& Match() const { return m_match; }

    // The player's address in the local network if he is there, else the given one or the one that the lobby
    // tells, which it does once a match with him is arranged.
    std::uint32_t FirewallLocate(const std::string& name, std::uint32_t otherwise = 0);

    // ---- The result (report.cpp)

    // The arranged match is over. The record's machine of that number belongs to the player whom the lobby
    // has named as the host.
    void SetMatchPlayed(const OnlineMatchRecord& record, int hostsMachine);
    // Reports it once. What can't be delivered goes out when this player is in the lobby again.
    void SendGameStatsToServer();
    // The arranged match will not be played, so it must count for nobody. Does nothing if it has been
    // reported. A session calls this by itself when the player gives up the way to the match, and when he
    // enters the lobby.
    void ReportNoMatch();
    bool HasReports() const; // of this account, that the lobby has not confirmed
    // Whether the lobby has refused a report since the last match was reported, once: it couldn't store the
    // match when it was arranged, so the match doesn't count.
    bool TakeRefusal() { return std::exchange(m_wasReportRefused, false); }

    // ---- Texts

    bool RequestRosters(int timeOut);
    NewsState RostersPoll();
    static std::string LanguageSuffix();                           // of the news, such as "en"
    System::CommLobbyNews* News(System::CommLobbyNews::Kind kind); // null without a connection

private:
    friend class System::CommLobbyNews;
    friend class CommLobbyChallenge;
    friend class LobbySnapshot;

    struct Reply
    {
        TagCode command = 0, status = 0;
        std::string text;
    };
    struct QuickMessageSlot
    {
        std::string text;
        bool changed = false;
    };
    struct MatchReport
    {
        LobbyLogin login;
        std::string text;
        bool mayBeStored = false; // it was sent, and no answer has come
    };

    static constexpr std::string_view kLocatorName = "YXES4311HL9"; // under which players find each other

    void productFields(std::span<char> body) const;
    void regionFields(std::span<char> body) const;

    // Requests. One that awaits its reply gives up an earlier one.
    bool request(TagCode command, std::string_view body);
    bool requestWithReply(TagCode command, std::string_view body);
    bool requestWithReply(TagCode command, std::string_view body, int timeOut, LobbyState next);
    std::optional<Reply> takeReply(TagCode command);

    // Returns whether the session lives, and ends it if it doesn't.
    bool checkConnection();
    // Returns whether the session is idle. Takes the answer to a request whose sender has gone.
    bool isFree();
    template<class Result>
    struct Poll;
    template<class Result, class Succeed>
    Result poll(const Poll<Result>& poll, Succeed succeed);

    void fillPersonas(TagValue list);
    void enterLobby(std::string_view reply);
    void openLists();

    void receiveLine(const LobbyApi::Event& event);
    void receiveChallengeText(const std::string& sender, std::string_view text);
    void sendChallengeText(const std::string& to, std::string_view text);
    void SendChallengeMsg(const std::string& target);
    void offerMatch(const std::string& opponent, bool hosts);
    void withdrawMatch(bool hosts = false);
    void callOffMatchWith(const std::string& opponent);
    void refuseLateMatch();
    std::string describeMatch(const OnlineMatchRecord& record, int hostsMachine) const;
    void deliver(MatchReport& report);

    std::optional<ServerKeys> m_keys;
    std::unique_ptr<LobbyApi> m_client;
    std::unique_ptr<ZeZeza> m_locator; // of machines in the local network
    LobbyState m_state = LobbyState::offline;
    std::uint32_t m_deadline = 0; // of the pending request
    TagCode m_pendingCommand = 0; // for which the state waits
    TagCode m_endReason = 0;
    bool m_isReplaced = false;
    std::string m_downText, m_serverKey, m_answeringServer;

    int m_replyNumber = 0; // of the request whose reply is awaited
    TagCode m_expected = 0;
    std::optional<Reply> m_reply;

    LobbyLogin m_login;
    std::string m_password, m_accountMail, m_accountBorn, m_accountGender, m_accountSpam;
    PersonaList m_personas;
    std::string m_changedPersona; // that is being made or removed
    std::string m_lobbyKey, m_tournamentText;

    TagCode m_searchCommand = 0;
    std::optional<LobbyUserRecord> m_foundUser;
    std::string m_peekedRoom;
    EnteredRoom m_wantedRoom, m_lastRoom;
    std::deque<LobbyLine> m_lines;
    std::array<QuickMessageSlot, kQuickMessages> m_quickMessages;
    std::array<LobbySnapshot, kSnapshots> m_snapshots;

    CommLobbyChallenge m_challenge{*this};
    std::string m_challengeTarget;
    LobbyTournament m_tournament;
    ArrangedMatch m_match;

    bool m_wasReportRefused = false;
    std::optional<MatchReport> m_playedMatch;
    std::vector<MatchReport> m_reports;

    std::vector<System::CommLobbyNews> m_news; // while there is a connection
};

} // namespace Comm
