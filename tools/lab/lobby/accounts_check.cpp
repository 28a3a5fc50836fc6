// Accounts that were confirmed outlive the death of the service, and its owner can change them while it runs.

#include "lab/lobby/bare_client.h"
#include "lab/lobby/check.h"
#include "lab/lobby/service.h"
#include "system/threads.h"

#include <mutex>
#include <random>

namespace
{

constexpr int kPlayers = 4; // at once
constexpr std::string_view kPassword = "correct horse";

std::string askStatus(Lab::BareClient& client, std::string_view command, const std::string& text)
{
    client.send(command, text);
    const auto answer = client.receive(command);
    return answer ? answer->status : "none";
}

std::string askWithPassword(Lab::BareClient& client, std::string_view command, const std::string& name,
                            std::string_view password)
{
    return askStatus(client, command, "NAME=" + name + "\nPASS=" + client.encipher(password) + "\n");
}

// Makes accounts until the service is gone, and adds the names of those that it has confirmed.
void makeAccounts(std::uint16_t port, const std::string& prefix, std::vector<std::string>& confirmed,
                  std::mutex& lock)
{
    Lab::BareClient client(port);
    if (!client.greet())
        return;
    for (int i = 0; client.isConnected(); ++i)
    {
        const std::string name = prefix + std::to_string(i);
        if (askWithPassword(client, "acct", name, kPassword) != "0000")
            return;
        const std::lock_guard guard(lock);
        confirmed.push_back(name);
    }
}

// Returns how many of the names can't log in.
int countMissing(std::uint16_t port, const std::vector<std::string>& names)
{
    std::atomic<std::size_t> next = 0;
    std::atomic<int> missing = 0;
    std::vector<std::jthread> players;
    for (int i = 0; i < kPlayers; ++i)
        players.emplace_back(
            [&]
            {
                for (std::size_t at = next++; at < names.size(); at = next++)
                {
                    Lab::BareClient client(port);
                    if (!client.greet() || askWithPassword(client, "auth", names[at], kPassword) != "0000")
                        ++missing;
                }
            });
    players.clear();
    return missing;
}

} // namespace

bool Lab::checkLobbyAccounts(bool brief)
{
    LobbyService service;
    std::vector<std::string> confirmed;
    std::mutex lock;
    const auto count = [&]
    {
        const std::lock_guard guard(lock);
        return confirmed.size();
    };
    std::minstd_rand random(1);
    const int deaths = brief ? 5 : 50;
    for (int death = 0; death < deaths; ++death)
    {
        const std::size_t before = count();
        std::vector<std::jthread> players;
        for (int i = 0; i < kPlayers; ++i)
            players.emplace_back(
                [&, i]
                {
                    makeAccounts(service.port(), "p" + std::to_string(death) + "-" + std::to_string(i) + "-",
                                 confirmed, lock);
                });
        // At some moment between two answers, or on the way to one.
        while (count() == before)
            THREAD_sleep(1);
        THREAD_sleep(int(random() % 50));
        service.kill();
        players.clear();
        service.start();
    }
    const int missing = countMissing(service.port(), confirmed);
    std::printf("  %d times killed, %zu accounts confirmed, %d missing\n", deaths, confirmed.size(), missing);
    return missing == 0;
}

bool Lab::checkLobbyOwner(bool)
{
    const std::string kBen = "--test"; // a name that is also one of the program's options
    LobbyService service;
    BareClient ann(service.port()), ben(service.port());
    if (!ann.enterLobby("ann") || !ben.enterLobby(kBen))
        return false;
    BareClient stranger(service.port());
    // Ben deletes a name under which he was reported.
    const bool asked = askStatus(ann, "rept", "PERS=" + kBen + "\n") == "0000" &&
                       askStatus(ben, "cper", "PERS=Troll\n") == "0000" &&
                       askStatus(ann, "rept", "PERS=Troll\n") == "0000" &&
                       askStatus(ben, "dper", "PERS=troll\n") == "0000" && stranger.greet() &&
                       askStatus(stranger, "lost", "NAME=ann\n") == "0000";
    const std::string requests = service.command({"requests"});
    const bool listed = requests.find(kBen + " was reported by ann, 2 times") != requests.npos &&
                        requests.find("ann has lost the password") != requests.npos;

    service.command({"ban", kBen});
    constexpr int kMostSeconds = 3;
    for (int i = 0; i < kMostSeconds * 100 && ben.isConnected(); ++i)
        THREAD_sleep(10);
    BareClient bensFriends(service.port());
    const std::string friendsLogIn = "USER=" + kBen + "/CSO\nLKEY=" + ben.buddyKey() + "\n";
    const bool banned = !ben.isConnected() && askWithPassword(stranger, "auth", kBen, kPassword) == "blak" &&
                        askStatus(bensFriends, "AUTH", friendsLogIn) == "auth";
    service.command({"unban", kBen});
    const bool allowed = askWithPassword(stranger, "auth", kBen, kPassword) == "0000";

    const std::string answer = service.command({"password", "ann"});
    const std::string password = answer.substr(answer.rfind(' ') + 1, answer.size() - answer.rfind(' ') - 2);
    BareClient again(service.port());
    const bool changed = again.greet() && askWithPassword(again, "auth", "ann", kPassword) == "pass" &&
                         askWithPassword(again, "auth", "ann", password) == "0000";
    const bool settled = service.command({"requests"}).find("Nobody") == 0;
    // The second log-in has ended the first session, which was told so.
    const auto farewell = ann.receive("auth");
    for (int i = 0; i < kMostSeconds * 100 && ann.isConnected(); ++i)
        THREAD_sleep(10);
    const bool endedFirst = farewell && farewell->status == "logn" && !ann.isConnected();
    const bool closed = service.end();
    if (asked && listed && banned && allowed && changed && settled && endedFirst && closed)
        return true;
    std::printf(
        "  requests made %d, listed %d, ban %d, unban %d, password %d, settled %d, first session ended %d, "
        "service closed %d\n",
        asked, listed, banned, allowed, changed, settled, endedFirst, closed);
    return false;
}
