// What two players report about their match, and what that makes of them in the ranking.

#include "comm/service/tag_field.h"
#include "lab/lobby/bare_client.h"
#include "lab/lobby/check.h"
#include "lab/lobby/service.h"
#include "system/threads.h"

#include <algorithm>
#include <fcntl.h>
#include <unistd.h>

namespace
{

constexpr std::string_view kNothing = ""; // in place of a report, or of a record

// One match: what its two players report, and the record that each should have afterwards. An
// empty byGuest means that the guest sends no report, an empty record that the player has none.
struct Match
{
    const char* name;
    std::string_view byHost, byGuest;
    // wins, losses, draws, disconnects, points, goals for and against
    std::string_view host, guest;
};

// Side 0 is the host, side 1 the guest. Points are hexadecimal: 3e8 is 1000, so a win here ends at
// 1016 (3f8) and a loss at 984 (3d8). When somebody has left, the goals stay at 0 even if the
// report names a score, as in "the guest has left".
constexpr Match kMatches[] = {
    {"both report the same score", "SCORE0=2 SCORE1=1", "SCORE0=2 SCORE1=1", "1 0 0 0 3f8 2 1",
     "0 1 0 0 3d8 1 2"},
    {"one reports a draw", "SCORE0=1 SCORE1=1", kNothing, "0 0 1 0 3e8 1 1", "0 0 1 0 3e8 1 1"},
    {"their scores differ", "SCORE0=2 SCORE1=1", "SCORE0=1 SCORE1=2", kNothing, kNothing},
    {"the guest has left", "SCORE0=0 SCORE1=1 DISC1=1", kNothing, "1 0 0 0 3f8 0 0", "0 1 0 1 3d8 0 0"},
    {"both say that the host has left", "DISC0=1", "DISC0=1", "0 1 0 1 3d8 0 0", "1 0 0 0 3f8 0 0"},
    {"each says that the other has left", "DISC1=1", "DISC0=1", "0 0 0 1 3e8 0 0", "0 0 0 1 3e8 0 0"},
    {"one says that he has left himself", "DISC0=1", kNothing, kNothing, kNothing},
    {"one says that they haven't played", "SCORE0=9", "RANKED=0", kNothing, kNothing},
    {"nobody else says that they haven't played", "RANKED=0", kNothing, kNothing, kNothing},
    {"one has finished, the other was left", "SCORE0=2 SCORE1=1", "DISC0=1", kNothing, kNothing}};

std::string valueOf(std::string_view text, std::string_view tag)
{
    return TagFieldGetString(TagFieldFind(text, tag), 256);
}

// A player outlives his connection: name and key stay when enter() makes a new client, so he can
// still report a match after the service has restarted.
class Player
{
public:
    Player(std::uint16_t port, std::string name) : m_port(port), m_name(std::move(name)) { enter(); }

    void enter()
    {
        m_client = std::make_unique<Lab::BareClient>(m_port);
        // enterLobby() comes first so that it runs even after an earlier failure, which m_good
        // keeps.
        m_good = m_client->enterLobby(m_name) && m_good;
    }
    std::string ask(std::string_view command, const std::string& text)
    {
        m_client->send(command, text);
        const auto answer = m_client->receive(command);
        // Status and text in one string, so an answer without text reads like "matc\n".
        return answer ? answer->status + '\n' + answer->text : "nothing";
    }
    std::string next(std::string_view command)
    {
        const auto message = m_client->receive(command);
        return message ? message->text : "nothing";
    }
    // Both players of a match should get the same key here. Without one, isGood() is false.
    void awaitMatch() { m_key = valueOf(next("+ses"), "AUTH"); }
    std::string report(std::string_view what, const std::string& key)
    {
        // RANKED=1 comes last so that a RANKED=0 in the report precedes it and wins. The spaces
        // then become line ends: "SCORE0=2 SCORE1=1" turns into two fields.
        std::string lines = "AUTH=" + key + "\n" + std::string(what) + "\nRANKED=1\n"; // the first one counts
        std::ranges::replace(lines, ' ', '\n');
        return ask("rank", lines);
    }
    // In the order of Match::host.
    std::string record()
    {
        const std::string numbers = valueOf(ask("onln", "PERS=" + m_name + "\n"), "S");
        if (numbers.empty())
            return {};
        std::string chosen;
        // Places count from 0. In a list such as 0,1,1,0,0,1,0,1,3f8,1,57,2,1 they pick out "1 0 0
        // 0 3f8 2 1".
        for (const int place : {2, 3, 4, 6, 8, 11, 12})
            chosen += (chosen.empty() ? "" : " ") + TagFieldGetItem(numbers, 16, "", place, ',');
        return chosen;
    }

    const std::string& name() const { return m_name; }
    const std::string& key() const { return m_key; }
    bool isGood() const { return m_good && !m_key.empty(); }

private:
    std::uint16_t m_port;
    std::string m_name, m_key;
    std::unique_ptr<Lab::BareClient> m_client;
    bool m_good = true;
};

// While it lives, the service can't write to its database: SQLite's writers lock this byte beside it.
class WriteLock
{
public:
    // The file must exist already, as it is opened without O_CREAT, so the service has to be
    // running.
    explicit WriteLock(const std::filesystem::path& folder)
        : m_file(open((folder / "lobby.sqlite-shm").c_str(), O_RDWR | O_CLOEXEC))
    {
        constexpr off_t kWriteLockAt = 120;
        struct flock lock = {};
        lock.l_type = F_WRLCK;
        lock.l_whence = SEEK_SET;
        lock.l_start = kWriteLockAt;
        lock.l_len = 1;
        // Waits for a writer that holds the byte at the moment, instead of failing.
        fcntl(m_file, F_SETLKW, &lock);
    }
    // Closing the file also gives up the lock.
    ~WriteLock() { close(m_file); }
    WriteLock(const WriteLock&) = delete;
    WriteLock& operator=(const WriteLock&) = delete;

private:
    int m_file;
};

// Prints a mismatch and returns whether the two are equal. Callers put it to the left of "&&
// good", so that every check runs and reports even after one has failed.
bool expect(const char* match, const std::string& is, std::string_view wanted)
{
    if (is != wanted)
        std::printf("  %s: \"%s\", and not \"%.*s\"\n", match, is.c_str(), int(wanted.size()), wanted.data());
    return is == wanted;
}

} // namespace

bool Lab::checkLobbyRanking(bool)
{
    LobbyService service;
    std::vector<Player> players;
    bool good = true;
    for (std::size_t i = 0; i < std::size(kMatches); ++i)
    {
        // Each match has two players of its own, so no record mixes two matches. They end up at 2
        // * i and 2 * i + 1 in the list.
        Player host(service.port(), "host-" + std::to_string(i)),
            guest(service.port(), "guest-" + std::to_string(i));
        // Each names the other, one as host and one as guest, before either waits for the match to
        // be announced.
        host.ask("chal", "PERS=" + guest.name() + "\nHOST=1\n");
        guest.ask("chal", "PERS=" + host.name() + "\nHOST=0\n");
        host.awaitMatch();
        guest.awaitMatch();
        good = good && host.isGood() && guest.isGood() && host.key() == guest.key();
        players.push_back(std::move(host));
        players.push_back(std::move(guest));
    }

    // The lobby loses its power while they play.
    service.kill();
    service.start();
    for (Player& player : players)
        player.enter();

    {
        const WriteLock lock(service.folder());
        // The same report is accepted in the loop below, so a report that failed to be stored must
        // not count as the player's first.
        good = expect("a report that can't be stored",
                      players[0].report(kMatches[0].byHost, players[0].key()), "disk\n") &&
               good;
    }

    for (std::size_t i = 0; i < std::size(kMatches); ++i)
    {
        Player &host = players[2 * i], &guest = players[2 * i + 1];
        // The key of the next match's host. The last match wraps round to the first: (2 * 9 + 2) %
        // 20 is 0.
        const std::string strangersKey = players[(2 * i + 2) % players.size()].key();
        good = expect("somebody else's match", host.report("SCORE0=9", strangersKey), "matc\n") && good;
        good = expect("a report", host.report(kMatches[i].byHost, host.key()), "0000\n") && good;
        // Only the first report of a player counts. This other score must not show up in the
        // records below.
        good = expect("a second report", host.report("SCORE0=9", host.key()), "matc\n") && good;
        if (kMatches[i].byGuest != kNothing)
            good = expect("a report", guest.report(kMatches[i].byGuest, guest.key()), "0000\n") && good;
    }
    constexpr int kLonger = 7000; // than a service in a test waits for the second report
    THREAD_sleep(kLonger);
    // Matches with a single report are settled only after that wait, so the records can't be read
    // sooner.
    for (std::size_t i = 0; i < std::size(kMatches); ++i)
    {
        good = expect(kMatches[i].name, players[2 * i].record(), kMatches[i].host) && good;
        good = expect(kMatches[i].name, players[2 * i + 1].record(), kMatches[i].guest) && good;
    }

    // 250 rows are asked for and 10 come: five of the matches above leave a record, each for two
    // players.
    good = expect("the ranking", players[0].ask("snap", "INDEX=0\nCHAN=4\nSTART=0\nRANGE=250\n"),
                  "0000\nCHAN=4\nRANGE=10\n") &&
           good;
    good = expect("its first row", players[0].next("+snp"),
                  "P=8191\nR=1\nN=host-0\nS=0,1,1,0,0,1,0,1,3f8,1,57,2,1,0,1,1\n") &&
           good;
    return good;
}
