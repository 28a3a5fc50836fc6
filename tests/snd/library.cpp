/*
 * Tests the sound library from its heap up to its output. The heap and the config are tried by
 * themselves, the Sound fixture renders into memory as frames are asked for, and the last test
 * lets the mixing thread run against a fake loudspeaker, so it has to poll. In the stream test a
 * chunk goes from STRM_nextblock into the queue and returns to the ring through the queue's first
 * callback.
 */
#include "snd/core/library.h"
#include "file/folder.h"
#include "file/stream.h"
#include "snd/codec/encode.h"
#include "snd/core/heap.h"
#include "snd/core/result.h"
#include "snd/sound.h"
#include "snd/stream/queue.h"
#include "snd/voice/sound.h"
#include "snd/voice/start.h"
#include "system/byte_order.h"
#include "system/print.h"

TEST(SoundHeap, fills_its_gaps)
{
    std::vector<std::byte> memory(4096);
    SndHeap heap(memory);
    // Sizes are rounded up to 16, so 1 takes 16 bytes and 100 takes 112.
    std::byte* const first = static_cast<std::byte*>(heap.take(1));
    void* const middle = heap.take(100);
    void* const last = heap.take(16);
    EXPECT_EQ(middle, first + 16);
    heap.give(middle);
    heap.give(middle); // not there any more
    // 113 rounds up to 128, too long for the gap of 112, so it goes behind last; 112 then fits the
    // gap exactly.
    EXPECT_EQ(heap.take(113), static_cast<std::byte*>(last) + 16);
    EXPECT_EQ(heap.take(112), middle);
    EXPECT_EQ(heap.take(4096), nullptr);
    // Rounding this size up must not wrap round to a small one.
    EXPECT_EQ(heap.take(SIZE_MAX), nullptr);

    // The list of blocks never meets them.
    std::vector<void*> blocks;
    // Each block is filled with 0xFF, so an overlap with the heap's own list would spoil the list
    // and show in the calls below.
    while (void* const block = heap.take(16))
        blocks.push_back(std::memset(block, 0xFF, 16));
    EXPECT_GT(blocks.size(), 150u);
    EXPECT_GE(heap.peakUse(), 99);
    for (void* const block : blocks)
        heap.give(block);
    // Only works if the blocks given back have joined into one gap again.
    EXPECT_NE(heap.take(3500), nullptr);
    EXPECT_EQ(SndHeap().take(1), nullptr);
}

TEST(SoundConfig, keeps_to_what_is_possible)
{
    SndOutputConfig config = SND_initOutputConfig();
    config.mostChannels = 5;
    config.channels = 6;
    config.rate = 96'000;
    config.voices = 200;
    config.controlPeriod = 500;
    SND_setOutputConfig(config);
    // Values out of range are pulled in and not refused; 6 channels under a limit of 5 become 4.
    EXPECT_EQ(SND_outputConfig().channels, 4);
    EXPECT_EQ(SND_outputConfig().rate, 48'000);
    EXPECT_EQ(SND_outputConfig().voices, 128);
    EXPECT_EQ(SND_outputConfig().controlPeriod, 100);
    EXPECT_EQ(SND_shutdown(), SND_ERR_NOTRUNNING);
}

// One control tick for every second tick of the voices, however the time is cut.
TEST_F(Sound, ticks_by_what_is_heard)
{
    // Static, because tick is a plain function pointer and its lambda can capture nothing.
    static int ticks;
    ticks = 0;
    void (*const tick)() = [] { ++ticks; };
    SND_addControlTick(tick);
    for (int i = 0; i < 3000; ++i)
        SND_renderOutput(16 * (1 + i % 3));
    SND_removeControlTick(tick);
    // The stretches are 16, 32 and 48 frames in turn, 32 on average: 96,000 frames make 100 ticks
    // of 960 each.
    EXPECT_NEAR(ticks, 3000 * 32 / 960, 1);
    SND_renderOutput(4800);
    EXPECT_NEAR(ticks, 3000 * 32 / 960, 1);
}

// A stream of two chunks and an end, read through a ring, played to its end and stopped halfway.
TEST_F(Sound, plays_streams_and_gives_every_chunk_back)
{
    // The first letter is in the lowest byte, so the little-endian write puts the letters into the
    // file in reading order.
    constexpr std::uint32_t kData = 'D' | 'A' << 8 | 'T' << 16 | 'A' << 24,
                            kEnd = 'E' | 'N' << 8 | 'D' << 16 | '.' << 24;
    constexpr int kSamples = 3000;
    std::vector<std::byte> file;
    const auto add = [&](std::uint32_t tag, std::span<const std::byte> data)
    {
        std::byte head[8];
        BYTES_writeLittle<std::uint32_t>(head, tag);
        BYTES_writeLittle<std::uint32_t>(head + 4, std::uint32_t(8 + data.size()));
        file.insert(file.end(), head, head + 8);
        file.insert(file.end(), data.begin(), data.end());
    };
    const std::vector<std::int16_t> samples(kSamples, 8000);
    // Ten chunks of 6,008 bytes are more than the 40,000 set aside for the ring, so the reader
    // can't finish unless chunks are given back.
    for (int chunk = 0; chunk < 10; ++chunk)
        add(kData, std::as_bytes(std::span(samples)));
    add(kEnd, {});

    std::vector<std::byte> memory(STRM_headersize(2, 1, 1) + 40'000);
    StreamBuffer* const buffer = STRM_create(2, 1, 1, memory);
    ReadStream* const stream = STRM_getstream(buffer, 1);
    // The first round plays all 30,000 samples, as the min below caps it there; the second is cut
    // short at 12,000.
    for (const int stopAfter : {INT32_MAX, 12'000})
    {
        // Declared outside the queue's block, since the callbacks change them as long as the queue
        // lives and held is checked after that.
        int held = 0, played = 0;
        {
            SndStreamQueue queue(3, 2,
                                 {[&](std::byte* chunk)
                                  {
                                      STRM_releaseblock(stream, chunk);
                                      --held;
                                  },
                                  [&](int count) { played += count; }});
            STRM_openindexed(buffer, file, kEnd);
            const SndStreamFormat format{SndCodec::pcm16, 2, 48000};
            SndVoiceSetup setup;
            setup.angles = SND_channelAngles(2, 2);
            const int handle = SND_startStreamVoice(queue, format, setup, {});
            ASSERT_GE(handle, 0);
            // The reader may come late on a busy machine.
            const auto giveUp = std::chrono::steady_clock::now() + std::chrono::seconds(20);
            while (played < std::min(stopAfter, 30'000) && std::chrono::steady_clock::now() < giveUp)
            {
                while (queue.free() > 0)
                {
                    const std::span<std::byte> chunk = STRM_nextblock(stream);
                    if (chunk.empty())
                        break;
                    // The end chunk goes straight back to the ring and never counts as held.
                    if (BYTES_readLittle<std::uint32_t>(chunk.data()) != kData)
                    {
                        STRM_releaseblock(stream, chunk.data());
                        continue;
                    }
                    ++held;
                    // Both channels read the same samples, which start behind the 8 bytes of the
                    // head.
                    queue.queue({.chunk = chunk.data(),
                                 .samples = kSamples,
                                 .data = {chunk.subspan(8), chunk.subspan(8)}});
                }
                // Without sound at full level the queue may have run dry, so the reader gets a
                // millisecond to catch up.
                const bool heardIt = loudest(render(480)) == 8000;
                std::this_thread::sleep_for(std::chrono::milliseconds(heardIt ? 0 : 1));
            }
            EXPECT_EQ(SND_stopVoice(handle), SND_OK); // waits for more as long as nobody stops it
            // Chunks given back unheard must not count as played.
            EXPECT_EQ(played < 30'000, stopAfter < 30'000);
        }
        EXPECT_EQ(held, 0);
        STRM_flush(buffer);
    }
    STRM_destroy(buffer);
}

// The loudspeaker is unplugged while the mixing thread plays, cannot be opened for a while and comes back.
TEST(SoundOutput, goes_on_without_a_loudspeaker)
{
    PRINT_enablechannel(PrintChannel::general, false);
    // Static, since a local class and lambdas without captures can't use ordinary locals, and
    // atomic, since the mixing thread uses them as well.
    static std::atomic<int> opened, written;
    static std::atomic<bool> lost;
    opened = written = 0;
    lost = false;
    class Plug : public Loudspeaker
    {
    public:
        std::uint64_t position() override { return m_clock->position(); }
        void write(std::span<const std::int16_t> samples) override
        {
            written += int(samples.size());
            m_clock->write(samples);
        }
        bool isLost() const override { return lost; }

    private:
        const std::unique_ptr<Loudspeaker> m_clock = LOUDSPEAKER_silent(48000, 2);
    };
    const auto eventually = [](auto condition)
    {
        for (int i = 0; i < 10'000 && !condition(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return condition();
    };

    SndOutputConfig config = SND_initOutputConfig();
    config.openLoudspeaker = [](int, int) -> std::unique_ptr<Loudspeaker>
    {
        // The second attempt fails; the third succeeds and clears lost, which is why opened has to
        // reach 3 below.
        if (++opened == 2)
            return nullptr;
        lost = false;
        return std::make_unique<Plug>();
    };
    SND_setOutputConfig(config);
    std::vector<std::byte> memory(1 << 16);
    SND_startup(memory);
    EXPECT_TRUE(eventually([] { return written > 20'000; }));
    // A mixer that comes late on a busy machine has less ahead for a moment.
    EXPECT_TRUE(eventually([] { return SND_getDeviceLatency() >= 10; }));
    EXPECT_LE(SND_getDeviceLatency(), 240);
    lost = true;
    EXPECT_TRUE(eventually([] { return opened == 3; }));
    // Starts the count again, so that the wait below sees only what the reopened loudspeaker gets.
    written = 0;
    EXPECT_TRUE(eventually([] { return written > 20'000; }));
    // The library works in the local memory, so it must stop before that goes.
    SND_shutdown();
    PRINT_enablechannel(PrintChannel::general, true);
}
