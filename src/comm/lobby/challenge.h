// A challenge from another player in the lobby, from its arrival to the match or to its refusal.
#pragma once

#include "comm/lobby/match_options.h"

#include <cstdint>
#include <string>

namespace Comm
{

class CommLobby;

class CommLobbyChallenge
{
public:
    enum class State
    {
        none = 0,
        arrived = 1,
        seen = 2,      // by a first call of AcceptState()
        withdrawn = 3, // by the challenger
        accepted = 4,  // the lobby has yet to arrange the match
        matchArranged = 5,
        declined = 6,
        blocked = 7,
        timedOut = 8, // the lobby has arranged no match
        disconnected = 9
    };

    explicit CommLobbyChallenge(CommLobby& session) : m_session(session) {}

    State state() const { return m_state; }
    const std::string& Challenger() const { return m_challenger; }
    const LobbyMatchOptions& Options() const { return m_options; }

    // Each take needs its release. The last release answers a challenge that is still open with a refusal.
    int Take() { return ++m_references; }
    int Release();

    void Accept();
    void Decline();
    void Block();

    // To be called again and again. Returns the state before the call. When the match is arranged, the
    // options of the challenge are those of the game.
    State AcceptState();

private:
    friend class CommLobby;

    bool isOpen() const { return m_state == State::arrived || m_state == State::seen; }
    // A challenge that is over, and that nobody has taken, makes room for the next one.
    bool isHeld() const
    {
        return isOpen() || m_state == State::accepted || (m_state != State::none && m_references > 0);
    }
    void arrive(std::string_view challenger, const LobbyMatchOptions& options);
    void withdraw();
    void endSession(); // whoever asked for an answer is no longer there
    void answer(std::string_view text, State state);

    CommLobby& m_session;
    State m_state = State::none;
    int m_references = 0;
    std::uint32_t m_deadline = 0;
    std::string m_challenger;
    LobbyMatchOptions m_options;
};

} // namespace Comm
