// Puts a sound module's file together (src/snd/module/image.h).
#pragma once

#include "snd/module/image.h"

#include <string>
#include <vector>

namespace Forge
{

// What one event does: the template of its records, and the program that runs on them.
struct ModuleObject
{
    struct Reference // a word of the record that points to a table
    {
        std::size_t word;
        std::vector<std::byte> table;
    };
    struct Import // a handle in the record
    {
        std::size_t handle;
        SndModuleImport::Kind kind;
        std::string name;
    };
    std::string event;
    int mostLive = 1;
    int variableSlots = 0, messageSlots = 0;
    bool hasParameterSlot = false;
    std::vector<std::uint32_t> soundSlots;
    std::vector<std::byte> record;
    std::size_t owner = 0;
    std::vector<SndStep> program; // with its end
    std::vector<Reference> references;
    std::vector<Import> imports;
};

std::vector<std::byte> writeModule(const std::vector<ModuleObject>& objects,
                                   const std::vector<std::byte>& bank);

// Returns the id under which the modules export a name. The game defines the ids of the names that it uses;
// others get one that is computed from their letters.
std::int16_t exportId(const std::string& name);
struct ExportedVariable
{
    std::string name;
    std::int32_t value;
};
// Writes the export table, through which the game finds events and variables by their ids: those that the
// game uses, and the given ones.
std::vector<std::byte> writeExports(const std::vector<ExportedVariable>& variables);

} // namespace Forge
