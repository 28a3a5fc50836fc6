#include "comm/lobby/challenge.h"

#include "comm/lobby/polls.h"
#include "system/print.h"
#include "system/settings.h"

namespace Comm
{

void CommLobbyChallenge::arrive(std::string_view challenger, const LobbyMatchOptions& options)
{
    constexpr std::size_t kNameLength = 31;
    m_challenger = challenger.substr(0, kNameLength);
    m_options = options;
    m_state = State::arrived;
}

// The challenger has thought better of it.
void CommLobbyChallenge::withdraw()
{
    if (m_state == State::accepted || m_state == State::matchArranged)
        m_session.withdrawMatch();
    m_state = State::withdrawn;
}

void CommLobbyChallenge::endSession()
{
    if (isOpen() || m_state == State::accepted)
        m_state = State::disconnected;
}

void CommLobbyChallenge::answer(std::string_view text, State state)
{
    if (isOpen())
        m_session.sendChallengeText(m_challenger, text);
    m_state = state;
}

int CommLobbyChallenge::Release()
{
    if (m_references == 0 || --m_references > 0)
        return m_references;
    if (isOpen())
        Block();
    else if (m_state == State::accepted)
        m_session.withdrawMatch();
    m_state = State::none;
    return 0;
}

void CommLobbyChallenge::Accept()
{
    if (!isOpen())
        return;
    constexpr int kPatience = 5 * TIMER_getfrequency();
    m_deadline = deadlineAfter(kPatience);
    answer("ACPT", State::accepted);
    m_session.offerMatch(m_challenger, false);
}

void CommLobbyChallenge::Decline()
{
    if (m_state == State::accepted) // and has thought better of it; the lobby may have arranged the match
    {
        m_session.withdrawMatch();
        m_session.callOffMatchWith(m_challenger);
    }
    answer("DECL", State::declined);
}

void CommLobbyChallenge::Block()
{
    answer("BLOC", State::blocked);
}

CommLobbyChallenge::State CommLobbyChallenge::AcceptState()
{
    const State before = m_state;
    if (m_state == State::arrived)
        m_state = State::seen;
    if (!m_session.checkConnection())
        return m_state = State::disconnected;
    if (m_state != State::accepted)
        return before;
    if (m_session.CheckForPlayMessage())
    {
        m_state = State::matchArranged;
        m_session.m_match.ranked = m_options.isRanked();
        m_options.applyToGame();
        PRINT_message("\n========== CommLobbyChallenge::AcceptState ===========\n");
        m_options.print();
        PRINT_message("\n========== CommLobbyChallenge::AcceptState End ===========\n");
    }
    else if (hasPassed(m_deadline))
    {
        m_session.withdrawMatch();
        m_state = State::timedOut;
    }
    return before;
}

} // namespace Comm
