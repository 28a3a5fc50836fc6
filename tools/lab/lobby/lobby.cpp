// lab lobby: the lobby's service and its clients.

#include "lab/lab.h"
#include "lab/lobby/check.h"
#include "lab/lobby/console.h"
#include "lab/lobby/crowd.h"
#include "lab/lobby/service.h"

#include <cstdio>

static int show(const Lab::Arguments& arguments)
{
    if (arguments.has("--check"))
        return Lab::runLobbyChecks(arguments.has("--brief")) ? 0 : 1;
    if (arguments.has("--polls"))
        return Lab::checkLobbyPasswords() && Lab::checkLobbyPolls(arguments.has("--brief")) ? 0 : 1;
    if (arguments.has("--play"))
        return Lab::checkLobbyPlay(arguments.has("--brief")) ? 0 : 1;
    if (arguments.has("--crowd"))
    {
        const int people = arguments.number("--crowd", 1);
        const Lab::LobbyService service({"--people", std::to_string(people + 100)});
        constexpr double kLinesEach = 0.4; // a second
        const Lab::CrowdResult result = Lab::runLobbyCrowd(
            {.people = people, .linesPerSecond = std::max(int(people * kLinesEach), 1)}, service);
        Lab::print(result);
        return result.complete ? 0 : 1;
    }
    if (arguments.words().size() == 1 && arguments.has("--name"))
        return Lab::visitLobby({.server = arguments.words()[0],
                                .name = arguments.value("--name"),
                                .acceptNewKey = arguments.has("--new-key")});
    std::printf("Name the lobby's machine and --name, or choose --crowd or --check\n");
    return Lab::kUsageError;
}

static const Lab::Subject kSubject(
    "lobby", "the lobby where players meet: a visit on the terminal, a crowd, checks of its service",
    {{"SERVER", "the machine on which the lobby runs, and its port if it isn't 10400: \"localhost:10400\""},
     {"--name NAME", "under which name to enter; lab asks for the password"},
     {"--new-key", "trusts the key that the lobby has now, as its owner has said"},
     {"--crowd COUNT", "starts a lobby, lets so many people chat in it for 30 seconds and measures it"},
     {"--check", "starts the real service and fails if it breaks a promise"},
     {"--polls",
      "fails if the game misunderstands any answer of a lobby, or gives it another one's password"},
     {"--play", "lets two games meet in the lobby and play, and fails if the ranking does not follow"},
     {"--brief", "with --check, --polls or --play: takes less time and judges none"}},
    show);
