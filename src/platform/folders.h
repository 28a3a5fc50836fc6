// Where the program lies and where its user keeps things.
#pragma once

#include <string>

// The folder that holds data/: the parent of the program's own folder. No slash at the end.
std::string PLATFORM_installFolder();

// The user's folder for programs' data (XDG_DATA_HOME, else ~/.local/share). No slash at the end.
std::string PLATFORM_userDataFolder();

// The user's language and country as the system gives them ("de_AT"), "" when it gives none.
std::string PLATFORM_locale();
