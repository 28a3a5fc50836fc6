// Games on a local network. One machine hosts a game under a name, and up to three others find it there and
// join. Until the game begins, all keep a list of the machines that have come. Main thread only.
//
// COMM_MSG_POLL (control.h) completes the links that hosting and joining begin, and COMM_MSG_STOP leaves the
// game. A lost link changes nothing here: the next game can be hosted or joined at once.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Opens a game to others. Of the name, 16 bytes count, and ";" and ":" become blanks.
void LANGAME_host(std::string_view name);
// Takes the game off the network's list, because it begins or was given up. Does nothing without one.
void LANGAME_withdraw();

struct LanGame
{
    std::string name;
    int machines = 0; // that are in the game
    std::string address;
    std::string version; // as COMM_getNetVersion returns it there
};
// Returns the games that others host, at most 16. They arrive one by one after the first call, most of them
// within a second.
std::vector<LanGame> LANGAME_list();

enum class LanJoin
{
    begun,
    notFound,
    full,
    otherVersion // host and guest need the same version of the game
};
LanJoin LANGAME_join(std::string_view name, std::string_view address); // as the list gives them

struct LanMachine
{
    std::string name, address;
    int number = 0; // in the game; only the host knows that of its guests
};
void LANGAME_setMachineName(std::string_view name); // of this one; 31 bytes count
// Tells the other machines of the game who is there, and hears it from them. Call it again and again until
// the game begins.
void LANGAME_update();
// For a guest who has connected to an address: whether the host is in a room. Such a host tells once a second
// who is there, and which version of the game he has.
enum class LanRoom
{
    unknown,
    open,
    otherVersion // which can't play here
};
LanRoom LANGAME_hearRoom();
// Returns those in the game, the host first. On the host that's at least itself.
std::vector<LanMachine> LANGAME_getMachines();
