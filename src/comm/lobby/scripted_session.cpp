#include "comm/lobby/scripted_session.h"

#include "comm/control.h"
#include "comm/linked_game.h"
#include "comm/lobby/opponent_search.h"
#include "comm/lobby/session.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/timer.h"

namespace Comm
{

namespace
{

constexpr int kPatience = 30 * TIMER_getfrequency(); // with each answer

class ScriptedSession
{
public:
    bool run();

private:
    bool connect();
    bool recoverAccount();
    bool logIn();
    void deletePersona();
    bool choosePersona();
    void showRanking();
    void showNews();
    void showRosters();
    bool enterRoom();
    bool challengeOther();
    bool acceptChallenge();
    void setUpLink();

    // Lets the session work. Returns false when the lobby is gone, or the player doesn't want to wait.
    bool wait(int ticks = 1)
    {
        TIMER_wait(ticks);
        m_lobby.Update();
        return m_lobby.ConnectionPoll() != LobbyConnection::none && !COMM_isWaitingEnded();
    }
    template<class Result>
    bool await(const char* what, Result (CommLobby::*poll)());
    void printPersonas() const;
    std::string findOther();

    CommLobby& m_lobby = CommLobby::Get();
    const bool m_isHost = VAR_getint("COMM_IS_HOST") != 0;
    const std::string m_account =
        m_isHost ? VAR_format("COMM_HOST_ACCOUNT") : VAR_format("COMM_CLIENT_ACCOUNT");
};

// Waits for any final answer and returns whether it is success. Others are printed with their number.
template<class Result>
bool ScriptedSession::await(const char* what, Result (CommLobby::*poll)())
{
    Result result = Result::pending;
    while ((result = (m_lobby.*poll)()) == Result::pending && wait())
    {
    }
    if (result != Result::done)
        PRINT_message("%s: result %d\n", what, int(result));
    return result == Result::done;
}

bool ScriptedSession::connect()
{
    m_lobby.Connect(kPatience);
    PRINT_message("============== Connect ==============\n");
    LobbyConnection connection = LobbyConnection::none;
    while ((connection = m_lobby.ConnectionPoll()) == LobbyConnection::connecting && !COMM_isWaitingEnded())
        TIMER_wait(1);
    if (connection != LobbyConnection::connected)
        PRINT_message("CommLobby::Connect: result %d %s\n", int(connection), m_lobby.DownText().c_str());
    PRINT_message("============== End Connect ==============\n");
    return connection == LobbyConnection::connected;
}

bool ScriptedSession::recoverAccount()
{
    const std::string account = VAR_format("COMM_LOST_ACCOUNT"), mail = VAR_format("COMM_LOST_EMAIL");
    if (account.empty() && mail.empty())
        return true;
    PRINT_message("============== Retrieve Account ==============\n");
    m_lobby.LostAccount(account, mail, 10 * kPatience);
    LostAccountResult result = LostAccountResult::none, shown = LostAccountResult::none;
    do
    {
        result = m_lobby.LostAccountPoll();
        if (result != std::exchange(shown, result))
            PRINT_message("State <%d> ", int(result));
    } while (result == LostAccountResult::pending && wait());
    PRINT_message("============== Retrieve Account End==============\n");
    return m_lobby.ConnectionPoll() == LobbyConnection::connected;
}

bool ScriptedSession::logIn()
{
    PRINT_message("============== Login ==============\n");
    const bool done = m_lobby.Login(m_account, VAR_format("COMM_PASSWORD"), kPatience) &&
                      await("CommLobby::Login", &CommLobby::LoginPoll);
    if (done)
        PRINT_message("GetLoginName:     '%s'\nGetAccountMail:   '%s'\nGetAccountBorn:   '%s'\n"
                      "GetAccountGender: '%s'\nGetAccountSpam:   '%s'\n",
                      m_lobby.LoginName().c_str(), m_lobby.AccountMail().c_str(),
                      m_lobby.AccountBorn().c_str(), m_lobby.AccountGender().c_str(),
                      m_lobby.AccountSpam().c_str());
    PRINT_message("============== End Login ==============\n");
    return done;
}

void ScriptedSession::printPersonas() const
{
    PRINT_message("============== Persona List ==============\n");
    for (const std::string& name : m_lobby.Personas())
        PRINT_message("%s\n", name.c_str());
}

void ScriptedSession::deletePersona()
{
    const std::string persona = VAR_format("COMM_DELETE_PERSONA");
    if (persona.empty())
        return;
    const std::size_t before = m_lobby.Personas().size();
    PRINT_message("============== Delete Persona ==============\n");
    if (m_lobby.DeletePersona(persona, kPatience))
        await("CommLobby::DeletePersona", &CommLobby::DeletePersonaPoll);
    PRINT_message("============== End Delete Persona ==============\n");
    printPersonas();
    PRINT_message("Original numPersona %zu, now %zu\n", before, m_lobby.Personas().size());
    PRINT_message("============== End Persona List ==============\n");
}

bool ScriptedSession::choosePersona()
{
    PRINT_message("============== Set Persona ==============\n");
    const bool done = m_lobby.SelectPersona(m_account, kPatience) &&
                      await("CommLobby::SelectPersona", &CommLobby::SelectPersonaPoll);
    PRINT_message("============== End Set Persona ==============\n");
    if (done)
    {
        printPersonas();
        PRINT_message("============== End Persona List ==============\n");
    }
    return done;
}

void ScriptedSession::showRanking()
{
    constexpr int kRows = 250;
    LobbySnapshot& ranking = m_lobby.Snapshot(0);
    PRINT_message("============== Get Ranking ==============\n");
    const std::uint32_t start = TIMER_getticks();
    if (ranking.Request(RankingColumn::place, 0, kRows))
        while (!ranking.IsReady() && int(TIMER_getticks() - start) < kPatience && wait())
        {
        }
    for (int i = 0; i < ranking.Count(); ++i)
        PRINT_message("NAME=%s\n", ranking.Entry(i)->persona.c_str());
    PRINT_message("\n============== End Get Ranking ==============\n");
}

void ScriptedSession::showNews()
{
    constexpr int kNewsPatience = 10 * TIMER_getfrequency();
    PRINT_message("============== News ==============\n");
    System::CommLobbyNews* const news = m_lobby.News(System::CommLobbyNews::Kind::news);
    if (news && news->Request(kNewsPatience))
        while (news->Poll() == NewsState::pending && wait())
        {
        }
    if (m_lobby.ConnectionPoll() == LobbyConnection::connected) // or else the news are gone, too
        PRINT_message("%s\n============== End News ==============\n", news->Text().c_str());
}

void ScriptedSession::showRosters()
{
    PRINT_message("============== Roster List ==============\n");
    if (m_lobby.RequestRosters(kPatience))
    {
        NewsState state = NewsState::pending;
        while ((state = m_lobby.RostersPoll()) == NewsState::pending && wait())
        {
        }
        if (state == NewsState::arrived)
        {
            const System::CommLobbyNews& rosters = *m_lobby.News(System::CommLobbyNews::Kind::rosters);
            PRINT_message("NAME=%s\nURL=%s", rosters.LineName(0).c_str(), rosters.LineUrl(0).c_str());
        }
    }
    PRINT_message("\n============== End Roster List ==============\n");
}

bool ScriptedSession::enterRoom()
{
    const int index = VAR_getint("COMM_LOBBY_ROOM");
    PRINT_message("roomList->GetRoomCount\n");
    const std::uint32_t start = TIMER_getticks();
    while (std::ssize(m_lobby.Rooms()) <= index && int(TIMER_getticks() - start) < kPatience && wait())
    {
    }
    const auto rooms = m_lobby.Rooms();
    const bool exists = std::ssize(rooms) > index;
    if (exists)
        PRINT_message("\nList of rooms\n");
    for (const LobbyRoom* room : rooms)
        PRINT_message("%s\n", room->name.c_str());
    PRINT_message("roomList->EnterRoom\n");
    if (!exists || !m_lobby.MoveToRoom(rooms[index]->name, {}, kPatience) ||
        !await("CommLobby::MoveToRoom", &CommLobby::MoveToRoomPoll))
        return false;
    PRINT_message("CommLobby::ENTER_STATE_ENTERED\n\nList of users\n");
    for (const LobbyUser* user : m_lobby.Users())
        m_lobby.FirewallLocate(user->name);
    PRINT_message("Challenges\n");
    return true;
}

std::string ScriptedSession::findOther()
{
    const auto users = m_lobby.Users();
    if (users.size() < 2)
        return {};
    return users[users[0]->flags & LobbyFlag::kOwn ? 1 : 0]->name;
}

bool ScriptedSession::challengeOther()
{
    while (findOther().empty())
        if (!wait())
            return false;
    if (!m_lobby.SendChallenge(findOther()))
        return false;
    ChallengeResult result = ChallengeResult::waiting;
    while (((result = m_lobby.GetChallengeState()) == ChallengeResult::waiting ||
            result == ChallengeResult::accepted) &&
           wait(5))
    {
    }
    PRINT_message("CommLobby::GetChallengeState: result %d\n", int(result));
    return result == ChallengeResult::matchArranged;
}

bool ScriptedSession::acceptChallenge()
{
    using State = CommLobbyChallenge::State;
    while (!m_lobby.HeldChallenge())
        if (!wait())
            return false;
    CommLobbyChallenge& challenge = *m_lobby.HeldChallenge();
    challenge.Take();
    challenge.Accept();
    State state = State::accepted;
    while ((state = challenge.AcceptState()) == State::accepted && wait())
    {
    }
    challenge.Release();
    PRINT_message("CommLobbyChallenge::AcceptState: result %d\n", int(state));
    return state == State::matchArranged;
}

// The other machine has to come so far, too.
void ScriptedSession::setUpLink()
{
    constexpr int kPause = 2 * TIMER_getfrequency();
    wait(kPause);
    COMM_control(COMM_MSG_SETCREATOR, nullptr, m_isHost);
    OpponentSearch search(m_lobby);
    while (!search.poll() && wait())
    {
    }
    wait(kPause);
}

bool ScriptedSession::run()
{
    PRINT_message("Account name: %s\n", m_account.c_str());
    PRINT_message(m_isHost ? "This is the host\n" : "This is the client\n");
    if (!connect() || !recoverAccount() || !logIn())
        return false;
    deletePersona();
    if (!choosePersona())
        return false;
    showRanking();
    showNews();
    PRINT_message("\n============== Buddy ==============\n\n============== End Buddy ==============\n");
    showRosters();
    PRINT_message("\n============== Report Abusive User ==============\n");
    m_lobby.ReportUser("vorndev00");
    PRINT_message("\n============== End Report Abusive User ==============\n");
    if (!enterRoom() || !(m_isHost ? acceptChallenge() : challengeOther()))
        return false;
    setUpLink();
    return m_lobby.ConnectionPoll() == LobbyConnection::connected;
}

} // namespace

} // namespace Comm

bool COMM_lobbyTestSession()
{
    const bool agreed = Comm::ScriptedSession().run();
    Comm::CommLobby::Get().Disconnect();
    return agreed;
}
