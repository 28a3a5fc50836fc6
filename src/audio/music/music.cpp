#include "audio/music/music.h"

// There are no songs yet: the stream is there for the chants.
static AudioStream s_shared;

AudioStream& MUSIC_sharedStream()
{
    return s_shared;
}

bool MUSIC_ownsSharedStream()
{
    return false;
}

void MUSIC_init()
{
    constexpr int kBlocks = 5, kPieces = 75;
    constexpr std::size_t kBuffer = 137'216;
    AUDIO_openStream(s_shared, "Shared Stream", kBlocks, kBuffer, kPieces);
}

void MUSIC_shutdown()
{
    AUDIO_closeStream(s_shared);
}

void MUSIC_update() {}
void MUSIC_setLevel(int) {}
void MUSIC_fadeOut(int) {}
void MUSIC_suspend() {}
