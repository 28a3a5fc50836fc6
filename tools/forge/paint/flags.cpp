/*
 * Finds the flag sources and orders them by the team id that begins their file names, leaving out
 * the folder of shared parts.
 */
#include "forge/paint/flags.h"

#include "forge/paint/script.h"
#include "system/number.h"

namespace Forge
{

std::map<int, std::string> listFlags(const Place& place)
{
    std::map<int, std::string> flags;
    for (const std::string& source : place.list(kFlagFolder, kPaintEnding))
    {
        const std::string name = source.substr(kFlagFolder.size() + 1);
        if (name.starts_with("parts/"))
            continue;
        const std::optional<int> team = NUMBER_read<int>(name.substr(0, name.find('_')));
        // From "12_name.paint" only "12" is read. emplace fails when the id is taken, so two flags
        // for one team stop the build.
        if (!team || !flags.emplace(*team, source).second)
            throw Error(source + ": its name must begin with the id of a team that has no other flag");
    }
    return flags;
}

} // namespace Forge
