// Loads and runs sound modules (image.h).
#pragma once

#include "snd/module/image.h"

#include <functional>
#include <string_view>

struct SndModuleSource
{
    std::string_view name; // of the module's file, for messages
    // The file with the module's streams, and where they begin in it. Empty without streams.
    std::string_view streamFile = {};
    std::uint32_t streamOffset = 0;
};

// Returns the module's id, above 0, or an error; a damaged file is refused with a message. The host provides
// the memory in which the module stays (it may be the file's own), and frees it after removing the module.
// The memory must lie in the region.
int SND_loadModule(std::span<std::byte> file, const SndModuleSource& source,
                   const std::function<void*(std::size_t size, std::uint32_t hint)>& provideMemory);
int SND_removeModule(int id); // and ends its sounds
void SND_removeAllModules();

// For the programs: ends the record if its program has asked for it.
void SND_destroyRecord(SndOwner& owner);
int SND_countRecords(); // of all modules
