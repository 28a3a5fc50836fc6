/*
 * Ties a sound library stream to the memory it works in, so that both are opened and closed
 * together. The questions about progress ask for the stream's position and then for the times of
 * its first block.
 */
#include "audio/stream.h"

#include "file/paths.h"
#include "snd/stream/stream.h"
#include "system/memory.h"

bool AUDIO_openStream(AudioStream& stream, std::string_view name, int blocks, std::size_t bufferBytes,
                      int pieces)
{
    const std::size_t size = SND_getStreamMemorySize(blocks, pieces) + bufferBytes;
    stream.memory = MEM_allocscoped("Audio", name, size);
    if (!stream.memory)
        return false;
    stream.handle =
        SND_createStream({.volume = 0}, blocks, pieces, {static_cast<std::byte*>(stream.memory), size});
    // The handle is negative here, so this only frees the memory and resets the struct.
    if (stream.handle < 0)
        AUDIO_closeStream(stream);
    return stream.handle >= 0;
}

void AUDIO_closeStream(AudioStream& stream)
{
    // The stream goes first, for it works in the memory freed below.
    if (stream.handle >= 0)
        SND_closeStream(stream.handle);
    MEM_free(stream.memory);
    stream = {};
}

int AUDIO_queueStreamFile(AudioStream& stream, std::string_view path, std::uint64_t offset)
{
    return SND_queueStreamFile(stream.handle, 0, APP_resolvepath(path), offset);
}

void AUDIO_setStreamVolume(AudioStream& stream, int volume, int milliseconds)
{
    SND_fadeStreamVolume(stream.handle, milliseconds, std::min(volume, 127));
}

int AUDIO_streamStatus(const AudioStream& stream)
{
    return std::max(SND_getStreamStatus(stream.handle), 0);
}

bool AUDIO_streamIdle(const AudioStream& stream)
{
    return SND_getStreamPosition(stream.handle).blocks == 0;
}

bool AUDIO_streamNearlyDone(const AudioStream& stream, int milliseconds)
{
    const SndStreamPosition position = SND_getStreamPosition(stream.handle);
    if (position.blocks == 0)
        return true;
    const SndBlockTimes times = SND_getStreamTimes(position.first);
    // The block may have ended between the two calls and then counts as done; one that hasn't
    // begun to play doesn't.
    return times.state == SndBlockTimes::State::gone ||
           (times.state == SndBlockTimes::State::playing && times.remaining < milliseconds);
}

bool AUDIO_streamFinished(const AudioStream& stream, int milliseconds)
{
    // With two files queued this is false, however little of the first remains.
    return SND_getStreamPosition(stream.handle).blocks <= 1 && AUDIO_streamNearlyDone(stream, milliseconds);
}
