// What the service keeps on disk: accounts with their personas and friends, and what players have asked the
// owner for. Names are the same in any case. Only this file's .cpp knows SQLite.
//
// Changes lie on disk only once commit() has returned true; until then nobody may be told that they were
// made.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Server
{

constexpr const char* kStoreFile = "lobby.sqlite"; // in the service's folder

struct Account
{
    std::int64_t id = 0;
    std::string name;
    std::string passwordHash;
    bool banned = false;
};

enum class RequestKind
{
    abuse,       // somebody was reported
    lostPassword // a player cannot log in any more
};

struct OwnerRequest
{
    RequestKind kind;
    std::string about; // for abuse a persona, or its account if it has been deleted since; else an account
    std::string from;  // who asked last: a persona, or the address of somebody who wasn't logged in
    int times = 0;
    std::int64_t lastTime = 0; // seconds since 1970
};

enum class FriendList
{
    friends,
    blocked
};

struct WaitingMessage // for somebody who is away
{
    std::int64_t id = 0; // newer ones have higher ids
    std::string message; // lines "TAG=value"
};

// How a player says that a match has ended. The host comes first.
struct MatchReport
{
    bool ranked = false;
    std::array<int, 2> goals{};
    std::array<bool, 2> left{}; // before the end
};

struct ReportedMatch
{
    std::int64_t id = 0;
    std::array<std::string, 2> players;                // personas of the host and of the guest
    std::array<std::optional<MatchReport>, 2> reports; // theirs
};

struct PlayerRecord
{
    std::string name; // the persona's
    int place = 0;    // computed, not stored
    int points = 0;
    int matches = 0, wins = 0, losses = 0, draws = 0, disconnects = 0;
    int streak = 0;          // matches that ended alike,
    int streakKind = 0;      // which is 'W', 'D' or 'L'
    int unbeaten = 0;        // matches since the last defeat
    int opponentsPlaces = 0; // sum of the opponents' places
    int goalsFor = 0, goalsAgainst = 0;
};

class Store
{
public:
    // Opens the database in the folder, and makes it first if there is none. Returns nothing, and prints why,
    // if that fails.
    static std::unique_ptr<Store> open(const std::string& folder);
    ~Store();

    // How long changes wait, in milliseconds, while another process writes; after that they fail. 2 s unless
    // this is called.
    void setPatience(int milliseconds);

    std::optional<Account> findAccount(std::string_view name);
    std::optional<Account> findOwner(std::string_view persona); // the account to which the persona belongs
    // Returns the name with its owner's capitals.
    std::optional<std::string> findPersona(std::string_view name);
    std::vector<std::string> personas(std::int64_t account); // the oldest first
    // Whether an account or persona of another account has the name. Account 0 is nobody's.
    bool isTaken(std::string_view name, std::int64_t account = 0);

    // With its first persona of the same name. The caller has checked that the name is free.
    void addAccount(std::string_view name, std::string_view passwordHash);
    void addPersona(std::int64_t account, std::string_view name);
    // Returns false if the account has none of that name. Whoever was reported under it can still be banned:
    // the report then names his account.
    bool removePersona(std::int64_t account, std::string_view name);
    void setPassword(std::int64_t account, std::string_view passwordHash); // settles the request for it
    void setBanned(std::int64_t account, bool banned);                     // settles abuse reports

    void addRequest(RequestKind kind, std::string_view about, std::string_view from);
    std::vector<OwnerRequest> requests(); // the latest first

    // Each persona has its own lists of other personas. Names that are unknown are on no list.
    std::vector<std::string> listed(std::string_view persona, FriendList list);
    std::vector<std::string> whoLists(std::string_view persona, FriendList list);
    bool isListed(std::string_view persona, FriendList list, std::string_view other);
    void addListed(std::string_view persona, FriendList list, std::string_view other);
    void removeListed(std::string_view persona, FriendList list, std::string_view other);

    std::vector<WaitingMessage> waitingMessages(std::string_view receiver); // the oldest first
    void addWaitingMessage(std::string_view receiver, std::string_view message,
                           int seconds);                                        // it is kept so long
    void removeWaitingMessages(std::string_view receiver, std::int64_t newest); // this one and all before

    // Matches that were arranged. One that nobody reports is forgotten after a day.
    void addMatch(std::string_view key, std::string_view host, std::string_view guest);
    // False if the account has no such match, or has reported it already.
    bool addReport(std::int64_t account, std::string_view key, const MatchReport& report);
    std::optional<ReportedMatch> findMatch(std::string_view key);
    std::vector<ReportedMatch> matchesReportedBefore(int seconds); // so long ago, or longer
    void removeMatch(std::int64_t id);

    std::vector<PlayerRecord> records(); // in the order in which the players came
    void saveRecord(const PlayerRecord& record);

    // Writes all changes since the last call to the disk. False if that failed: then none of them was made.
    // Returns at once if there are none.
    bool commit();

    // Whether another process, such as one of the owner's commands, has changed the database since the last
    // call.
    bool wasChangedElsewhere();

private:
    class Database;
    explicit Store(std::unique_ptr<Database> database);
    std::vector<ReportedMatch> reportedMatches(std::string_view key, std::int64_t before);

    std::unique_ptr<Database> m_database;
    std::int64_t m_version = 0; // SQLite's count of other processes' changes
};

} // namespace Server
