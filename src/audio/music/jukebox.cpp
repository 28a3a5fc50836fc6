#include "audio/music/jukebox.h"

#include "audio/control.h"
#include "audio/music/music.h"
#include "audio/random.h"
#include "file/files.h"
#include "file/paths.h"
#include "system/periodic.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/shutdown.h"

#include <filesystem>

namespace
{

constexpr int kMostEntries = 100;
constexpr int kRandom = -1; // selects a random song as the next one

struct Entry
{
    int song = -1;      // index of a built-in song, or -1
    std::string file{}; // path of one of the player's own songs
};

struct Jukebox
{
    int current = -1, next = kRandom;
    std::vector<Entry> entries;
    JukeboxState state = JukeboxState::stopped;
    NowPlaying nowPlaying;
};

// An import that runs on a thread of its own.
struct Import
{
    std::thread thread;
    std::atomic<bool> isRunning = false, stop = false;
    ImportResult result; // written by the thread
    ImportResult lastResult;

    ~Import() { cancel(); }
    void finish()
    {
        if (thread.joinable())
            thread.join();
    }
    void cancel()
    {
        stop = true;
        finish();
    }
};

} // namespace

static Jukebox s_jukebox;
static Import s_import;

static std::string tunesFolder()
{
    return APP_getsavefolder() + "/user/menu tunes/";
}

static void buildSongList()
{
    s_jukebox.entries.clear();
    const int builtIn = MUSIC_countSongs() - MUSIC_countUserSongs();
    if (!VAR_getint("OPTIONS/JUKEBOX_NOBUILTINTUNES"))
        for (int song = 0; song < std::min(builtIn, kMostEntries); ++song)
            if (!MUSIC_isSongExcluded(song))
                s_jukebox.entries.push_back({.song = song});
    if (!VAR_getint("OPTIONS/JUKEBOX_CUSTOMTUNES"))
        return;
    for (const std::string& name : FILE_find(tunesFolder() + "*.asf"))
        if (s_jukebox.entries.size() < kMostEntries)
            s_jukebox.entries.push_back({.file = name});
}

static int chooseRandom()
{
    const int count = int(s_jukebox.entries.size()), drawn = AUDIO_randomBelow(count);
    return drawn == s_jukebox.current ? (drawn + 1) % count : drawn;
}

static void playEntry()
{
    constexpr int kFade = 500; // ms
    if (s_jukebox.entries.empty())
        return;
    const int number = s_jukebox.next == kRandom ? chooseRandom() : s_jukebox.next;
    const Entry& entry = s_jukebox.entries[number];
    if (entry.song >= 0)
    {
        const MusicSong& song = MUSIC_getSong(entry.song);
        s_jukebox.nowPlaying = {true, song.title, song.artist, song.album, song.country};
        MUSIC_playSong(entry.song, kFade);
    }
    else
    {
        s_jukebox.nowPlaying = {true, std::filesystem::path(entry.file).stem(), "", "", ""};
        MUSIC_playFile(tunesFolder() + entry.file, kFade);
    }
    if (s_jukebox.state != JukeboxState::importing)
        s_jukebox.state = JukeboxState::playing;
    s_jukebox.current = number;
    s_jukebox.next = kRandom;
}

// Starts the next song one second after the last one has ended.
static void watchStream()
{
    if (!AUDIO_isOn() || AUDIO_streamIdle(MUSIC_sharedStream()))
        playEntry();
}

static void watch()
{
    constexpr int kPeriod = 100; // ticks of 1/100 s
    SYNCTASK_add(watchStream, kPeriod, kPeriod);
}

JukeboxState JUKEBOX_getState()
{
    return s_jukebox.state;
}

void JUKEBOX_fadeOut(int milliseconds)
{
    MUSIC_fadeOut(milliseconds);
    if (s_jukebox.state != JukeboxState::importing)
        s_jukebox.state = JukeboxState::stopped;
    SYNCTASK_remove(watchStream);
}

void JUKEBOX_stop()
{
    JUKEBOX_fadeOut(0);
    MUSIC_stopStream();
}

void JUKEBOX_playRandom()
{
    buildSongList();
    s_jukebox.next = kRandom;
    watch();
}

// Returns the entry that is about to begin or playing, or else the last one that was played. The menus' own
// music counts, too. -1 if there is none.
static int currentEntry()
{
    if (s_jukebox.next != kRandom)
        return s_jukebox.next;
    const auto playing = std::ranges::find(s_jukebox.entries, MUSIC_currentSong(), &Entry::song);
    return MUSIC_currentSong() >= 0 && playing != s_jukebox.entries.end()
               ? int(playing - s_jukebox.entries.begin())
               : s_jukebox.current;
}

// `direction` is 1 for the next entry and -1 for the one before.
static void step(int direction)
{
    buildSongList();
    const int count = int(s_jukebox.entries.size()), current = currentEntry();
    if (count == 0)
        return;
    s_jukebox.next = current >= 0 ? (current + direction + count) % count : direction > 0 ? 0 : count - 1;
    JUKEBOX_stop();
    watch();
}

void JUKEBOX_next()
{
    step(1);
}

void JUKEBOX_previous()
{
    step(-1);
}

static void watchImport()
{
    if (s_import.isRunning)
        return;
    s_import.finish();
    SYNCTASK_remove(watchImport);
    s_import.lastResult = s_import.result;
    PRINT_message("JUKEBOX_startImport - %d songs imported, %d refused\n", s_import.lastResult.imported,
                  int(s_import.lastResult.refused.size()));
    s_jukebox.state = JukeboxState::importComplete;
    buildSongList();
}

void JUKEBOX_startImport()
{
    constexpr int kPeriod = 100;
    if (s_import.isRunning)
        return;
    static const bool s_endsWithProgram = []
    {
        SHUTDOWN_add([] { s_import.cancel(); });
        return true;
    }();
    static_cast<void>(s_endsWithProgram);
    const std::string folder = tunesFolder();
    std::error_code none;
    std::filesystem::create_directories(folder, none);
    s_import.finish();
    s_import.isRunning = true;
    s_jukebox.state = JukeboxState::importing;
    SYNCTASK_add(watchImport, kPeriod, kPeriod);
    s_import.thread = std::thread(
        [folder]
        {
            s_import.result = MUSIC_importFolder(folder, s_import.stop);
            s_import.isRunning = false;
        });
}

bool JUKEBOX_isImporting()
{
    return s_jukebox.state == JukeboxState::importing;
}

const ImportResult& JUKEBOX_getImportResult()
{
    return s_import.lastResult;
}

const NowPlaying& JUKEBOX_getNowPlaying()
{
    return s_jukebox.nowPlaying;
}

static void testStep()
{
    JUKEBOX_next();
    JUKEBOX_startImport();
}

void JUKEBOX_startTest()
{
    constexpr int kPeriod = 400;
    JUKEBOX_stop();
    JUKEBOX_playRandom();
    if (VAR_getint("JUKEBOX_TEST") == 1)
        SYNCTASK_add(testStep, kPeriod, kPeriod);
}

void JUKEBOX_stopTest()
{
    SYNCTASK_remove(testStep);
    JUKEBOX_stop();
}
