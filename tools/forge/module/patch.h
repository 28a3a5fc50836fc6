// Compiles the patches of a sound module: what happens when an event starts, written as formulas that run at
// every control tick (content/sound/README.md).
#pragma once

#include "forge/module/module_writer.h"
#include "forge/sound/sound.h"

namespace Forge
{

struct PatchLine
{
    std::string place, text; // the place names file and line
};

// What a `play` line can name.
struct PlayableSounds
{
    const BankText& bank;
    std::vector<std::uint32_t> streamOffsets; // of the bank's streams, in the module's stream file
};

// The first line is the event's. Throws Forge::Error.
ModuleObject compilePatch(std::span<const PatchLine> lines, const PlayableSounds& sounds);

// Patches share variables of their own, beside the game's. Each remembers which take a sound played last.
std::vector<std::string> patchVariables(std::span<const PatchLine> lines);

} // namespace Forge
