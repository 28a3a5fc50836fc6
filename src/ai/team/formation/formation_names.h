// Formations as the database and the menus number them. A formation id, in a team's row or sheet, stands for
// a full name like "4_4_2A"; the menus show its base name, "4-4-2", and its mentality apart. A mentality here
// is the team sheet's: 0 normal, 1 attacking, 2 defensive.
#pragma once

#include "ai/team/formation/formation_file.h"

#include <optional>
#include <string>
#include <vector>

struct FormationNames
{
    std::vector<std::string> full; // by id; "" for a name that is too long
    std::vector<std::string> base; // each once, in the order of the ids from 1 on
};
const FormationNames& FORMATION_nameLists(); // loaded when they are first asked for
void FORMATION_loadNames();

// "" for a number that is not in the list.
std::string_view FORMATION_fullName(int id);
std::string_view FORMATION_baseName(int baseIndex);

int FORMATION_mentalityOf(int id);
int FORMATION_baseIndex(int id); // 0 when its base name is not in the list
// The id of that mentality, else of the normal one, else of the bare name. Without one a side keeps its own.
std::optional<int> FORMATION_nameWithMentality(int baseIndex, int mentality);

const FormationData* FORMATION_dataOfName(int id);
int FORMATION_poolIndexOfName(int id);                                    // -1 for none
const FormationData* FORMATION_dataForBase(int baseIndex, int mentality); // falls back in the same way
int FORMATION_nameIndexOfData(const FormationData& formation);            // its id; 1 when it has none
