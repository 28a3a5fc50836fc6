// The way into a lobby: connect, make an account or use the one that is kept, take a name and enter a room.
// The screens ask "data_ol_login" again and again, which takes the next step.

#include "comm/lobby/lobby_match.h"
#include "comm/service/server_keys.h"
#include "db/texts.h"
#include "gui/screens/network/session.h"
#include "gui/screens/online/front_end_state.h"
#include "gui/screens/online/kept_account.h"
#include "gui/screens/online/lobby_state.h"
#include "save/profiles.h"
#include "shell/requests/handlers.h"
#include "system/print.h"
#include "system/settings_copy.h"
#include "system/timer.h"

#include <charconv>

namespace GUI
{
namespace
{

using namespace Comm;

// What the screen offers when something went wrong. The numbers are those of its script.
enum class Way
{
    none = 0,
    server = 1,   // to try again, choose another server or play in the local network
    name = 2,     // another name
    key = 3,      // to trust the server's new key, or to go back
    password = 4, // to type it again
};

enum class LoginState // as the scripts know it
{
    idle = 0,
    working = 1,
    inLobby = 2,
    failed = 3
};

// As whom the player wants to log in. What he leaves open is taken from the account that is kept for the
// lobby, once it is known which lobby answers.
struct Wish
{
    std::string name, persona, password;
    bool isTyped = false; // the password
};

class Login
{
public:
    explicit Login(Wish wish) : m_wish(std::move(wish)) {}
    void update();
    LoginState state() const { return m_state; }
    const std::string& problem() const { return m_problem; }
    Way way() const { return m_way; }

private:
    enum class Step
    {
        begin,
        connect,
        makeAccount,
        logIn,
        makePersona,
        choosePersona,
        awaitRooms,
        enterRoom
    };
    void go(Step step)
    {
        m_step = step;
        m_since = TIMER_getticks();
    }
    void fail(Way way, std::string problem)
    {
        m_state = LoginState::failed;
        m_way = way;
        m_problem = std::move(problem);
        m_lobby.Disconnect();
    }
    void failWithServer();
    void failWithName(std::string problem);
    void offerOtherName();
    void keepAccount() const;
    void useAccount();
    void makeAccount();
    void logIn();
    void choosePersona();
    void enterRoom();
    void arrive();
    void takeAccountResult(AccountResult result);
    void takeLoginResult(LoginResult result);

    CommLobby& m_lobby = CommLobby::Get();
    Wish m_wish;
    Step m_step = Step::begin;
    LoginState m_state = LoginState::working;
    Way m_way = Way::none;
    std::string m_problem;
    std::uint32_t m_since = 0;
};
std::optional<Login> s_login;
std::string s_offeredName;
bool s_wasInLobby = false;
bool s_isLoggedOff = false; // by the player, who hasn't asked for the lobby since
int s_departures = 0;       // that are taken into account
std::string s_lossText;

std::string offeredName()
{
    if (s_offeredName.empty())
    {
        const UserProfile* const profile = ProfileManager::Get().Current();
        s_offeredName =
            ACCOUNT_makeName(profile ? std::string(System::VornString::fromWide(profile->name)) : "");
    }
    return s_offeredName;
}

// Takes "address" or "address:port". Returns false if it can be neither.
bool setServer(std::string_view server)
{
    const std::size_t colon = server.rfind(':');
    std::string host(server.substr(0, colon));
    std::ranges::replace(host, ',', '.'); // the number pads of many countries' keyboards have a comma there
    const int port =
        colon == server.npos ? kLobbyPort : std::atoi(std::string(server.substr(colon + 1)).c_str());
    constexpr int kLastPort = 65535;
    constexpr std::size_t kLongestHost = 255;
    const bool isHost = !host.empty() && host.size() <= kLongestHost &&
                        std::ranges::all_of(host,
                                            [](char c)
                                            {
                                                const char lower = System::lowerCase(c);
                                                return (lower >= 'a' && lower <= 'z') ||
                                                       (c >= '0' && c <= '9') || c == '.' || c == '-';
                                            });
    if (!isHost || port < 1 || port > kLastPort)
        return false;
    constexpr const char *kServer = "COMM_LOBBY_SERVER", *kPort = "COMM_LOBBY_PORT";
    VAR_setstring(kServer, host);
    VAR_setint(kPort, port);
    // Remove the lobby from the command line, or the next match would set it again.
    std::vector<std::string> words = VAR_getcommandline();
    std::erase_if(words,
                  [](const std::string& word)
                  {
                      const std::string name = VAR_readword(word).name;
                      return name == kServer || name == kPort;
                  });
    VAR_setcommandline(std::move(words));
    return true;
}

// Names the lobby whose accounts the player would give to a new key. The address that he has chosen may only
// have passed him on to that lobby, which he knows by another name.
std::string describeFormerLobby()
{
    ServerKeys keys = ServerKeys::ofPlayer();
    const std::string server = CommLobby::ServerName(),
                      formerKey = keys.keyOf(CommLobby::Get().AnsweringServer()),
                      other = keys.otherNameOf(server, formerKey);
    return other.empty() ? server : server + " = " + other;
}

void Login::failWithServer()
{
    constexpr TextId kNoAnswer{90001840}, kOtherKey{90001841}, kSays{90001842};
    const TagCode reason = m_lobby.EndReason();
    const std::string server = CommLobby::ServerName(), words = m_lobby.DownText();
    m_lobby.Disconnect();
    if (reason == LobbyApi::kWrongKey)
        return fail(Way::key, FEFMT_lang(kOtherKey, std::string_view(describeFormerLobby())));
    fail(Way::server, words.empty() ? FEFMT_lang(kNoAnswer, std::string_view(server))
                                    : FEFMT_lang(kSays, std::string_view(server), std::string_view(words)));
}

// The lobby has refused to make the account, so the next log-in must not go by it. One that was in use stays:
// the lobby may get its old data back, or another game of this player has just made it.
void Login::failWithName(std::string problem)
{
    const std::optional<KeptAccount> kept = ACCOUNT_ofLobby(m_lobby.ServerKey(), m_wish.name);
    if (kept && kept->persona.empty() && kept->password == m_wish.password)
        ACCOUNT_forget(kept->lobby, kept->name);
    fail(Way::name, std::move(problem));
}

void Login::offerOtherName()
{
    constexpr TextId kTaken{90001843};
    s_offeredName = ACCOUNT_makeOtherName(m_wish.name);
    failWithName(FEFMT_lang(kTaken, std::string_view(m_wish.name)));
}

void Login::keepAccount() const
{
    ACCOUNT_keep({.lobby = m_lobby.ServerKey(),
                  .server = CommLobby::ServerName(),
                  .name = m_wish.name,
                  .persona = m_wish.persona,
                  .password = m_wish.password});
}

// The lobby has proved its key, so it is known which account belongs to it.
void Login::useAccount()
{
    if (m_lobby.ServerKey() != m_lobby.LoginServerKey())
        CHAT_close(); // it holds what was written in another lobby
    if (m_wish.isTyped)
        return logIn();
    if (const std::optional<KeptAccount> kept = ACCOUNT_ofLobby(m_lobby.ServerKey(), m_wish.name))
    {
        m_wish.name = kept->name;
        m_wish.password = kept->password;
        if (m_wish.persona.empty())
            m_wish.persona = kept->persona;
        return logIn();
    }
    if (m_wish.name.empty())
        m_wish.name = offeredName();
    m_wish.password = ACCOUNT_makePassword();
    makeAccount();
}

// Keeps the account before the lobby is asked to make it: nobody else knows its password, so a player who
// gives up before he has the answer would lose the name. Another game of his may have kept one since the
// log-in began, whose password must not be replaced.
void Login::makeAccount()
{
    if (!ACCOUNT_ofLobby(m_lobby.ServerKey(), m_wish.name))
        keepAccount();
    m_lobby.CreateAccount({.name = m_wish.name, .password = m_wish.password}, kOnlinePatience);
    go(Step::makeAccount);
}

void Login::logIn()
{
    if (!m_lobby.Login(m_wish.name, m_wish.password, kOnlinePatience))
        return failWithServer();
    go(Step::logIn);
}

void Login::takeAccountResult(AccountResult result)
{
    constexpr TextId kBadName{90001844}, kTooMany{90001845};
    switch (result)
    {
    case AccountResult::pending:
        return;
    case AccountResult::done:
        return logIn();
    case AccountResult::taken:
        return offerOtherName();
    case AccountResult::badName:
    case AccountResult::forbiddenName:
        return failWithName(DB::GetLocalizedText(kBadName));
    case AccountResult::failed:
        return fail(Way::server, DB::GetLocalizedText(kTooMany));
    default:
        return failWithServer();
    }
}

void Login::takeLoginResult(LoginResult result)
{
    constexpr TextId kWrongPassword{90001846}, kLocked{90001847}, kBanned{90001848}, kNoAccount{90001849};
    switch (result)
    {
    case LoginResult::pending:
        return;
    case LoginResult::done:
        return choosePersona();
    case LoginResult::noSuchAccount:
        if (m_wish.isTyped)
            return fail(Way::password, FEFMT_lang(kNoAccount, std::string_view(m_wish.name)));
        return makeAccount(); // the lobby has been set up anew, or the player gave up before it had made one
    case LoginResult::wrongPassword:
        // He gave up before he could read that the name is taken.
        if (!m_wish.isTyped && m_wish.persona.empty())
            return offerOtherName();
        return fail(Way::password, DB::GetLocalizedText(kWrongPassword));
    case LoginResult::locked:
        return fail(Way::server, DB::GetLocalizedText(kLocked));
    case LoginResult::banned:
        return fail(Way::server, DB::GetLocalizedText(kBanned));
    default:
        return failWithServer();
    }
}

void Login::choosePersona()
{
    const PersonaList& personas = m_lobby.Personas();
    const std::string wanted = m_wish.persona.empty() ? m_wish.name : m_wish.persona;
    const bool exists = std::ranges::find(personas, wanted) != personas.end();
    const std::string name =
        exists || personas.empty() || !m_wish.persona.empty() ? wanted : personas.front();
    m_wish.persona = name;
    const bool isMade = std::ranges::find(personas, name) != personas.end();
    const bool sent =
        isMade ? m_lobby.SelectPersona(name, kOnlinePatience) : m_lobby.CreatePersona(name, kOnlinePatience);
    if (!sent)
        return failWithServer();
    go(isMade ? Step::choosePersona : Step::makePersona);
}

// Where the player was last, or else where most people are.
void Login::enterRoom()
{
    constexpr int kLongestWait = 300;
    const auto rooms = m_lobby.Rooms();
    if (rooms.empty() && int(TIMER_getticks() - m_since) < kLongestWait)
        return;
    const LobbyRoom* best = nullptr;
    for (const LobbyRoom* room : rooms)
    {
        if (!room->isOpen() || room->people >= room->places)
            continue;
        if (room->name == m_lobby.LastRoom().name)
        {
            best = room;
            break;
        }
        if (!best || room->people > best->people)
            best = room;
    }
    if (!best || !m_lobby.MoveToRoom(best->name, {}, kOnlinePatience))
        return arrive();
    go(Step::enterRoom);
}

void Login::arrive()
{
    keepAccount();
    ONLINE_enterLobby();
    gSendChatElsewhere = [](const std::string& text) { CommLobby::Get().SendMessage(text); };
    m_state = LoginState::inLobby;
}

void Login::update()
{
    if (m_state != LoginState::working)
        return;
    switch (m_step)
    {
    case Step::begin:
        if (!m_lobby.Connect(kOnlinePatience))
            return failWithServer();
        return go(Step::connect);
    case Step::connect:
        switch (m_lobby.ConnectionPoll())
        {
        case LobbyConnection::connecting:
            return;
        case LobbyConnection::connected:
            return useAccount();
        default:
            return failWithServer();
        }
    case Step::makeAccount:
        return takeAccountResult(m_lobby.AccountPoll());
    case Step::logIn:
        return takeLoginResult(m_lobby.LoginPoll());
    case Step::makePersona:
        if (const CreatePersonaResult result = m_lobby.CreatePersonaPoll();
            result == CreatePersonaResult::done)
            choosePersona();
        else if (result == CreatePersonaResult::taken || result == CreatePersonaResult::badName ||
                 result == CreatePersonaResult::forbiddenName || result == CreatePersonaResult::tooMany)
        {
            constexpr TextId kNoPersona{90001850};
            fail(Way::server, FEFMT_lang(kNoPersona, std::string_view(m_wish.persona)));
        }
        else if (result != CreatePersonaResult::pending)
            failWithServer();
        return;
    case Step::choosePersona:
        if (const SelectPersonaResult result = m_lobby.SelectPersonaPoll();
            result == SelectPersonaResult::done)
            go(Step::awaitRooms);
        else if (result != SelectPersonaResult::pending)
            failWithServer();
        return;
    case Step::awaitRooms:
        return enterRoom();
    case Step::enterRoom:
        if (m_lobby.MoveToRoomPoll() != MoveResult::pending)
            arrive();
        return;
    }
}

// ---- Requests

// Requests are not decoded, so a typed password comes as the codes of its characters: "112.97.115".
std::string readCodes(std::string_view codes)
{
    std::string text;
    while (!codes.empty())
    {
        const std::string_view code = codes.substr(0, codes.find('.'));
        int value = 0;
        std::from_chars(code.data(), code.data() + code.size(), value);
        constexpr int kFirstSign = 32, kLastSign = 126;
        if (value >= kFirstSign && value <= kLastSign)
            text += char(value);
        codes.remove_prefix(std::min(code.size() + 1, codes.size()));
    }
    return text;
}

// The player was asked because a lobby has answered with another key than before.
void trustNewKey()
{
    CommLobby& lobby = CommLobby::Get();
    if (lobby.EndReason() != LobbyApi::kWrongKey)
        return;
    const std::string formerKey = ACCOUNT_trustKey(lobby.AnsweringServer(), lobby.ServerKey());
    if (!formerKey.empty())
        lobby.FollowKey(formerKey);
}

void beginLogin(const FeArgs& arguments)
{
    constexpr TextId kBadServer{90001851};
    ONLINE_recallServer();
    const std::string_view server = FEARGS_getText(arguments, "server");
    if (LOBBYMATCH_isReporting())
        return;
    s_wasInLobby = s_isLoggedOff = false;
    s_lossText.clear();
    if (FEARGS_getInt(arguments, "trust"))
        trustNewKey();
    if (!server.empty() && !setServer(server))
    {
        s_lossText = DB::GetLocalizedText(kBadServer);
        return;
    }
    Wish wish{.name = std::string(FEARGS_getText(arguments, "name")),
              .persona = std::string(FEARGS_getText(arguments, "persona")),
              .password = readCodes(FEARGS_getText(arguments, "password"))};
    wish.isTyped = !wish.password.empty();
    gOnlineSession.logOutBuddies(); // they may know the player by another name
    ExitLobby();
    s_departures = ONLINE_departures;
    s_login.emplace(std::move(wish));
}

LoginState stateNow()
{
    // Whoever has left for a match comes back by himself.
    if (std::exchange(s_departures, ONLINE_departures) != ONLINE_departures)
    {
        s_login.reset();
        s_lossText.clear();
        s_wasInLobby = LOBBYMATCH_takeReturn();
    }
    if (LOBBYMATCH_isReporting())
        return LoginState::working;
    if (s_login)
        s_login->update();
    if (s_login && s_login->state() != LoginState::inLobby)
        return s_login->state();
    if (CommLobby::Get().ConnectionPoll() == LobbyConnection::connected && ONLINE_isInLobby())
    {
        s_wasInLobby = true;
        return LoginState::inLobby;
    }
    s_login.reset();
    if (std::exchange(s_wasInLobby, false))
    {
        constexpr TextId kLost{90001852}, kReplaced{90001868};
        const std::string server = CommLobby::ServerName();
        s_lossText = CommLobby::Get().IsReplaced() ? std::string(DB::GetLocalizedText(kReplaced))
                                                   : std::string(FEFMT_lang(kLost, std::string_view(server)));
    }
    return s_lossText.empty() ? LoginState::idle : LoginState::failed;
}

FeReply answerLogin(const FeArgs&)
{
    ONLINE_recallServer();
    const LoginState state = stateNow();
    const std::optional<ExpectedAccount> account = ACCOUNT_expect(CommLobby::ServerName());
    FeReply reply;
    FEREPLY_addInt(reply, "loginState", int(state));
    FEREPLY_addString(reply, "loginServer", CommLobby::ServerName());
    FEREPLY_addString(reply, "loginName", account ? account->name : offeredName());
    FEREPLY_addBool(reply, "hasAccount", account && account->hasPassword);
    FEREPLY_addBool(reply, "isLoggedOff", s_isLoggedOff);
    FEREPLY_addBool(reply, "needsPassword", account && !account->hasPassword);
    FEREPLY_addString(reply, "persona", CommLobby::Get().Persona());
    FEREPLY_addInt(reply, "loginWay",
                   int(state != LoginState::failed ? Way::none
                       : s_login                   ? s_login->way()
                                                   : Way::server));
    FEREPLY_addPlainText(reply, "loginProblem",
                         state != LoginState::failed ? std::string()
                         : s_login                   ? s_login->problem()
                                                     : s_lossText);
    return reply;
}

// ---- The account

FeReply answerAccount(const FeArgs& arguments)
{
    CommLobby& lobby = CommLobby::Get();
    const std::optional<KeptAccount> kept = ACCOUNT_ofLobby(lobby.ServerKey(), lobby.LoginName());
    FeReply reply;
    int count = 0;
    for (const std::string& persona : lobby.Personas())
        FEREPLY_addIndexedString(reply, "persona", ++count, persona);
    FEREPLY_addInt(reply, "personas", count);
    FEREPLY_addString(reply, "ownPersona", lobby.Persona());
    FEREPLY_addString(reply, "account", lobby.LoginName());
    FEREPLY_addString(reply, "accountServer", CommLobby::ServerName());
    FEREPLY_addString(reply, "accountKey", lobby.ServerKey());
    if (FEARGS_getInt(arguments, "password"))
        FEREPLY_addString(reply, "accountPassword", kept ? kept->password : std::string());
    return reply;
}

// Another name of the same account, which is made if there is none: "name=ACCOUNT&persona=NAME". Or out of
// the lobby, until the player wants to come back: "logOff=1".
void changeAccount(const FeArgs& arguments)
{
    if (FEARGS_getInt(arguments, "logOff"))
    {
        s_isLoggedOff = true;
        return OLFE_logoff();
    }
    if (ONLINE_isInLobby() && !FEARGS_getText(arguments, "persona").empty())
        beginLogin(arguments);
}

// What the last match has changed, once.
FeReply answerStanding(const FeArgs&)
{
    constexpr TextId kFirst{90001864}, kSame{90001865}, kChanged{90001866}, kRefused{90001867};
    std::string text;
    const std::optional<LobbyStanding> standing = LOBBYMATCH_takeStanding();
    if (standing && standing->isRefused)
        text = DB::GetLocalizedText(kRefused);
    else if (standing && standing->after)
    {
        const auto placeOf = [](const LobbyUserRecord& record) { return record.figure(LobbyFigure::place); };
        const int place = placeOf(*standing->after), points = standing->after->figure(LobbyFigure::points),
                  before = standing->before ? placeOf(*standing->before) : 0;
        text = place == 0        ? std::string() // not ranked
               : before == 0     ? FEFMT_langIntInt(kFirst, place, points)
               : before == place ? FEFMT_langIntInt(kSame, place, points)
                                 : FEFMT_langInt3(kChanged, before, place, points);
    }
    FeReply reply;
    FEREPLY_addString(reply, "standing", text);
    return reply;
}

const CommandHandler kLogin("game_ol_login", beginLogin);
const DataHandler kStanding("data_ol_standing", answerStanding);
const DataHandler kLoginState("data_ol_login", answerLogin);
const CommandHandler kChangeAccount("game_ol_account", changeAccount);
const DataHandler kAccount("data_ol_account", answerAccount);

} // namespace

void ONLINE_recallServer()
{
    if (!CommLobby::ServerName().empty())
        return;
    if (const std::string last = ACCOUNT_lastServer(); !last.empty())
        setServer(last);
}

} // namespace GUI
