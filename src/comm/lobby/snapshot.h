// Rows of the ranking, as they were when somebody asked for them.
#pragma once

#include "comm/lobby/users.h"

#include <optional>

namespace Comm
{

class CommLobby;

// By what the ranking is sorted: places from the first on, of everything else the most first.
enum class RankingColumn
{
    place = 0,
    matches = 1,
    wins = 2,
    losses = 3,
    draws = 4,
    points = 5,
    goalsFor = 6,
    goalsAgainst = 7,
    averageGoalsFor = 8,
    averageGoalsAgainst = 9,
    opponentsPlace = 10,
    unbeaten = 11
};

class LobbySnapshot
{
public:
    LobbySnapshot(CommLobby& session, int channel) : m_session(session), m_channel(channel) {}

    // Asks for so many rows from the given one on, which is counted from 0.
    bool Request(RankingColumn column, int start, int rows);
    bool IsReady(); // all rows are there
    int Count();
    std::optional<LobbyUserRecord> Entry(int index);

private:
    CommLobby& m_session;
    int m_channel;
    std::optional<int> m_rows; // as the lobby has announced them
    int m_number = 0;          // of the last request
};

} // namespace Comm
