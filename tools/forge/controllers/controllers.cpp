// Checks the game's list of pad classes and hands it on as it is: players write lines of the same kind.

#include "forge/forge.h"
#include "input/mapping.h"

namespace Forge
{

static constexpr const char* kSource = "content/system/config.csv";

static void build(const Place& place)
{
    const std::string text = place.readText(kSource);
    const PadClasses read = MAPPING_readclasses(text);
    if (!read.badLines.empty())
        throw Error(std::string(kSource) + ":" + std::to_string(read.badLines.front()) +
                    ": class, name, 9 buttons, 4 axes");
    place.write("data/system/config.csv", text);
}

static const Format kFormat{.name = "controllers",
                            .summary = "which button of which pad does what",
                            .sources = {kSource},
                            .build = build,
                            .command = nullptr};
static const Registration kRegistered(kFormat);

} // namespace Forge
