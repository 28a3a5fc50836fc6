#include "audio/control.h"

#include "audio/commentary/speech.h"
#include "audio/crowd/chants.h"
#include "audio/crowd/reactions.h"
#include "audio/effects/effects.h"
#include "audio/effects/mix.h"
#include "audio/music/jukebox.h"
#include "audio/music/music.h"
#include "audio/random.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/line_up/sheet.h"
#include "platform/loudspeaker.h"
#include "snd/core/events.h"
#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "system/memory.h"
#include "system/settings.h"

namespace
{

// Modules refer to event instances by 32-bit references, so these must lie in the game's memory region.
class EventMemory : public SndAllocator
{
    void* alloc(std::size_t size, std::size_t, std::uint32_t) override
    {
        return MEM_alloc("Audio::audio-new SndExport", size);
    }
    void free(void* block) override { MEM_free(block); }
};

struct AudioControl
{
    bool isOn = false;
    bool isPaused = false;
    bool isLoading = false; // whether a match is being loaded, with the effects ready for it
    void* heap = nullptr;   // the sound library's memory
};

} // namespace

static EventMemory s_eventMemory;
static AudioControl s_control;
static std::function<std::unique_ptr<Loudspeaker>(int, int)> s_openLoudspeaker;

void AUDIO_setLoudspeaker(std::function<std::unique_ptr<Loudspeaker>(int, int)> open)
{
    s_openLoudspeaker = std::move(open);
}

bool AUDIO_isOn()
{
    return s_control.isOn;
}

static bool startLibrary()
{
    constexpr std::size_t kHeap = 1 << 20;
    SND_setAllocator(&s_eventMemory);
    SND_useDefaultMixerLock();
    SndOutputConfig config = SND_initOutputConfig();
    config.bankSlots = 24;
    config.rate = 22050;
    config.voices = 32;
    config.channels = 4; // uses four where the machine has that many loudspeakers
    if (s_openLoudspeaker)
        config.openLoudspeaker = s_openLoudspeaker;
    SND_setOutputConfig(config);
    s_control.heap = MEM_alloc("Audio::SND-Library Heap", kHeap);
    if (!s_control.heap || SND_startup({static_cast<std::byte*>(s_control.heap), kHeap}) < 0)
        return false;
    SND_startService();
    return true;
}

void AUDIO_init()
{
    if (!VAR_getint("AUDIO"))
    {
        for (const char* part : {"SFX", "SPEECH", "CHANTS"})
            VAR_setint(part, 0);
        return;
    }
    if (!startLibrary())
        return;
    s_control.isOn = true;
    AUDIO_createSfxObject();
    SPEECH_init();
    MUSIC_init();
    CHANTS_init();
    AUDIO_applyMix();
    AUDIO_applyVolumes();
}

void AUDIO_shutdown()
{
    if (!std::exchange(s_control.isOn, false))
        return;
    CHANTS_leaveMatch();
    SPEECH_shutdown();
    MUSIC_shutdown();
    AUDIO_stopLoops();
    AUDIO_removeBanks();
    AUDIO_unloadSfxObject();
    SND_shutdown();
    MEM_free(std::exchange(s_control.heap, nullptr));
}

void AUDIO_applyVolumes()
{
    AUDIO_setSpeechVolume(VAR_getint("OPTIONS/COMMENTARYVOLUME"));
    AUDIO_setSfxVolume(VAR_getint("OPTIONS/GAMESFXVOLUME"));
    MUSIC_setLevel(VAR_getint("OPTIONS/MUSICVOLUME"));
}

static void pauseCrowd(bool isPaused)
{
    s_control.isPaused = isPaused;
    isPaused ? AUDIO_holdSfx(AudioEvent::pause) : AUDIO_releaseSfx(AudioEvent::pause);
}

bool AUDIO_isPaused()
{
    return s_control.isPaused;
}

// Tells whether the screen belongs to a break or to the match's end. The commentator and the crowd are heard
// behind it, whereas any other screen interrupts play and silences the stadium.
static bool isShownInBreak(MatchScreen screen)
{
    using enum MatchScreen;
    return screen == periodBreak || screen == draw || screen == fullTime || screen == shootoutOrder;
}

static bool isPlayInterrupted()
{
    const std::optional<MatchScreen> screen = match().flow.screen;
    return screen && !isShownInBreak(*screen);
}

static void onScreenShown(GameEvent, const EventPayload& payload)
{
    const MatchScreen screen = EVENT_read<ScreenEvent>(payload).kind;
    // In most breaks, highlights follow, to which the crowd gives way until they end. Before a shoot-out,
    // there are none.
    pauseCrowd(screen != MatchScreen::shootoutOrder);
    CHANTS_pause();
    if (!isShownInBreak(screen))
        SPEECH_pause();
}

static void onScreenClosed(GameEvent, const EventPayload&)
{
    pauseCrowd(false);
    CHANTS_resume();
    SPEECH_restoreVolume();
    JUKEBOX_fadeOut(1200); // or else it would start its next song during play
    AUDIO_applyVolumes();  // the pause menu may have changed them
}

// Music takes the crowd's place while highlights run.
static void onHighlights(GameEvent, const EventPayload& payload)
{
    pauseCrowd(EVENT_read<CueEvent>(payload).code || isPlayInterrupted());
}

// A break without highlights to show.
static void onCommentaryCue(GameEvent, const EventPayload& payload)
{
    if (EVENT_read<CueEvent>(payload).code == int(CommentaryCue::noHighlights) && match().flow.screen &&
        !isPlayInterrupted())
        pauseCrowd(false);
}

// Returns the team's id and its group of languages, which determines how its players call.
static AudioSide sideOf(int team)
{
    const TeamSheet& sheet = TEAMSHEET_get(team);
    return {sheet.teamId, std::clamp(sheet.speechCountryId, 0, 8)};
}

// Loads the effects again, because the last match may have ended during a pause, with the modules' volumes at
// 0.
static void renewEffects()
{
    AUDIO_unloadSfxObject();
    AUDIO_createSfxObject();
    AUDIO_applyVolumes();
}

void AUDIO_loadMatchBanks()
{
    constexpr int kSongFade = 300; // ms; the loading music begins meanwhile
    if (!s_control.isOn)
        return;
    JUKEBOX_fadeOut(kSongFade); // or else it would start its next song during the match
    renewEffects();
    AUDIO_applyMix();
    AUDIO_startLoadingMusic();
    s_control.isLoading = true;
}

void AUDIO_service()
{
    AUDIO_endLoadingMusic();
}

void AUDIO_enterMatch()
{
    if (!s_control.isOn)
        return;
    const std::array<AudioSide, 2> sides = {sideOf(0), sideOf(1)};
    if (!std::exchange(s_control.isLoading, false))
        renewEffects();
    AUDIO_applyMix();
    SPEECH_loadBanks();
    AUDIO_loadTeamBanks(sides);
    REACTIONS_enterMatch();
    CHANTS_enterMatch(sides);
    MUSIC_registerEvents();
    EVENT_register(GameEvent::matchScreenShown, onScreenShown);
    EVENT_register(GameEvent::matchScreenClosed, onScreenClosed);
    EVENT_register(GameEvent::highlightReel, onHighlights);
    EVENT_register(GameEvent::commentaryCue, onCommentaryCue);
}

void AUDIO_resetForMatchLoad(std::uint32_t seed)
{
    if (!s_control.isOn)
        return;
    AUDIO_seedRandom(seed);
    s_control.isPaused = false;
    REACTIONS_reset();
    CHANTS_reset();
    SPEECH_reset(seed);
}

void AUDIO_update()
{
    if (!s_control.isOn)
        return;
    REACTIONS_update();
    CHANTS_update();
    SPEECH_update();
    MUSIC_update();
}

void AUDIO_leaveMatch()
{
    if (!s_control.isOn)
        return;
    s_control.isPaused = false;
    CHANTS_leaveMatch();
    AUDIO_stopLoops();
    AUDIO_removeBanks();
    SPEECH_freeBanks();
    MUSIC_leaveMatch();
}

void AUDIO_suspend()
{
    if (!s_control.isOn)
        return;
    AUDIO_holdSfx(AudioEvent::pause);
    CHANTS_pause();
    MUSIC_suspend();
    SPEECH_pause();
}

void AUDIO_releasePendingSfx()
{
    if (!s_control.isOn)
        return;
    MUSIC_resume(); // also if highlights run
    if (!isPlayInterrupted())
        SPEECH_restoreVolume();
    if (s_control.isPaused)
        return;
    AUDIO_releaseSfx(AudioEvent::pause);
    CHANTS_resume();
}
