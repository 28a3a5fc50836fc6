// The size of the pitch, for formats whose data follows its lines.
#pragma once

#include <string_view>

namespace Forge
{

inline constexpr const char* kPitchSettings = "content/settings/match.ini"; // list it among the sources

struct PitchSize
{
    float width = 0, length = 0; // units
};

// Reads FIELD_WIDTH and FIELD_LENGTH from the text of that file. Throws an Error if one is missing.
PitchSize readPitchSize(std::string_view settings);

} // namespace Forge
