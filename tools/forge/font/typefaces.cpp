// Copies the TrueType fonts that the game renders while it runs from Debian's packages to data/fonts/.

#include "forge/forge.h"

#include <filesystem>

namespace
{

const std::vector<std::string> kTypefaces = {
    "/usr/share/fonts/truetype/roboto/unhinted/RobotoCondensed-Bold.ttf",
    "/usr/share/fonts/truetype/roboto/unhinted/RobotoCondensed-BoldItalic.ttf",
    "/usr/share/fonts/truetype/roboto/unhinted/RobotoCondensed-Regular.ttf"};

void copyTypefaces(const Forge::Place& place)
{
    for (const std::string& file : kTypefaces)
        place.write("data/fonts/" + std::filesystem::path(file).filename().string(), place.read(file));
}

const Forge::Registration kRegistered({.name = "typefaces",
                                       .summary = "the TrueType fonts of the HUD and the menus",
                                       .sources = kTypefaces,
                                       .build = copyTypefaces});

} // namespace
