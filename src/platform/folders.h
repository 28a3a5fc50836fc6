// Where the program is installed, and where its user's data belongs.
#pragma once

#include <string>

// The folder that holds data/: the parent of the program's own folder. No slash at the end.
std::string PLATFORM_installFolder();

// The user's folder for programs' data (XDG_DATA_HOME, else ~/.local/share). No slash at the end.
std::string PLATFORM_userDataFolder();
