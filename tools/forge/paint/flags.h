// The nations' flags, for the formats that put them into menus and stands. Each is a source in the paint
// language, content/flags/TEAMID_name.paint, drawn three wide by two high.
#pragma once

#include "forge/forge.h"

#include <map>

namespace Forge
{

// A format that paints flags lists this folder among its sources.
inline constexpr std::string_view kFlagFolder = "content/flags";

// Returns each team's source by its id, to be passed to paintSource.
std::map<int, std::string> listFlags(const Place& place);

} // namespace Forge
