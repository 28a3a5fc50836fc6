// One running game for each save folder: two would write over each other's saves.
#pragma once

#include <string>

// False when another process has this name already. That one hears of it, and this one should end.
bool INSTANCE_claim(const std::string& name);
// Whether a later process has asked for the name since the last call.
bool INSTANCE_wasCalled();
