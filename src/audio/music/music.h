// Music in the menus and before and after matches. When a song ends, the next one is chosen at random. It
// shares a stream with the away fans' chants, which are sung only while no music plays. Main thread only.
#pragma once

#include "audio/stream.h"

#include <string>

struct MusicSong
{
    std::string file; // file name without path and ending; for the player's own songs, the full path
    std::string artist{}, title{}, album{}, country{};
    int value = 0;
    bool isBuiltIn = true;
};

void MUSIC_init();
void MUSIC_shutdown();
void MUSIC_update(); // called once a step, in matches and menus

void MUSIC_start();                               // the next update starts a song, and others follow
void MUSIC_playSong(int index, int milliseconds); // fades in; does nothing if the song is switched off
void MUSIC_playFile(const std::string& path, int milliseconds);
inline void (*MUSIC_songHook)() = nullptr; // called when a song begins; the menus name it then
void MUSIC_fadeOut(int milliseconds);
void MUSIC_stopStream();
bool MUSIC_isPlaying();

void MUSIC_setLevel(int percent); // the user's volume
void MUSIC_suspend();             // called when the window loses the focus
void MUSIC_resume();              // called when it gets the focus back; restarts the same song

int MUSIC_countSongs();
int MUSIC_countUserSongs();                // they are the last ones in the list
const MusicSong& MUSIC_getSong(int index); // "Unknown" if there is no such song
int MUSIC_currentSong();                   // -1 if none is playing
std::string MUSIC_settingOf(int index);    // the setting that switches a song off
bool MUSIC_isSongExcluded(int index);      // whether the user has switched it off

AudioStream& MUSIC_sharedStream();
bool MUSIC_ownsSharedStream();

// Called at match entry: plays music with the highlights, and lowers its volume while the commentator speaks.
void MUSIC_registerEvents();
void MUSIC_leaveMatch(); // stops the match's music and begins that of the menus
