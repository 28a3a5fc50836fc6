// Finds and loads files below data/audio and data/locale.
#pragma once

#include "file/files.h"

#include <string>

// Returns the file's path; if there is no such file, the name itself.
std::string AUDIO_findaudiofile(const std::string& name);
// Loads a file into memory that the caller must free. Returns null if it can't be read.
LoadedFile AUDIO_openaudiofile(const std::string& name);
LoadedFile AUDIO_openlocalefile(const std::string& name); // the same for data/locale
