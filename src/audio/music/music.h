// Music in the menus and around matches: a list of songs, one of which is drawn whenever the last one ends.
// It shares a stream with the away fans' chants, who sing only while there is no music. Main thread only.
#pragma once

#include "audio/stream.h"

#include <string>

struct MusicSong
{
    std::string file; // without path and ending; of the player's own songs, with both
    std::string artist{}, title{}, album{}, country{};
    int value = 0;
    bool isBuiltIn = true;
};

void MUSIC_init();
void MUSIC_shutdown();
void MUSIC_update(); // once a step, in matches and menus

void MUSIC_start();                               // a song begins with the next update, and others follow
void MUSIC_playSong(int index, int milliseconds); // fades in; a song that is switched off is not played
void MUSIC_playFile(const std::string& path, int milliseconds);
void MUSIC_fadeOut(int milliseconds);
void MUSIC_stopStream();
bool MUSIC_isPlaying();

void MUSIC_setLevel(int percent); // the player's volume
void MUSIC_suspend();             // the window has lost the focus
void MUSIC_resume();              // it has come back: the same song begins again

int MUSIC_countSongs();
int MUSIC_countUserSongs();                // which are the last ones
const MusicSong& MUSIC_getSong(int index); // "Unknown" for an index outside the list
int MUSIC_currentSong();                   // -1 without one
std::string MUSIC_settingOf(int index);    // the setting that switches a song off
bool MUSIC_isSongExcluded(int index);      // switched off by the player

AudioStream& MUSIC_sharedStream();
bool MUSIC_ownsSharedStream();

// At match entry: music for the highlights, and room for the commentator.
void MUSIC_registerEvents();
