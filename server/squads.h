// The squads that players can download: the files in squads/ of the service's folder.
#pragma once

#include <string>
#include <string_view>

namespace Server
{

// Whether a file of that name is offered. Such names need no quoting, neither in lists nor in addresses.
bool isSquadsName(std::string_view name);

// Returns a line with name, date and address for each, as many as clients have room for: 1023 characters.
std::string listSquads(const std::string& folder);

} // namespace Server
