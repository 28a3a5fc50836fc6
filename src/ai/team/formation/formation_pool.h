// The pool of all formations, used by line-ups, the computer's manager and the menus. It is loaded on first
// use. Look-ups return null for a formation that does not exist. A `players` argument includes the
// goalkeeper.
#pragma once

#include "ai/team/formation/formation_file.h"

#include <optional>
#include <span>
#include <string>

// Returns false, with a message, if the archive or its index is missing or damaged; the pool is then
// unchanged. A damaged member is skipped with a message.
bool FORMATION_loadIndex();
bool FORMATION_loadIndex(std::span<const std::byte> archive, std::string_view source);

const FormationData* FORMATION_first();
const FormationData* FORMATION_next(const FormationData& formation);
const FormationData* FORMATION_byIndex(int poolIndex);
int FORMATION_currentIndex(const FormationData* formation); // its pool index; -1 for none

const FormationData* FORMATION_findRaw(const FormationKey& key);
const FormationData* FORMATION_findByName(std::string_view name);
std::string FORMATION_displayName(int poolIndex); // "4_4_2A", "4_4_2 M1"

// Returns the formation reduced to this number of players, for a team that has lost some. A formation that is
// small enough is returned as it is.
const FormationData* FORMATION_reduce(const FormationData* formation, int players);
int FORMATION_indexForPlayers(int players, int poolIndex);
// Returns the variant with this mentality letter, or else the normal one ("N"), reduced to this number of
// players.
const FormationData* FORMATION_findForPlayers(std::string_view baseName, int players, char letter);
// Return the coordinates of an outfield slot (counted from 0) at the team's own kick-off, or 0 if the
// formation or the slot does not exist.
int FORMATION_slotPosX(std::string_view baseName, int players, char letter, int slot);
int FORMATION_slotPosZ(std::string_view baseName, int players, char letter, int slot);

// The list for the menus: up to 35 eleven-player formations that have a normal variant.
struct FormationListEntry
{
    std::string baseName;
    bool noAttackingVariant;
};
std::span<const FormationListEntry> FORMATION_listBaseFormations();
