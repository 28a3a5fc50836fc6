// The handlers of the music screen: the list of songs with a switch for each, the jukebox, and the panel that
// tells what plays.

#include "audio/music/jukebox.h"
#include "audio/music/music.h"
#include "db/texts.h"
#include "save/profiles.h"
#include "save/saved_files.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"

namespace
{

// The setting is 1 for a song that is left out; the screen shows 1 for one that is played.
FeReply answerSongs(const FeArgs&)
{
    constexpr int kColumns = 3;
    FeReply reply;
    FEREPLY_addTableSize(reply, MUSIC_countSongs(), kColumns);
    for (int i = 0; i < MUSIC_countSongs(); ++i)
    {
        const MusicSong& song = MUSIC_getSong(i);
        FEREPLY_addCell(reply, i, 1, song.artist);
        // The player's own songs are called after their files, which may have any name.
        FEREPLY_addPlainText(reply, "r" + std::to_string(i) + "c0", song.title);
        FEREPLY_addCell(reply, i, 2, song.value);
        FEREPLY_addCell(reply, i, 3, VAR_getint(MUSIC_settingOf(i)) != 1);
    }
    return reply;
}

// Each argument in turn is the switch of a song, whatever its name.
void switchSongs(const FeArgs& arguments)
{
    int song = 0;
    for (const FeArgs::Pair& pair : arguments.pairs)
        if (strcasecmp(&arguments.buffer[pair.name], "PROFILEDIRTY") != 0 && song < MUSIC_countSongs())
            VAR_setint(MUSIC_settingOf(song++), std::atoi(&arguments.buffer[pair.value]) != 1);
    GUI::ProfileManager::Get().StoreLiveSettings();
    if (FEARGS_getIntOr(arguments, "PROFILEDIRTY", 1) == 1)
        GUI::GUIO::Get().UpdateProfileEntry();
}

// The reply is a single word, without a field name.
FeReply answerState(const FeArgs&)
{
    switch (JUKEBOX_getState())
    {
    case JukeboxState::stopped:
        return "stopped";
    case JukeboxState::playing:
        return "playing";
    case JukeboxState::importing:
        return "importing";
    case JukeboxState::importComplete:
        return "importcomplete";
    }
    return {};
}

FeReply answerNowPlaying(const FeArgs&)
{
    FeReply reply;
    NowPlaying playing = JUKEBOX_getNowPlaying();
    if (const int song = MUSIC_currentSong(); song >= 0)
        playing = {true, MUSIC_getSong(song).title, MUSIC_getSong(song).artist, MUSIC_getSong(song).album,
                   MUSIC_getSong(song).country};
    if (!playing.isShown || !MUSIC_ownsSharedStream())
        return reply;
    FEREPLY_addString(reply, "artist", playing.artist);
    FEREPLY_addPlainText(reply, "song", playing.title);
    FEREPLY_addString(reply, "album", playing.album);
    FEREPLY_addString(reply, "country", playing.country);
    return reply;
}

// What has become of the player's own files: a line about the songs, and one about the files that were
// refused.
FeReply answerImport(const FeArgs&)
{
    constexpr TextId kImporting{90000971}, kImported{90000972}, kNothingNew{90000973}, kRefused{90000974};
    const bool isRunning = JUKEBOX_isImporting();
    const ImportResult result = isRunning ? ImportResult{} : JUKEBOX_getImportResult();
    std::string names;
    for (const std::string& name : result.refused)
        names += (names.empty() ? "" : ", ") + name;
    FeReply reply;
    FEREPLY_addBool(reply, "importing", isRunning);
    FEREPLY_addString(reply, "imported",
                      isRunning ? DB::GetLocalizedText(kImporting)
                      : result.imported > 0 || !result.refused.empty()
                          ? FEFMT_langInt(kImported, result.imported)
                          : DB::GetLocalizedText(kNothingNew));
    FEREPLY_addString(reply, "refused", names.empty() ? "" : FEFMT_langString(kRefused, names));
    return reply;
}

void setVolume(const FeArgs& arguments)
{
    const int volume = std::clamp(FEARGS_getInt(arguments, "value"), 0, 100);
    VAR_setint("OPTIONS/MUSICVOLUME", volume);
    MUSIC_setLevel(volume);
}

const DataHandler kSongs("data_songlist", answerSongs);
const CommandHandler kSwitch("game_songlist", switchSongs);
const DataHandler kState("data_getsongstate", answerState);
const DataHandler kImportResult("data_songimport", answerImport);
const DataHandler kNowPlaying("data_qv_tunes", answerNowPlaying);
const CommandHandler kPlay("game_play_music", [](const FeArgs&) { MUSIC_start(); });
const CommandHandler kStart("game_songstart", [](const FeArgs&) { JUKEBOX_playRandom(); });
const CommandHandler kStop("game_songstop", [](const FeArgs&) { JUKEBOX_stop(); });
const CommandHandler kNext("game_songnext", [](const FeArgs&) { JUKEBOX_next(); });
const CommandHandler kPrevious("game_songprev", [](const FeArgs&) { JUKEBOX_previous(); });
const CommandHandler kImport("game_songimport", [](const FeArgs&) { JUKEBOX_startImport(); });
const CommandHandler kVolume("set_music_volume", setVolume);

} // namespace
