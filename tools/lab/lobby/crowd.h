// Many clients in one process, which log in, move about and chat, to measure the lobby's service.
#pragma once

#include <cstdint>
#include <string>

namespace Lab
{

class LobbyService;

struct Crowd
{
    int people = 1000;
    int seconds = 30;
    int linesPerSecond = 400; // said by all of them; each line goes to everybody in a room of 50 places
    int movesPerSecond = 20;
};

struct CrowdResult
{
    bool complete = false;     // everybody came in, nobody was thrown out, and all who spoke heard themselves
    std::string problem;       // if not
    double secondsToEnter = 0; // for all
    int said = 0;
    double deliveredPerSecond = 0;
    double middleDelay = 0, longDelay = 0,
           longestDelay = 0;       // in ms; 99 % of the lines came before the long one
    double processorShare = 0;     // of one core, by the service, while they talk
    double kilobytesPerPerson = 0; // of the service's memory
};

CrowdResult runLobbyCrowd(const Crowd& crowd, const LobbyService& service);
void print(const CrowdResult& result);

} // namespace Lab
