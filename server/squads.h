// The squads that players can download: the files in squads/ of the service's folder.
#pragma once

#include <string>

namespace Server
{

// Returns a line with name, date and address for each, as many as clients have room for: 1023 characters.
std::string listSquads(const std::string& folder);

} // namespace Server
