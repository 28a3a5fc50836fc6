// The jukebox of the music screen: plays the built-in songs and the player's own, and imports new ones from
// MP3 and WAV files in the folder "user/menu tunes" below the save folder. Main thread only.
#pragma once

#include <string>

enum class JukeboxState
{
    stopped,
    playing,
    importing,
    importComplete
};
JukeboxState JUKEBOX_getState();

void JUKEBOX_playRandom();
void JUKEBOX_next();
void JUKEBOX_previous();
void JUKEBOX_stop();
// Converts the files of the folder in the background. Does nothing while an import runs.
void JUKEBOX_startImport();

// What plays, for the panel "qv_tunes".
struct NowPlaying
{
    bool isShown = false;
    std::string title = "NoTitle", artist = "NoArtist", album = "NoAlbum", country = "NoCountry";
};
const NowPlaying& JUKEBOX_getNowPlaying();

// With the setting JUKEBOX_TEST at 1 the test also goes on to the next song and imports every four seconds.
void JUKEBOX_startTest();
void JUKEBOX_stopTest();
