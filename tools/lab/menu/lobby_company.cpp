#include "lab/menu/lobby_company.h"

#include "lab/link/machines.h"
#include "lab/lobby/crowd.h"
#include "shell/requests/handlers.h"
#include "system/periodic.h"
#include "system/settings.h"
#include "system/threads.h"

#include <csignal>
#include <sys/wait.h>

namespace Lab
{

LobbyCompany::LobbyCompany(int people, int linesPerSecond)
    : m_people(startProcess(
          [&]
          {
              constexpr int kSeconds = 3600; // or until this process ends
              const CrowdResult result = runLobbyCrowd({.people = people,
                                                        .seconds = kSeconds,
                                                        .linesPerSecond = linesPerSecond,
                                                        .movesPerSecond = 0},
                                                       m_service);
              std::printf("The lobby's people have gone: %s\n", result.problem.c_str());
              return 1;
          }))
{
}

LobbyCompany::~LobbyCompany()
{
    kill(m_people, SIGKILL);
    waitpid(m_people, nullptr, 0);
}

bool LobbyCompany::enter() const
{
    constexpr int kMostTries = 10'000; // about as many milliseconds
    VAR_setstring("COMM_LOBBY_SERVER", "127.0.0.1");
    VAR_setint("COMM_LOBBY_PORT", m_service.port());
    std::string reply;
    for (int i = 0; i < kMostTries; ++i)
    {
        SYNCTASK_run();
        reply = KIVINTEGRATION_getData("data_ol_login");
        if (reply.starts_with("loginState=2"))
            return true;
        if (reply.starts_with("loginState=0") || reply.starts_with("loginState=3"))
            KIVINTEGRATION_doCommand("game_ol_login", "name=Walker");
        THREAD_sleep(1);
    }
    std::printf("The game does not come into the lobby: %s\n", reply.c_str());
    return false;
}

void LobbyCompany::leave()
{
    KIVINTEGRATION_doCommand("Logoff_p84", "");
    VAR_setstring("COMM_LOBBY_SERVER", "");
}

} // namespace Lab
