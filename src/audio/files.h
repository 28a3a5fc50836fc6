// The files under data/audio and data/locale.
#pragma once

#include "file/files.h"

#include <string>

std::string
AUDIO_findaudiofile(const std::string& name); // its path; the name itself if there is no such file
// Loads a file into memory that the caller frees. Null if it can't be read.
LoadedFile AUDIO_openaudiofile(const std::string& name);
LoadedFile AUDIO_openlocalefile(const std::string& name); // the same for data/locale
