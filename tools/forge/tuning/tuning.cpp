// Packs what the computer's sides are tuned by: the defaults, which are ordinary settings too, and the styles
// that are laid over them.

#include "ai/team/tuning.h"
#include "file/archive.h"
#include "file/paths.h"
#include "forge/forge.h"
#include "system/settings.h"

namespace Forge
{

static constexpr const char* kDefaults = "content/settings/ai/default.ini";
static constexpr const char* kStyles = "content/styles";

// What the defaults do not set back would stay in force for the next side.
static void checkStyle(const std::string& file, const std::string& text, const VarText& defaults)
{
    const VarText style = VAR_readini(text);
    if (style.brokenLine)
        throw Error(file + ":" + std::to_string(style.brokenLine) +
                    ": is neither \"[section]\" nor \"NAME = value\"");
    for (const VarLine& line : style.lines)
        if (!std::ranges::count(defaults.lines, line.name, &VarLine::name) ||
            VAR_parsevalue(line.value).type != VarType::integer)
            throw Error(file + ":" + std::to_string(line.number) +
                        ": needs a name of default.ini and a whole number");
}

static void build(const Place& place)
{
    const std::string defaults = place.readText(kDefaults);
    std::vector<ArchiveSource> members = {{std::string(FILE_filename(kDefaults)), place.read(kDefaults)}};
    for (const std::string& file : place.list(kStyles, ".ini"))
    {
        checkStyle(file, place.readText(file), VAR_readini(defaults));
        members.push_back({std::string(FILE_filename(file)), place.read(file)});
    }
    place.write(kTuningArchive, BIG_build(members));
}

static const Format kTuning{.name = "tuning",
                            .summary = "how the computer's sides like to play",
                            .sources = {kDefaults, kStyles},
                            .build = build};
static const Registration kRegistered(kTuning);

} // namespace Forge
