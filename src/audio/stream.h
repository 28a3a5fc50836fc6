// The game's streams: one for music and the away fans' chants, one for the home fans' chants, one for the
// commentary. Each owns its memory. Main thread only.
#pragma once

#include <cstdint>
#include <string_view>

struct AudioStream
{
    int handle = -1; // snd/stream/stream.h; negative while closed
    void* memory = nullptr;
};

// Opens a silent stream on which up to `blocks` files can be queued. The buffer holds what has been read
// ahead; its chunks wait for the mixer as up to `pieces` pieces. False, with the stream closed, if there is
// no room.
bool AUDIO_openStream(AudioStream& stream, std::string_view name, int blocks, std::size_t bufferBytes,
                      int pieces);
void AUDIO_closeStream(AudioStream& stream);

// Plays the file from a byte offset on when those before have ended. Returns the block's number, or an error
// below 0.
int AUDIO_queueStreamFile(AudioStream& stream, std::string_view path, std::uint64_t offset = 0);
void AUDIO_setStreamVolume(AudioStream& stream, int volume, int milliseconds); // 0..127
int AUDIO_streamStatus(const AudioStream& stream); // the volume as it is now, 0 when silent

bool AUDIO_streamIdle(const AudioStream& stream); // nothing is queued
// Whether the stream has less than this to play: of the file that plays, or of all that are queued.
bool AUDIO_streamNearlyDone(const AudioStream& stream, int milliseconds);
bool AUDIO_streamFinished(const AudioStream& stream, int milliseconds);
