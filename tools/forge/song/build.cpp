// The game's build makes data/audio/music from content/music: a stream for each
// song, and the list of songs.

#include "audio/music/song_record.h"
#include "forge/forge.h"
#include "forge/song/song.h"
#include "forge/sound/sound_stream.h"

namespace Forge
{

static constexpr std::string_view kSongFolder = "content/music";

static void build(const Place& place)
{
    const std::vector<std::string> sources = place.list(kSongFolder, ".song");
    // One slot for each source lets the parallel calls write without a lock and keeps the list in
    // the order of the sources, whichever song is finished first. The slot of a looping song stays
    // empty.
    std::vector<std::optional<SongRecord>> records(sources.size());
    forEachInParallel(sources.size(),
                      [&](std::size_t i)
                      {
                          const std::string text = place.readText(sources[i]);
                          const Song song = readSong(text, sources[i]);
                          if (song.loops)
                              return; // a sound module plays it
                          // Tested here because `store` would cut a long name silently, and the
                          // list would then name a file that does not exist.
                          if (song.name.size() >= sizeof SongRecord::file)
                              throw Error(sources[i] + ": a song's name has up to 11 letters");
                          // The rendering is passed as a function, so it runs only if `remember`
                          // calls it.
                          place.write("data/audio/music/" + song.name + ".asf",
                                      place.remember(text, [&] { return buildStream(playSong(song)); }));
                          // emplace clears the record, and `store` copies at most one character
                          // less than the field holds, so each text ends with a zero.
                          SongRecord& record = records[i].emplace();
                          const auto store = [](auto& field, const std::string& value)
                          { value.copy(field, sizeof field - 1); };
                          store(record.file, song.name);
                          store(record.artist, song.artist);
                          store(record.title, song.title);
                          store(record.album, song.album);
                          store(record.country, song.country);
                      });
    std::vector<SongRecord> list;
    for (const std::optional<SongRecord>& record : records)
        if (record)
            list.push_back(*record);
    // The records are written as they lie in memory, so the layout of SongRecord is the format of
    // the file.
    place.write("data/audio/music/songlist.bin", std::as_bytes(std::span(list)));
}

static const Registration kSongs({.name = "song",
                                  .summary = "the songs of the menus",
                                  .sources = {std::string(kSongFolder)},
                                  .build = build,
                                  .heavy = true});

} // namespace Forge
