#include "comm/lobby/lobby_match.h"

#include "comm/control.h"
#include "comm/linked_game.h"
#include "comm/lobby/session.h"
#include "input/sides.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/periodic.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/timer.h"

namespace
{

using namespace Comm;

constexpr int kPatience = 30 * TIMER_getfrequency(); // with each answer of the lobby

struct LobbyGame
{
    std::string persona;
    bool begun = false, over = false;
    int machine = kHostId;             // this one; the link forgets it when it ends
    std::array<int, 2> teams = {0, 1}; // of machine 0 and 1; at first the host plays at home
    OnlineMatchRecord record;
    int steps = 0;
    std::uint32_t firstTick = 0;
};
std::optional<LobbyGame> s_game;

// ---- The record

OnlineMatchRecord::Side describeSide(int team)
{
    const MatchStatistics& statistics = match().statistics;
    const TeamStatistics& counts = statistics.teams[team];
    OnlineMatchRecord::Side side{.team = TEAMSHEET_get(team).teamId,
                                 .score = counts.goals,
                                 .shots = counts.shots,
                                 .passing = STATS_getPassCompletion(team),
                                 .corners = counts.corners,
                                 .offsides = counts.offsides,
                                 .possession = STATS_getPossessionPercent(team),
                                 .tackles = counts.tackles,
                                 .fouls = counts.fouls};
    for (const GoalEntry& goal :
         std::span(statistics.goals.entries).first(std::size_t(statistics.goals.count)))
        side.penaltyKicks += goal.team == team && goal.penalty && !goal.shootout;
    for (const BookingEntry& booking :
         std::span(statistics.bookings.entries).first(std::size_t(statistics.bookings.count)))
        if (booking.team == team)
            ++(booking.red ? side.redCards : side.yellowCards);
    return side;
}

// A machine that has left no longer plays for a side.
void noteTeams(LobbyGame& game)
{
    for (const int machine : {0, 1})
        if (const InputSide side = INPUTSYS_getcommonside(machine); side != InputSide::none)
            game.teams[machine] = int(side);
}

void fillRecord(LobbyGame& game)
{
    for (const int machine : {0, 1})
        game.record.sides[machine] = describeSide(game.teams[machine]);
    const MatchState& state = match().state;
    if (state.clock.kind == PeriodKind::goldenGoal && state.resultKind == ResultKind::leaderWins)
    {
        auto& [host, guest] = game.record.sides;
        host.goldenGoals = host.score > guest.score;
        guest.goldenGoals = guest.score > host.score;
    }
    game.record.skill = VAR_getint("OPTIONS/DIFFICULTY_LEVEL");
    const int ticks = int(TIMER_getticks() - game.firstTick);
    game.record.frameRate = ticks > 0 ? game.steps * TIMER_getfrequency() / ticks : 0;
    game.record.gameTime = STATS_getMatchClock().seconds;
    game.over = true;
}

// One of the two has gone before the match. The next linked match may be in the local network. The session
// tells the lobby as soon as the player is back there.
void forgetAbandonedGame()
{
    if (s_game && !s_game->begun && !COMM_get().isConnected())
        s_game.reset();
}

void beginGame()
{
    forgetAbandonedGame();
    if (!s_game || s_game->begun)
        return;
    s_game->begun = true;
    s_game->machine = COMM_get().id();
    s_game->firstTick = TIMER_getticks();
}

// Keeps the statistics up to date. The report uses those of the moment when the match ended for both, or when
// one player left.
void watchGame()
{
    if (!s_game || s_game->over)
        return;
    ++s_game->steps;
    noteTeams(*s_game);
    const std::optional<int> quitter = COMM_get().whoBrokeLink();
    if (!quitter && !(match().state.clock.flags & kClockResultFinal))
        return;
    fillRecord(*s_game);
    if (quitter)
        s_game->record.sides[*quitter].left = true;
}

void endGame()
{
    if (!s_game || !s_game->begun)
        return;
    if (!s_game->over)
    {
        fillRecord(*s_game);
        // If this player has quit, he has no side any more. If the machines got out of sync, nobody has won.
        for (const int machine : {0, 1})
            s_game->record.sides[machine].left = machine == s_game->machine || COMM_get().isOutOfSync();
    }
    if (s_game->teams[0] == s_game->teams[1]) // they have played together against the computer: no result
        return;
    CommLobby& lobby = CommLobby::Get();
    const int own = s_game->machine;
    lobby.SetMatchPlayed(s_game->record, lobby.Match().hosts ? own : 1 - own);
}

// ---- The way back to the lobby

// Logs in again, one step after the other.
class LobbyReturn
{
public:
    explicit LobbyReturn(std::string persona) : m_persona(std::move(persona)) {}

    // Returns whether there is more to do.
    bool update();
    bool needsSession() const { return m_step < Step::awaitRecord; }
    // Whether the lobby has confirmed the match.
    bool hasReported() const { return !needsSession() && m_asked && !m_lobby.HasReports(); }
    const LobbyStanding& standing() const { return m_standing; }

private:
    enum class Step
    {
        connect,
        logIn,
        choosePersona,
        readRecord,
        enterRoom,
        openRoom,    // if it has closed
        awaitRecord, // until the opponent has reported the match, too
        done
    };
    bool begin(); // the step's request
    template<class Result>
    void finish(Result result, const char* what, Step next, Step otherwise = Step::done);
    void readNewRecord();

    std::string m_persona;
    CommLobby& m_lobby = CommLobby::Get();
    Step m_step = Step::connect;
    bool m_asked = false;
    LobbyStanding m_standing;
};
std::optional<LobbyReturn> s_return;
bool s_hasBegunReturn = false; // until LOBBYMATCH_takeReturn() has told of it
std::optional<LobbyStanding> s_standing;

bool LobbyReturn::begin()
{
    switch (m_step)
    {
    case Step::connect:
        return m_lobby.Connect(kPatience);
    case Step::logIn:
        return m_lobby.LoginAgain(kPatience);
    case Step::choosePersona:
        return m_lobby.SelectPersona(m_persona, kPatience);
    case Step::readRecord:
        return m_lobby.SearchUser(m_persona, CommLobby::SearchKind::online, kPatience);
    case Step::enterRoom:
    {
        const CommLobby::EnteredRoom room = m_lobby.LastRoom();
        return m_lobby.MoveToRoom(room.name, room.password, kPatience);
    }
    case Step::openRoom:
    {
        // A players' room closes when the last one leaves it, for example because the two who were there play
        // each other. Whoever comes back first opens it again.
        const CommLobby::EnteredRoom room = m_lobby.LastRoom();
        return m_lobby.CreateRoom({.name = room.name, .password = room.password, .enterIfItExists = true},
                                  kPatience);
    }
    case Step::awaitRecord:
        m_lobby.SendGameStatsToServer();
        return true;
    case Step::done:
        break;
    }
    return false;
}

template<class Result>
void LobbyReturn::finish(Result result, const char* what, Step next, Step otherwise)
{
    if (result == Result::pending)
        return;
    if (result != Result::done)
        PRINT_message("LOBBYMATCH - %s ends with %d\n", what, int(result));
    m_step = result == Result::done ? next : otherwise;
    m_asked = false;
}

// The lobby tells everybody in the room of a new record, also the player himself. It may wait hours for the
// opponent's report; until it has decided, nothing is known.
void LobbyReturn::readNewRecord()
{
    if (m_lobby.ConnectionPoll() != LobbyConnection::connected)
        m_step = Step::done;
    if (m_lobby.TakeRefusal())
    {
        m_standing.isRefused = true;
        m_step = Step::done;
        return;
    }
    const int own = m_lobby.FindUser(m_persona);
    if (own < 0)
        return;
    LobbyUserRecord record{.name = m_persona, .persona = m_persona, .isOwn = true};
    record.readFigures(m_lobby.Users()[own]->statistics);
    const bool isDecided = m_standing.before ? record.figures != m_standing.before->figures
                                             : record.figure(LobbyFigure::matches) > 0;
    if (!isDecided)
        return;
    m_standing.after = record;
    m_step = Step::done;
}

bool LobbyReturn::update()
{
    if (!std::exchange(m_asked, true) && !begin())
        m_step = Step::done;
    switch (m_step)
    {
    case Step::connect:
        if (const LobbyConnection connection = m_lobby.ConnectionPoll();
            connection != LobbyConnection::connecting)
        {
            m_step = connection == LobbyConnection::connected ? Step::logIn : Step::done;
            m_asked = false;
        }
        break;
    case Step::logIn:
        finish(m_lobby.LoginPoll(), "the log-in after a match", Step::choosePersona);
        break;
    case Step::choosePersona:
        finish(m_lobby.SelectPersonaPoll(), "the choice of a persona", Step::readRecord);
        break;
    case Step::readRecord:
        finish(m_lobby.SearchUserPoll(), "the look at one's own record", Step::enterRoom);
        m_standing.before = m_lobby.FoundUser();
        break;
    case Step::enterRoom:
        finish(m_lobby.MoveToRoomPoll(), "the way back to the room", Step::awaitRecord, Step::openRoom);
        break;
    case Step::openRoom:
        finish(m_lobby.CreateRoomPoll(), "the way to open the room again", Step::awaitRecord);
        break;
    case Step::awaitRecord:
        readNewRecord();
        break;
    case Step::done:
        break;
    }
    return m_step != Step::done;
}

void updateReturn()
{
    if (!s_return || s_return->update())
        return;
    s_standing = s_return->standing();
    s_return.reset();
    SYNCTASK_remove(updateReturn);
    CommLobby::Get().SendGameStatsToServer(); // if it hasn't come so far
    if (s_standing->after)
        PRINT_message(
            "LOBBYMATCH - place %d, %d points, %d matches\n", s_standing->after->figure(LobbyFigure::place),
            s_standing->after->figure(LobbyFigure::points), s_standing->after->figure(LobbyFigure::matches));
}

void beginReturn(const std::string& persona)
{
    COMM_endLinkedGame();
    COMM_control(COMM_MSG_STOP);
    s_return.emplace(persona);
    s_hasBegunReturn = true;
    s_game.reset();
    SYNCTASK_add(updateReturn, 1, 0);
}

void returnToLobby()
{
    if (s_game && s_game->begun)
        beginReturn(s_game->persona);
}

// Whoever closes the window, over the result for example, still has a match to report, or that an arranged
// one has never begun. A lobby that doesn't answer only holds him up for a moment.
void reportBeforeEnd()
{
    // Closing the window over a result comes here twice: at the end of the match and at that of the menus.
    static bool s_hasTried = false;
    if (std::exchange(s_hasTried, true))
        return;
    constexpr int kLongestWait = 5 * TIMER_getfrequency();
    const std::uint32_t began = TIMER_getticks();
    const CommLobby& lobby = CommLobby::Get();
    // After a match, the player may have left the lobby before the session was back there.
    if (lobby.Match().awaitsReport || (!s_return && lobby.HasReports()))
        beginReturn(lobby.Match().self());
    else
        returnToLobby();
    while (s_return && !s_return->hasReported() && int(TIMER_getticks() - began) < kLongestWait)
        TIMER_wait(1);
    SYNCTASK_remove(updateReturn);
    s_return.reset();
}

// The window may also be closed in the menus, while the session is still on its way back.
void reportBeforeMenusEnd()
{
    if (FE_quitRequested)
        reportBeforeEnd();
}

// Without menus, the program may end with the match.
void returnAtOnce()
{
    if (FE_quitRequested)
        return reportBeforeEnd();
    if (!VAR_getint("SKIP_FE"))
        return;
    constexpr int kLongestWait = 20 * TIMER_getfrequency();
    const std::uint32_t began = TIMER_getticks();
    returnToLobby();
    while (s_return && !COMM_isWaitingEnded() && int(TIMER_getticks() - began) < kLongestWait)
        TIMER_wait(1);
}

const ShellStep kForget(FrontEndStep::network, "lobby match", forgetAbandonedGame);
const ShellStep kBegin(MatchStart::controllers, "lobby match", beginGame);
const ShellStep kWatch(MatchStep::link, "lobby match", watchGame);
const ShellStep kEnd(MatchEnd::poses, "lobby match", endGame);
const ShellStep kReturnAtOnce(MatchEnd::menus, "lobby match", returnAtOnce);
const ShellStep kReturn(FrontEndEntry::results, "lobby match", returnToLobby);
const ShellStep kReportAtEnd(FrontEndExit::menus, "lobby match", reportBeforeMenusEnd);

} // namespace

void LOBBYMATCH_begin()
{
    const CommLobby& lobby = CommLobby::Get();
    s_game.emplace();
    s_game->persona = lobby.Match().self();
    s_standing.reset();
    s_hasBegunReturn = false;
    COMM_get().forgetBrokenLink();
}

bool LOBBYMATCH_isRanked()
{
    return s_game && CommLobby::Get().Match().ranked;
}

bool LOBBYMATCH_isReporting()
{
    return s_return && s_return->needsSession();
}

bool LOBBYMATCH_takeReturn()
{
    return std::exchange(s_hasBegunReturn, false);
}

std::optional<LobbyStanding> LOBBYMATCH_takeStanding()
{
    return std::exchange(s_standing, std::nullopt);
}
