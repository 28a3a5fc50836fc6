// A session's log-in: accounts and the personas under which they are seen.
#include "comm/lobby/connection_check.h"
#include "comm/lobby/polls.h"
#include "comm/service/lobby_idle.h"
#include "comm/service/tag_field.h"
#include "system/print.h"

namespace Comm
{

namespace
{

constexpr std::size_t kNameSize = 64;
constexpr int kMostPersonas = 4;

// Wide enough for every field at its full length.
using Body = std::array<char, 1024>;

constexpr Failure<AccountResult> kAccountFailures[] = {
    {tagCode("dupl"), AccountResult::taken},         {tagCode("elen"), AccountResult::badMail},
    {tagCode("filt"), AccountResult::forbiddenName}, {tagCode("name"), AccountResult::forbiddenName},
    {tagCode("inam"), AccountResult::badName},       {tagCode("inps"), AccountResult::badPassword},
    {tagCode("neml"), AccountResult::noMail},        {tagCode("pass"), AccountResult::wrongPassword},
    {tagCode("pmal"), AccountResult::badParentMail}, {tagCode("tooy"), AccountResult::tooYoung}};
constexpr Failure<LoginResult> kLoginFailures[] = {{tagCode("pass"), LoginResult::wrongPassword},
                                                   {tagCode("imst"), LoginResult::noSuchAccount},
                                                   {tagCode("logn"), LoginResult::inUse},
                                                   {tagCode("lock"), LoginResult::locked},
                                                   {tagCode("blak"), LoginResult::banned}};
constexpr Failure<SelectPersonaResult> kSelectFailures[] = {
    {tagCode("lock"), SelectPersonaResult::locked},
    {tagCode("logn"), SelectPersonaResult::inUse},
    {tagCode("cdev"), SelectPersonaResult::wrongDevice}};
constexpr Failure<CreatePersonaResult> kCreateFailures[] = {
    {tagCode("maxp"), CreatePersonaResult::tooMany},
    {tagCode("dupl"), CreatePersonaResult::taken},
    {tagCode("filt"), CreatePersonaResult::forbiddenName},
    {tagCode("inam"), CreatePersonaResult::badName},
    {tagCode("iper"), CreatePersonaResult::badPersona}};
constexpr Failure<LostAccountResult> kLostFailures[] = {{tagCode("imst"), LostAccountResult::noSuchAccount},
                                                        {tagCode("uusr"), LostAccountResult::noSuchAccount},
                                                        {tagCode("mail"), LostAccountResult::badMail},
                                                        {tagCode("neml"), LostAccountResult::noMail}};

// What the network is like, for the lobby's statistics.
void putHardware(std::span<char> body)
{
    constexpr struct
    {
        std::int32_t networkType, hardware;
    } kBits[] = {{1 << 2, 0x4}, {1 << 4, 0x10000}, {1 << 3, 0x20}};
    const std::int32_t type = LobbyNetStatus(tagCode("type"));
    std::int32_t flags = 0, mask = 0;
    if (type != 1)
        for (const auto& [networkType, hardware] : kBits)
        {
            mask |= hardware;
            flags |= type & networkType ? hardware : 0;
        }
    TagFieldPutInt(body, "HWFLAG", flags);
    TagFieldPutInt(body, "HWMASK", mask);
}

std::string personaText(const std::string& name)
{
    Body body{};
    TagFieldPutString(body, "PERS", name);
    return body.data();
}

} // namespace

// ---- Log-in

bool CommLobby::Login(const std::string& name, const std::string& password, int timeOut)
{
    if (!m_client || m_state != LobbyState::connected)
        return false;
    if (m_login.serverKey != ServerKey())
        m_lastRoom = {}; // which was in another lobby
    m_login = {name.substr(0, kNameSize - 1), ServerKey()};
    m_password = password;
    m_quickMessages = {};
    // A placeholder for the network adapter's address, which nobody needs to know.
    constexpr std::string_view kNoMachineId = "00-00-00-00-00-00";
    Body body{};
    TagFieldPutInt(body, "TOS", 1);
    TagFieldPutString(body, "NAME", m_login.name);
    TagFieldPutString(body, "PASS", password);
    TagFieldPutString(body, "MID", kNoMachineId);
    productFields(body);
    putHardware(body);
    return requestWithReply(LobbyCommand::kLogIn, body.data(), timeOut, LobbyState::loginSent);
}

bool CommLobby::LoginAgain(int timeOut)
{
    return ServerKey() == m_login.serverKey && Login(m_login.name, m_password, timeOut);
}

void CommLobby::FollowKey(std::string_view formerKey)
{
    std::vector<LobbyLogin*> logins = {&m_login, &m_match.login};
    for (MatchReport& report : m_reports)
        logins.push_back(&report.login);
    for (LobbyLogin* const login : logins)
        if (login->serverKey == formerKey)
            login->serverKey = ServerKey();
}

LoginResult CommLobby::LoginPoll()
{
    const auto welcome = [this](std::string_view text)
    {
        const auto value = [&](std::string_view tag)
        { return TagFieldGetString(TagFieldFind(text, tag), kNameSize); };
        int number = 0;
        for (QuickMessageSlot& slot : m_quickMessages)
        {
            constexpr std::size_t kQuickMessageSize = 30;
            const std::string tag = "QM" + std::to_string(++number);
            if (slot.text.empty())
                slot = {TagFieldGetString(TagFieldFind(text, tag), kQuickMessageSize), false};
        }
        fillPersonas(TagFieldFind(text, "PERSONAS"));
        m_accountMail = value("MAIL");
        m_accountBorn = value("BORN");
        m_accountGender = value("GEND");
        m_accountSpam = value("SPAM");
        constexpr int kPatience = 30 * TIMER_getfrequency();
        News(System::CommLobbyNews::Kind::settings)->Request(kPatience); // which enterLobby() reads
    };
    const LoginResult result = poll<LoginResult>(
        {LobbyState::loginSent, LobbyState::loggedIn, LobbyState::connected, kLoginFailures}, welcome);
    return result == LoginResult::none && m_state > LobbyState::loginSent ? LoginResult::done : result;
}

// ---- Accounts

bool CommLobby::CreateAccount(const LobbyAccount& account, int timeOut)
{
    if (!m_client || m_state != LobbyState::connected)
        return false;
    Body body{};
    TagFieldPutString(body, "NAME", account.name);
    TagFieldPutString(body, "PASS", account.password);
    TagFieldPutString(body, "MAIL", account.mail);
    if (account.parentMail)
        TagFieldPutString(body, "PMAIL", *account.parentMail);
    TagFieldPutString(body, "BORN", account.born);
    TagFieldPutString(body, "GEND", account.gender);
    TagFieldPutString(body, "SPAM", account.spam);
    TagFieldPutInt(body, "TOS", 1);
    regionFields(body);
    return requestWithReply(LobbyCommand::kCreateAccount, body.data(), timeOut, LobbyState::accountSent);
}

bool CommLobby::ChangeAccount(const LobbyAccount& account, int timeOut)
{
    if (!m_client)
        return false;
    Body body{};
    TagFieldPutString(body, "NAME", account.name);
    TagFieldPutString(body, "PASS", account.password);
    TagFieldPutString(body, "CHNG", account.newPassword);
    TagFieldPutString(body, "MAIL", account.mail);
    TagFieldPutString(body, "BORN", account.born);
    TagFieldPutString(body, "GEND", account.gender);
    TagFieldPutString(body, "SPAM", account.spam);
    PRINT_message("EditRegistration: '%s'\n", TagMessageWithoutSecrets(body.data()).c_str());
    return requestWithReply(LobbyCommand::kChangeAccount, body.data(), timeOut, LobbyState::accountSent);
}

AccountResult CommLobby::AccountPoll()
{
    return poll<AccountResult>(
        {LobbyState::accountSent, LobbyState::connected, LobbyState::connected, kAccountFailures},
        [](std::string_view) {});
}

bool CommLobby::LostAccount(const std::string& name, const std::string& mail, int timeOut)
{
    Body body{};
    if (!name.empty())
        TagFieldPutString(body, "NAME", name);
    if (!mail.empty())
        TagFieldPutString(body, "MAIL", mail);
    regionFields(body);
    // The session's state stays as it is.
    return requestWithReply(LobbyCommand::kLostAccount, body.data(), timeOut, m_state);
}

LostAccountResult CommLobby::LostAccountPoll()
{
    if (!checkConnection() || m_pendingCommand != LobbyCommand::kLostAccount)
        return LostAccountResult::none;
    const std::optional<Reply> reply = takeReply(m_pendingCommand);
    if (!reply && !hasPassed(m_deadline))
        return LostAccountResult::pending;
    m_pendingCommand = 0;
    if (!reply)
        return LostAccountResult::timedOut;
    return reply->status ? resultOf<LostAccountResult>(reply->status, kLostFailures)
                         : LostAccountResult::done;
}

// ---- Personas

void CommLobby::fillPersonas(TagValue list)
{
    m_personas.clear();
    if (list)
    {
        const std::string all = TagFieldGetString(list, 5 * kNameSize);
        PRINT_message("InitializePersonas: personalist '%s'\n", all.c_str());
        for (int i = 0; i < kMostPersonas; ++i)
        {
            std::string name = TagFieldGetItem(list, kNameSize, {}, i, ',');
            if (name.empty())
                break;
            PRINT_message("InitializePersonas: %d '%s'\n", i, name.c_str());
            m_personas.push_back(std::move(name));
        }
    }
    PRINT_message("InitializePersonas: mNumPersonas %d \n", int(m_personas.size()));
}

void CommLobby::AskForPersonas()
{
    if (!m_client)
        return;
    Body body{};
    TagFieldPutString(body, "NAME", m_client->userName());
    m_client->request(LobbyCommand::kFindUser, body.data(),
                      [this](const LobbyApi::Event& event)
                      {
                          if (event.status)
                              return;
                          PRINT_message("PersonasCallback: '%.*s'\n", int(event.text.size()),
                                        event.text.data());
                          fillPersonas(TagFieldFind(event.text, "PERSONAS"));
                      });
}

bool CommLobby::SelectPersona(const std::string& name, int timeOut)
{
    return (m_state == LobbyState::loggedIn || m_state == LobbyState::connected) &&
           requestWithReply(LobbyCommand::kSelectPersona, personaText(name), timeOut, LobbyState::selectSent);
}

SelectPersonaResult CommLobby::SelectPersonaPoll()
{
    const SelectPersonaResult result = poll<SelectPersonaResult>(
        {LobbyState::selectSent, LobbyState::idle, LobbyState::loggedIn, kSelectFailures},
        [this](std::string_view text) { enterLobby(text); });
    return result == SelectPersonaResult::none && m_state == LobbyState::createSent
               ? SelectPersonaResult::done
               : result;
}

void CommLobby::enterLobby(std::string_view reply)
{
    constexpr std::size_t kKeySize = 40, kTournamentSize = 80;
    m_lobbyKey = TagFieldGetString(TagFieldFind(reply, "LKEY"), kKeySize);
    m_tournamentText = TagFieldGetString(TagFieldFind(reply, "EX-tourney"), kTournamentSize);
    openLists();
    ConnectionCheck::get().readSettings(*this);
    m_locator = std::make_unique<ZeZeza>();
    m_locator->advertise(Persona(), kLocatorName);
    for (MatchReport& report : m_reports) // of earlier sessions
        deliver(report);
    ReportNoMatch(); // whoever is here doesn't play the last match any more
}

bool CommLobby::CreatePersona(const std::string& name, int timeOut)
{
    if (m_state != LobbyState::loggedIn)
        return false;
    Body body{};
    TagFieldPutString(body, "PERS", name);
    TagFieldPutInt(body, "ALTS", kMostPersonas);
    m_changedPersona = name.substr(0, kNameSize - 1);
    PRINT_message("AddPersona: %d\n", int(m_personas.size()));
    return requestWithReply(LobbyCommand::kCreatePersona, body.data(), timeOut, LobbyState::createSent);
}

CreatePersonaResult CommLobby::CreatePersonaPoll()
{
    const CreatePersonaResult result = poll<CreatePersonaResult>(
        {LobbyState::createSent, LobbyState::loggedIn, LobbyState::loggedIn, kCreateFailures},
        [this](std::string_view)
        {
            if (m_personas.size() == kMostPersonas)
                return;
            m_personas.push_back(m_changedPersona);
            PRINT_message("AddPersonaState: added '%s', mNumPersonas %d\n", m_changedPersona.c_str(),
                          int(m_personas.size()));
        });
    if (result != CreatePersonaResult::none && result != CreatePersonaResult::pending)
        AskForPersonas();
    return result;
}

bool CommLobby::DeletePersona(const std::string& name, int timeOut)
{
    m_changedPersona = name.substr(0, kNameSize - 1);
    return m_state == LobbyState::loggedIn &&
           requestWithReply(LobbyCommand::kDeletePersona, personaText(name), timeOut, LobbyState::deleteSent);
}

DeletePersonaResult CommLobby::DeletePersonaPoll()
{
    const DeletePersonaResult result =
        poll<DeletePersonaResult>({LobbyState::deleteSent, LobbyState::loggedIn, LobbyState::loggedIn, {}},
                                  [this](std::string_view)
                                  {
                                      if (std::erase(m_personas, m_changedPersona) > 0)
                                          PRINT_message("DelPersonaState: deleted '%s', mNumPersonas %d\n",
                                                        m_changedPersona.c_str(), int(m_personas.size()));
                                  });
    if (result != DeletePersonaResult::none && result != DeletePersonaResult::pending)
        AskForPersonas();
    return result;
}

} // namespace Comm
