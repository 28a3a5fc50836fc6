// Two games meet in a real lobby, play and report their match; and what becomes of it if somebody fails.

#include "comm/lobby/session.h"
#include "file/config.h"
#include "lab/link/machines.h"
#include "lab/link/own_network.h"
#include "lab/lobby/bare_client.h"
#include "lab/lobby/check.h"
#include "lab/lobby/lobby_game.h"
#include "lab/lobby/service.h"
#include "match/core/state.h"
#include "system/print.h"
#include "system/timer.h"

#include <csignal>
#include <sys/wait.h>

namespace
{

constexpr const char* kPassword = "correct horse";
constexpr int kMostSeconds = 600; // for one match, also under the sanitizers

struct Game
{
    std::string account;
    Lab::Shared<Lab::LobbyGameReport> report;
    int process = -1;
};

class Meeting
{
public:
    explicit Meeting(const std::string& name)
        : m_folder(std::filesystem::temp_directory_path() /
                   ("vorn-play-" + std::to_string(getpid()) + "-" + name))
    {
        std::filesystem::create_directories(m_folder);
        host.account = name + "-host";
        guest.account = name + "-guest";
    }

    ~Meeting()
    {
        if (m_failed)
            std::printf("  The games' logs are in %s\n", m_folder.c_str());
        else
            std::filesystem::remove_all(m_folder);
    }

    Lab::LobbyService service;
    Game host, guest;

    bool start()
    {
        for (Game* game : {&host, &guest})
            if (!Lab::BareClient(service.port()).enterLobby(game->account, kPassword))
                return false;
        for (Game* game : {&host, &guest})
            game->process = Lab::startProcess([&, game] { return play(*game); });
        return true;
    }

    // Returns whether both have come so far.
    template<class Condition>
    bool waitUntil(Condition condition)
    {
        for (int i = 0; i < kMostSeconds * 100; ++i, THREAD_sleep(10))
            if (condition(*host.report) && condition(*guest.report))
                return true;
            else if (host.report->ended || guest.report->ended)
                break;
        m_failed = true;
        return false;
    }

    void killGuest()
    {
        kill(guest.process, SIGKILL);
        waitpid(std::exchange(guest.process, -1), nullptr, 0);
    }

    // Waits for the games' end, and for the lobby to decide about a match that only one has reported.
    bool finish()
    {
        constexpr int kDecision = 7000;
        std::vector<int> processes = {host.process};
        if (guest.process >= 0)
            processes.push_back(guest.process);
        const bool good = Lab::finishProcesses(processes, kMostSeconds, [] { THREAD_sleep(10); });
        THREAD_sleep(kDecision);
        m_failed = !good;
        return good;
    }

    // Wins, losses, draws, disconnects and points, as the lobby tells others.
    std::string record(const Game& game)
    {
        Lab::BareClient client(service.port());
        client.enterLobby(game.account, kPassword);
        client.send("onln", "PERS=" + game.account + "\n");
        const auto answer = client.receive("onln");
        const std::string numbers =
            TagFieldGetString(TagFieldFind(answer ? answer->text : std::string(), "S"), 128);
        std::string chosen;
        for (const int place : {2, 3, 4, 6, 8})
            chosen += (chosen.empty() ? "" : " ") + TagFieldGetItem(numbers, 16, "", place, ',');
        return chosen;
    }
    bool expect(const Game& game, std::string_view wanted)
    {
        const std::string is = record(game);
        if (is != wanted)
            std::printf("  %s has \"%s\", and not \"%.*s\"\n", game.account.c_str(), is.c_str(),
                        int(wanted.size()), wanted.data());
        m_failed = m_failed || is != wanted;
        return is == wanted;
    }

private:
    int play(Game& game)
    {
        const bool isHost = &game == &host;
        const std::string folder = m_folder / (isHost ? "host" : "guest");
        if (!std::freopen((folder + ".log").c_str(), "w", stdout) || dup2(fileno(stdout), fileno(stderr)) < 0)
            return 1;
        std::vector<std::string> settings = {"SAVE_FOLDER=" + folder,
                                             "SOUND_DEVICE=0",
                                             "SKIP_FE=1",
                                             "COMM_DIRECT_CONNECT=1",
                                             "COMM_LOBBY_CONNECT=1",
                                             "COMM_LOBBY_SERVER=127.0.0.1",
                                             "COMM_LOBBY_PORT=" + std::to_string(service.port()),
                                             std::string("COMM_PASSWORD=") + kPassword,
                                             isHost ? "COMM_IS_HOST=1" : "COMM_IS_HOST=0",
                                             "COMM_HOST_ACCOUNT=" + host.account,
                                             "COMM_CLIENT_ACCOUNT=" + guest.account,
                                             "OPTIONS/RANKED=1",
                                             "SUPER_SOAK=1"};
        Lab::runLobbyGame(std::move(settings), isHost ? 1 : 2, *game.report);
    }

    std::filesystem::path m_folder;
    bool m_failed = false;
};

bool isPlaying(const Lab::LobbyGameReport& report)
{
    constexpr int kSteps = 100;
    return report.steps > kSteps;
}

// The lobby loses its power during the match. Afterwards both players close the window at the same time.
bool playToTheEnd(bool closeInMenus)
{
    Meeting meeting("end");
    meeting.host.report->closesInMenus = meeting.guest.report->closesInMenus = closeInMenus;
    if (!meeting.start() || !meeting.waitUntil(isPlaying))
        return false;
    meeting.service.kill();
    meeting.service.start();
    const bool ended = meeting.finish();
    const Lab::LobbyGameReport &host = *meeting.host.report, &guest = *meeting.guest.report;
    std::printf("  %d:%d and %d:%d, hashes %016llx and %016llx\n", host.goals[0], host.goals[1],
                guest.goals[0], guest.goals[1], static_cast<unsigned long long>(host.hash),
                static_cast<unsigned long long>(guest.hash));
    const bool same = host.hash != 0 && host.hash == guest.hash && host.goals == guest.goals;
    const int lead = host.goals[0] - host.goals[1];
    const char* const won = "1 0 0 0 3f8"; // 1016 points
    const char* const lost = "0 1 0 0 3d8";
    const char* const drawn = "0 0 1 0 3e8";
    const bool counted = meeting.expect(meeting.host, lead > 0 ? won : lead < 0 ? lost : drawn);
    return meeting.expect(meeting.guest, lead > 0   ? lost
                                         : lead < 0 ? won
                                                    : drawn) &&
           counted && ended && same;
}

bool killOneAtHalfTime()
{
    Meeting meeting("killed");
    if (!meeting.start() ||
        !meeting.waitUntil([](const Lab::LobbyGameReport& report) { return report.period == kSecondHalf; }))
        return false;
    meeting.killGuest();
    // He can come back at once.
    const bool comesBack =
        Lab::BareClient(meeting.service.port()).enterLobby(meeting.guest.account, kPassword);
    const bool ended = meeting.finish();
    const bool counted = meeting.expect(meeting.host, "1 0 0 0 3f8");
    return meeting.expect(meeting.guest, "0 1 0 1 3d8") && counted && ended && comesBack;
}

bool cutTheLine()
{
    constexpr int kLonger = 7000; // than a link lives without a packet
    Meeting meeting("cut");
    if (!meeting.start() || !meeting.waitUntil(isPlaying) || std::system("ip link set lo down") != 0)
        return false;
    THREAD_sleep(kLonger);
    const bool back = std::system("ip link set lo up") == 0;
    const bool ended = meeting.finish();
    const bool counted = meeting.expect(meeting.host, "0 0 0 1 3e8");
    return meeting.expect(meeting.guest, "0 0 0 1 3e8") && counted && ended && back;
}

// ---- How long a player waits for the lobby

// Each of them has played one match, which both have reported.
bool fillRanking(const Lab::LobbyService& service, int players)
{
    for (int i = 0; i < players; i += 2)
    {
        const std::array<std::string, 2> names = {"player-" + std::to_string(i),
                                                  "player-" + std::to_string(i + 1)};
        std::array<Lab::BareClient, 2> clients = {Lab::BareClient(service.port()),
                                                  Lab::BareClient(service.port())};
        for (const std::size_t own : {0, 1})
        {
            if (!clients[own].enterLobby(names[own], kPassword))
                return false;
            clients[own].send("chal", "PERS=" + names[1 - own] + "\nHOST=" + std::to_string(own) + "\n");
            clients[own].receive("chal"); // so that the other one is already known to be ready
        }
        // The first one's challenge came before the second one was there.
        clients[0].send("chal", "PERS=" + names[1] + "\nHOST=0\n");
        for (Lab::BareClient& client : clients)
        {
            const auto match = client.receive("+ses");
            const std::string key = match ? TagFieldGetString(TagFieldFind(match->text, "AUTH"), 64) : "";
            client.send("rank", "AUTH=" + key + "\nRANKED=1\nSCORE0=1\nSCORE1=0\n");
            if (const auto answer = client.receive("rank"); !answer || answer->status != "0000")
                return false;
        }
    }
    return true;
}

// Lets the session work until the condition holds. Returns the milliseconds that it took, and more than any
// limit if it doesn't come to that.
template<class Condition>
int millisecondsUntil(Condition condition)
{
    constexpr NetTick kMost = 10'000;
    const NetTick start = NetNow();
    while (!condition() && NetNow() - start < kMost)
        TIMER_wait(1);
    return int(NetNow() - start);
}

bool waitForLobby()
{
    using namespace Comm;
    constexpr int kPlayers = 250, kLongestWay = 1000, kLongestTable = 300; // milliseconds
    constexpr int kPatience = 1000;                                        // ticks
    const Lab::LobbyService service;
    if (!fillRanking(service, kPlayers))
        return false;
    PRINT_selectdevices("none");
    CONFIG_load({"SAVE_FOLDER=" + service.folder().string(), "COMM_LOBBY_SERVER=127.0.0.1",
                 "COMM_LOBBY_PORT=" + std::to_string(service.port())});
    CommLobby& lobby = CommLobby::Get();
    lobby.Connect(kPatience);
    int way = millisecondsUntil([&] { return lobby.ConnectionPoll() != LobbyConnection::connecting; });
    lobby.Login("player-0", kPassword, kPatience);
    way += millisecondsUntil([&] { return lobby.LoginPoll() != LoginResult::pending; });
    lobby.SelectPersona("player-0", kPatience);
    way += millisecondsUntil([&] { return lobby.SelectPersonaPoll() != SelectPersonaResult::pending; });
    way += millisecondsUntil([&] { return !lobby.Rooms().empty(); });
    if (lobby.Rooms().empty() || !lobby.MoveToRoom(lobby.Rooms()[0]->name, {}, kPatience))
        return false;
    way += millisecondsUntil([&] { return lobby.MoveToRoomPoll() != MoveResult::pending; });
    LobbySnapshot& ranking = lobby.Snapshot(0);
    ranking.Request(RankingColumn::place, 0, kPlayers);
    const int table = millisecondsUntil([&] { return ranking.IsReady(); });
    std::printf("  the way to a room took %d ms, a table of %d players %d ms\n", way, ranking.Count(), table);
    return lobby.FindUser("player-0") == 0 && ranking.Count() == kPlayers && way <= kLongestWay &&
           table <= kLongestTable;
}

} // namespace

bool Lab::checkLobbyPlay(bool brief)
{
    static constexpr struct
    {
        const char* name;
        bool (*run)();
        bool isInBrief;
    } kMeetings[] = {
        {"a player doesn't wait long for the lobby", waitForLobby, false},

        {"both play the same match, and it counts although the lobby failed",
         [] { return playToTheEnd(false); }, true},
        {"it also counts if both leave the menus right after it", [] { return playToTheEnd(true); }, false},
        {"whoever is gone at half time loses, and can come back at once", killOneAtHalfTime, false},
        {"a cut line gives nobody points", cutTheLine, false}};
    bool good = true;
    for (const auto& meeting : kMeetings)
    {
        if (brief && !meeting.isInBrief)
            continue;
        // All of it happens in one process and its children; the other one has nothing to do.
        const Outcome outcome =
            runOnOwnNetwork(OwnNetwork::loopback, 2 * kMostSeconds,
                            [&](int machine) { return machine || meeting.run() ? 0 : 1; });
        const char* const result = outcome == Outcome::good  ? "good"
                                   : outcome == Outcome::bad ? "FAILS"
                                                             : "skipped";
        std::printf("%-70s %s\n", meeting.name, result);
        std::fflush(stdout);
        good = good && outcome != Outcome::bad;
    }
    return good;
}
