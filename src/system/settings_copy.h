// Settings as they were set, with their types, for code that hands them to another machine.
#pragma once

#include "system/settings.h"

#include <optional>

std::optional<VarValue> VAR_getvalue(std::string_view name); // nothing if it is missing
const std::vector<std::string>& VAR_getcommandline();        // as VAR_setcommandline was given it
