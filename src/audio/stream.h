// The game's audio streams: one for music and the away fans' chants, one for the home fans' chants, one for
// the commentary. Each has its own memory. Main thread only.
#pragma once

#include <cstdint>
#include <string_view>

struct AudioStream
{
    int handle = -1; // as used by snd/stream/stream.h; negative while closed
    void* memory = nullptr;
};

// Opens a silent stream on which up to `blocks` files can be queued. `bufferBytes` is the size of the
// read-ahead buffer, and `pieces` the number of its parts that can wait for the mixer. If there isn't enough
// memory, returns false and leaves the stream closed.
bool AUDIO_openStream(AudioStream& stream, std::string_view name, int blocks, std::size_t bufferBytes,
                      int pieces);
void AUDIO_closeStream(AudioStream& stream);

// Queues a file, beginning at a byte offset. Returns the block's number, or a negative error.
int AUDIO_queueStreamFile(AudioStream& stream, std::string_view path, std::uint64_t offset = 0);
void AUDIO_setStreamVolume(AudioStream& stream, int volume, int milliseconds); // 0..127
int AUDIO_streamStatus(const AudioStream& stream); // returns the present volume, 0 if silent

bool AUDIO_streamIdle(const AudioStream& stream); // nothing is queued
// Returns whether less than this time remains to be played: of the present file, or of all queued files.
bool AUDIO_streamNearlyDone(const AudioStream& stream, int milliseconds);
bool AUDIO_streamFinished(const AudioStream& stream, int milliseconds);
