// Every poll of a session in the lobby, with every answer that a service can give to it, or none.

#include "comm/lobby/connection_check.h"
#include "comm/lobby/session.h"
#include "comm/service/tag_field.h"
#include "file/config.h"
#include "lab/lobby/check.h"
#include "lab/lobby/puppet.h"
#include "system/timer.h"

#include <limits>
#include <malloc.h>

namespace
{

using namespace Comm;
using Lab::Puppet;
using Manner = Puppet::Manner;
using Kind = System::CommLobbyNews::Kind;

constexpr int kPatience = 1000; // ticks

struct Situation
{
    std::string_view status; // with which the puppet answers
    int result;
};

struct Row
{
    const char* name;
    TagCode command;
    LobbyState before, waits, succeeded, failed;
    bool (*ask)(CommLobby& lobby, int timeOut);
    int (*poll)(CommLobby& lobby);
    int done, timedOut, disconnected;
    int other; // for a status that nobody knows
    std::vector<Situation> failures;
    std::string_view success = {}; // its status, if it has one
};

template<auto poll>
int number(CommLobby& lobby)
{
    return int((lobby.*poll)());
}

const LobbyAccount kAccount{.name = "ann", .password = "correct horse"};

const std::vector<Row> kRows = {
    {"new account",
     LobbyCommand::kCreateAccount,
     LobbyState::connected,
     LobbyState::accountSent,
     LobbyState::connected,
     LobbyState::connected,
     [](CommLobby& lobby, int time) { return lobby.CreateAccount(kAccount, time); },
     number<&CommLobby::AccountPoll>,
     2,
     3,
     14,
     4,
     {{"dupl", 7},
      {"elen", 10},
      {"filt", 5},
      {"name", 5},
      {"inam", 6},
      {"inps", 9},
      {"neml", 11},
      {"pass", 8},
      {"pmal", 12},
      {"tooy", 13}}},
    {"changed account",
     LobbyCommand::kChangeAccount,
     LobbyState::loggedIn,
     LobbyState::accountSent,
     LobbyState::connected,
     LobbyState::connected,
     [](CommLobby& lobby, int time) { return lobby.ChangeAccount(kAccount, time); },
     number<&CommLobby::AccountPoll>,
     2,
     3,
     14,
     4,
     {{"pass", 8}}},
    {"log-in",
     LobbyCommand::kLogIn,
     LobbyState::connected,
     LobbyState::loginSent,
     LobbyState::loggedIn,
     LobbyState::connected,
     [](CommLobby& lobby, int time) { return lobby.Login("ann", "correct horse", time); },
     number<&CommLobby::LoginPoll>,
     10,
     8,
     9,
     7,
     {{"pass", 2}, {"imst", 3}, {"logn", 4}, {"lock", 5}, {"blak", 6}}},
    {"choice of a persona",
     LobbyCommand::kSelectPersona,
     LobbyState::loggedIn,
     LobbyState::selectSent,
     LobbyState::idle,
     LobbyState::loggedIn,
     [](CommLobby& lobby, int time) { return lobby.SelectPersona("ann", time); },
     number<&CommLobby::SelectPersonaPoll>,
     2,
     7,
     3,
     6,
     {{"lock", 4}, {"logn", 5}, {"cdev", 8}}},
    {"new persona",
     LobbyCommand::kCreatePersona,
     LobbyState::loggedIn,
     LobbyState::createSent,
     LobbyState::loggedIn,
     LobbyState::loggedIn,
     [](CommLobby& lobby, int time) { return lobby.CreatePersona("new", time); },
     number<&CommLobby::CreatePersonaPoll>,
     2,
     10,
     3,
     9,
     {{"maxp", 4}, {"dupl", 5}, {"filt", 6}, {"inam", 7}, {"iper", 8}}},
    {"removed persona",
     LobbyCommand::kDeletePersona,
     LobbyState::loggedIn,
     LobbyState::deleteSent,
     LobbyState::loggedIn,
     LobbyState::loggedIn,
     [](CommLobby& lobby, int time) { return lobby.DeletePersona("annie", time); },
     number<&CommLobby::DeletePersonaPoll>,
     2,
     5,
     3,
     4,
     {}},
    {"lost account",
     LobbyCommand::kLostAccount,
     LobbyState::connected,
     LobbyState::connected,
     LobbyState::connected,
     LobbyState::connected,
     [](CommLobby& lobby, int time) { return lobby.LostAccount("ann", "", time); },
     number<&CommLobby::LostAccountPoll>,
     7,
     6,
     0,
     5,
     {{"imst", 4}, {"uusr", 4}, {"mail", 2}, {"neml", 3}}},
    {"new room",
     LobbyCommand::kCreateRoom,
     LobbyState::idle,
     LobbyState::roomSent,
     LobbyState::idle,
     LobbyState::idle,
     [](CommLobby& lobby, int time) { return lobby.CreateRoom({.name = "51_own"}, time); },
     number<&CommLobby::CreateRoomPoll>,
     2,
     7,
     8,
     3,
     {{"dupl", 6}, {"full", 5}, {"filt", 4}}},
    {"another room",
     LobbyCommand::kMove,
     LobbyState::idle,
     LobbyState::moveSent,
     LobbyState::idle,
     LobbyState::idle,
     [](CommLobby& lobby, int time) { return lobby.MoveToRoom("10_North", "", time); },
     number<&CommLobby::MoveToRoomPoll>,
     2,
     5,
     6,
     4,
     {{"pass", 3}, {"full", 7}}},
    {"search among those present",
     LobbyCommand::kFindOnline,
     LobbyState::idle,
     LobbyState::searchingUser,
     LobbyState::idle,
     LobbyState::idle,
     [](CommLobby& lobby, int time) { return lobby.SearchUser("bob", CommLobby::SearchKind::online, time); },
     number<&CommLobby::SearchUserPoll>,
     2,
     5,
     6,
     4,
     {{"imst", 3}, {"uusr", 3}, {"iper", 3}}},
    {"search among all",
     LobbyCommand::kFindUser,
     LobbyState::idle,
     LobbyState::searchingUser,
     LobbyState::idle,
     LobbyState::idle,
     [](CommLobby& lobby, int time) { return lobby.SearchUser("bob", CommLobby::SearchKind::known, time); },
     number<&CommLobby::SearchUserPoll>,
     2,
     5,
     6,
     4,
     {{"imst", 3}}},
    {"list of rosters",
     LobbyCommand::kNews,
     LobbyState::idle,
     LobbyState::newsSent,
     LobbyState::idle,
     LobbyState::idle,
     [](CommLobby& lobby, int time) { return lobby.RequestRosters(time); },
     number<&CommLobby::RostersPoll>,
     2,
     3,
     5,
     4,
     {{"new1", 4}},
     "new2"},
    {"news",
     LobbyCommand::kNews,
     LobbyState::idle,
     LobbyState::idle,
     LobbyState::idle,
     LobbyState::idle,
     [](CommLobby& lobby, int time) { return lobby.News(Kind::news)->Request(time); },
     [](CommLobby& lobby)
     {
         // The news can only be asked while the session lasts: its end destroys their object.
         const bool lives = lobby.ConnectionPoll() == LobbyConnection::connected;
         return lives ? int(lobby.News(Kind::news)->Poll()) : int(NewsState::disconnected);
     },
     2,
     3,
     5,
     4,
     {{"new2", 4}},
     "new1"},
};

TagCode codeOf(std::string_view text)
{
    TagCode code = 0;
    for (const char c : text)
        code = code << 8 | std::uint8_t(c);
    return code;
}

class PollsCheck
{
public:
    explicit PollsCheck(const Puppet& puppet) : m_puppet(puppet) {}

    bool run(bool brief);

private:
    bool expect(const char* where, int is, int wanted)
    {
        if (is != wanted)
            std::printf("  %s: %d, and not %d\n", where, is, wanted);
        m_good = m_good && is == wanted;
        return is == wanted;
    }

    // Lets the session work until the condition holds, for five seconds at most.
    template<class Condition>
    bool updateUntil(Condition condition)
    {
        for (int i = 0; i < 5000; ++i)
        {
            m_lobby.Update();
            if (condition())
                return true;
            THREAD_sleep(1);
        }
        return false;
    }

    int finalResult(const Row& row)
    {
        int result = 1;
        updateUntil([&] { return (result = row.poll(m_lobby)) != 1; });
        return result;
    }

    // Starts a new session and brings it so far: connected, loggedIn or idle.
    bool reach(LobbyState state)
    {
        m_puppet.whenAsked(0, Manner::answer);
        m_lobby.Connect(kPatience);
        updateUntil([&] { return m_lobby.ConnectionPoll() != LobbyConnection::connecting; });
        if (state != LobbyState::connected && m_lobby.Login("ann", "correct horse", kPatience))
            updateUntil([&] { return m_lobby.LoginPoll() != LoginResult::pending; });
        if (state == LobbyState::idle && m_lobby.SelectPersona("ann", kPatience))
            updateUntil([&] { return m_lobby.SelectPersonaPoll() != SelectPersonaResult::pending; });
        return expect("a session begins in state", int(m_lobby.state()), int(state));
    }

    void tryRow(const Row& row, const char* situation, Manner manner, std::string_view status, int result,
                LobbyState after);
    void tryRow(const Row& row);
    void leaveBehind(const Row& row);
    // Waits until the puppet has heard the command with these lines in its text.
    void expectHeard(TagCode command, std::string_view lines)
    {
        std::string heard;
        if (updateUntil([&] { return (heard = m_puppet.heard(command)).find(lines) != heard.npos; }))
            return;
        std::printf("  \"%s\" lacks\n%s\nand says\n%s\n", tagCodeText(command).c_str(),
                    std::string(lines).c_str(), heard.c_str());
        m_good = false;
    }
    void tryConnection();
    void tryTexts();
    void tryReport();
    void tryOwnChallenge();
    void tryHeldChallenge();
    void tryQuickMatch();
    void tryNoMatch();
    void tryLines();
    void tryRanking();
    void countMemory();

    void enterRoomWithBob()
    {
        reach(LobbyState::idle);
        m_puppet.say(LobbyEvent::kUser, "I=2\nN=bob\nA=127.0.0.2\nT=2\n");
        updateUntil([&] { return m_lobby.FindUser("BOB") >= 0; });
    }
    void bobSays(std::string_view text)
    {
        std::array<char, 1000> line{};
        TagFieldPutString(line, "N", "bob");
        TagFieldPutString(line, "T", text);
        TagFieldPutFlags(line, "F", LobbyFlag::kPrivate | LobbyFlag::kChallenge);
        m_puppet.say(LobbyEvent::kMessage, line.data());
    }
    void arrangeMatch(std::string_view host)
    {
        const std::string guest = host == "ann" ? "bob" : "ann";
        m_puppet.say(LobbyEvent::kMatch, "SELF=ann\nHOST=" + std::string(host) + "\nOPPO=" + guest +
                                             "\nADDR=127.0.0.2\nWHEN=\"2026.1.2 3:04:05\"\nAUTH=key\n");
    }

    const Puppet& m_puppet;
    CommLobby& m_lobby = CommLobby::Get();
    bool m_good = true;
};

void PollsCheck::tryRow(const Row& row, const char* situation, Manner manner, std::string_view status,
                        int result, LobbyState after)
{
    constexpr int kShortTime = 5; // ticks
    const bool answers = manner == Manner::answer || manner == Manner::hangUp;
    reach(row.before);
    m_puppet.whenAsked(row.command, manner, codeOf(status));
    const std::string where = std::string(row.name) + ", " + situation + " " + std::string(status);
    expect((where + ": is sent").c_str(), row.ask(m_lobby, answers ? kPatience : kShortTime), true);
    expect((where + ": waits in state").c_str(), int(m_lobby.state()), int(row.waits));
    expect((where + ": first result").c_str(), row.poll(m_lobby), 1);
    expect((where + ": result").c_str(), finalResult(row), result);
    expect((where + ": state").c_str(), int(m_lobby.state()), int(after));
}

void PollsCheck::tryRow(const Row& row)
{
    tryRow(row, "success", Manner::answer, row.success, row.done, row.succeeded);
    for (const Situation& failure : row.failures)
        tryRow(row, "status", Manner::answer, failure.status, failure.result, row.failed);
    tryRow(row, "status", Manner::answer, "what", row.other, row.failed);
    tryRow(row, "another request's reply", Manner::answerAnother, "", row.timedOut, row.failed);
    tryRow(row, "silence", Manner::silence, "", row.timedOut, row.failed);
    tryRow(row, "hang-up", Manner::hangUp, "", row.disconnected, LobbyState::offline);
}

// Nobody asks what has become of a request.
void PollsCheck::leaveBehind(const Row& row)
{
    for (const Manner manner : {Manner::answer, Manner::silence})
    {
        constexpr int kShortTime = 50; // ticks
        reach(LobbyState::idle);
        m_puppet.whenAsked(row.command, manner, codeOf(row.success));
        row.ask(m_lobby, manner == Manner::answer ? kPatience : kShortTime);
        const std::string where = std::string(row.name) + ", left behind: the next request is sent";
        expect(where.c_str(), updateUntil([&] { return m_lobby.StartQuickMatch(); }), true);
    }
}

void PollsCheck::tryConnection()
{
    constexpr int kShortTime = 20;
    const auto connect =
        [&](const char* where, TagCode command, Manner manner, std::string_view text, int result)
    {
        m_puppet.whenAsked(command, manner, 0, text);
        m_lobby.Connect(manner == Manner::answer || manner == Manner::hangUp ? kPatience : kShortTime);
        int is = 0;
        expect("a connection begins with", int(m_lobby.ConnectionPoll()), 1);
        updateUntil([&] { return (is = int(m_lobby.ConnectionPoll())) != 1; });
        expect(where, is, result);
    };
    expect("without a connection", int(m_lobby.ConnectionPoll()), 0);
    connect("a closed lobby", LobbyCommand::kDirectory, Manner::answer, "DOWN=\"Back at eight\"\n", 2);
    expect("its words are kept", m_lobby.DownText() == "Back at eight", true);
    connect("a lobby that hangs up", LobbyCommand::kSessionKey, Manner::hangUp, "", 2);
    connect("a silent lobby", LobbyCommand::kSessionKey, Manner::silence, "", 3);
    connect("an open lobby", 0, Manner::answer, "", 4);

    bool isLost = false;
    m_lobby.onLost = [&] { isLost = true; };
    reach(LobbyState::idle);
    m_puppet.whenAsked(LobbyCommand::kPeek, Manner::hangUp);
    m_lobby.PeekRoom("10_North");
    expect("a lost lobby is noticed without a question", updateUntil([&] { return isLost; }), true);
    m_lobby.onLost = {};
}

void PollsCheck::tryOwnChallenge()
{
    const auto challenge = [&](const char* where, std::string_view answer, int result, LobbyState after)
    {
        enterRoomWithBob();
        expect(where, m_lobby.SendChallenge("bob"), true);
        expect(where, int(m_lobby.GetChallengeState()), 1);
        bobSays(answer);
        int is = 1;
        updateUntil([&] { return (is = int(m_lobby.GetChallengeState())) != 1; });
        expect(where, is, result);
        expect(where, int(m_lobby.state()), int(after));
    };
    challenge("a challenge that is declined", "DECL", 2, LobbyState::idle);
    challenge("a challenge that is blocked", "BLOC", 3, LobbyState::idle);
    challenge("a challenge that is accepted", "ACPT", 4, LobbyState::challengeAccepted);
    arrangeMatch("ann");
    expect("its match",
           updateUntil([&] { return m_lobby.GetChallengeState() == ChallengeResult::matchArranged; }), true);
    expect("its state", int(m_lobby.state()), 16);
    expect("its host", m_lobby.Match().hosts && m_lobby.Match().opponent() == "bob", true);
    m_lobby.CancelChallenge();
    expect("a challenge that is taken back", int(m_lobby.state()), 9);

    // One of the two thinks better of it when the other one has just agreed.
    challenge("a challenge that is accepted", "ACPT", 4, LobbyState::challengeAccepted);
    m_lobby.RevokeChallenge();
    expectHeard(LobbyCommand::kSay, "PRIV=bob\nTEXT=GONE\n");
    challenge("a challenge that is accepted", "ACPT", 4, LobbyState::challengeAccepted);
    bobSays("GONE");
    expect("an opponent who has accepted too early",
           updateUntil([&] { return m_lobby.GetChallengeState() == ChallengeResult::declined; }), true);

    enterRoomWithBob();
    m_lobby.SendChallenge("bob");
    m_puppet.whenAsked(LobbyCommand::kPeek, Manner::hangUp);
    m_lobby.PeekRoom("10_North");
    int is = 1;
    updateUntil([&] { return (is = int(m_lobby.GetChallengeState())) != 1; });
    expect("a challenge without a lobby", is, 6);
}

void PollsCheck::tryHeldChallenge()
{
    using State = CommLobbyChallenge::State;
    constexpr std::string_view kText =
        "CHAL RANKED=1\nHALF_LENGTH=999\nDIFFICULTY_LEVEL=2\nGAME_SPEED=1\nINJURIES=1\n"
        "BOOKINGS=1\nFATIGUE=1\nOFFSIDE=0\n";
    const auto receive = [&]() -> CommLobbyChallenge&
    {
        enterRoomWithBob();
        bobSays(kText);
        expect("a challenge arrives", updateUntil([&] { return m_lobby.HeldChallenge(); }), true);
        CommLobbyChallenge& held = *m_lobby.HeldChallenge();
        held.Take();
        expect("a new challenge", int(held.AcceptState()), 1);
        expect("a challenge that was seen", int(held.AcceptState()), 2);
        return held;
    };
    const auto becomes = [&](CommLobbyChallenge& held, State state)
    {
        updateUntil([&] { return held.AcceptState() == state; });
        expect("a held challenge", int(held.AcceptState()), int(state));
        held.Release();
        expect("a challenge that was released", m_lobby.HeldChallenge() != nullptr, false);
    };
    expect("a value beyond its range", receive().Options().values[1], 45);
    bobSays("CNCL");
    becomes(*m_lobby.HeldChallenge(), State::withdrawn);

    CommLobbyChallenge& declined = receive();
    declined.Decline();
    becomes(declined, State::declined);
    CommLobbyChallenge& blocked = receive();
    blocked.Block();
    becomes(blocked, State::blocked);

    CommLobbyChallenge& takenBack = receive();
    takenBack.Accept();
    bobSays("GONE");
    becomes(takenBack, State::withdrawn);
    CommLobbyChallenge& regretted = receive();
    regretted.Accept();
    regretted.Decline();
    becomes(regretted, State::declined);
    expectHeard(LobbyCommand::kSay, "PRIV=bob\nTEXT=GONE\n");

    CommLobbyChallenge& accepted = receive();
    accepted.Accept();
    expect("an accepted challenge", int(accepted.AcceptState()), 4);
    arrangeMatch("bob");
    becomes(accepted, State::matchArranged);
    expect("its options are the game's", VAR_getint("OPTIONS/HALF_LENGTH"), 45);
    expect("its match is ranked", m_lobby.Match().ranked && !m_lobby.Match().hosts, true);
    expect("the opponent's address", int(m_lobby.FirewallLocate("bob")), 0x7F000002);

    CommLobbyChallenge& forgotten = receive();
    forgotten.Accept();
    const std::uint32_t start = TIMER_getticks();
    while (TIMER_getticks() - start < 5u * TIMER_getfrequency())
        updateUntil([] { return true; });
    becomes(forgotten, State::timedOut);

    CommLobbyChallenge& cut = receive();
    m_lobby.Disconnect();
    becomes(cut, State::disconnected);
    enterRoomWithBob();
    bobSays(kText);
    updateUntil([&] { return m_lobby.HeldChallenge(); });
    m_lobby.Disconnect();
    expect("a challenge of an earlier session", m_lobby.HeldChallenge() != nullptr, false);

    enterRoomWithBob();
    bobSays(kText.substr(0, kText.size() - 4));
    m_puppet.say(LobbyEvent::kUser, "I=2\nT=1\n"); // he leaves
    bobSays(kText);
    bobSays("end");
    updateUntil([&] { return m_lobby.FindUser("bob") < 0; });
    THREAD_sleep(20);
    m_lobby.Update();
    expect("a challenge that was cut, or from nobody in the room", m_lobby.HeldChallenge() != nullptr, false);
}

void PollsCheck::tryQuickMatch()
{
    expect("no search", int(m_lobby.GetQuickMatchState()), 0);
    VAR_setint("OPTIONS/RANKED", 0);
    reach(LobbyState::idle);
    expect("a search", m_lobby.StartQuickMatch(), true);
    expect("a search", int(m_lobby.GetQuickMatchState()), 1);
    expect("a search's state", int(m_lobby.state()), 18);
    arrangeMatch("ann");
    expect("a match", updateUntil([&] { return int(m_lobby.GetQuickMatchState()) == 2; }), true);
    expect("it counts for the ranking", m_lobby.Match().ranked, true);
    expect("its state", int(m_lobby.state()), 9);
}

// Matches that are arranged and not played: the lobby is told, or else the opponent could report a victory.
void PollsCheck::tryNoMatch()
{
    const auto expectRefused = [&](const char* where)
    {
        expectHeard(LobbyCommand::kRank, "AUTH=key\nDISC=0\nCHEAT=0\nRANKED=0\n");
        expect(where, updateUntil([&] { return !m_lobby.HasReports(); }), true);
    };
    const auto findMatch = [&]
    {
        reach(LobbyState::idle);
        m_lobby.StartQuickMatch();
        arrangeMatch("bob");
        updateUntil([&] { return m_lobby.GetQuickMatchState() == QuickMatchResult::matchArranged; });
    };
    findMatch();
    m_lobby.LeaveMatchOffer();
    expectRefused("a match to which there is no way");
    findMatch();
    m_lobby.Disconnect(); // for the match, which ends before it has begun
    reach(LobbyState::idle);
    expectRefused("a match that was abandoned");
    reach(LobbyState::idle);
    m_lobby.StartQuickMatch();
    m_lobby.CancelQuickMatch();
    arrangeMatch("bob");
    expectRefused("a match that comes too late");
    reach(LobbyState::connected);
    arrangeMatch("bob");
    THREAD_sleep(20);
    m_lobby.Update();
    expect("a match that comes before the log-in is reported", m_lobby.HasReports(), false);
}

void PollsCheck::tryLines()
{
    constexpr int kKept = 50;
    reach(LobbyState::idle);
    for (int i = 0; i <= kKept; ++i)
        m_puppet.say(LobbyEvent::kMessage, "N=bob\nT=line" + std::to_string(i) + "\nF=\n");
    THREAD_sleep(20);
    m_lobby.Update(); // all in one pass
    int lines = 0;
    std::string first;
    while (const auto line = m_lobby.TakeMessage())
        if (lines++ == 0)
            first = line->text;
    expect("lines that are kept", lines, kKept);
    expect("the oldest goes first", first == "line1", true);
}

// What the lobby learns about the game, and the game about the lobby.
void PollsCheck::tryTexts()
{
    VAR_setstring("OPTIONS/TEXT_LANGUAGE", "ger");
    reach(LobbyState::connected);
    m_puppet.whenAsked(LobbyCommand::kLogIn, Manner::answer, 0, "PERSONAS=ann\n");
    m_lobby.Login("ann", "correct horse", kPatience);
    expectHeard(LobbyCommand::kLogIn, "FROM=de\nLANG=de\n");
    expectHeard(LobbyCommand::kLogIn, "HWFLAG=65572\nHWMASK=65572\n");
    const std::string logIn = m_puppet.heard(LobbyCommand::kLogIn);
    expect("the password is enciphered", TagFieldGetString(TagFieldFind(logIn, "PASS"), 64).starts_with('~'),
           true);
    updateUntil([&] { return m_lobby.LoginPoll() != LoginResult::pending; });

    m_puppet.whenAsked(LobbyCommand::kNews, Manner::answer, LobbyError::newsOfKind(3),
                       "COMM_PEER_INIT_CONNECT_TIMEOUT=700\n");
    m_lobby.News(Kind::settings)->Request(kPatience);
    updateUntil([&] { return m_lobby.News(Kind::settings)->Poll() == NewsState::arrived; });
    ConnectionCheck& check = ConnectionCheck::get();
    check.readSettings(m_lobby);
    expect("the time for a link", check.peerConnectTime, 700);
    expect("a time that the lobby doesn't give", check.longestInactivity, 1500);

    reach(LobbyState::idle);
    m_puppet.whenAsked(LobbyCommand::kNews, Manner::answer, LobbyError::newsOfKind(2),
                       "NAME=\"a.db\"\tURL=\"/squads/a.db\"\nNAME=\"b.db\"\tURL=\"/squads/b.db\"\n");
    m_lobby.RequestRosters(kPatience);
    updateUntil([&] { return m_lobby.RostersPoll() != NewsState::pending; });
    const System::CommLobbyNews& rosters = *m_lobby.News(Kind::rosters);
    expect("two squads", rosters.LineCount() == 2 && rosters.LineUrl(1) == "/squads/b.db", true);
    expect("no third squad", rosters.LineName(2).empty(), true);
}

// A match ends while the lobby is gone: the report waits for the next log-in, also at a new address.
void PollsCheck::tryReport()
{
    reach(LobbyState::idle);
    m_lobby.StartQuickMatch();
    arrangeMatch("bob");
    updateUntil([&] { return m_lobby.GetQuickMatchState() == QuickMatchResult::matchArranged; });
    m_lobby.Disconnect();
    OnlineMatchRecord record;
    record.sides[0] = {.team = 11, .score = 3}; // machine 0 is ann's
    record.sides[1] = {.team = 22, .score = 1, .left = true};
    m_lobby.SetMatchPlayed(record, 1);
    m_lobby.SendGameStatsToServer();
    expect("a report waits", m_lobby.HasReports(), true);
    VAR_setstring("COMM_LOBBY_SERVER", "localhost");
    reach(LobbyState::idle);
    expectHeard(LobbyCommand::kRank,
                "REPT=ann\nAUTH=key\nDISC=1\nCHEAT=0\nRANKED=1\nNAME0=bob\nTEAM0=22\nSCORE0=1\n");
    expectHeard(LobbyCommand::kRank, "DISC0=1\nWEIGHT0=0\nNAME1=ann\nTEAM1=11\nSCORE1=3\n");
    expect("a report goes out", updateUntil([&] { return !m_lobby.HasReports(); }), true);
    m_puppet.whenAsked(LobbyCommand::kRank, Manner::answer, LobbyError::kNoSuchMatch);
    m_lobby.SetMatchPlayed(record, 1);
    m_lobby.SendGameStatsToServer();
    expect("a match that the lobby has not stored", updateUntil([&] { return m_lobby.TakeRefusal(); }), true);
    m_lobby.SetMatchPlayed(record, 1);
    m_lobby.SendGameStatsToServer();
    updateUntil([&] { return !m_lobby.HasReports(); }); // refused as well, and nobody asks
    m_puppet.whenAsked(0, Manner::answer);
    m_lobby.SetMatchPlayed(record, 1);
    m_lobby.SendGameStatsToServer();
    updateUntil([&] { return !m_lobby.HasReports(); });
    expect("the next match, which is stored", m_lobby.TakeRefusal(), false);
    m_lobby.SendGameStatsToServer();
    expect("a match is reported once", m_lobby.HasReports(), false);
    VAR_setstring("COMM_LOBBY_SERVER", "127.0.0.1");
}

void PollsCheck::tryRanking()
{
    reach(LobbyState::idle);
    m_puppet.whenAsked(LobbyCommand::kSnapshot, Manner::answer, 0, "CHAN=4\nRANGE=2\n");
    LobbySnapshot& ranking = m_lobby.Snapshot(0);
    expect("the ranking", ranking.Request(RankingColumn::place, 0, 250), true);
    expectHeard(LobbyCommand::kSnapshot, "INDEX=0\nCHAN=4\nSTART=0\nRANGE=250\n");
    m_puppet.say(LobbyEvent::kSnapshotRow, "P=8190\nN=bob\nS=0,2\n");
    expect("a row is missing", ranking.IsReady(), false);
    m_puppet.say(LobbyEvent::kSnapshotRow, "P=8191\nN=ann\nS=0,1,a,0,0,0,0,0,3e8,-5\n");
    expect("is there", updateUntil([&] { return ranking.IsReady(); }), true);
    const auto best = ranking.Entry(0);
    expect("the best",
           best && best->isOwn && best->figure(LobbyFigure::wins) == 10 &&
               best->figure(LobbyFigure::points) == 1000 && best->figure(LobbyFigure::goalDifference) == -5,
           true);
}

void PollsCheck::countMemory()
{
    // The libraries' caches grow for some hundred sessions. What a session loses takes 24 bytes at least.
    // What other threads hold for a moment is left out by looking at the end of several sessions.
    constexpr int kSessions = 1000, kCounted = 500, kLooks = 20;
    constexpr std::size_t kLeast = 24 * (kCounted - kLooks);
    std::size_t before = 0, after = std::numeric_limits<std::size_t>::max();
    for (int i = 0; i < kSessions && m_good; ++i)
    {
        if (i == kSessions - kCounted)
            before = mallinfo2().uordblks;
        reach(LobbyState::idle);
        m_lobby.Disconnect();
        if (i >= kSessions - kLooks)
            after = std::min(after, mallinfo2().uordblks);
    }
    if (!m_good)
        return;
    std::printf("  the last %d of %d sessions took %td bytes more\n", kCounted, kSessions,
                std::ptrdiff_t(after - before));
    expect("memory grows", after > before + kLeast, false);
}

bool PollsCheck::run(bool brief)
{
    tryConnection();
    for (const Row& row : kRows)
        tryRow(row);
    for (const Row& row : kRows)
        if (row.before == LobbyState::idle)
            leaveBehind(row);
    expect("a log-in that was long ago", (reach(LobbyState::idle), int(m_lobby.LoginPoll())), 10);
    tryOwnChallenge();
    tryHeldChallenge();
    tryQuickMatch();
    tryNoMatch();
    tryLines();
    tryRanking();
    tryTexts();
    tryReport();
    if (!brief)
        countMemory();
    expect("a machine without a network is at fault", ConnectionCheck::hasDeviceFault(), true);
    return m_good;
}

} // namespace

bool Lab::checkLobbyPolls(bool brief)
{
    constexpr int kMostSeconds = 300;
    return checkWithPuppet(kMostSeconds,
                           [brief](const Puppet& puppet, const std::string& folder)
                           {
                               CONFIG_load({"SAVE_FOLDER=" + folder, "COMM_LOBBY_SERVER=127.0.0.1",
                                            "COMM_LOBBY_PORT=" + std::to_string(puppet.port())});
                               return PollsCheck(puppet).run(brief);
                           });
}
