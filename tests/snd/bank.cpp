/*
 * Builds sound banks from a short text, registers them with the sound engine and checks what is
 * heard. The text goes through the reader to samples and sounds, then through the builder to one
 * block of bytes, which a test registers, plays by sound index and renders. The Banks fixture
 * keeps one bank registered for its tests; the BankText tests need only the reader and the
 * builder. A bank's bytes have to stay in place while it is registered, unless it is moved.
 */
#include "snd/bank/bank.h"
#include "file/folder.h"
#include "forge/forge.h"
#include "forge/sound/sound.h"
#include "snd/core/result.h"
#include "snd/sound.h"
#include "snd/voice/sound.h"
#include "snd/voice/voice.h"
#include "system/angle.h"
#include "system/print.h"

#include <random>

static std::vector<std::byte> makeBank(std::string_view text)
{
    const Forge::BankText bank = Forge::readBankText(text, "test.txt", {});
    return Forge::buildBank(bank.samples, bank.sounds);
}

static constexpr std::string_view kText = R"(
sample low  rate=48000 seconds=0.2 codec=pcm16 loop=..
    tone from=200 level=0.3
sample high rate=24000 seconds=0.1 codec=adpcm
    tone from=1000 to=2000 level=0.3 overtones=0.5
    noise from=500 to=3000 level=0.1 decay=0.02
sample voice rate=22050 seconds=0.3 codec=lpc loop=2000..6000
    tone from=150 level=0.3 overtones=0.7

sound both
    layer low  notes=40..60 velocities=0..100 envelope=127,5:60,-1:60
    layer high notes=50..70 root=50 pan=0 vibrato=30,10 tremolo=20,12
sound none
sound one
    layer voice velocities=1..127 pitch_spread=100 volume_spread=10 shared_pitch_spread=50
)";

class Banks : public Sound
{
protected:
    // Stands before bank because members are initialized in this order and the registration needs
    // the finished bytes.
    std::vector<std::byte> image = makeBank(kText);
    int bank = SND_registerBank(image, "test bank");

    static int playing()
    {
        return int(std::ranges::count_if(SND_voices(), [](const SndVoice& voice)
                                         { return voice.state == SndVoice::State::playing; }));
    }
};

TEST_F(Banks, play_the_layers_that_fit)
{
    struct Case
    {
        int sound, note, velocity, result, voices;
    };
    // Note 45 lies in low only, 55 in both layers, and velocity 101 is past the 100 of low, which
    // leaves high. A sound whose layers all miss gives SND_ERR_NOFREE; one without layers, or an
    // index outside the bank, gives SND_ERR_BADHANDLE.
    for (const Case& test : {Case{0, 45, 80, 0, 1}, Case{0, 55, 80, 0, 2}, Case{0, 55, 101, 0, 1},
                             Case{0, 71, 80, SND_ERR_NOFREE, 0}, Case{1, 60, 80, SND_ERR_BADHANDLE, 0},
                             Case{2, 60, 1, 0, 1}, Case{2, 60, 0, SND_ERR_NOFREE, 0},
                             Case{3, 60, 80, SND_ERR_BADHANDLE, 0}, Case{-1, 60, 80, SND_ERR_BADHANDLE, 0}})
    {
        const int handle = SND_playBankSound(
            bank, test.sound, {.note = std::uint8_t(test.note), .velocity = std::uint8_t(test.velocity)});
        // Which handle comes back does not matter, so 0 and above count as 0; errors are negative
        // and stay as they are.
        EXPECT_EQ(std::min(handle, 0), test.result) << test.sound << " " << test.note;
        EXPECT_EQ(playing(), test.voices) << test.sound << " " << test.note;
        SND_stopVoice(handle); // all layers
        EXPECT_EQ(playing(), 0);
    }
}

// The short layer ends; the sound goes on under the same handle.
TEST_F(Banks, keep_the_handle_until_the_last_layer_ends)
{
    // high is played 5 semitones above its root, so its 0.1 seconds shrink to about 0.075, or 3600
    // frames: still there after 2400, gone after 7200. low loops and remains.
    const int handle = SND_playBankSound(bank, 0, {.note = 55, .velocity = 80});
    EXPECT_GT(loudest(render(2400)), 5000);
    EXPECT_EQ(playing(), 2);
    render(4800);
    EXPECT_EQ(playing(), 1);
    EXPECT_EQ(SND_isHandleStale(handle), 0);
    SND_fadeVoiceVolume(handle, 10, -1);
    EXPECT_GT(loudest(render(2400)), 1000);
    render(4800);
    EXPECT_EQ(SND_isHandleStale(handle), 1);
    EXPECT_EQ(SND_setVoiceVolume(handle, 100), SND_ERR_BADHANDLE);
    EXPECT_EQ(loudest(render(480)), 0);
}

TEST_F(Banks, come_and_go)
{
    std::vector<int> banks;
    // Starts at 1 because the fixture's bank already holds a slot.
    for (int i = 1; i < SND_outputConfig().bankSlots; ++i)
        banks.push_back(SND_registerBank(image, "test bank"));
    EXPECT_EQ(SND_registerBank(image, "test bank"), SND_ERR_NOFREE);
    // Both banks lie on the same bytes, yet taking one away ends only its own voice.
    const int kept = SND_playBankSound(bank, 2, {}), gone = SND_playBankSound(banks[3], 2, {});
    EXPECT_EQ(SND_unregisterBank(banks[3]), SND_OK);
    EXPECT_EQ(SND_isHandleStale(gone), 1);
    EXPECT_EQ(SND_isHandleStale(kept), 0);
    EXPECT_EQ(SND_playBankSound(banks[3], 2, {}), SND_ERR_BADHANDLE);

    std::vector<std::byte> room = image;
    room.resize(image.size() + 64);
    // Takes the slot that banks[3] gave back. room already has its final size, since growing it
    // later could move the bytes under the bank.
    const int moved = SND_registerBank(std::span(room).first(image.size()), "test bank");
    EXPECT_EQ(SND_moveBank(moved, room.data() + 64), SND_OK); // over itself
    // Wipes the start of the old place, so that a pointer left there would meet 0xFF instead of
    // the beginning of the bank.
    std::fill_n(room.begin(), 64, std::byte(0xFF));
    SND_stopVoice(kept);
    EXPECT_GE(SND_playBankSound(moved, 2, {}), 0);
    EXPECT_GT(loudest(render(4800)), 1000);
    SND_unregisterBank(moved);
}

// Both channels of a WAV file come out as they went in; at half the tempo they last twice as long.
TEST_F(Banks, hold_recordings)
{
    const TestFolder folder;
    std::vector<std::int16_t> frames;
    for (int i = 0; i < 48'000; ++i)
    {
        frames.push_back(std::int16_t(10'000 * MATH_sin(float(i % 240) / 240)));
        frames.push_back(std::int16_t(i % 500));
    }
    LOUDSPEAKER_file(folder.path("a.wav"), 48'000, 2)->write(frames);
    const Forge::BankText text = Forge::readBankText(
        "sample a wav=a.wav codec=pcm16 scalable=1\nsound a\nlayer a", "test.txt",
        [&](const std::string& name) { return Forge::Place(folder.path(""), "").read(name); });
    std::vector<std::byte> recorded = Forge::buildBank(text.samples, text.sounds);
    const int number = SND_registerBank(recorded, "recording");
    ASSERT_GE(SND_playBankSound(number, 0, {}), 0);
    render(9600);
    // Leaves out the first two frames, which are four values, and compares the rest exactly, as
    // pcm16 allows.
    EXPECT_TRUE(std::equal(heard.begin() + 4, heard.end(), frames.begin() + 4));

    SND_stopAllVoices();
    const int slow = SND_playBankSound(number, 0, {.tempo = 8192});
    // 48000 frames at half the tempo take 96000: the voice still lives after 84000 and is gone
    // after 98400.
    render(84'000);
    EXPECT_EQ(SND_isHandleStale(slow), 0);
    render(14'400);
    EXPECT_EQ(SND_isHandleStale(slow), 1);
    SND_unregisterBank(number);
}

// A bank is refused whole, or all its sounds can be played without a look outside.
TEST_F(Banks, survive_damage)
{
    PRINT_enablechannel(PrintChannel::general, false);
    std::mt19937 random(5);
    SND_unregisterBank(bank);
    int refused = 0;
    for (int round = 0; round < 1500; ++round)
    {
        std::vector<std::byte> damaged = image;
        // On average three changes in four hit the first 260 bytes, the others any place in the
        // bank.
        for (int flips = 0; flips < 2; ++flips)
            damaged[random() % (random() % 4 ? 260 : damaged.size())] = std::byte(random());
        if (round % 10 == 0)
            damaged.resize(random() % damaged.size());
        // A vector cut by resize keeps its old capacity. A fresh copy is allocated for the shorter
        // size, so that a read past the end leaves its memory.
        const std::vector<std::byte> cut(damaged);
        std::vector<std::byte> memory(cut); // ends where the bank ends
        const int number = SND_registerBank(memory, "damaged bank");
        refused += number < 0;
        for (int sound = 0; sound < 3 && number >= 0; ++sound)
            SND_playBankSound(number, sound, {.note = 55, .velocity = 80});
        render(number >= 0 ? 960 : 0);
        SND_unregisterBank(number);
    }
    PRINT_enablechannel(PrintChannel::general, true);
    // The two bounds make sure that the 1500 rounds try both ways: banks that are refused and
    // damaged ones that are played.
    EXPECT_GT(refused, 300);
    EXPECT_LT(refused, 1300);
}

// A loop of noise goes back to its start, and a steady tone ends, without a step.
TEST(BankText, makes_samples_that_do_not_click)
{
    const Forge::BankText bank = Forge::readBankText("sample a rate=48000 loop=2000..20000\n"
                                                     "noise from=100 to=400 level=1\n"
                                                     "sample b rate=48000\n"
                                                     "tone from=211 level=1",
                                                     "test.txt", {});
    const std::vector<std::int16_t>&noise = bank.samples[0].sound.channels[0],
          &tone = bank.samples[1].sound.channels[0];
    const auto step = [&](int from, int to) { return std::abs(noise[to] - noise[from]); };
    int largest = 0;
    // The largest step between neighbours inside the noise is the measure for the jump from 20000
    // back to 2000, and for the 300 steps before it, where smoothing the seam could leave a step
    // of its own.
    for (int i = 1000; i < 15'000; ++i)
        largest = std::max(largest, step(i, i + 1));
    EXPECT_LE(step(20'000, 2000), largest);
    for (int i = 19'700; i < 20'000; ++i)
        EXPECT_LE(step(i, i + 1), largest) << i;
    EXPECT_EQ(tone.back(), 0);
    EXPECT_LT(std::abs(tone[tone.size() - 2]), 200);
}

// Near the highest pitch that half the samples can hold, the codec still comes to an end.
TEST(BankText, packs_high_tones_small)
{
    // Half of 16000 samples per second can hold tones up to 4000 Hz, and this one has 3000. The
    // 8000 samples would take 16000 bytes at 16 bits each, so the whole bank has to be smaller
    // than that.
    const Forge::BankText bank =
        Forge::readBankText("sample a rate=16000 seconds=0.5 codec=lpc_small\ntone from=3000\n"
                            "sound a\nlayer a",
                            "test.txt", {});
    EXPECT_LT(Forge::buildBank(bank.samples, bank.sounds).size(), 16'000u);
}

TEST(BankText, says_what_is_wrong_and_where)
{
    const std::pair<const char*, const char*> cases[] = {
        {"sample a\n\nlayer a", "test.txt:3: a layer belongs to a sound and names a sample above"},
        {"sample a\nsample a", "test.txt:2: a sample needs a name of its own"},
        {"sound x\ntone from=3", "test.txt:2: a tone belongs to a sample that is made"},
        {"sample a codec=best", "test.txt:1: there is no codec \"best\""},
        {"sample a seconds=0.1 // short\nsound x\nlayer a volume=128",
         "test.txt:3: \"128\" is no number from 0 to 127"},
        {"sample a\nsound x\nlayer a loud=1", "test.txt:3: \"loud\" means nothing to a layer"},
        {"sample a wav=b.wav", "b.wav: is no WAV file"},
        {"noises", "test.txt:1: a line begins with \"sample\", \"tone\", \"noise\", \"sound\" or \"layer\" "
                   "and its name"},
    };
    for (const auto& [text, expected] : cases)
        try
        {
            // Whatever its name, a file is 50 zero bytes here, so b.wav can be read but is no WAV
            // file.
            Forge::readBankText(text, "test.txt",
                                [](const std::string&) { return std::vector<std::byte>(50); });
            ADD_FAILURE() << text;
        }
        catch (const Forge::Error& error)
        {
            EXPECT_STREQ(error.what(), expected);
        }
}
