// Names of files. The game writes them with "/" or "\" and in any case; a member of an archive is
// "archive|member".
#pragma once

#include <string>
#include <string_view>

// The file that is meant, as the disk spells it: unchanged when it exists or names an archive's member, else
// found below the install folder. A name that leads nowhere comes back as it would be created there. Empty
// for names that are refused (a "\0", over 520 characters).
std::string APP_resolvepath(std::string_view path);
std::string APP_findinstallfile(std::string_view path);

// The user's folder for this game, made when it is missing (unless SAVE_FOLDER_CREATE is 0). The setting
// SAVE_FOLDER replaces it. No slash at the end. Main thread only, as the settings are.
std::string APP_getsavefolder();
// A file of that folder, by a name that people or other machines may have given: only "folder/name" below the
// save folder, no "..", no "|", no absolute path. Empty when refused.
std::string APP_savepath(std::string_view folder, std::string_view name);

bool FILESYS_makeDirs(std::string_view path);
std::string_view FILE_filename(std::string_view path); // behind the last "/", "\" or ":"
// Lower case with "/": the form under which archives and loaders know a file.
std::string FILE_normalname(std::string_view path);
// Below, at or above 0, as those forms compare.
int FILE_comparenames(std::string_view a, std::string_view b);
