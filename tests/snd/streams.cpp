/*
 * Plays streams from memory and from files through the whole mixer and looks at what comes out.
 * Blocks are queued on a stream, `render` then pulls the sound in stretches of 480 samples, 10 ms
 * each, and positions, times and states are asked for in between. The fixture opens one stream
 * that holds three blocks, and the tests share its handle within their own run only. The last test
 * goes through the game's AUDIO functions instead, beside that stream.
 */
#include "audio/stream.h"
#include "file/folder.h"
#include "forge/sound/sound_stream.h"
#include "snd/core/result.h"
#include "snd/sound.h"
#include "snd/stream/stream.h"
#include "system/print.h"

class Streams : public Sound
{
protected:
    const TestFolder folder;
    std::vector<std::byte> memory = std::vector<std::byte>(SND_getStreamMemorySize(3, 45) + 400'000);
    // Has to be declared after `memory`, since members are initialised in the order of their
    // declaration and the stream is given that memory here.
    int stream = SND_createStream({}, 3, 45, memory);

    // The body of a destructor runs before the members go, so the streams are closed while
    // `memory` still exists.
    ~Streams() override { SND_closeAllStreams(); }

    // A steady tone; `seconds` hold whole turns of it, so that files can follow each other smoothly.
    static std::vector<std::byte> tone(SndCodec codec, double seconds, int rate = 48000,
                                       std::size_t channels = 1)
    {
        Forge::SoundSample sample{rate, {}};
        sample.channels.resize(channels);
        for (auto& channel : sample.channels)
            for (int i = 0; i < int(seconds * rate); ++i)
                channel.push_back(std::int16_t(10'000 * std::sin(i * 2 * M_PI * 100 / rate)));
        return Forge::buildStream(sample, codec);
    }
    // Plays until the stream has nothing more, in short stretches, whose data is read beforehand however busy
    // the machine is.
    std::vector<int> playToEnd()
    {
        std::vector<int> played;
        // The 3000 rounds, 30 seconds of sound, keep a stream that never gets to its end from
        // hanging the test.
        for (int i = 0; i < 3000 && SND_getStreamPosition(stream).blocks > 0; ++i)
        {
            SND_finishReading();
            const std::vector<int> more = render(480);
            played.insert(played.end(), more.begin(), more.end());
        }
        return played;
    }
    // Between the first sample that is heard and the last.
    static std::span<const int> heardPart(const std::vector<int>& samples)
    {
        const auto isLoud = [](int sample) { return std::abs(sample) > 500; };
        const auto first = std::ranges::find_if(samples, isLoud);
        // The base of the reverse iterator is one past the last loud sample. If none is loud,
        // `first` is the end and `last` the beginning, which gives an empty span. The span points
        // into `samples`, so the caller has to keep them.
        const auto last = std::find_if(samples.rbegin(), samples.rend(), isLoud).base();
        return first < last ? std::span<const int>(first, last) : std::span<const int>();
    }
};

TEST_F(Streams, join_their_blocks_without_a_gap)
{
    for (const auto& [codec, channels] : {std::pair(SndCodec::pcm16, 2),
                                          {SndCodec::adpcm, 1},
                                          {SndCodec::adpcm, 2},
                                          {SndCodec::lpc, 1},
                                          {SndCodec::pcm8, 1}})
    {
        const std::vector<std::byte> first = tone(codec, 0.5, 48000, std::size_t(channels));
        const std::string second = folder.write("second", tone(codec, 0.3, 48000, std::size_t(channels)));
        SND_queueStreamData(stream, 0, first);
        SND_queueStreamFile(stream, 0, second, 0);
        SND_queueStreamData(stream, 0, first);
        // The stream was made for three blocks, and all three are still waiting, as nothing has
        // been rendered.
        EXPECT_EQ(SND_queueStreamData(stream, 0, first), SND_ERR_QUEUEFULL);
        const std::vector<int> played = playToEnd();
        const std::span<const int> loud = heardPart(played);
        EXPECT_NEAR(double(loud.size()), 1.3 * 48000, 100) << int(codec);
        int step = 0;
        for (std::size_t i = 1; i < loud.size(); ++i)
            step = std::max(step, std::abs(loud[i] - loud[i - 1]));
        EXPECT_LT(step, 400) << int(codec); // the tone's own steps come to 93
        SND_stopStream(stream);
    }
}

TEST_F(Streams, change_format_when_the_voices_have_played_all)
{
    const std::vector<std::byte> first = tone(SndCodec::adpcm, 0.5);
    const std::vector<std::byte> other = tone(SndCodec::pcm16, 0.5, 24000, 2);
    SND_queueStreamData(stream, 0, first);
    SND_queueStreamData(stream, 0, other);
    // Half a second each makes 48,000 samples at the output, though the second block has only
    // 12,000 a channel of its own. The wide tolerance leaves room for a pause at the change, which
    // counts as heard.
    EXPECT_NEAR(double(heardPart(playToEnd()).size()), 48000, 3000);
}

TEST_F(Streams, end_even_when_files_are_missing_or_damaged)
{
    const std::vector<std::byte> whole = tone(SndCodec::adpcm, 0.5);
    std::vector<std::byte> cut(whole.begin(), whole.begin() + std::ptrdiff_t(whole.size() / 2));
    const std::string cutFile = folder.write("cut", cut);
    SND_queueStreamFile(stream, 0, folder.path("nowhere"), 0);
    SND_queueStreamFile(stream, 0, cutFile, 0);
    const int last = SND_queueStreamData(stream, 0, whole);
    playToEnd();
    EXPECT_EQ(SND_getStreamTimes(last).state, SndBlockTimes::State::gone);

    // Whatever bytes are wrong, the stream comes to its end.
    PRINT_enablechannel(PrintChannel::general, false);
    std::uint32_t seed = 1;
    for (int i = 0; i < 200; ++i)
    {
        std::vector<std::byte> damaged = whole;
        for (int k = 0; k < 4; ++k)
        {
            seed = seed * 1664525 + 1013904223;
            // Two of the four bytes fall within places 8 to 87, the others anywhere from 8 on; the
            // first eight stay whole. The seed is fixed, so each run does the same damage: the
            // first round starts by setting byte 33 to 150.
            const std::size_t place = 8 + (seed >> 8) % (k < 2 ? 80 : damaged.size() - 8);
            damaged[place] = std::byte(seed >> 4);
        }
        SND_queueStreamData(stream, 0, damaged);
        playToEnd();
        EXPECT_EQ(SND_getStreamPosition(stream).blocks, 0) << i;
        SND_stopStream(stream);
    }
    PRINT_enablechannel(PrintChannel::general, true);
}

TEST_F(Streams, tell_what_they_play)
{
    const std::vector<std::byte> data = tone(SndCodec::pcm16, 1);
    const int held = SND_queueStreamData(stream, -1, data), next = SND_queueStreamData(stream, 0, data);
    // A tick renders 10 ms of sound but waits for only about 1 ms of real time, with the services
    // run before each stretch.
    const auto advance = [&](int ticks)
    {
        for (; ticks > 0; --ticks)
        {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            SND_runServices();
            render(480);
        }
    };
    EXPECT_EQ(SND_getStreamTimes(held).state, SndBlockTimes::State::waiting);
    advance(20);
    EXPECT_EQ(SND_getStreamTimes(held).played, 0);
    // Queued with -1, the block stayed at 0 through 20 ticks; a prebuffer of 100 lets it go. The
    // 50 ticks that follow are 500 ms, of which about 480 are played.
    SND_setBlockPrebuffer(held, 100);
    advance(50);
    const SndBlockTimes times = SND_getStreamTimes(held);
    EXPECT_EQ(times.state, SndBlockTimes::State::playing);
    EXPECT_NEAR(times.played, 480, 30);
    EXPECT_NEAR(times.played + times.remaining, 1000, 1);
    EXPECT_EQ(SND_getStreamTimes(next).state, SndBlockTimes::State::queued);
    EXPECT_EQ(SND_getStreamPosition(stream).blocks, 2);
    EXPECT_EQ(SND_getStreamPosition(stream).first, held);

    SND_fadeStreamVolume(stream, 100, 0);
    advance(5);
    // The fade takes 100 ms, and five ticks are 50 of them, so the volume is halfway from 127 to
    // 0.
    EXPECT_NEAR(SND_getStreamStatus(stream), 64, 2);
    SND_stopStream(stream);
    EXPECT_EQ(SND_getStreamTimes(held).state, SndBlockTimes::State::gone);
    EXPECT_EQ(SND_getStreamTimes(-1).result, SND_ERR_BADHANDLE);
}

TEST_F(Streams, are_limited_in_number)
{
    std::vector<std::vector<std::byte>> more(16, memory);
    for (int i = 1; i < 16; ++i)
        EXPECT_EQ(SND_createStream({}, 3, 45, more[i]), i);
    EXPECT_EQ(SND_createStream({}, 3, 45, more[0]), SND_ERR_NOFREE);
    EXPECT_EQ(SND_closeStream(7), SND_OK);
    EXPECT_EQ(SND_closeStream(7), SND_ERR_BADHANDLE);
    EXPECT_EQ(SND_createStream({}, 3, 45, more[0]), 7);
    // `more` goes at the end of this body, before the fixture's destructor runs, so the streams
    // that use it must be closed here.
    SND_closeAllStreams();
}

// As the music plays its songs.
TEST_F(Streams, of_the_game_start_silent)
{
    const std::string song = folder.write("song", tone(SndCodec::adpcm, 1));
    AudioStream music;
    ASSERT_TRUE(AUDIO_openStream(music, "Music", 2, 40'000, 45));
    EXPECT_TRUE(AUDIO_streamFinished(music, 0));
    EXPECT_GE(AUDIO_queueStreamFile(music, song), 0);
    EXPECT_FALSE(AUDIO_streamNearlyDone(music, 100));
    int most = 0;
    for (int tick = 0; tick < 60; ++tick)
    {
        if (tick == 30)
        {
            EXPECT_EQ(most, 0);
            AUDIO_setStreamVolume(music, 200, 50);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        SND_runServices();
        most = std::max(most, loudest(render(480)));
    }
    EXPECT_GT(most, 6000);
    EXPECT_EQ(AUDIO_streamStatus(music), 127);
    // About 600 of the 1000 ms have been played, the silent first half included, so some 400 are
    // left: more than 100, less than 900.
    EXPECT_FALSE(AUDIO_streamNearlyDone(music, 100));
    EXPECT_TRUE(AUDIO_streamNearlyDone(music, 900));
    AUDIO_closeStream(music);
    AUDIO_closeStream(music);
}
