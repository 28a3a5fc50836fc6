// Most settings change the course of a match, and each player may have others in user.ini or in the options.
// While machines are linked, all play by the host's. What only concerns picture, sound or one person stays
// each machine's own.
#pragma once

#include <string>
#include <string_view>

// Returns what differs from the game's own values, as a text for another machine.
std::string SHAREDSETTINGS_describe();
// Plays by those settings, and by the game's own values for all others, until they are restored. What doesn't
// fit its setting is left out.
void SHAREDSETTINGS_follow(std::string_view description);
void SHAREDSETTINGS_restore(); // does nothing if none are followed

// The host describes its settings, and the others follow them. Returns false if the link breaks.
bool SHAREDSETTINGS_exchange();
