// The service's answers until a player is in the lobby: keys, accounts and personas.

#include "comm/net/address.h"
#include "comm/service/pass_cipher.h"
#include "server/names.h"
#include "server/random_text.h"
#include "server/service.h"
#include "server/texts.h"

#include <random>

namespace Server
{

namespace
{

constexpr std::size_t kMostPersonas = 4;
constexpr std::size_t kShortestPassword = 8;
constexpr std::size_t kTextSize = 64; // more than any valid name or password has

bool isValidPassword(std::string_view password)
{
    return password.size() >= kShortestPassword && PassCipherCanEncode(password);
}

// Passwords come enciphered, or as they are if the client can't: the connection itself is encrypted.
std::string readPassword(std::string value, std::span<const std::byte> key)
{
    const bool enciphered = value.starts_with('~') && value.size() == kPasswordLength + 1;
    return enciphered ? PassCipherDecode(std::string_view(value).substr(1), key) : value;
}

} // namespace

// The address that a client knows is the way here, so it is told to connect again to the same one.
void Service::redirect(Client& client, const Request& request)
{
    const Texts& texts = textsFor(request.text("LANG", 8));
    Message answer(request.command);
    if (m_closing || isFull())
        client.send(answer.text("DOWN", m_closing ? texts.closing : texts.full).bytes());
    else
        client.send(answer.number("DIRECT", 1).bytes());
}

void Service::exchangeKeys(Client& client, const Request& request)
{
    if (m_closing || (client.stage < Stage::greeted && isFull()))
        return lose(client);
    std::random_device device;
    for (std::byte& byte : client.passwordKey)
        byte = std::byte(device());
    client.stage = std::max(client.stage, Stage::greeted);
    client.send(Message(request.command).binary("SKEY", client.passwordKey).bytes());
    sendPing(client);
}

void Service::makeAccount(Client& client, const Request& request)
{
    const TagCode command = request.command;
    const std::string name = request.text("NAME", kTextSize);
    const std::string password = readPassword(request.text("PASS", kTextSize), client.passwordKey);
    client.loginDeadline = m_now + kTimeToLogIn; // the player may need another try
    if (!isValidName(name))
        return refuse(client, command, LobbyError::kBadName);
    if (m_store->isTaken(name))
        return refuse(client, command, LobbyError::kTaken);
    if (!isValidPassword(password))
        return refuse(client, command, LobbyError::kBadPassword);
    if (!m_limits.mayMakeAccount(client.address, m_now))
        return refuse(client, command, LobbyError::kTooMany);
    // Counted now, and not when it is made: by then he may have hung up, or asked on other connections, too.
    m_limits.countAccount(client.address, m_now);

    const auto store = [this, name, command](Client& maker, const std::string& hash)
    {
        if (m_store->isTaken(name)) // another client has taken the name in the meantime
            return refuse(maker, command, LobbyError::kTaken);
        if (hash.empty())
            return refuse(maker, command, LobbyError::kNotStored);
        m_store->addAccount(name, hash);
        replyWhenStored(maker, Message(command).text("NAME", name));
    };
    m_passwords.hash(client.address, password, later<const std::string&>(client, store));
}

void Service::comparePassword(Client& client, const std::string& password, const std::string& hash,
                              std::function<void(Client&, bool)> answer)
{
    const auto finish =
        [this, address = client.address, reply = later<bool>(client, std::move(answer))](bool matches)
    {
        reply(matches);
        if (!matches)
            m_limits.countWrongPassword(address, m_now);
    };
    m_passwords.compare(client.address, password, hash, finish);
}

void Service::logIn(Client& client, const Request& request)
{
    const TagCode command = request.command;
    client.loginDeadline = m_now + kTimeToLogIn;
    if (client.stage >= Stage::loggedIn)
        return refuse(client, command, LobbyError::kLoggedIn);
    if (!m_limits.mayTryPassword(client.address, m_now))
        return refuse(client, command, LobbyError::kLocked);
    const auto account = m_store->findAccount(request.text("NAME", kTextSize));
    if (!account)
        return refuse(client, command, LobbyError::kNoSuchAccount);

    constexpr std::size_t kVersionSize = 64;
    client.networkVersion = request.text("NETV", kVersionSize);
    const auto answer = [this, compared = *account, command,
                         language = request.text("LANG", kTextSize)](Client& player, bool matches)
    {
        // Asked again: many passwords may have been tried at the same time.
        if (!m_limits.mayTryPassword(player.address, m_now))
            return refuse(player, command, LobbyError::kLocked);
        if (!matches)
            return refuse(player, command, LobbyError::kWrongPassword);
        // The owner may have changed the account meanwhile.
        const auto current = m_store->findAccount(compared.name);
        if (!current || current->passwordHash != compared.passwordHash)
            return refuse(player, command, LobbyError::kWrongPassword);
        if (current->banned)
            return refuse(player, command, LobbyError::kBanned);
        welcome(player, *current, language);
    };
    const std::string password = readPassword(request.text("PASS", kTextSize), client.passwordKey);
    comparePassword(client, password, account->passwordHash, answer);
}

void Service::welcome(Client& client, const Account& account, const std::string& language)
{
    // The other session may be that of a game that has crashed. Its player reads why it ends.
    for (const auto& [number, other] : m_clients)
        if (other->stage >= Stage::loggedIn && other->account == account.id)
        {
            other->send(Message(LobbyCommand::kLogIn, LobbyError::kLoggedIn).bytes());
            sendOutput(*other);
            if (!other->isLost)
                lose(*other);
        }
    if (isFull()) // meanwhile; the greeting keeps no place
        return refuse(client, LobbyCommand::kLogIn, LobbyError::kFull);
    client.stage = Stage::loggedIn;
    client.account = account.id;
    client.accountName = account.name;

    Message answer(LobbyCommand::kLogIn);
    answer.text("NAME", account.name)
        .address("ADDR", client.address)
        .text("PERSONAS", joinPersonas(account.id));
    int number = 0;
    for (const std::string_view message : textsFor(language).quickMessages)
        answer.text("QM" + std::to_string(++number), message);
    client.send(answer.bytes());
}

std::string Service::joinPersonas(std::int64_t account)
{
    std::string joined;
    for (const std::string& persona : m_store->personas(account))
        joined += (joined.empty() ? "" : ",") + persona;
    return joined;
}

void Service::changePassword(Client& client, const Request& request)
{
    const TagCode command = request.command;
    const std::string old = readPassword(request.text("PASS", kTextSize), client.passwordKey);
    const std::string wanted = request.text("CHNG", kTextSize);
    const auto account = m_store->findAccount(client.accountName);
    if (!account)
        return refuse(client, command, LobbyError::kNoSuchAccount);
    if (!isValidPassword(wanted))
        return refuse(client, command, LobbyError::kBadPassword);
    if (!m_limits.mayTryPassword(client.address, m_now))
        return refuse(client, command, LobbyError::kLocked);

    const auto store = [this, command](Client& player, const std::string& hash)
    {
        if (hash.empty())
            return refuse(player, command, LobbyError::kNotStored);
        m_store->setPassword(player.account, hash);
        replyWhenStored(player, Message(command));
    };
    const auto check = [this, command, wanted, store](Client& player, bool matches)
    {
        if (matches)
            return m_passwords.hash(player.address, wanted, later<const std::string&>(player, store));
        refuse(player, command, LobbyError::kWrongPassword);
    };
    comparePassword(client, old, account->passwordHash, check);
}

// No mail is sent: the owner reads of it, and gives the player a new password.
void Service::reportLost(Client& client, const Request& request)
{
    // Each request counts like a wrong password, so that nobody can fill the owner's list.
    if (!m_limits.mayTryPassword(client.address, m_now))
        return refuse(client, request.command, LobbyError::kLocked);
    m_limits.countWrongPassword(client.address, m_now);
    const auto account = m_store->findAccount(request.text("NAME", kTextSize));
    if (!account)
        return refuse(client, request.command, LobbyError::kNoSuchUser);
    m_store->addRequest(RequestKind::lostPassword, account->name, NetAddrText(client.address));
    replyWhenStored(client, Message(request.command));
}

void Service::choosePersona(Client& client, const Request& request)
{
    if (client.stage != Stage::loggedIn)
        return refuse(client, request.command, LobbyError::kLoggedIn);
    const std::string wanted = request.text("PERS", kTextSize);
    const auto personas = m_store->personas(client.account);
    const auto found =
        std::ranges::find_if(personas, [&](const auto& name) { return isSameName(name, wanted); });
    if (found == personas.end())
        return refuse(client, request.command, LobbyError::kBadPersona);
    enterLobby(client, *found);
    constexpr std::size_t kKeyLength = 32;
    const std::string key = randomText(kKeyLength);
    m_friends.enterLobby(client.persona, key);
    client.send(Message(request.command).text("PERS", client.persona).text("LKEY", key).bytes());
    client.send(aboutSelfMessage(client).bytes());
}

void Service::makePersona(Client& client, const Request& request)
{
    const std::string name = request.text("PERS", kTextSize);
    if (!isValidName(name))
        return refuse(client, request.command, LobbyError::kBadName);
    if (m_store->isTaken(name, client.account))
        return refuse(client, request.command, LobbyError::kTaken);
    if (m_store->personas(client.account).size() >= kMostPersonas)
        return refuse(client, request.command, LobbyError::kTooManyPersonas);
    m_store->addPersona(client.account, name);
    replyWhenStored(client, Message(request.command).text("PERS", name));
}

void Service::removePersona(Client& client, const Request& request)
{
    const std::string name = request.text("PERS", kTextSize);
    if (isSameName(name, client.persona)) // the one under which he is in the lobby
        return refuse(client, request.command, LobbyError::kLoggedIn);
    if (!m_store->removePersona(client.account, name))
        return refuse(client, request.command, LobbyError::kBadPersona);
    m_friends.forget(name);
    m_ranking.forget();
    replyWhenStored(client, Message(request.command).text("PERS", name));
}

} // namespace Server
