#include "audio/music/music.h"

#include "audio/files.h"
#include "audio/music/song_record.h"
#include "audio/random.h"
#include "file/files.h"
#include "file/paths.h"
#include "match/core/events.h"
#include "snd/stream/stream.h"
#include "system/memory.h"
#include "system/settings.h"

#include <filesystem>

namespace
{

enum class State
{
    idle,
    stopping, // fades out
    playing   // when a song ends, another one is chosen
};

struct MusicPlayer
{
    bool isOn = false;
    AudioStream stream;
    bool ownsStream = false;
    std::vector<MusicSong> songs;
    int userSongs = 0;
    State state = State::idle;
    int level = 0;        // the user's volume, in per cent
    float duckFactor = 1; // below 1 while the commentator speaks
    int current = -1;     // index of the song
    int resumed = -1;     // the song that was stopped when the window lost the focus
    bool isMuted = false; // while the window lacks the focus, a song of the jukebox goes on unheard
    bool userSongsAllowed = false;
};

} // namespace

static constexpr const char* kUserFolder = "/user/ditty/";
static constexpr std::string_view kMenuMusic = "MISC_MUSIC_MENU"; // name of the menus' music in the mix file
static constexpr int kReturn = 500; // how long a song takes to be heard again, in ms
static MusicPlayer s_music;

AudioStream& MUSIC_sharedStream()
{
    return s_music.stream;
}

bool MUSIC_ownsSharedStream()
{
    return s_music.ownsStream;
}

template<std::size_t size>
static std::string textOf(const char (&field)[size])
{
    return {field, strnlen(field, size)};
}

static void loadSongList()
{
    const LoadedFile file = AUDIO_openaudiofile("music/songlist.bin");
    s_music.isOn = bool(file);
    if (!file)
        return;
    std::vector<SongRecord> records(file.size / sizeof(SongRecord));
    std::memcpy(records.data(), file.data, records.size() * sizeof(SongRecord));
    MEM_free(file.data);
    for (const SongRecord& record : records)
        s_music.songs.push_back({textOf(record.file), textOf(record.artist), textOf(record.title),
                                 textOf(record.album), textOf(record.country), record.value});

    if (VAR_getint("DEMO_MODE"))
        return;
    const std::string folder = APP_getsavefolder() + kUserFolder;
    std::error_code none;
    std::filesystem::create_directories(folder, none);
    for (const std::string& name : FILE_find(folder + "*.asf"))
    {
        MusicSong song{folder + name};
        song.title = std::filesystem::path(name).stem();
        song.isBuiltIn = false;
        s_music.songs.push_back(std::move(song));
        ++s_music.userSongs;
    }
}

void MUSIC_init()
{
    constexpr int kBlocks = 5, kPieces = 75;
    constexpr std::size_t kBuffer = 137'216;
    s_music = {};
    // Opened even if music is switched off, because the away fans' chants use it.
    AUDIO_openStream(s_music.stream, "Shared Stream", kBlocks, kBuffer, kPieces);
    if (VAR_getint("MUSIC"))
        loadSongList();
}

void MUSIC_shutdown()
{
    AUDIO_closeStream(s_music.stream);
    s_music = {};
}

// `level` is in per cent of the volume that the mix file gives to music.
static void setVolume(int level, int milliseconds)
{
    if (!s_music.isOn || !s_music.ownsStream)
        return;
    if (s_music.isMuted)
        level = 0;
    const float volume = float(VAR_getint(kMenuMusic)) * s_music.duckFactor * float(level) * 0.01f;
    AUDIO_setStreamVolume(s_music.stream, std::clamp(int(volume), 0, 127), milliseconds);
}

void MUSIC_setLevel(int percent)
{
    s_music.level = std::clamp(percent, 0, 100);
    if (s_music.state != State::stopping)
        setVolume(s_music.level, 0);
}

std::string MUSIC_settingOf(int index)
{
    return "OPTIONS/SONG" + std::to_string(index);
}

bool MUSIC_isSongExcluded(int index)
{
    return (!MUSIC_getSong(index).isBuiltIn && !s_music.userSongsAllowed) ||
           VAR_getint(MUSIC_settingOf(index)) == 1;
}

static bool areAllExcluded()
{
    for (int i = 0; i < MUSIC_countSongs(); ++i)
        if (!MUSIC_isSongExcluded(i))
            return false;
    return true;
}

static void play(const std::string& path, int milliseconds)
{
    // Cuts off what is still sung or fading out on this stream: it would be heard at the music's volume.
    if (!AUDIO_streamIdle(s_music.stream))
        SND_stopStream(s_music.stream.handle);
    s_music.ownsStream = true;
    if (milliseconds > 0)
        setVolume(0, 0);
    setVolume(s_music.level, milliseconds);
    AUDIO_queueStreamFile(s_music.stream, path);
}

static void tellListener()
{
    if (MUSIC_songHook)
        MUSIC_songHook();
}

void MUSIC_playSong(int index, int milliseconds)
{
    if (!s_music.isOn || index < 0 || index >= MUSIC_countSongs() || MUSIC_isSongExcluded(index))
        return;
    const MusicSong& song = MUSIC_getSong(index);
    play(song.isBuiltIn ? "data/audio/music/" + song.file + ".asf" : song.file, milliseconds);
    s_music.current = index;
    tellListener();
}

void MUSIC_playFile(const std::string& path, int milliseconds)
{
    if (!s_music.isOn)
        return;
    play(path, milliseconds);
    s_music.current = -1;
    tellListener();
}

void MUSIC_start()
{
    if (!s_music.isOn || s_music.songs.empty())
        return;
    const bool isFadingOut = s_music.state == State::stopping;
    s_music.state = State::playing;
    if (isFadingOut) // the song goes on, so its volume must rise again
        setVolume(s_music.level, kReturn);
}

void MUSIC_fadeOut(int milliseconds)
{
    s_music.resumed = -1;
    setVolume(0, milliseconds);
    s_music.state = s_music.ownsStream ? State::stopping : State::idle; // idle: no song has begun yet
}

void MUSIC_stopStream()
{
    if (s_music.ownsStream && !AUDIO_streamIdle(s_music.stream))
        SND_stopStream(s_music.stream.handle);
    s_music.state = State::idle;
    s_music.current = -1;
    s_music.ownsStream = false;
}

static void playNext()
{
    if (s_music.resumed >= 0)
        return MUSIC_playSong(std::exchange(s_music.resumed, -1), 0);
    // If all built-in songs are switched off, the player's own are used.
    if (!s_music.userSongsAllowed && areAllExcluded())
        s_music.userSongsAllowed = true;
    const int index = AUDIO_randomBelow(MUSIC_countSongs());
    const bool isExcluded = MUSIC_isSongExcluded(index);
    // Doesn't start a song that is switched off; the next update then chooses another one.
    MUSIC_playSong(index, 0);
    s_music.userSongsAllowed |= !isExcluded;
}

void MUSIC_update()
{
    constexpr int kNearlyDone = 500; // ms
    if (!s_music.isOn)
        return;
    if (s_music.state == State::stopping && AUDIO_streamStatus(s_music.stream) == 0)
        MUSIC_stopStream();
    else if (s_music.state == State::playing &&
             (!s_music.ownsStream || AUDIO_streamFinished(s_music.stream, kNearlyDone)))
        playNext();
}

bool MUSIC_isPlaying()
{
    return s_music.state == State::playing;
}

void MUSIC_suspend()
{
    if (s_music.state != State::playing)
    {
        s_music.isMuted = true;
        return setVolume(0, 0);
    }
    const int song = s_music.current;
    MUSIC_stopStream();
    s_music.resumed = song;
}

void MUSIC_resume()
{
    if (std::exchange(s_music.isMuted, false) && s_music.state != State::stopping)
        setVolume(s_music.level, kReturn);
    if (s_music.resumed >= 0)
        s_music.state = State::playing;
}

int MUSIC_countSongs()
{
    return int(s_music.songs.size());
}

int MUSIC_countUserSongs()
{
    return s_music.userSongs;
}

const MusicSong& MUSIC_getSong(int index)
{
    static const MusicSong kUnknown{"", "Unknown", "Unknown", "Unknown", "Unknown", -1};
    return index >= 0 && index < MUSIC_countSongs() ? s_music.songs[index] : kUnknown;
}

int MUSIC_currentSong()
{
    return s_music.current;
}

static void setDucked(bool isDucked)
{
    constexpr int kFade = 1000; // ms
    s_music.duckFactor = isDucked ? 0.5f : 1.0f;
    if (s_music.state != State::stopping)
        setVolume(s_music.level, kFade);
}

void MUSIC_registerEvents()
{
    static constexpr int kReelFade = 1200; // ms
    s_music.duckFactor = 1;
    EVENT_register(
        GameEvent::highlightReel,
        [](GameEvent, const EventPayload& payload)
        {
            if (EVENT_read<CueEvent>(payload).code)
                MUSIC_start();
            else if (MUSIC_isPlaying())   // and not the jukebox, which somebody has started meanwhile
                MUSIC_fadeOut(kReelFade); // the away fans' chants get the stream back
        });
    EVENT_register(GameEvent::speechStarted, [](GameEvent, const EventPayload&) { setDucked(true); });
    EVENT_register(GameEvent::speechEnded, [](GameEvent, const EventPayload&) { setDucked(false); });
}

void MUSIC_leaveMatch()
{
    s_music.duckFactor = 1; // the commentator may have been interrupted, and nothing reports that any more
    MUSIC_stopStream();
    MUSIC_start();
}
