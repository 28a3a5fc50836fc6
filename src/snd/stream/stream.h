// Long sounds (music, commentary, crowd beds, the sound of films) that play from files or memory piece by
// piece. A stream plays the blocks queued on it one after another, without a gap where their formats are the
// same. SND_runServices moves the data from the stream's buffer (file/stream.h) to its voices.
//
// Every call takes the mixer lock itself. Unless told otherwise a call returns 0 or more on success,
// SND_ERR_NOTSTARTED while the library does not run, and SND_ERR_BADHANDLE for a stream that is not open.
//
// A stream file consists of chunks: a header (SND_parseStreamHeader), data, and an end. After the chunk's
// {tag, size}, data holds the number of samples and an offset for each channel, counted from the end of the
// offsets. SND_writeStream (writer.h) writes such files.
#pragma once

#include "file/stream.h"
#include "snd/core/play_params.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

constexpr std::uint32_t SND_streamTag(const char (&letters)[5])
{
    return std::uint32_t(letters[0]) | std::uint32_t(letters[1]) << 8 | std::uint32_t(letters[2]) << 16 |
           std::uint32_t(letters[3]) << 24;
}
inline constexpr std::uint32_t kSndHeaderChunk = SND_streamTag("SCHl"), kSndDataChunk = SND_streamTag("SCDl"),
                               kSndEndChunk = SND_streamTag("SCEl");

// What a stream with this many blocks and pieces takes of its memory beside the ring. The share of the
// records is fixed, so that a caller's budget leaves a ring of the same size in every build.
constexpr std::size_t SND_getStreamRecordSize(int blocks, int pieces)
{
    return 348 + 40 * std::size_t(blocks) + 156 + 32 * std::size_t(pieces);
}
constexpr std::size_t SND_getStreamMemorySize(int blocks, int pieces)
{
    return SND_getStreamRecordSize(blocks, pieces) + STRM_headersize(blocks + 2, 1, 1);
}

// Opens a stream on which up to `blocks` blocks can wait, and whose voices hold up to `pieces` chunks.
// Returns its handle, or SND_ERR_NOFREE if all streams are taken or the memory is too small. The memory must
// stay until the stream is closed.
int SND_createStream(const SndPlayParams& options, int blocks, int pieces, std::span<std::byte> memory);
// The same on a buffer of the caller's, who routes the sound's chunks to this read stream.
int SND_openStreamOnBuffer(ReadStream* chunks, const SndPlayParams& options, int blocks, int pieces);
int SND_closeStream(int stream);
void SND_closeAllStreams();

// Queue a block: a file from an offset on, a whole stream in memory, or an item that the caller has put into
// the stream's buffer. The block waits until `prebuffer` ms of it have been read; a negative time waits for
// SND_setBlockPrebuffer. Returns the block's number, SND_ERR_QUEUEFULL, or SND_ERR_FAILED if the buffer takes
// no more.
int SND_queueStreamFile(int stream, int prebuffer, std::string_view file, std::uint64_t offset);
int SND_queueStreamData(int stream, int prebuffer, std::span<const std::byte> data);
int SND_queueStreamItem(int stream, int prebuffer, StreamItem item);
int SND_setBlockPrebuffer(int block, int milliseconds);
int SND_stopStream(int stream); // drops all its blocks

// For tools that play faster than files are read: services all streams until their buffers have what they can
// take, so that the same calls always give the same sound.
void SND_finishReading();

// These apply to what plays and to what follows.
int SND_setStreamVolume(int stream, int volume); // 0..127
int SND_fadeStreamVolume(int stream, int milliseconds, int volume);
int SND_setStreamPitch(int stream, int factor); // 4096 is 1; up to 16384
int SND_setStreamTempo(int stream, int tempo);
int SND_setStreamPosition(int stream, SndAngle azimuth, SndAngle elevation);
int SND_setStreamSend(int stream, int level);
int SND_setStreamLowPass(int stream, int cutoff);
int SND_setStreamHighPass(int stream, int cutoff);
int SND_setStreamPlayLevel(int stream, int level);

// The volume as it is now, also during a fade.
int SND_getStreamStatus(int stream);

struct SndStreamPosition
{
    int result;       // 0 or the error
    int blocks = 0;   // queued, the one that plays included
    int first = -1;   // the number of the first
    int buffered = 0; // ms of sound ready to be played
};
SndStreamPosition SND_getStreamPosition(int stream);

struct SndBlockTimes
{
    enum class State
    {
        waiting, // nothing plays yet
        queued,  // behind another block
        playing,
        gone
    };
    int result; // 0, or the error
    State state = State::gone;
    int played = 0, remaining = 0, buffered = 0; // ms
};
SndBlockTimes SND_getStreamTimes(int block);

// Milliseconds from the mixer to the ear; 0 while the library does not run.
int SND_getOutputLatency();
