// Turns the player's own sound files into streams that the music can play. The files themselves stay as they
// are.
#pragma once

#include <atomic>
#include <string>

struct ImportResult
{
    int imported = 0, failed = 0;
};
// Converts every MP3 and WAV file of the folder that has no stream yet. Any thread may call; `stop` ends it
// early.
ImportResult MUSIC_importFolder(const std::string& folder, const std::atomic<bool>& stop);
