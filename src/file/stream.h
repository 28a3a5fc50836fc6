// Sound and video play from long chunk files through a small ring of memory. Files are read in the
// background, one after another; whoever plays takes the chunks in order and gives each back. These calls may
// come from any thread (the mixer's among them) and never wait for the disk.
//
// A chunk is {u32 tag, u32 size, data}, little-endian; the size counts these 8 bytes. The next chunk begins
// at the next multiple of 4 bytes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

class StreamBuffer;               // a ring, and the items that are read into it
class ReadStream;                 // the chunks for one who plays
using StreamItem = std::uint32_t; // a file or memory that was queued; 0 is none

// What a buffer needs of its memory beside the ring.
constexpr std::size_t STRM_headersize(int requests, int streams, int readStreams)
{
    return 464 + 296 * std::size_t(requests) + 12 * std::size_t(streams) + 16 * std::size_t(readStreams);
}

// `requests` items can wait at a time (2..256). `streams` (1..16) is the number of rules for STRM_setchunk,
// `readStreams` (1..streams) that of streams to read from. Null when a count is out of range or the ring
// would be below 6 KB. The memory stays the caller's, untouched until STRM_destroy has returned.
//
// A chunk lies in the ring in one piece. One who keeps a chunk while waiting for the next needs a ring of
// three times the largest.
StreamBuffer* STRM_create(int requests, int streams, int readStreams, std::span<std::byte> memory);
// Drops everything and waits for the read that is going on. Chunks still held are gone.
void STRM_destroy(StreamBuffer* buffer);

ReadStream* STRM_getstream(StreamBuffer* buffer, int number); // from 1
StreamBuffer* STRM_getbuffer(ReadStream* stream);

// Sends the chunks whose (tag & mask) is `id` to the read stream `target`, or to nobody. The first of the
// buffer's rules (from 1) that fits decides; what none names goes to stream 1. False, and nothing changed,
// while the buffer has something to read.
inline constexpr int kStreamDrop = -1;   // the chunks are skipped
inline constexpr int kStreamNoRule = -2; // the rule fits no chunk
bool STRM_setchunk(StreamBuffer* buffer, int rule, std::uint32_t mask, std::uint32_t id, int target);
// Hints for slow drives. Nothing depends on them.
void STRM_setreadsizes(StreamBuffer* buffer, int first, int second);

// Queues a file from `offset` up to and with the first chunk that has the end tag, or to its end. 0 when all
// requests are taken or the name is longer than 259 characters. A damaged file ends where the damage begins,
// with a message, and the next item follows.
StreamItem STRM_openfile(StreamBuffer* buffer, std::string_view name, std::uint64_t offset,
                         std::uint32_t endTag);
// The same for chunks in memory. They are copied: the memory stays as it is, and must stay until the buffer
// is idle or flushed.
StreamItem STRM_openindexed(StreamBuffer* buffer, std::span<const std::byte> chunks, std::uint32_t endTag);

// The next chunk, header included, or nothing when none is ready. It may be written to, and stays until it is
// given back, in any order.
std::span<std::byte> STRM_nextblock(ReadStream* stream);
void STRM_releaseblock(ReadStream* stream, void* chunk);

enum class StreamState
{
    idle, // everything queued has been read
    reading,
    full
};
StreamState STRM_getstate(const StreamBuffer* buffer);
// The buffer is idle and the stream's last chunk was handed out.
bool STRM_isidle(const ReadStream* stream);
std::size_t STRM_getpending(const ReadStream* stream);    // bytes read and not handed out
std::size_t STRM_getbuffered(const StreamBuffer* buffer); // the ring's size
// A full buffer reads on when no more than this many bytes wait to be handed out; at first, as soon as there
// is room. False without a buffer.
bool STRM_setlevel(StreamBuffer* buffer, std::size_t bytes);
// Drops every queued item and every chunk that waits. Chunks handed out must still be given back.
void STRM_flush(StreamBuffer* buffer);
