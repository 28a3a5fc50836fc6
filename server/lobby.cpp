// The service's answers to players in the lobby: rooms, messages, matches and news. Also the table of all
// requests.

#include "server/names.h"
#include "server/service.h"
#include "server/squads.h"

namespace Server
{

namespace
{

constexpr std::size_t kTextSize = 64;  // more than any valid name or password has
constexpr std::size_t kLineSize = 512; // of what players say to each other; challenges are the longest

// Clients list rooms by their first two characters: players' rooms are in channel 5 and of type 1.
constexpr std::string_view kPlayersRoom = "51_";

bool isValidRoomName(std::string_view name)
{
    return name.starts_with(kPlayersRoom) && isValidName(name.substr(kPlayersRoom.size()));
}

} // namespace

const std::map<TagCode, Service::Handler> Service::kHandlers = {
    {LobbyCommand::kDirectory, {Stage::connected, &Service::redirect}},
    {LobbyCommand::kSessionKey, {Stage::connected, &Service::exchangeKeys}},
    {LobbyCommand::kCreateAccount, {Stage::greeted, &Service::makeAccount}},
    {LobbyCommand::kLogIn, {Stage::greeted, &Service::logIn}},
    {LobbyCommand::kLostAccount, {Stage::greeted, &Service::reportLost}},
    {LobbyCommand::kChangeAccount, {Stage::loggedIn, &Service::changePassword}},
    {LobbyCommand::kSelectPersona, {Stage::loggedIn, &Service::choosePersona}},
    {LobbyCommand::kCreatePersona, {Stage::loggedIn, &Service::makePersona}},
    {LobbyCommand::kDeletePersona, {Stage::loggedIn, &Service::removePersona}},
    {LobbyCommand::kFindUser, {Stage::loggedIn, &Service::findUser}},
    {LobbyCommand::kNews, {Stage::loggedIn, &Service::sendNews}},
    {LobbyCommand::kRank, {Stage::loggedIn, &Service::takeReport}},
    {LobbyCommand::kSnapshot, {Stage::loggedIn, &Service::sendRanking}},
    {LobbyCommand::kSelectLists, {Stage::inLobby, &Service::selectLists}},
    {LobbyCommand::kFindOnline, {Stage::inLobby, &Service::findOnline}},
    {LobbyCommand::kCreateRoom, {Stage::inLobby, &Service::makeRoom}},
    {LobbyCommand::kMove, {Stage::inLobby, &Service::enterRoom}},
    {LobbyCommand::kPeek, {Stage::inLobby, &Service::watchRoom}},
    {LobbyCommand::kSay, {Stage::inLobby, &Service::say}},
    {LobbyCommand::kReport, {Stage::inLobby, &Service::reportAbuse}},
    {LobbyCommand::kChallenge, {Stage::inLobby, &Service::challenge}},
    {LobbyCommand::kQuickMatch, {Stage::inLobby, &Service::searchMatch}},
};

void Service::selectLists(Client& client, const Request& request)
{
    accept(client, request.command);
    client.wantsUsers = request.number("USERS") != 0;
    client.wantsMessages = request.number("MESGS") != 0;
    if (request.number("ROOMS") != 0)
        m_rooms.sendRooms(client);
    m_rooms.sendPeople(client);
}

// Finds a user by a persona's name. The player's own account name finds all of his personas.
void Service::findUser(Client& client, const Request& request)
{
    const std::string account = request.text("NAME", kTextSize), persona = request.text("PERS", kTextSize);
    Message answer(request.command);
    if (persona.empty())
    {
        if (!isSameName(account, client.accountName))
            return refuse(client, request.command, LobbyError::kNoSuchUser);
        answer.text("NAME", client.accountName).text("PERSONAS", joinPersonas(client.account));
        return client.send(answer.bytes());
    }
    const auto name = m_store->findPersona(persona);
    if (!name)
        return refuse(client, request.command, LobbyError::kNoSuchUser);
    // The account's name is half of what one needs to log in, so others read the persona in its place.
    answer.text("NAME", *name).text("PERS", *name);
    if (const PlayerRecord* const record = m_ranking.find(*name))
        answer.text("STAT", recordText(*record));
    if (const Client* const online = findPersona(persona); online && online->room)
        answer.text("ROOM", online->room->name);
    client.send(answer.bytes());
}

void Service::findOnline(Client& client, const Request& request)
{
    const Client* const found = findPersona(request.text("PERS", kTextSize));
    if (!found)
        return refuse(client, request.command, LobbyError::kNoSuchUser);
    Message answer(request.command);
    answer.text("M", found->persona).text("N", found->persona);
    if (!found->record.empty())
        answer.text("S", found->record);
    client.send(answer.bytes());
}

void Service::makeRoom(Client& client, const Request& request)
{
    constexpr int kLeastPlaces = 2, kMostPlaces = 50;
    const std::string name = request.text("NAME", kTextSize);
    if (!isValidRoomName(name))
        return refuse(client, request.command, LobbyError::kForbiddenName);
    Room* room = m_rooms.find(name);
    if (room && request.number("IGNEXIST") == 0)
        return refuse(client, request.command, LobbyError::kTaken);
    const std::string password = request.text("PASS", kTextSize);
    if (room && room != client.room)
    {
        if (!room->password.empty() && password != room->password)
            return refuse(client, request.command, LobbyError::kWrongPassword);
        if (room->people.size() >= room->places)
            return refuse(client, request.command, LobbyError::kFull);
    }
    if (!room && !client.lines.take(m_now)) // everybody in the lobby hears of a new room
        return refuse(client, request.command, LobbyError::kTooFast);
    if (!room)
        room = m_rooms.make(name, password, client.persona,
                            std::size_t(std::clamp(request.number("CAP"), kLeastPlaces, kMostPlaces)));
    // The player also enters the room at once, because empty rooms are closed.
    moveTo(client, room, request.command);
    client.send(aboutSelfMessage(client).bytes());
    m_rooms.sendPeople(client);
}

void Service::enterRoom(Client& client, const Request& request)
{
    const std::string name = request.text("NAME", kTextSize);
    Room* const room = name.empty() ? nullptr : m_rooms.find(name); // without a name he leaves his room
    if (!name.empty() && !room)
        return refuse(client, request.command, LobbyError::kNoRoom);
    if (room && room != client.room)
    {
        if (!room->password.empty() && request.text("PASS", kTextSize) != room->password)
            return refuse(client, request.command, LobbyError::kWrongPassword);
        if (room->people.size() >= room->places)
            return refuse(client, request.command, LobbyError::kFull);
    }
    moveTo(client, room, request.command);
    m_rooms.sendPeople(client);
}

// Moves the player and answers his request.
void Service::moveTo(Client& client, Room* room, TagCode command)
{
    const int leftId = client.room ? client.room->id : -1;
    const int leftCount = client.room ? int(client.room->people.size()) - 1 : 0;
    const bool moves = room != client.room;
    m_rooms.move(client, room);
    Message answer(command);
    answer.number("IDENT", room ? room->id : 0)
        .text("NAME", room ? room->name : "")
        .number("COUNT", room ? std::int32_t(room->people.size()) : 0)
        .flags("FLAGS", room ? roomFlags(*room) : 0);
    if (moves && leftId >= 0)
        answer.number("LIDENT", leftId).number("LCOUNT", leftCount);
    client.send(answer.bytes());
}

void Service::watchRoom(Client& client, const Request& request)
{
    accept(client, request.command);
    m_rooms.watch(client, m_rooms.find(request.text("NAME", kTextSize)));
}

// To the player's room, or to one other player. Clients also use private messages to agree on a match.
void Service::say(Client& client, const Request& request)
{
    const std::string line = request.text("TEXT", kLineSize), to = request.text("PRIV", kTextSize);
    const bool isChallenge =
        !to.empty() && TagFieldGetFlags(TagFieldFind(request.body, "ATTR")) & LobbyFlag::kChallenge;
    Client* const receiver = to.empty() ? nullptr : findPersona(to);
    if (line.empty())
        return refuse(client, request.command, LobbyError::kNoText);
    if (to.empty() && !client.room)
        return refuse(client, request.command, LobbyError::kNoRoom);
    if (!to.empty() && !receiver)
        return refuse(client, request.command, LobbyError::kNoSuchUser);
    if (!(isChallenge ? client.challenges : client.lines).take(m_now))
        return refuse(client, request.command, LobbyError::kTooFast);
    accept(client, request.command);

    const std::uint32_t flags =
        (receiver ? LobbyFlag::kPrivate : 0) | (isChallenge ? LobbyFlag::kChallenge : 0);
    const auto message = [&](std::uint32_t ownFlag)
    {
        return Message(LobbyEvent::kMessage)
            .text("N", client.persona)
            .text("T", line)
            .flags("F", flags | ownFlag)
            .bytes();
    };
    const std::vector<std::byte> forOthers = message(0);
    const auto sendTo = [&](Client& listener)
    {
        if (&listener != &client && listener.wantsMessages)
            listener.send(forOthers);
    };
    if (receiver)
        sendTo(*receiver);
    else
        for (Client* const listener : client.room->people)
            sendTo(*listener);
    if (client.wantsMessages)
        client.send(message(LobbyFlag::kOwn));
}

void Service::reportAbuse(Client& client, const Request& request)
{
    const auto persona = m_store->findPersona(request.text("PERS", kTextSize));
    if (!persona)
        return refuse(client, request.command, LobbyError::kNoSuchUser);
    if (!client.lines.take(m_now))
        return refuse(client, request.command, LobbyError::kTooFast);
    m_store->addRequest(RequestKind::abuse, *persona, client.persona);
    replyWhenStored(client, Message(request.command));
}

void Service::challenge(Client& client, const Request& request)
{
    const std::string name = request.text("PERS", kTextSize);
    if (name == "*") // takes the last one back
    {
        m_matches.withdrawChallenge(client);
        return accept(client, request.command);
    }
    Client* const opponent = findPersona(name);
    if (!opponent || opponent == &client)
        return refuse(client, request.command, LobbyError::kNoSuchUser);
    accept(client, request.command);
    constexpr std::size_t kTournamentSize = 16;
    m_matches.challenge(
        client, *opponent,
        {opponent->persona, request.number("HOST") != 0, request.text("P1", kTournamentSize)});
}

void Service::searchMatch(Client& client, const Request& request)
{
    accept(client, request.command);
    const std::int32_t kind = request.number("KIND"); // "*", which ends the search, reads 0
    if (kind == 0)
        m_matches.withdrawSearch(client);
    else
        m_matches.search(client, kind);
}

// The status of the answer names the kind.
void Service::sendNews(Client& client, const Request& request)
{
    switch (request.number("NAME"))
    {
    case 1:
        return client.send(Message(request.command, LobbyError::newsOfKind(1)).lines("URL=/news.\n").bytes());
    case 2:
        return client.send(
            Message(request.command, LobbyError::newsOfKind(2)).lines(listSquads(m_options.folder)).bytes());
    case 3: // settings of clients; they keep to their own
        return client.send(Message(request.command, LobbyError::newsOfKind(3)).bytes());
    default:
        return refuse(client, request.command, LobbyError::kNoSuchAccount);
    }
}

} // namespace Server
