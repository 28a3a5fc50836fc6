// The rooms in which players meet, and what everybody is told about them. The lobby's own rooms open one
// after the other, so that a few people find each other; players can make more, which close when the last one
// leaves.
#pragma once

#include "server/client.h"
#include "server/message.h"

#include <memory>

namespace Server
{

struct Room
{
    int id = 0;
    std::string name;
    std::string password; // empty if everybody may enter
    std::string maker;    // empty for the lobby's own rooms
    std::size_t places = 0;
    std::vector<Client*> people;
    std::vector<Client*> watchers; // see Client::watched
    bool countChanged = false;
};

// Describes a person to a client who is in the room, or in none.
Message personMessage(const Client& person, const Room* room, std::uint32_t flags = 0);

// Tells a client under which name he is in the lobby, and in which room.
Message aboutSelfMessage(const Client& person);
std::uint32_t roomFlags(const Room& room);

class Rooms
{
public:
    Rooms();

    Room* find(std::string_view name);
    Room* make(std::string_view name, std::string_view password, std::string_view maker, std::size_t places);

    // Puts the player into the room, or into none. Others hear of it; sendPeople() tells himself.
    void move(Client& client, Room* room);
    void sendPeople(Client& client);
    // Shows him the people of a room in which he isn't. Nothing happens while he is in one.
    void watch(Client& client, Room* room);

    void remove(Client& client); // he has left the lobby

    // Sends the player the list of rooms. From now on he hears of changes.
    void sendRooms(Client& client);
    // The player's ping has changed.
    void updatePerson(Client& client);
    // Tells everybody how many people are in the rooms that have changed. To be called about once a second.
    void announceCounts();

private:
    void adjustOwnRooms();
    void close(Room* room);
    void stopWatching(Client& client);
    void tellListeners(const Message& message);

    std::vector<std::unique_ptr<Room>> m_rooms;
    std::vector<Room*> m_ownRooms; // those of the lobby, in the order in which they opened
    int m_lastId = 0;
    std::vector<Client*> m_listeners; // who hears of changes to the list of rooms
};

} // namespace Server
