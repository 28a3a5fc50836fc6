// A song in data/audio/music/songlist.bin. tools/forge/song writes the list.
#pragma once

#include <cstdint>

struct SongRecord
{
    char file[12] = {}; // without its ending
    char artist[40] = {}, title[40] = {}, album[40] = {};
    char country[12] = {};
    std::int32_t value = 0; // handed out to the menus, which make no use of it
};
static_assert(sizeof(SongRecord) == 148);
