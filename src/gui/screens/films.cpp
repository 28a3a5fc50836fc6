// The films that the menus play. Each has a file for every language, and one for each kind of television.

#include "audio/music/jukebox.h"
#include "audio/music/music.h"
#include "file/files.h"
#include "gui/host/cursor.h"
#include "gui/host/integration.h"
#include "gui/screens/flow.h"
#include "kiv/host/player.h"
#include "render/frame/video_player.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"

namespace
{

struct Film
{
    std::string_view key, filePrefix, languageSetting;
    bool isSkippable;
};
constexpr Film kFilms[] = {{"ATTRACT", "int", "VIDEO_INTRO", true},
                           {"QV_LOGO", "qvl", "OPTIONS/TEXT_LANGUAGE", false}};

// In the player's language if there is such a file, or else in English.
std::optional<std::string> findFile(const Film& film)
{
    const std::string language = VAR_format(film.languageSetting), kind = VAR_format("VIDEO_ENCODE");
    const std::string otherKind = strcasecmp(kind.c_str(), "n") == 0 ? "p" : "n";
    for (const std::string& ending : {language + kind, "eng" + kind, language + otherKind, "eng" + otherKind})
        if (const std::string path = "data/locale/" + std::string(film.filePrefix) + "_" + ending + ".mad";
            FILE_exists(path))
            return path;
    return {};
}

// Returns when the film ends or is skipped. The songs make way for its sound.
void playFile(const std::string& path, bool isSkippable)
{
    const bool hadMusic = MUSIC_isPlaying() || MUSIC_ownsSharedStream(); // the latter: from the jukebox
    JUKEBOX_stop();
    VIDEO_playMovie(path, isSkippable ? Skippable::yes : Skippable::no);
    if (hadMusic)
        MUSIC_start();
}

void playFilm(const FeArgs& arguments)
{
    const char *const key = FEARGS_getString(arguments, "video"), *const from =
                                                                      FEARGS_getString(arguments, "from");
    if (!FE_inFrontEnd || !key)
        return;
    CURSOR_hide();
    KivLoadMovieInto("", "_level8");
    FE_nextScreen = from ? from : "";
    for (const Film& film : kFilms)
        if (strcasecmp(key, std::string(film.key).c_str()) == 0)
            if (const auto path = findFile(film))
                playFile(*path, film.isSkippable);
    VAR_setint("QUOR_INTRO_LOOP", 1);
    FE_loadGlobalMovie();
}

const CommandHandler kPlay("video_play", playFilm);
// No film is offered in a list.
const DataHandler kList("data_available_videos",
                        [](const FeArgs&) { return FEREPLY_withInt("total_video", 0); });

} // namespace
