#include "audio/effects/effects.h"

#include "audio/files.h"
#include "audio/match_kind.h"
#include "audio/random.h"
#include "file/paths.h"
#include "match/pitch/conditions.h"
#include "snd/core/exports.h"
#include "snd/core/library.h"
#include "snd/module/module.h"
#include "snd/module/module_set.h"
#include "snd/module/stream_player.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/settings.h"

// The slots into which modules are loaded. The players' calls have two, so that two players can call at once.
enum class BankSet : std::uint8_t
{
    crowdLoops,
    pitch,
    rain,
    crowdReactions,
    playerCalls,
    playerCallsAgain,
    loadingMusic,
    practicePitch,
    transitions,
    count
};

namespace
{

struct LoadedModule
{
    void* memory = nullptr;
    int id = -1;
};

struct SfxObject
{
    bool enabled = false;
    LoadedFile exports, moduleSet;
    std::array<LoadedModule, std::size_t(BankSet::count)> modules;
    void* streamMemory = nullptr;
    std::array<bool, std::size_t(AudioEvent::count)> isHeld{};
    std::array<SndInstance*, std::size_t(AudioEvent::count)> held{};
    std::array<AudioSide, 2> sides;
};

} // namespace

static SfxObject s_effects;

bool AUDIO_hasEffects()
{
    return s_effects.enabled;
}

void AUDIO_createSfxObject()
{
    s_effects = {};
    if (!VAR_getint("SFX"))
        return;
    s_effects.exports = AUDIO_openaudiofile("vorn2004.sxt");
    s_effects.moduleSet = AUDIO_openaudiofile("vorn2004.a1c");
    const auto bytes = [](const LoadedFile& file)
    { return std::span(static_cast<std::byte*>(file.data), file.size); };
    if (!s_effects.exports || !s_effects.moduleSet ||
        SND_relocateExports(bytes(s_effects.exports), "vorn2004.sxt") < 0)
    {
        PRINT_message("AUDIO_createSfxObject - there are no sound effects: their tables are missing\n");
        MEM_free(s_effects.exports.data);
        MEM_free(s_effects.moduleSet.data);
        s_effects = {};
        return;
    }
    s_effects.enabled = true;
    if (!AUDIO_bindAllHandles())
        PRINT_message("AUDIO_createSfxObject - vorn2004.sxt lacks some sound events\n");
    SND_loadModuleSet(bytes(s_effects.moduleSet), "vorn2004.a1c");
}

void AUDIO_unloadSfxObject()
{
    if (!s_effects.enabled)
        return;
    AUDIO_stopLoops();
    SND_unloadModuleSet();
    SND_unlinkExports(static_cast<SndExportTable*>(s_effects.exports.data));
    MEM_free(s_effects.moduleSet.data);
    MEM_free(s_effects.exports.data);
    s_effects = {};
}

static void removeBank(BankSet place)
{
    LoadedModule& module = s_effects.modules[std::size_t(place)];
    if (module.id >= 0)
        SND_removeModule(module.id);
    MEM_free(module.memory);
    module = {};
}

static bool loadBank(BankSet place, const std::string& bank, const std::string& streams = "")
{
    removeBank(place);
    LoadedModule& module = s_effects.modules[std::size_t(place)];
    const LoadedFile file = AUDIO_openaudiofile(bank);
    if (!file)
    {
        PRINT_message("loadBank - %s cannot be read: its sounds are missing\n", bank.c_str());
        return false;
    }
    const std::string streamFile = streams.empty() ? "" : AUDIO_findaudiofile(streams);
    module.id = SND_loadModule({static_cast<std::byte*>(file.data), file.size},
                               {.name = bank, .streamFile = streamFile},
                               [&](std::size_t size, std::uint32_t)
                               { return module.memory = MEM_alloc("Audio::SND-BRAX module", size); });
    MEM_free(file.data);
    if (module.id < 0)
    {
        MEM_free(module.memory);
        module = {};
    }
    return module.id >= 0;
}

// Returns whether the team's fans boo when they are displeased. Those of other teams whistle.
static bool hasBooingFans(int teamId)
{
    constexpr int kTeams[] = {1318, 1331, 1352, 1355, 1359, 1367, 110081};
    return std::ranges::find(kTeams, teamId) != std::end(kTeams);
}

static void freeStreams()
{
    SND_closeStreamSet();
    MEM_free(std::exchange(s_effects.streamMemory, nullptr));
}

void AUDIO_loadTeamBanks(const std::array<AudioSide, 2>& sides)
{
    constexpr std::size_t kStreamMemory = 339'968;
    constexpr int kStreams = 2;
    if (!s_effects.enabled)
        return;
    freeStreams();
    s_effects.streamMemory = MEM_alloc("Audio::SND-BRAX stream", kStreamMemory);
    if (s_effects.streamMemory)
        SND_installStreamPlayer({static_cast<std::byte*>(s_effects.streamMemory), kStreamMemory}, kStreams);
    s_effects.sides = sides;

    const bool inStadium = !AUDIO_isPracticeMode() && !AUDIO_isPracticeStadium(), isWet = MATCH_isRaining();
    if (inStadium)
    {
        loadBank(BankSet::crowdLoops, "crowdloops.abk", "crowdloops.ast");
        const bool boo = !AUDIO_isKnockoutMatch() && hasBooingFans(sides[0].teamId);
        loadBank(BankSet::crowdReactions, boo ? "crowdreactions_boos.abk" : "crowdreactions_whistles.abk");
    }
    else
        loadBank(BankSet::practicePitch, "practicepitch.abk", "practicepitch.ast");
    if (isWet)
        loadBank(BankSet::rain, "rainloop.abk");
    loadBank(BankSet::pitch, isWet ? "pitch_sfx_wet.abk" : "pitch_sfx_dry.abk");
    if (!AUDIO_isPracticeMode())
        loadBank(BankSet::transitions, "transition_sfx.abk", "transition_sfx.ast");
    if (loadBank(BankSet::playerCalls, "player_calls.abk", "player_calls.ast"))
        loadBank(BankSet::playerCallsAgain, "player_calls.abk", "player_calls.ast");
}

void AUDIO_startLoadingMusic()
{
    if (!s_effects.enabled || !VAR_getint("MUSIC") || AUDIO_isHeld(AudioEvent::loadLoopMusic))
        return;
    const int loops = VAR_getint("DEMO_MODE") ? 1 : std::max(VAR_getint("LOADING_MUSIC_LOOPS"), 1);
    loadBank(BankSet::loadingMusic,
             "music_loadloop0" + std::to_string(AUDIO_randomBelow(std::min(loops, 9)) + 1) + ".abk");
    AUDIO_holdSfx(AudioEvent::loadLoopMusic);
}

void AUDIO_endLoadingMusic()
{
    AUDIO_releaseSfx(AudioEvent::loadLoopMusic);
}

void AUDIO_removeBanks()
{
    for (int place = 0; place < int(BankSet::count); ++place)
        removeBank(BankSet(place));
    freeStreams();
}

AudioSide AUDIO_sideOf(int team)
{
    return s_effects.sides[team];
}

void AUDIO_holdSfx(AudioEvent event, int value)
{
    const auto i = std::size_t(event);
    if (!s_effects.enabled || std::exchange(s_effects.isHeld[i], true))
        return;
    s_effects.held[i] = AUDIO_startEvent(event, {value});
}

void AUDIO_releaseSfx(AudioEvent event)
{
    const auto i = std::size_t(event);
    s_effects.isHeld[i] = false;
    if (SndInstance* const instance = std::exchange(s_effects.held[i], nullptr))
        SND_releaseInstance(instance);
}

bool AUDIO_isHeld(AudioEvent event)
{
    return s_effects.isHeld[std::size_t(event)];
}

void AUDIO_stopLoops()
{
    for (std::size_t i = 0; i < s_effects.held.size(); ++i)
        AUDIO_releaseSfx(AudioEvent(i));
}
