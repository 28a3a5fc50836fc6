// The lobby on a terminal: shows who comes, goes and speaks, and says what is typed.
#pragma once

#include <string>

namespace Lab
{

struct ConsoleVisit
{
    std::string server; // "host" or "host:port"
    std::string name;
    bool acceptNewKey = false; // the owner has said that the lobby's key has changed
};
int visitLobby(const ConsoleVisit& visit); // returns the program's exit code

} // namespace Lab
