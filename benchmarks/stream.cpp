/*
 * Times the streaming buffer in two ways: the cost of taking and returning one chunk already in
 * memory, and the throughput when the data is far larger than the ring. Both read made-up chunks
 * from memory, so no disk is involved.
 */
#include "file/stream.h"
#include "hot_path.h"

static std::vector<std::byte> chunksOf(std::uint32_t size, std::size_t count)
{
    std::vector<std::byte> chunks(size * count);
    // Each chunk carries its own size in bytes 4 to 7, and the rest stays zero. With a size of 800
    // it is written at 4, 804, 1604 and so on.
    for (std::size_t i = 0; i < count; i++)
        std::memcpy(&chunks[i * size + 4], &size, 4);
    return chunks;
}

// What the mixer pays for a chunk.
HOT_PATH("stream: take a chunk and give it back", at_most(100, "ns"))
{
    std::vector<std::byte> memory(1 << 20);
    const std::vector<std::byte> chunks = chunksOf(800, 1000);
    StreamBuffer* const buffer = STRM_create(2, 1, 1, memory);
    ReadStream* const stream = STRM_getstream(buffer, 1);
    for (auto _ : state)
    {
        std::span<std::byte> chunk = STRM_nextblock(stream);
        if (chunk.empty())
        {
            // All chunks are used up, so the same 800,000 bytes are loaded again. The clock stands
            // still until the buffer is idle, which keeps the loading out of the measured time.
            state.PauseTiming();
            STRM_openindexed(buffer, chunks, 1);
            while (STRM_getstate(buffer) != StreamState::idle)
                std::this_thread::yield();
            chunk = STRM_nextblock(stream);
            state.ResumeTiming();
        }
        STRM_releaseblock(stream, chunk.data());
    }
    STRM_destroy(buffer);
}

// The whole way through a ring that is always full: a film needs about 1 MB a second.
HOT_PATH("stream: play through a ring of 64 KB", at_least(200, "MB/s"))
{
    std::vector<std::byte> memory(64 * 1024);
    const std::vector<std::byte> chunks = chunksOf(4000, 1000);
    StreamBuffer* const buffer = STRM_create(2, 1, 1, memory);
    ReadStream* const stream = STRM_getstream(buffer, 1);
    // A third of the ring, 21,845 bytes.
    STRM_setlevel(buffer, memory.size() / 3);
    for (auto _ : state)
    {
        // 4,000,000 bytes go through 65,536, so space must be given back some 60 times over before
        // the stream can end.
        STRM_openindexed(buffer, chunks, 1);
        while (!STRM_isidle(stream))
            STRM_releaseblock(stream, STRM_nextblock(stream).data());
    }
    state.SetBytesProcessed(std::int64_t(chunks.size()) * state.iterations());
    STRM_destroy(buffer);
}
