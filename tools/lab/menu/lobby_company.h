// A lobby full of talkative people, beside whom the online screens are walked and measured.
#pragma once

#include "lab/lobby/service.h"

namespace Lab
{

class LobbyCompany
{
public:
    // Starts the lobby and its people, who have a process of their own. Call it before this process has
    // started a thread.
    LobbyCompany(int people, int linesPerSecond);
    ~LobbyCompany();
    LobbyCompany(const LobbyCompany&) = delete;

    // Logs the game in, unless it is there. Returns false, with a message, if that fails.
    bool enter() const;
    static void leave(); // the game knows no lobby any more

private:
    LobbyService m_service;
    int m_people; // their process
};

// The company in which a session of the menus (menu_session.h) begins; none if it is null.
inline const LobbyCompany* gSessionCompany = nullptr;

} // namespace Lab
