// The accounts with which the player enters lobbies. They lie in the save folder beside the lobbies' keys, in
// a file that only its owner can read. Main thread only.
//
// An account belongs to a lobby, and a lobby is known by its key alone: an address can lead to another lobby,
// now or tomorrow. So a password is found by the key of its lobby, never by an address, and whoever sends one
// must have that key from the connection that he sends it on (CommLobby::ServerKey()).
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct KeptAccount
{
    std::string lobby;    // its key
    std::string server;   // "address:port", as the player gave it last
    std::string name;     // of the account
    std::string persona;  // under which others saw him last; empty if he was never in the lobby
    std::string password; // empty if it isn't known, and the player has to type it
};

// The one that was used last in the lobby with this key, of this name if one is given. One that was never in
// the lobby is returned only if no other one fits.
std::optional<KeptAccount> ACCOUNT_ofLobby(std::string_view key, std::string_view name = {});
// Replaces only the account of the same lobby and name: nobody else knows the others' passwords.
bool ACCOUNT_keep(const KeptAccount& account);
void ACCOUNT_forget(std::string_view key, std::string_view name);
// The player trusts that the lobby at this address ("address:port") has a new key, so whoever has that key
// gets his accounts there. Returns its former key. If he has been in a lobby with the new key already, it is
// another one, which gets no accounts, and nothing is returned.
std::string ACCOUNT_trustKey(std::string_view server, std::string_view key);

// What a screen can show before a lobby has answered.
struct ExpectedAccount
{
    std::string name;
    bool hasPassword = false;
};
std::optional<ExpectedAccount> ACCOUNT_expect(std::string_view server); // "address:port"
std::string ACCOUNT_lastServer(); // the same of the account that was used last; empty if there is none

std::string ACCOUNT_makePassword();
// Returns the name as far as a lobby takes it. Too short ones, and "P 1", become "Player" and a number.
std::string ACCOUNT_makeName(std::string_view wanted);
std::string ACCOUNT_makeOtherName(std::string_view taken); // the same with a number
