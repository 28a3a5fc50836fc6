// Allows only one running game for each save folder: two would overwrite each other's files.
#pragma once

#include <string>

// Claims the name for this process. Returns false if another process has it already; that process is told
// (INSTANCE_wasCalled), and this one should end.
bool INSTANCE_claim(const std::string& name);
// Returns whether another process has tried to claim the name since the last call.
bool INSTANCE_wasCalled();
