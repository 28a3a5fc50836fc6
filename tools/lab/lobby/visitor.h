// A client of the lobby that logs in and enters a room by itself, for the console and the crowd of lab lobby.
#pragma once

#include "comm/service/lobby_api.h"

#include <functional>
#include <string>

namespace Lab
{

class Visitor
{
public:
    Visitor(std::string name, std::string password, ServerKeys& keys);

    // Starts anew. A new account gets a persona of the same name.
    void enter(const std::string& host, std::uint16_t port, bool withNewAccount);
    void update();
    // Asks to be let into a room; the log-in chooses one where people are.
    void move(const std::string& room);
    void say(const std::string& text, const std::string& onlyTo = {});

    bool isInRoom() const { return m_lobby.roomId() != 0; }
    // What has ended the attempt or refused the last wish: a LobbyError, or one of LobbyApi's reasons. 0 if
    // all is well.
    TagCode problem() const { return m_problem; }
    void clearProblem() { m_problem = 0; }

    const std::string& name() const { return m_name; }
    LobbyApi& lobby() { return m_lobby; }

private:
    // Asks, and goes on if the answer is good.
    void ask(TagCode command, std::string_view text, std::function<void()> next = {});
    std::string credentials() const;
    void makeAccount();
    void logIn();
    void choosePersona();

    std::string m_name, m_password;
    TagCode m_problem = 0;
    bool m_wantsRoom = false;
    bool m_wasTooLate = false; // others have taken the last place of a room
    LobbyApi m_lobby;
};

// The problem as a sentence.
std::string describeLobbyProblem(TagCode problem);

} // namespace Lab
