// A small text that the network's movies keep between two runs of the program, such as "address=192.168.0.2".
// It lies in the save folder, under a plain name without a folder, behind its checksum and its length.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Returns false, with a message, if the name is refused or the file can't be written.
bool PCFILE_save(std::string_view name, std::string_view text);
// Returns an empty text if there is no such file, and nothing for a damaged one.
std::optional<std::string> PCFILE_load(std::string_view name);
