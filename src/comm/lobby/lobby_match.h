// A match that was arranged in the lobby, from the link to the opponent to the players' new places in the
// ranking: its result goes into the record for the lobby, and when the player is back in the menus, the
// session logs in again by itself, reports the match and reads what it has changed. Main thread only.
#pragma once

#include "comm/lobby/users.h"

#include <optional>

// Call this when the link to the opponent of CommLobby::Match() has been made: the next match then counts for
// the ranking of both.
void LOBBYMATCH_begin();
// Whether the two are linked for a match that counts for the ranking, or play it.
bool LOBBYMATCH_isRanked();

// While the session logs in again, leave it alone.
bool LOBBYMATCH_isReporting();
// Returns, once after each match, whether the session has begun to log in again. It may have failed since.
bool LOBBYMATCH_takeReturn();
// How the player stands after his last match in the lobby, as long as nobody has taken it. Whoever has no
// place yet is not there.
struct LobbyStanding
{
    std::optional<Comm::LobbyUserRecord> before, after;
    bool isRefused = false; // the lobby expects no report of the match: it is decided, or was never stored
};
std::optional<LobbyStanding> LOBBYMATCH_takeStanding();
