#include "lab/lobby/visitor.h"

#include "comm/service/tag_field.h"

Lab::Visitor::Visitor(std::string name, std::string password, ServerKeys& keys)
    : m_name(std::move(name)), m_password(std::move(password)),
      m_lobby("PROD=vorn\nVERS=lab\nLANG=en\n", keys)
{
    m_lobby.onConnection = [this](const LobbyApi::Event& event)
    {
        if (event.code == LobbyNotice::kDisconnected)
            m_problem = event.status;
    };
    m_lobby.rooms().open();
    m_lobby.users().open();
}

void Lab::Visitor::ask(TagCode command, std::string_view text, std::function<void()> next)
{
    const auto answered = [this, next = std::move(next)](const LobbyApi::Event& event)
    {
        if (event.code == LobbyCommand::kMove && event.status == LobbyError::kFull && !isInRoom())
            m_wantsRoom = m_wasTooLate = true;
        else if (event.status)
            m_problem = event.status;
        else if (next)
            next();
    };
    if (m_lobby.request(command, text, answered) < 0)
        m_problem = LobbyError::kBadPassword;
}

void Lab::Visitor::enter(const std::string& host, std::uint16_t port, bool withNewAccount)
{
    m_problem = 0;
    m_wantsRoom = m_wasTooLate = false;
    m_lobby.connect(host, port,
                    [this, withNewAccount](const LobbyApi::Event&)
                    { withNewAccount ? makeAccount() : logIn(); });
}

std::string Lab::Visitor::credentials() const
{
    std::array<char, 256> text{};
    TagFieldPutString(text, "NAME", m_name);
    TagFieldPutString(text, "PASS", m_password);
    TagFieldPutInt(text, "TOS", 1);
    return text.data();
}

void Lab::Visitor::makeAccount()
{
    ask(LobbyCommand::kCreateAccount, credentials(), [this] { logIn(); });
}

void Lab::Visitor::logIn()
{
    ask(LobbyCommand::kLogIn, credentials(), [this] { choosePersona(); });
}

void Lab::Visitor::choosePersona()
{
    std::array<char, 128> text{};
    TagFieldPutString(text, "PERS", m_name);
    ask(LobbyCommand::kSelectPersona, text.data(),
        [this]
        {
            m_wantsRoom = true;
            ask(LobbyCommand::kSelectLists, "ROOMS=1\nUSERS=1\nMESGS=1\n");
        });
}

void Lab::Visitor::update()
{
    m_lobby.update();
    if (!m_wantsRoom)
        return;
    // The fullest room, or after a failure the emptiest
    const LobbyRoom* best = nullptr;
    for (const LobbyRoom* room : m_lobby.rooms().sorted().all())
        if (room->isOpen() && room->people < room->places &&
            (!best || (m_wasTooLate ? room->people < best->people : room->people > best->people)))
            best = room;
    if (!best)
        return;
    m_wantsRoom = false;
    move(best->name);
}

void Lab::Visitor::move(const std::string& room)
{
    std::array<char, 128> text{};
    TagFieldPutString(text, "NAME", room);
    ask(LobbyCommand::kMove, text.data());
}

void Lab::Visitor::say(const std::string& text, const std::string& onlyTo)
{
    std::array<char, 3500> body{};
    if (TagFieldPutString(body, "TEXT", text) < 0)
    {
        m_problem = LobbyError::kNoText;
        return;
    }
    if (!onlyTo.empty())
        TagFieldPutString(body, "PRIV", onlyTo);
    ask(LobbyCommand::kSay, body.data());
}

std::string Lab::describeLobbyProblem(TagCode problem)
{
    static constexpr struct
    {
        TagCode code;
        const char* text;
    } kSentences[] = {
        {LobbyApi::kTimeOut, "The lobby does not answer."},
        {LobbyApi::kConnectionLost, "The connection has ended."},
        {LobbyApi::kNoSuchHost, "There is no such machine."},
        {LobbyApi::kWrongKey, "The lobby's key is not the one that it had before."},
        {LobbyError::kNoSuchAccount, "There is no account of this name."},
        {LobbyError::kNoSuchUser, "There is nobody of this name."},
        {LobbyError::kWrongPassword, "The password is wrong."},
        {LobbyError::kBadPassword,
         "A password has 8 to 30 letters, digits and other characters of an English keyboard."},
        {LobbyError::kBadName, "A name has 3 to 16 letters, digits, \"-\" or \"_\"."},
        {LobbyError::kTaken, "This name is taken."},
        {LobbyError::kBanned, "The lobby's owner has closed this account."},
        {LobbyError::kLocked, "Too many wrong passwords. Wait a minute."},
        {LobbyError::kTooMany, "Too many new accounts today."},
        {LobbyError::kTooFast, "Too many lines: the last one was not passed on."},
        {LobbyError::kNotStored, "The lobby can't write to its disk just now. Try again."},
        {LobbyError::kNoText, "There was nothing to say, or too much."},
        {LobbyError::kNoRoom, "There is no such room."},
        {LobbyError::kFull, "The room is full."},
    };
    for (const auto& [code, text] : kSentences)
        if (code == problem)
            return text;
    return "The lobby refuses: \"" + tagCodeText(problem) + "\".";
}
