// A whole visit to the lobby as the settings say, without menus: log-in, ranking, news, a room, and a
// challenge between the two machines that run it.
#pragma once

// Ends when a match is agreed: the link then knows whether this machine hosts it and where the other one is.
// Returns false if it has not come so far.
bool COMM_lobbyTestSession();
