/*
 * Checks the streaming of chunked files through a ring buffer in memory that the caller provides.
 * Files are queued with STRM_openfile or STRM_openindexed and read in the background, and their
 * chunks are sorted into streams by tag. A player takes a chunk with STRM_nextblock and gives it
 * back with STRM_releaseblock; until then its bytes must not change. The helpers build files whose
 * contents can be foretold, so that what was played can be compared byte for byte.
 */
#include "file/stream.h"

#include "file/folder.h"
#include "system/periodic.h"

#include <gtest/gtest.h>

#include <random>

using Bytes = std::vector<std::byte>;

// Puts the first letter into the lowest byte, so on a little-endian machine the letters stand in
// the file in reading order: "SCDl" becomes 0x6C444353. The array has 5 places because of the
// closing zero.
constexpr std::uint32_t tag(const char (&letters)[5])
{
    return std::uint32_t(letters[0]) | std::uint32_t(letters[1]) << 8 | std::uint32_t(letters[2]) << 16 |
           std::uint32_t(letters[3]) << 24;
}
constexpr std::uint32_t kVideo = tag("ZOVm"), kSound = tag("SCDl"), kText = tag("TEXT"), kEnd = tag("SCEl");

// A chunk whose bytes tell where it belongs. Sizes that are no multiple of 4 are padded behind the chunk.
static void append(Bytes& file, std::uint32_t chunkTag, std::uint32_t size, std::uint32_t serial = 0)
{
    // A chunk is its tag, its size and then the body. The size counts those 8 bytes but not the
    // padding: a size of 10 takes up 12 bytes. It must be at least 8.
    const std::size_t start = file.size();
    file.resize(start + (size + 3) / 4 * 4);
    // Without the last term the pattern would repeat after 256 bytes, and data shifted by that
    // much would look right.
    for (std::size_t i = 8; i < size; i++)
        file[start + i] = std::byte(serial * 31 + i * 7 + (i >> 8));
    std::memcpy(&file[start], &chunkTag, 4);
    std::memcpy(&file[start + 4], &size, 4);
}

// The buffer lives inside the memory of the fixture, so it has to be destroyed before that goes. A
// test that has closed it already leaves a null pointer, which STRM_destroy must accept.
class Stream : public testing::Test
{
protected:
    const TestFolder folder;
    Bytes memory;
    StreamBuffer* buffer = nullptr;

    // Hands over memory that starts 4 bytes behind the vector's own, so the code under test cannot
    // count on more than an alignment of 4. An earlier buffer must be destroyed first, as the
    // resize may move the memory.
    void create(std::size_t ring, int requests = 4, int streams = 1, int readStreams = 1)
    {
        memory.resize(STRM_headersize(requests, streams, readStreams) + ring + 4);
        buffer = STRM_create(requests, streams, readStreams, std::span(memory).subspan(4));
        ASSERT_TRUE(buffer);
    }
    ~Stream() override { STRM_destroy(buffer); }

    template<class Condition>
    static bool eventually(Condition condition)
    {
        // Gives up after 10,000 tries with a pause of 1 ms each, so after ten seconds at least.
        for (int i = 0; i < 10'000; i++, std::this_thread::sleep_for(std::chrono::milliseconds(1)))
            if (condition())
                return true;
        return false;
    }
    // Takes the next chunk of a stream and keeps it; nothing when the stream has ended.
    static std::span<std::byte> next(ReadStream* stream)
    {
        std::span<std::byte> chunk;
        EXPECT_TRUE(eventually(
            [&]
            {
                chunk = STRM_nextblock(stream);
                return !chunk.empty() || STRM_isidle(stream);
            }));
        return chunk;
    }
};

// Plays a stream to its end, keeping up to `kept` chunks. Each is compared when it goes back, so that nothing
// may have been written over it, and spoilt then.
static Bytes play(ReadStream* stream, std::size_t kept, std::uint32_t seed)
{
    Bytes played;
    struct Held
    {
        std::span<std::byte> chunk;
        std::size_t place;
    };
    std::vector<Held> held;
    // Goes on after the end of the stream until the last held chunk has been compared and given
    // back.
    for (bool ended = false; !ended || !held.empty();)
    {
        const std::span<std::byte> chunk = STRM_nextblock(stream);
        if (!chunk.empty())
        {
            held.push_back({chunk, played.size()});
            played.insert(played.end(), chunk.begin(), chunk.end());
            // Pads with zeros as append does, so that the result can be compared with a whole
            // file.
            played.resize((played.size() + 3) / 4 * 4);
        }
        else if (!(ended = STRM_isidle(stream)))
            std::this_thread::yield();
        // Gives one back when too many are held, but also whenever nothing new came. The held
        // chunks may be what fills the ring, and the reader would then wait for the player for
        // ever.
        if (held.size() > kept || (chunk.empty() && !held.empty()))
        {
            // Picks a chunk at random, as chunks may go back in any order. The lowest bits of such
            // a generator repeat quickly, hence the shift.
            const auto any = held.begin() + std::ptrdiff_t((seed = seed * 1664525 + 1013904223) >> 8) %
                                                std::ptrdiff_t(held.size());
            EXPECT_TRUE(
                std::ranges::equal(any->chunk, std::span(played).subspan(any->place, any->chunk.size())));
            // Has to come before the release, because afterwards the reader may already be writing
            // there.
            std::ranges::fill(any->chunk, std::byte(0xEE));
            STRM_releaseblock(stream, any->chunk.data());
            held.erase(any);
        }
    }
    return played;
}

TEST_F(Stream, playsLongFilesThroughASmallRing)
{
    create(60'000, 4, 3, 2);
    // Only the first two letters are compared. "SCDl" and "SCEl" both begin with "SC", so the end
    // marks arrive in stream 2 along with the sound. Video matches no rule and stays in stream 1.
    ASSERT_TRUE(STRM_setchunk(buffer, 1, 0xFFFF, kSound & 0xFFFF, 2));
    ASSERT_TRUE(STRM_setchunk(buffer, 2, ~0u, kText, kStreamDrop));

    // Two files of video and sound with texts between that nobody wants, the second behind other data, then a
    // sound in memory.
    Bytes files[3], video, sound;
    files[1].resize(1001);
    // A fixed seed gives the same files in every run.
    std::mt19937 random(1);
    std::uint32_t serial = 0;
    for (Bytes& file : files)
    {
        for (int i = 0; i < (&file == &files[2] ? 200 : 2500); i++)
        {
            if (&file != &files[2] && random() % 2)
            {
                const std::uint32_t size = 8 + random() % (random() % 8 ? 1500 : 12'000);
                append(file, kVideo, size, ++serial);
                append(video, kVideo, size, serial);
            }
            const std::uint32_t size = 8 + random() % 700;
            append(file, kSound, size, ++serial);
            append(sound, kSound, size, serial);
            // Larger than the whole ring of 60,000 bytes, so chunks to be dropped must be skipped
            // without ever being stored.
            if (random() % 50 == 0)
                append(file, kText, 100'000);
        }
        append(file, kEnd, 8);
        append(sound, kEnd, 8);
        // Not added to the expected video: nothing behind the end mark may be played.
        append(file, kVideo, 100); // behind the end
    }
    const Bytes inMemory = files[2];
    ASSERT_TRUE(STRM_openfile(buffer, folder.write("stream1", files[0]), 0, kEnd));
    ASSERT_TRUE(STRM_openfile(buffer, folder.write("stream2", files[1]), 1001, kEnd));
    ASSERT_TRUE(STRM_openindexed(buffer, files[2], kEnd));
    EXPECT_FALSE(STRM_setchunk(buffer, 1, 0, 0, 1)) << "while files are read";

    Bytes playedSound;
    // Both streams share the ring, so they have to be played side by side. If one were played to
    // its end first, the waiting chunks of the other would fill the ring and stop the reader.
    std::thread mixer([&] { playedSound = play(STRM_getstream(buffer, 2), 20, 2); });
    EXPECT_TRUE(play(STRM_getstream(buffer, 1), 1, 3) == video);
    mixer.join();
    EXPECT_TRUE(playedSound == sound);
    // The player spoils the chunks it gives back, so this fails if they were handed out from the
    // caller's own memory.
    EXPECT_TRUE(files[2] == inMemory);
}

TEST_F(Stream, damagedFilesEndAtTheDamageAndTheNextFollows)
{
    create(8192);
    ReadStream* const stream = STRM_getstream(buffer, 1);
    Bytes next;
    append(next, kText, 12);

    Bytes whole;
    append(whole, kSound, 3000, 1);
    append(whole, kSound, 3000, 2);
    append(whole, kEnd, 8);
    // The largest chunk the ring takes: this size is played below, and one byte more is refused.
    const std::uint32_t largest = std::uint32_t(STRM_getbuffered(buffer)) - 16;
    Bytes large;
    append(large, kSound, 3000);
    append(large, kSound, largest);
    append(large, kEnd, 8);
    // The first chunk fills bytes 0 to 2999, so the size of the second stands at 3004. The file is
    // made longer so that a chunk just too large for the ring still lies wholly within it and is
    // not taken for a cut one.
    const auto sized = [&](std::uint32_t size)
    {
        Bytes file = whole;
        std::memcpy(&file[3004], &size, 4);
        file.resize(20'000);
        return file;
    };
    const auto cut = [&](std::size_t size)
    { return Bytes(whole.begin(), whole.begin() + std::ptrdiff_t(size)); };
    // A file that stops between two chunks, as at 3000, has no fault even without an end mark. At
    // 3005 the second header is incomplete, and at 5999 one byte of its body is missing.
    // 0x80000BB8 is 3000 with the top bit set, which would pass if that bit got lost.
    const struct
    {
        Bytes file;
        int chunks;
        const char* fault;
    } cases[] = {{whole, 3, nullptr},
                 {large, 3, nullptr},
                 {cut(3000), 1, nullptr},
                 {cut(3005), 1, "is cut at byte 3000"},
                 {cut(5999), 1, "is cut at byte 3000"},
                 {sized(0), 1, "is damaged at byte 3000"},
                 {sized(7), 1, "is damaged at byte 3000"},
                 {sized(0x80000BB8), 1, "is cut at byte 3000"},
                 {sized(0xFFFFFFFF), 1, "is cut at byte 3000"},
                 {sized(largest + 1), 1, "has a chunk larger than the ring at byte 3000"}};
    for (const auto& [file, chunks, fault] : cases)
        for (const bool fromDisk : {true, false})
        {
            testing::internal::CaptureStdout();
            const std::string path = folder.write("damaged", file);
            ASSERT_TRUE(fromDisk ? STRM_openfile(buffer, path, 0, kEnd)
                                 : STRM_openindexed(buffer, file, kEnd));
            ASSERT_TRUE(STRM_openindexed(buffer, next, kEnd));
            int played = 0;
            std::uint32_t last = 0;
            for (std::span<std::byte> chunk; !(chunk = Stream::next(stream)).empty(); played++)
            {
                std::memcpy(&last, chunk.data(), 4);
                STRM_releaseblock(stream, chunk.data());
            }
            const std::string said = testing::internal::GetCapturedStdout();
            // The one more is the text chunk of the next stream, which must be played after the
            // damage, and last.
            EXPECT_EQ(played, chunks + 1) << said;
            EXPECT_EQ(last, kText);
            // A fault is reported once, not again for each try to read on.
            EXPECT_EQ(std::ranges::count(said, '\n'), fault ? 1 : 0) << said;
            const std::string expected =
                (fromDisk ? path : "a stream in memory") + " " + (fault ? fault : "");
            EXPECT_EQ(said.find(expected) != said.npos, fault != nullptr) << said;
        }
    testing::internal::CaptureStdout();
    STRM_openfile(buffer, "no such file", 0, kEnd);
    EXPECT_TRUE(Stream::next(stream).empty());
    EXPECT_NE(testing::internal::GetCapturedStdout().find("no such file"), std::string::npos);
}

TEST_F(Stream, aFullBufferReadsOnAtItsLevel)
{
    create(16 * 1024);
    ReadStream* const stream = STRM_getstream(buffer, 1);
    // Once full, the buffer reads nothing more until no more than 5000 bytes wait. If 15,000 wait,
    // ten chunks of 1000 can be taken while the state stays full, and the tenth lets the reading
    // begin again.
    ASSERT_TRUE(STRM_setlevel(buffer, 5000));
    Bytes file;
    for (int i = 0; i < 100; i++)
        append(file, kSound, 1000);
    ASSERT_TRUE(STRM_openindexed(buffer, file, kEnd));
    ASSERT_TRUE(eventually([&] { return STRM_getstate(buffer) == StreamState::full; }));

    for (std::size_t waiting = STRM_getpending(stream); waiting > 5000; waiting -= 1000)
    {
        EXPECT_EQ(STRM_getpending(stream), waiting);
        EXPECT_EQ(STRM_getstate(buffer), StreamState::full);
        STRM_releaseblock(stream, STRM_nextblock(stream).data());
    }
    EXPECT_TRUE(eventually([&] { return STRM_getpending(stream) >= 14'000; }));
}

static StreamBuffer* s_closing;
static void closeBuffer()
{
    // The pointer is cleared before the buffer is destroyed, so a further run of the task only
    // passes null.
    STRM_destroy(std::exchange(s_closing, nullptr));
}

TEST_F(Stream, flushAndDestroyDropWhatWaitsWhileFilesAreRead)
{
    Bytes old, fresh;
    for (int i = 0; i < 500; i++)
        append(old, kVideo, 3000);
    append(fresh, kSound, 2000, 5);
    const std::string path = folder.write("flushed", old);
    // Changes between a small and a large ring and, in three of four rounds, keeps a chunk across
    // the flush, to meet the reader at different moments.
    for (int i = 0; i < 200; i++)
    {
        create(i % 2 ? 8192 : 100'000, 2);
        ReadStream* const stream = STRM_getstream(buffer, 1);
        STRM_openfile(buffer, path, 0, kEnd);
        STRM_openfile(buffer, path, 0, kEnd);
        // Both requests are taken: the file has 1,500,000 bytes and nobody gives chunks back, so
        // not even the first can be finished.
        EXPECT_FALSE(STRM_openfile(buffer, path, 0, kEnd));
        const std::span<std::byte> held = i % 4 ? Stream::next(stream) : std::span<std::byte>();

        STRM_flush(buffer);
        EXPECT_TRUE(STRM_isidle(stream));
        // The flush must have freed both requests, or these two would be refused.
        ASSERT_TRUE(STRM_openindexed(buffer, fresh, kEnd));
        ASSERT_TRUE(STRM_openfile(buffer, path, 0, kEnd));
        // The first chunk after the flush has to come from the new file. The held one must still
        // be whole, although the ring is being filled again.
        EXPECT_TRUE(std::ranges::equal(Stream::next(stream), fresh));
        EXPECT_TRUE(std::ranges::equal(held, std::span(old).first(held.size())));

        // Closes the buffer from within a periodic task, and leaves the fixture a null pointer so
        // that it is not destroyed twice.
        s_closing = std::exchange(buffer, nullptr);
        SYNCTASK_add(closeBuffer, 0, 0);
        while (s_closing)
            SYNCTASK_run();
        SYNCTASK_remove(closeBuffer);
        std::ranges::fill(memory, std::byte(0)); // no file is being read into this memory any more
    }
}
