// Converts the player's own sound files to streams that the game can play. The original files aren't changed.
#pragma once

#include <atomic>
#include <string>
#include <vector>

struct ImportResult
{
    int imported = 0;
    std::vector<std::string> refused{}; // names of the files that can't be converted
};
// Converts all MP3 and WAV files of the folder that haven't been converted yet. Any thread may call it;
// setting `stop` ends it early.
ImportResult MUSIC_importFolder(const std::string& folder, const std::atomic<bool>& stop);
