/*
 * Tests sound modules all the way from patch text to samples. The Modules fixture has Forge turn
 * the text into an export table and a module file, loads both and starts events by name; the tests
 * then render tick by tick and look at variables, voices, records or loudness. The last test needs
 * no patch and runs services straight on blocks made by hand.
 */
#include "forge/module/module.h"
#include "snd/core/events.h"
#include "snd/core/exports.h"
#include "snd/module/blocks.h"
#include "snd/module/module.h"
#include "snd/module/services.h"
#include "snd/sound.h"
#include "snd/voice/voice.h"
#include "system/memory.h"
#include "system/print.h"

#include <random>
#include <set>

// Modules made from text, and the game's side of them.
class Modules : public Sound
{
protected:
    Modules() { SND_setAllocator(&m_allocator); }
    ~Modules() override
    {
        // The order matters: modules and the export table lie in m_blocks, so they are taken out
        // of use before the blocks are freed. The library itself shuts down later, in Sound's
        // destructor.
        SND_removeAllModules();
        if (m_exports)
            SND_unlinkExports(m_exports);
        for (void* const block : m_blocks)
            MEM_free(block);
    }

    void load(const std::string& text)
    {
        const Forge::ModuleText module = Forge::readModuleText(text, "test.txt", {});
        const std::vector<std::byte> exports = Forge::buildExports({module});
        m_file = Forge::buildModule(module).module;
        const std::span<std::byte> image = copy(exports);
        SND_relocateExports(image, "test exports");
        m_exports = reinterpret_cast<SndExportTable*>(image.data());
        m_id = loadFile(m_file);
        ASSERT_GT(m_id, 0);
    }
    // By value, so that m_file stays as built for the next load. The block that the loader asks
    // for goes to the end of m_blocks, which survive_damage relies on.
    int loadFile(std::vector<std::byte> file)
    {
        return SND_loadModule(file, {.name = "test module"},
                              [&](std::size_t size, std::uint32_t)
                              { return m_blocks.emplace_back(MEM_alloc("test", size)); });
    }
    std::span<std::byte> copy(std::span<const std::byte> data)
    {
        auto* const block = static_cast<std::byte*>(m_blocks.emplace_back(MEM_alloc("test", data.size())));
        std::ranges::copy(data, block);
        return {block, data.size()};
    }
    static SndName nameOf(const std::string& name) { return {name, 3264, Forge::exportId(name)}; }
    SndInstance* start(const std::string& event, std::initializer_list<std::int32_t> values = {})
    {
        SndHandle handle;
        SND_bindEvent(handle, nameOf(event));
        return SND_startEvent(handle, std::vector<std::int32_t>(values)).instance;
    }
    static std::int32_t valueOf(const std::string& variable)
    {
        SndHandle handle;
        SND_bindVariable(handle, nameOf(variable));
        return SND_resolveVariable(handle).object->value;
    }
    // 960 frames are 20 ms at 48000 Hz, one control tick.
    void tick(int count) { render(960 * count); }
    static int voices()
    {
        return int(std::ranges::count_if(SND_voices(), [](const SndVoice& voice)
                                         { return voice.state != SndVoice::State::free; }));
    }

    int m_id = 0;
    SndExportTable* m_exports = nullptr;
    std::vector<std::byte> m_file;

    std::vector<void*> m_blocks;

private:
    class Allocator : public SndAllocator
    {
        void* alloc(std::size_t size, std::size_t, std::uint32_t) override
        {
            return MEM_alloc("test instance", size);
        }
        void free(void* block) override { MEM_free(block); }
    } m_allocator;
};

TEST_F(Modules, compute_formulas)
{
    struct Case
    {
        const char* formula;
        int ticks, result;
    };
    // Here a is 5, times are in milliseconds and a tick is 20, so glide(1000, 200) takes 10 ticks
    // and stands at 500 after 5. curve spreads 100, 200 and 0 evenly over the range 0 to 10: 2
    // lies two fifths of the way from 100 to 200 and gives 140, while 15 is beyond the end and
    // gives the last value, 0. once keeps the first value it saw, so 5 + 1 is still 6 at the third
    // tick. Dividing by zero gives 0.
    const Case cases[] = {
        {"7 + 2 * 3 - 8 / 2", 1, 9},
        {"(7 + 2) % 4 * -3", 1, -3},
        {"10 / (gZero + 0)", 1, 0},
        {"min(a, 4) + max(a, 9)", 1, 13},
        {"(a > 4) * 10 + (a < 4)", 1, 10},
        {"if(a > 100, 1, 2) + not(5) + not(0)", 1, 3},
        {"mix(32767, 16384)", 1, 16384},
        {"curve(a, 0, 10, 100, 200, 0)", 1, 200},
        {"curve(a * 3, 0, 10, 100, 200, 0)", 1, 0},
        {"curve(2, 0, 10, 100, 200, 0)", 1, 140},
        {"glide(1000, 200)", 5, 500},
        {"glide(1000, 200)", 20, 1000},
        {"after(100)", 4, 0},
        {"after(100)", 7, 1},
        {"once(a) + once(gTicks)", 3, 6},
        {"wave(80, 100)", 3, 100},
    };
    std::string text = "variable gZero value=0\nvariable gTicks value=0\n";
    // Starts at -1, so that an expected 0 can't come from a formula that never ran.
    for (std::size_t i = 0; i < std::size(cases); ++i)
        text += "variable gResult" + std::to_string(i) + " value=-1\n";
    // hold keeps the event alive over all 20 ticks. gTicks is set before the formulas, so they see
    // 1 at the first tick.
    text += "event sfx_kick a\nhold\nticks = gTicks + 1\nset gTicks = ticks\n";
    for (std::size_t i = 0; i < std::size(cases); ++i)
        text += "result" + std::to_string(i) + " = " + cases[i].formula + "\nset gResult" +
                std::to_string(i) + " = result" + std::to_string(i) + "\n";
    load(text);
    start("sfx_kick", {5});
    for (int ticked = 1; ticked <= 20; ++ticked)
    {
        tick(1);
        for (std::size_t i = 0; i < std::size(cases); ++i)
            if (cases[i].ticks == ticked)
            {
                EXPECT_EQ(valueOf("gResult" + std::to_string(i)), cases[i].result) << cases[i].formula;
            }
    }
}

// The tests rest on these numbers: two records for sfx_kick, three takes of beep, a fade of 100 ms
// for rainloop, and strength*300, which makes 30000 of the 100 they pass.
constexpr const char* kPatches = R"(
sample beep seconds=0.1 takes=3
    tone from=500 level=0.5
sample hum seconds=0.1 loop=0..
    tone from=200 level=0.5
sound beep
    layer beep
sound hum
    layer hum
variable gOpen value=32767

event sfx_kick angle distance strength records=2
    play beep volume=strength*300 azimuth=angle
event rainloop
    hold in=40 out=100
    play hum volume=mix(held,gOpen)
)";

TEST_F(Modules, play_events_to_their_end)
{
    load(kPatches);
    // One that is released at once plays out; a third at a time finds no record.
    for (int i = 0; i < 3; ++i)
        SND_releaseInstance(start("sfx_kick", {16384, 500, 100}));
    EXPECT_EQ(SND_countRecords(), 2);
    const std::vector<int> right = render(2400, 1);
    EXPECT_GT(loudest(right), 5000);
    EXPECT_EQ(loudest(render(480, 0)), 0); // all of it comes from the right
    // The beep lasts 100 ms and 60 of them have been rendered, so 8 ticks take it well past its
    // end.
    tick(8);
    EXPECT_EQ(SND_countRecords(), 0);
    EXPECT_EQ(voices(), 0);

    // Takes change every time.
    int last = -1;
    for (int i = 0; i < 20; ++i)
    {
        SND_releaseInstance(start("sfx_kick", {0, 500, 100}));
        // 200 ms outlast the beep, so the next round finds a free record.
        tick(10);
        const int take = valueOf("sfx_kick.take0");
        EXPECT_NE(take, std::exchange(last, take));
        EXPECT_LT(take, 3);
    }

    // One that is held lasts, follows its variables, and fades when it is released.
    SndInstance* const rain = start("rainloop");
    tick(30);
    const int loud = loudest(render(960));
    EXPECT_GT(loud, 5000);
    SndHandle open;
    SND_bindVariable(open, nameOf("gOpen"));
    // 16384 is half of 32767, so the level should halve.
    SND_setVariable(open, 16384);
    tick(2);
    EXPECT_NEAR(loudest(render(960)), loud / 2, loud / 20);
    SND_releaseInstance(rain);
    tick(2);
    // 40 ms into the fade of 100 the voice is still there; 8 more ticks see it end.
    EXPECT_EQ(voices(), 1);
    tick(8);
    EXPECT_EQ(voices(), 0);
    EXPECT_EQ(SND_countRecords(), 0);

    start("rainloop");
    tick(3);
    EXPECT_EQ(SND_removeModule(m_id), SND_OK);
    EXPECT_EQ(SND_removeModule(m_id), SND_ERR_BADHANDLE);
    EXPECT_EQ(voices(), 0);
    EXPECT_EQ(SND_countRecords(), 0);
}

// A module is refused whole, or none of its programs reaches outside its records.
TEST_F(Modules, survive_damage)
{
    load(kPatches);
    SND_removeModule(m_id);
    PRINT_enablechannel(PrintChannel::general, false);
    // Below 40,000 bytes the unsigned subtraction wraps round to a huge number, so the whole file
    // is open to damage; from there on only the first 3,000 bytes are.
    const std::size_t interesting = m_file.size() - 40'000 > m_file.size() ? m_file.size() : 3000;
    // The fixed seed gives the same damage in every run.
    std::mt19937 random(3);
    int refused = 0;
    constexpr int kRounds = 1500;
    for (int round = 0; round < kRounds; ++round)
    {
        std::vector<std::byte> damaged = m_file;
        for (int flips = 0; flips < 2; ++flips)
            damaged[random() % std::min(interesting, damaged.size())] = std::byte(random());
        if (round % 20 == 0)
            damaged.resize(random() % damaged.size());
        const int id = loadFile(damaged);
        refused += id < 0;
        if (id < 0)
            continue;
        for (const char* const event : {"sfx_kick", "rainloop"})
            if (SndInstance* const instance = start(event, {0, 500, 100}))
                SND_releaseInstance(instance);
        tick(3);
        SND_removeModule(id);
        // The last block is the image just removed, as no other has been added since it was
        // loaded.
        MEM_free(m_blocks.back());
        m_blocks.pop_back();
    }
    PRINT_enablechannel(PrintChannel::general, true);
    // More than 75 and fewer than 1425 of the 1500 rounds: both refusing a file and running a
    // damaged one must have been tried often.
    EXPECT_GT(refused, kRounds / 20);
    EXPECT_LT(refused, kRounds * 19 / 20);
}

// Loading writes to the header, so a list there would change while it is read.
TEST_F(Modules, refuse_lists_in_the_header)
{
    load(kPatches);
    auto& head = *reinterpret_cast<SndModuleImage*>(m_file.data());
    head.imports = offsetof(SndModuleImage, next);
    EXPECT_EQ(loadFile(m_file), SND_ERR_FAILED);
}

// Services that the patch language doesn't use.
TEST_F(Modules, offer_more_services)
{
    using namespace SndBlocks;
    const auto run = [](SndService service, auto& block)
    { return SND_runService(service, reinterpret_cast<std::byte*>(&block)); };

    // The block names its input by byte offset: 20 is where the Word behind the four elements
    // lies.
    struct
    {
        ShuffleBlock block{.trigger = 20, .elementSize = 1, .base = 10, .count = 4};
        std::uint8_t elements[4] = {0, 1, 2, 3};
        Word trigger = 1;
    } shuffle;
    // Kept across the rounds, so the first draw of a round may not repeat the last one of the
    // round before.
    int last = -1;
    for (int round = 0; round < 50; ++round)
    {
        std::set<int> drawn;
        for (int i = 0; i < 4; ++i)
        {
            const int value = run(SndService::shuffle, shuffle);
            EXPECT_NE(value, std::exchange(last, value));
            drawn.insert(value);
        }
        EXPECT_EQ(drawn, (std::set<int>{10, 11, 12, 13}));
    }

    struct
    {
        EnvelopeBlock block{.gate = 48, .count = 2, .releaseSegment = 1, .startValue = 0};
        EnvelopeSegment segments[2] = {{100, 100}, {40, 0}};
        Word gate = 1;
    } envelope;
    // The service finds the gate by its offset, so the one written next has to match this layout.
    static_assert(offsetof(decltype(envelope), gate) == 40);
    envelope.block.gate = 40;
    std::vector<int> levels;
    for (int i = 0; i < 10; ++i)
    {
        if (i == 4)
            envelope.gate = 3;
        levels.push_back(run(SndService::envelope, envelope));
    }
    // 100 in 100 ms is 20 a tick. The release begins at the fifth call, from the 60 reached by
    // then, and falls to 0 in 40 ms, which is two ticks.
    EXPECT_EQ(levels, (std::vector<int>{0, 20, 40, 60, 60, 30, 0, 0, 0, 0}));

    struct
    {
        DelayBlock block{.input = 32, .length = 5, .lastDelay = -1};
        Word line[5]{};
        Word input = 0, delay = 60;
    } delay;
    for (int i = 1; i <= 8; ++i)
    {
        delay.input = i;
        // 60 ms are three ticks, so an input comes out three calls later; until then the cleared
        // line gives 0.
        EXPECT_EQ(run(SndService::delay, delay), i > 3 ? i - 3 : 0);
    }

    RangeBlock range{.onLow = 10, .onHigh = 20, .offLow = 0, .offHigh = 5};
    // Fires once between 10 and 20 and then waits for a value from 0 to 5. 7 is in neither range,
    // so the second 15 gives 0; the 3 arms it again and 12 fires.
    for (const auto& [input, expected] : {std::pair(15, 1), {16, 0}, {7, 0}, {15, 0}, {3, 0}, {12, 1}})
    {
        range.input = input;
        EXPECT_EQ(run(SndService::rangeTrigger, range), expected) << input;
    }
}
