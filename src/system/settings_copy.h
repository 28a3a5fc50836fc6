// Reads settings with their types, to send them to another machine.
#pragma once

#include "system/settings.h"

#include <optional>

std::optional<VarValue> VAR_getvalue(std::string_view name); // nothing if it isn't set
const std::vector<std::string>& VAR_getcommandline();        // the words given to VAR_setcommandline()
