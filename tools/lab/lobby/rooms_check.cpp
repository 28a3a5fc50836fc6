// The lobby's rooms open and close as people come and go, and a lobby that takes nobody in says so.

#include "lab/lobby/bare_client.h"
#include "lab/lobby/check.h"
#include "lab/lobby/service.h"
#include "system/threads.h"

namespace
{

constexpr std::size_t kPlaces = 50, kCrowded = 40;

std::string ask(Lab::BareClient& client, std::string_view command, const std::string& text)
{
    client.send(command, text);
    const auto answer = client.receive(command);
    return answer ? answer->whole() : "nothing";
}

bool expect(const std::string& received, const std::string& wanted)
{
    if (received != wanted)
        std::printf("  should read\n%s\nbut reads\n%s\n", wanted.c_str(), received.c_str());
    return received == wanted;
}

} // namespace

bool Lab::checkLobbyRooms(bool)
{
    LobbyService service({"--people", std::to_string(kPlaces + 2)});
    BareClient watcher(service.port());
    bool good = watcher.enterLobby("watcher");
    watcher.receive("+rom");
    const auto nextRoom = [&]
    {
        const auto message = watcher.receive("+rom");
        return message ? message->text : "nothing";
    };

    std::vector<std::unique_ptr<BareClient>> crowd;
    for (std::size_t i = 0; i < kPlaces && good; ++i)
    {
        crowd.push_back(std::make_unique<BareClient>(service.port()));
        good = crowd.back()->enterLobby("player-" + std::to_string(i));
        ask(*crowd.back(), "move", "NAME=10_North\n");
        if (i + 1 == kCrowded)
            good = expect(nextRoom(), "I=2\nN=10_South\nH=\nF=\nT=0\nL=50\n") && good;
    }
    good = expect(ask(watcher, "move", "NAME=10_North\n"), "move full\n") && good;
    good = watcher.receive("+pop") && good; // how many people each room has

    // A place belongs to whoever logs in first, not to a greeting.
    BareClient last(service.port()), late(service.port());
    good = late.greet() && last.enterLobby("last") && good;
    good = expect(ask(late, "@dir", "LANG=en\n"),
                  "@dir 0000\nDOWN=\"This lobby is full. Please try again later.\"\n") &&
           good;
    good = expect(ask(late, "acct", "NAME=late\nPASS=correct horse\n"), "acct 0000\nNAME=late\n") && good;
    good = expect(ask(late, "auth", "NAME=late\nPASS=correct horse\n"), "auth full\n") && good;
    crowd.clear();
    good = expect(nextRoom(), "I=2\n") && good;

    std::jthread end([&] { service.end(); });
    while (watcher.isConnected())
        THREAD_sleep(1);
    BareClient tooLate(service.port());
    return expect(ask(tooLate, "@dir", "LANG=de\n"), "@dir 0000\nDOWN=\"Diese Lobby schlie%c3%9ft gerade. "
                                                     "Bitte versuch es sp%c3%a4ter noch einmal.\"\n") &&
           good;
}
