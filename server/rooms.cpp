/*
 * Keeps the rooms, the people in them and those who watch from outside, and tells the clients
 * concerned of changes. Entering and leaving go through move(), which keeps client.room and
 * room->people in step, closes a player's room when it is empty and has adjustOwnRooms() open or
 * close the lobby's. watch() and stopWatching() do the same for client.watched and room->watchers.
 * The lists hold plain pointers, so a client must go through remove() before he is destroyed.
 */
#include "server/rooms.h"

#include "server/names.h"

namespace Server
{

namespace
{

constexpr std::size_t kOwnPlaces = 50;
// When every room of the lobby has so many people, the next one opens. It closes again when it is empty and
// another has clearly fewer.
constexpr std::size_t kCrowded = 40, kCalm = 30;

// "1" is the channel in which clients list the room, "0" says that the lobby made it.
std::string ownName(std::size_t number)
{
    constexpr std::array<const char*, 4> kNames = {"10_North", "10_South", "10_East", "10_West"};
    const std::string name = kNames[number % kNames.size()];
    // Number 0 is "10_North", number 4 "10_North_2".
    const std::size_t round = number / kNames.size() + 1;
    return round == 1 ? name : name + "_" + std::to_string(round);
}

Message roomMessage(const Room& room)
{
    Message message(LobbyEvent::kRoom);
    message.number("I", room.id)
        .text("N", room.name)
        .text("H", room.maker)
        .flags("F", roomFlags(room))
        .number("T", std::int32_t(room.people.size()))
        .number("L", std::int32_t(room.places));
    return message;
}

Message personLeftMessage(const Client& person, const Room& room)
{
    Message message(LobbyEvent::kUser);
    message.number("I", person.user).number("T", std::int32_t(room.people.size()));
    return message;
}

// Tells everybody in the room and those who watch it, but not the person whom it is about.
void tellOthers(const Room& room, const Client& about, const Message& message)
{
    // Built once for all who get it.
    const std::vector<std::byte> bytes = message.bytes();
    for (const auto* clients : {&room.people, &room.watchers})
        for (Client* client : *clients)
            if (client != &about && client->wantsUsers)
                client->send(bytes);
}

} // namespace

std::uint32_t roomFlags(const Room& room)
{
    return room.password.empty() ? 0 : LobbyFlag::kPrivate;
}

Message personMessage(const Client& person, const Room* room, std::uint32_t flags)
{
    Message message(LobbyEvent::kUser);
    message.number("I", person.user)
        .text("N", person.persona)
        .flags("F", flags)
        .number("P", person.ping)
        .text("X", person.networkVersion)
        .number("T", room ? std::int32_t(room->people.size()) : 0);
    if (!person.record.empty())
        message.number("R", person.place).text("S", person.record);
    return message;
}

Message aboutSelfMessage(const Client& person)
{
    const Room* const room = person.room;
    Message message(LobbyEvent::kSelf);
    message.text("N", person.persona)
        .flags("F", LobbyFlag::kOwn)
        .number("RI", room ? room->id : 0)
        .text("R", room ? room->name : "")
        .number("RT", room ? std::int32_t(room->people.size()) : 0)
        .flags("RF", room ? roomFlags(*room) : 0);
    return message;
}

Rooms::Rooms()
{
    // Opens the first room, so that m_ownRooms is never empty afterwards; adjustOwnRooms() relies
    // on that.
    adjustOwnRooms();
}

Room* Rooms::find(std::string_view name)
{
    const auto found =
        std::ranges::find_if(m_rooms, [&](const auto& room) { return isSameName(room->name, name); });
    return found != m_rooms.end() ? found->get() : nullptr;
}

Room* Rooms::make(std::string_view name, std::string_view password, std::string_view maker,
                  std::size_t places)
{
    auto room = std::make_unique<Room>();
    room->id = ++m_lastId;
    room->name = name;
    room->password = password;
    room->maker = maker;
    room->places = places;
    m_rooms.push_back(std::move(room));
    // The pointer has been moved away, hence back(). Clients may keep a Room*, since the rooms
    // themselves stay where they are when m_rooms grows.
    tellListeners(roomMessage(*m_rooms.back()));
    return m_rooms.back().get();
}

void Rooms::move(Client& client, Room* room)
{
    // Done before the comparison, so that remove() also frees a watcher who is in no room.
    stopWatching(client);
    if (client.room == room)
        return;
    Room* const left = client.room;
    if (left)
    {
        // Taken out before the message is made, so that its count is right: of 5 people, 4 remain.
        // On entering, he is added first for the same reason.
        std::erase(left->people, &client);
        left->countChanged = true;
        tellOthers(*left, client, personLeftMessage(client, *left));
    }
    client.room = room;
    if (room)
    {
        room->people.push_back(&client);
        room->countChanged = true;
        tellOthers(*room, client, personMessage(client, room));
    }
    // Rooms without a maker are the lobby's. They are left to adjustOwnRooms(), which must take
    // them off m_ownRooms as well.
    if (left && left->people.empty() && !left->maker.empty())
        close(left);
    adjustOwnRooms();
}

void Rooms::sendPeople(Client& client)
{
    const Room* const room = client.room ? client.room : client.watched;
    if (!room || !client.wantsUsers)
        return;
    for (const Client* person : room->people)
        client.send(personMessage(*person, room, person == &client ? LobbyFlag::kOwn : 0).bytes());
}

void Rooms::watch(Client& client, Room* room)
{
    // Who is in a room sees its people already and can't watch another.
    if (client.room || client.watched == room)
        return;
    // Takes the people of the old room off the client's list before sendPeople() sends those of
    // the new one.
    if (client.watched && client.wantsUsers)
        for (const Client* person : client.watched->people)
            client.send(personLeftMessage(*person, *client.watched).bytes());
    stopWatching(client);
    client.watched = room;
    if (room)
        room->watchers.push_back(&client);
    sendPeople(client);
}

void Rooms::stopWatching(Client& client)
{
    if (Room* const room = std::exchange(client.watched, nullptr))
        std::erase(room->watchers, &client);
}

void Rooms::remove(Client& client)
{
    move(client, nullptr);
    std::erase(m_listeners, &client);
}

void Rooms::sendRooms(Client& client)
{
    for (const auto& room : m_rooms)
        client.send(roomMessage(*room).bytes());
    // From now on the client hears of changes through tellListeners(). Listed twice, he would get
    // each message twice.
    if (std::ranges::find(m_listeners, &client) == m_listeners.end())
        m_listeners.push_back(&client);
}

void Rooms::updatePerson(Client& client)
{
    if (!client.room)
        return;
    // tellOthers() leaves him out; he gets his own copy, marked with kOwn.
    tellOthers(*client.room, client, personMessage(client, client.room));
    if (client.wantsUsers)
        client.send(personMessage(client, client.room, LobbyFlag::kOwn).bytes());
}

void Rooms::announceCounts()
{
    std::string counts;
    constexpr std::size_t kMostCounts = 3000; // characters; the others follow with the next call
    // The size is tested first, so that a room that no longer fits keeps its mark for the next
    // call. "7,3,9,12" says that room 7 has 3 people and room 9 has 12.
    for (const auto& room : m_rooms)
        if (counts.size() < kMostCounts && std::exchange(room->countChanged, false))
            counts += (counts.empty() ? "" : ",") + std::to_string(room->id) + "," +
                      std::to_string(room->people.size());
    if (!counts.empty())
        tellListeners(Message(LobbyEvent::kCounts).lines("Z=" + counts + "\n"));
}

void Rooms::tellListeners(const Message& message)
{
    const std::vector<std::byte> bytes = message.bytes();
    for (Client* client : m_listeners)
        client->send(bytes);
}

void Rooms::close(Room* room)
{
    tellListeners(Message(LobbyEvent::kRoom).number("I", room->id));
    // Watchers would otherwise keep a pointer to a deleted room. People aren't looked after here:
    // the room must have none, as both callers make sure.
    for (Client* watcher : room->watchers)
        watcher->watched = nullptr;
    std::erase_if(m_rooms, [room](const auto& one) { return one.get() == room; });
}

void Rooms::adjustOwnRooms()
{
    // Without rooms the result is 50. So the first room opens, and a single one never closes, as
    // there is no other with fewer than 30.
    const auto fewestIn = [](std::span<Room* const> rooms)
    {
        std::size_t fewest = kOwnPlaces;
        for (const Room* room : rooms)
            fewest = std::min(fewest, room->people.size());
        return fewest;
    };
    // With 40 and 41 people in two rooms a third opens. It closes once it is empty and one of the
    // others is below 30; the gap keeps a few people who come and go from opening and closing it
    // each time.
    if (fewestIn(m_ownRooms) >= kCrowded) // also if there is none yet
        m_ownRooms.push_back(make(ownName(m_ownRooms.size()), {}, {}, kOwnPlaces));
    else if (Room* const last = m_ownRooms.back();
             last->people.empty() && fewestIn(std::span(m_ownRooms).first(m_ownRooms.size() - 1)) < kCalm)
    {
        // Taken off the list first, since close() destroys the room.
        m_ownRooms.pop_back();
        close(last);
    }
}

} // namespace Server
