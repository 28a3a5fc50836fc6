// The accounts with which the player enters lobbies. They lie in the save folder beside the lobbies' keys, in
// a file that only its owner can read. Main thread only.
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct KeptAccount
{
    std::string server;   // "address:port", as the player has given it
    std::string name;     // of the account
    std::string persona;  // under which others saw him last; empty if he was never in the lobby
    std::string password; // empty if it isn't known, and the player has to type it
};

// The one that was used last, of this name if one is given. One that was never in the lobby is returned only
// if no other one fits.
std::optional<KeptAccount> ACCOUNT_ofServer(std::string_view server, std::string_view name = {});
std::optional<KeptAccount> ACCOUNT_last(); // of all servers
// The same for the lobby with this key, at whichever address the player met it. An account that was never in
// the lobby is left out: its name may be somebody else's.
std::optional<KeptAccount> ACCOUNT_ofKey(std::string_view key, std::string_view name = {});
// Replaces only the account of the same server and name: nobody else knows the others' passwords.
bool ACCOUNT_keep(const KeptAccount& account);
void ACCOUNT_forget(std::string_view server, std::string_view name);

std::string ACCOUNT_makePassword();
// Returns the name as far as a lobby takes it. Too short ones, and "P 1", become "Player" and a number.
std::string ACCOUNT_makeName(std::string_view wanted);
std::string ACCOUNT_makeOtherName(std::string_view taken); // the same with a number
