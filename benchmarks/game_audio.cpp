/*
 * Measures the control tick with many records, the game's audio update, and the mixing of a match.
 * The first runs a small module that is built from text on the spot; the other two start from
 * PlayedMatch, which plays a match and its sound together up to a busy moment.
 */
#include "audio/control.h"
#include "audio/effects/effects.h"
#include "forge/module/module.h"
#include "hot_path.h"
#include "lab/audio/event_player.h"
#include "lab/audio/match_sound.h"
#include "snd/core/library.h"
#include "snd/module/module.h"
#include "system/memory.h"

HOT_PATH("audio: control tick of 64 records", at_most(20, "us"))
{
    // As long as the game's own programs, without their sounds, which the mixer pays for.
    constexpr const char* kPatch = R"(
event sfx_kick angle distance strength records=64
    hold in=500 out=500
    gain = mix(gMaster_volume, gPitch_sfx_master_volume, gsfx_kick_volume)
    force = curve(strength, 0, 100, 12000, 22000, 32767)
    near = curve(distance, 0, 500, 32767, 27000, 24000)
    volume = mix(gain, force, near, held)
)";
    Lab::EventStage stage({AudioEvent::kick}, {});
    AUDIO_removeBanks();
    std::vector<std::byte> file = Forge::buildModule(Forge::readModuleText(kPatch, "benchmark", {})).module;
    void* memory = nullptr;
    // The loader asks for its memory through the callback. The pointer is kept, because this
    // function has to free it at the end.
    SND_loadModule(file, {.name = "benchmark"},
                   [&](std::size_t size, std::uint32_t) { return memory = MEM_alloc("benchmark", size); });
    // Starts as many events as the program allows records, and the check below makes sure that
    // each got its own.
    for (int i = 0; i < 64; ++i)
        AUDIO_startEvent(AudioEvent::kick, {0, 500, i});
    if (SND_countRecords() != 64)
        state.SkipWithError("not all records were made");
    for (auto _ : state)
        SND_runControlTick();
    // The modules go before the memory that was given to them is freed.
    SND_removeAllModules();
    MEM_free(memory);
}

// Twenty seconds into a match, when many of its sounds play.
struct PlayedMatch
{
    // Members are built in this order and destroyed in reverse, so the match exists for as long as
    // the sound does.
    std::unique_ptr<Lab::HeadlessMatch> match = Lab::HeadlessMatch::enter({});
    Lab::MatchSound sound{1};

    PlayedMatch()
    {
        constexpr int kSteps = 1200;
        match->start(1);
        // 1,200 steps at 60 a second are the twenty seconds.
        for (int step = 0; step < kSteps; ++step)
        {
            match->step();
            sound.step();
        }
    }
};

HOT_PATH("audio: update of one step of a match", at_most(5, "us"))
{
    PlayedMatch match;
    for (auto _ : state)
        AUDIO_update();
}

// A hundred times faster than real time is 6,000 steps a second.
HOT_PATH("audio: a match mixed", at_least(6000, "/s"))
{
    PlayedMatch match;
    for (auto _ : state)
        match.sound.room().playStep();
    state.SetItemsProcessed(state.iterations());
}
