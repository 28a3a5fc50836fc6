// A record of the song list data/audio/music/songlist.bin, which tools/forge/song writes.
#pragma once

#include <cstdint>

struct SongRecord
{
    char file[12] = {}; // file name without its ending
    char artist[40] = {}, title[40] = {}, album[40] = {};
    char country[12] = {};
    std::int32_t value = 0; // passed on to the menus, which don't use it
};
static_assert(sizeof(SongRecord) == 148);
