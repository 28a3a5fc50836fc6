// Finds settings by the beginning of their names, such as "OPTIONS/".
#pragma once

#include "system/settings.h"

std::vector<VarEntry> VAR_find(std::string_view prefix); // sorted by name
