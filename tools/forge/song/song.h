// Songs as people write them, in content/music (README.md there): instruments, patterns, and the order of the
// patterns.
#pragma once

#include "forge/song/synth.h"
#include "forge/sound/sound_sample.h"

namespace Forge
{

// A line of a pattern: what an instrument or the drums do in it.
struct SongPart
{
    std::string instrument;                           // empty for the drums
    std::vector<Note> notes;                          // from the pattern's begin on
    std::map<std::string, std::vector<DrumHit>> hits; // by drum
};
struct SongPattern
{
    double seconds = 0;
    std::vector<SongPart> parts;
};
struct Song
{
    std::string name, title, artist, album, country; // the name is the file's
    double beat = 0.5;                               // seconds
    float room = 1.3f;                               // seconds that it rings
    float drumTune = 1, drumLevel = 0.7f, drumRoom = 0.12f;
    std::map<std::string, Instrument> instruments;
    std::map<std::string, SongPattern> patterns;
    std::vector<std::string> order;
    bool loops = false; // its end leads into its start

    double seconds() const; // without what rings on
};
// Throws Forge::Error with file and line.
Song readSong(std::string_view text, const std::string& source);

// In stereo, as loud as all songs are.
SoundSample playSong(const Song& song);

} // namespace Forge
