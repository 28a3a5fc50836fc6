// The jukebox of the music screen: plays the built-in songs and the player's own, and imports new ones from
// MP3 and WAV files in the folder "user/menu tunes" below the save folder. Main thread only.
#pragma once

#include "audio/music/import.h"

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
void JUKEBOX_fadeOut(int milliseconds); // also ends the jukebox
// Converts the folder's files in the background. Does nothing if an import is already running.
void JUKEBOX_startImport();
bool JUKEBOX_isImporting();
const ImportResult& JUKEBOX_getImportResult(); // of the last import that has ended

// The song that is playing, for the panel "qv_tunes".
struct NowPlaying
{
    bool isShown = false;
    std::string title = "NoTitle", artist = "NoArtist", album = "NoAlbum", country = "NoCountry";
};
const NowPlaying& JUKEBOX_getNowPlaying();

// With the setting JUKEBOX_TEST at 1, starts a test: every four seconds it switches to the next song and runs
// an import.
void JUKEBOX_startTest();
void JUKEBOX_stopTest();
