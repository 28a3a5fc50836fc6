/*
 * Looks up two numbers by name in the parsed settings and turns a missing or unusable one into an
 * Error.
 */
#include "forge/settings/pitch_size.h"

#include "forge/forge.h"
#include "system/number.h"
#include "system/settings.h"

namespace Forge
{

PitchSize readPitchSize(std::string_view settings)
{
    const VarText text = VAR_readini(settings);
    const auto read = [&](const std::string& name)
    {
        const auto line = std::ranges::find(text.lines, name, &VarLine::name);
        const float size = line == text.lines.end() ? 0 : NUMBER_read<float>(line->value).value_or(0);
        // The negated test also catches NaN, besides zero, negative and unreadable values.
        if (!(size > 0))
            throw Error(std::string(kPitchSettings) + ": " + name + " is missing");
        return size;
    };
    return {read("FIELD_WIDTH"), read("FIELD_LENGTH")};
}

} // namespace Forge
