// Formation ids, as the database and the menus use them. The id in a team's row or sheet stands for a full
// name such as "4_4_2A"; the menus show its base name ("4-4-2") and its mentality separately.
#pragma once

#include "ai/team/formation/formation_file.h"
#include "match/line_up/sheet.h"

#include <optional>
#include <string>
#include <vector>

struct FormationNames
{
    std::vector<std::string> full; // by id; "" for a name that is too long
    std::vector<std::string> base; // without duplicates, in the order of the ids from 1 on
};
const FormationNames& FORMATION_nameLists(); // loads the lists on first use
void FORMATION_loadNames();

// Both return "" for a number that is not in the list.
std::string_view FORMATION_fullName(int id);
std::string_view FORMATION_baseName(int baseIndex);

SheetMentality FORMATION_mentalityOf(int id);
int FORMATION_baseIndex(int id); // 0 when its base name is not in the list
// Returns the id of the base formation with this mentality, or else with the normal mentality, or else of the
// base name alone. Returns nothing if none exists; the team should then keep its formation.
std::optional<int> FORMATION_nameWithMentality(int baseIndex, SheetMentality mentality);

const FormationData* FORMATION_dataOfName(int id);
int FORMATION_poolIndexOfName(int id); // -1 for none
// Returns the base formation with this mentality, with the same fallbacks as above.
const FormationData* FORMATION_dataForBase(int baseIndex, SheetMentality mentality);
int FORMATION_nameIndexOfData(const FormationData& formation); // returns its id, or 1 if it has none
