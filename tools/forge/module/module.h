// Sound modules as people write them: a sound bank, and what the game's sound events do with it
// (content/sound/README.md).
#pragma once

#include "forge/module/patch.h"

namespace Forge
{

struct ModuleText
{
    std::vector<SoundLine> sounds;
    std::vector<std::vector<PatchLine>> patches; // an event each
    std::vector<ExportedVariable> variables;     // that the patches share
    std::map<std::string, std::string> songs;    // the texts of those that samples play
    std::string all;                             // the text with what it includes
};
// `read` gives the texts that are included, and those of songs.
ModuleText readModuleText(const std::string& text, const std::string& name,
                          const std::function<std::string(const std::string&)>& read);

struct ModuleFiles
{
    std::vector<std::byte> module, streams;
};
ModuleFiles buildModule(ModuleText text);
// The table of exports of all modules: a patch may use what another module declares.
std::vector<std::byte> buildExports(const std::vector<ModuleText>& modules);

} // namespace Forge
