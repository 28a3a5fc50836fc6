// All formations that the game knows, for line-ups, the computer's manager and the menus. They are loaded
// when the first is asked for. What is not there is null; `players` counts the keeper.
#pragma once

#include "ai/team/formation/formation_file.h"

#include <optional>
#include <span>
#include <string>

// False, with a message, when the archive or its index is missing or damaged: the formations stay as they
// were. A damaged member is left out, with a message.
bool FORMATION_loadIndex();
bool FORMATION_loadIndex(std::span<const std::byte> archive, std::string_view source);

const FormationData* FORMATION_first();
const FormationData* FORMATION_next(const FormationData& formation);
const FormationData* FORMATION_byIndex(int poolIndex);
int FORMATION_currentIndex(const FormationData* formation); // its pool index; -1 for none

const FormationData* FORMATION_findRaw(const FormationKey& key);
const FormationData* FORMATION_findByName(std::string_view name);
std::string FORMATION_displayName(int poolIndex); // "4_4_2A", "4_4_2 M1"

// For a side that has lost players. One that is small enough stays.
const FormationData* FORMATION_reduce(const FormationData* formation, int players);
int FORMATION_indexForPlayers(int players, int poolIndex);
// With that letter, else with "N".
const FormationData* FORMATION_findForPlayers(std::string_view baseName, int players, char letter);
// Where an outfield slot, from 0, of that formation stands at its own kick-off; 0 when there is none.
int FORMATION_slotPosX(std::string_view baseName, int players, char letter, int slot);
int FORMATION_slotPosZ(std::string_view baseName, int players, char letter, int slot);

// For menus: the formations of a full side that have a normal kind, 35 at most.
struct FormationListEntry
{
    std::string baseName;
    bool noAttackingVariant;
};
std::span<const FormationListEntry> FORMATION_listBaseFormations();
