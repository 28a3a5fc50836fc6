// Checks a module's file before it is linked, so that its programs can't reach anything outside their
// records, whatever the file holds.
#pragma once

#include <cstddef>
#include <span>

// Returns what is wrong with the file, or "" for a good one.
const char* SND_findModuleFault(std::span<const std::byte> file);
