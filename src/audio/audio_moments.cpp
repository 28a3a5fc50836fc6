// Adds the audio's steps to the program's start, match entry and other moments (shell/moments.h).

#include "audio/commentary/director.h"
#include "audio/control.h"
#include "audio/music/music.h"
#include "audio/random.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/periodic.h"
#include "system/random.h"
#include "system/shutdown.h"

// Derives a seed for the audio from the state of the game's random numbers, without drawing from them.
static std::uint32_t makeAudioSeed()
{
    StateHash hash;
    RAND_addTo(hash);
    return std::uint32_t(hash.result());
}

static void startMatchAudio()
{
    AUDIO_resetForMatchLoad(makeAudioSeed());
}

static void watchFocus()
{
    static bool s_wasLost = false;
    if (std::exchange(s_wasLost, APP_focusLost) != APP_focusLost)
        APP_focusLost ? AUDIO_suspend() : AUDIO_releasePendingSfx();
}

static void startAudio()
{
    AUDIO_seedRandom(makeAudioSeed()); // or else the menus would choose the same songs after every start
    COMMENTARY_install();
    SHUTDOWN_add(AUDIO_shutdown);
    AUDIO_init();
    SYNCTASK_add(watchFocus, 0, 0);
}

static const ShellStep kStart(StartUp::audio, "audio", startAudio);
static const ShellStep kLoad(MatchEntry::enter, "loading music", AUDIO_loadMatchBanks);
static const ShellStep kEnter(MatchEntry::audio, "audio", AUDIO_enterMatch);
static const ShellStep kLoaded(MatchEntry::finished, "end of loading music", AUDIO_service);
static const ShellStep kBegin(MatchStart::audio, "audio", startMatchAudio);
static const ShellStep kStep(MatchStep::audio, "audio", AUDIO_update);
static const ShellStep kMenuStep(FrontEndStep::menus, "music", MUSIC_update);
static const ShellStep kLeave(MatchEnd::audio, "audio", AUDIO_leaveMatch);
