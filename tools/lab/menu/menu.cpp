// lab menu plays the menus through the game's own host. --check and --sheet read content/movies, so they are
// called in the program's top folder.

#include "file/loader.h"
#include "forge/forge.h"
#include "gui/host/integration.h"
#include "gui/host/language.h"
#include "kiv/host/player.h"
#include "lab/lab.h"
#include "lab/link/own_network.h"
#include "lab/menu/host_checks.h"
#include "lab/menu/lobby_company.h"
#include "lab/menu/menu_session.h"
#include "lab/menu/network_tour.h"
#include "lab/menu/season_state.h"
#include "lab/menu/tour.h"
#include "lab/menu/walker.h"
#include "lab/render/checks.h"
#include "lab/view/shown_match.h"
#include "render/match/driver.h"
#include "render/match/scene_update.h"
#include "save/profiles.h"
#include "shell/requests/handlers.h"
#include "system/print.h"
#include "system/settings.h"

#include <filesystem>

namespace
{

const std::string kGallery = "example/gallery", kFaultyScreen = "example/faulty";
// No screens: `lab hud --check` and `lab replay --viewer` show them.
constexpr std::string_view kPopup = "pause/dial", kReplayPanel = "pause/b12";

// Every movie in a folder is a screen, apart from the examples.
std::vector<std::string> listScreens()
{
    const std::string folder = "content/movies";
    std::vector<std::string> screens = {kGallery};
    for (const std::string& file : Forge::Place(".", ".").list(folder, ".movie"))
        if (const std::string name =
                std::filesystem::path(file).lexically_relative(folder).replace_extension();
            name.find('/') != name.npos && !name.starts_with("example/"))
            screens.push_back(name);
    return screens;
}

int listUnwrittenHandlers()
{
    for (const auto& [kind, title] : {std::pair{HandlerKind::data, "data"},
                                      {HandlerKind::command, "command"},
                                      {HandlerKind::draw, "draw"}})
        for (const std::string_view name : FEHANDLER_names(kind))
            if (!FEHANDLER_isWritten(kind, name))
                std::printf("%-8s %.*s\n", title, int(name.size()), name.data());
    return 0;
}

bool reportWalk(const Lab::WalkResult& walk)
{
    for (const auto& [fault, route] : walk.faults)
        std::printf("FAILED %s (%s)\n", fault.c_str(), route.c_str());
    std::printf("%zu screens, %d presses, %zu faults\n", walk.screens.size(), walk.presses,
                walk.faults.size());
    return walk.faults.empty();
}

// The brief form walks only in German, whose texts are the longest.
std::vector<std::string> walkedLanguages(bool brief)
{
    return brief ? std::vector<std::string>{"ger"} : GUI::Language::get().codes();
}

// Returns the screens with which a walk through the folder begins. The player's card is reached from others,
// which tell it whom to show.
std::vector<std::string> screensIn(std::string_view folder)
{
    std::vector<std::string> screens = listScreens();
    std::erase_if(screens, [&](const std::string& screen)
                  { return !screen.starts_with(folder) || screen == "team/player"; });
    return screens;
}

bool checkScreens(bool brief, const Lab::LobbyCompany& company)
{
    const std::vector<std::string> languages = walkedLanguages(brief);
    Lab::WalkResult walk = Lab::walkMenus({"", kGallery}, languages);
    for (const int profiles : {0, int(GUI::ProfileManager::kMostProfiles)})
    {
        Lab::gSessionProfiles = profiles;
        const Lab::WalkResult more = Lab::walkMenus({"profile/list"}, {"eng"}, "profile/");
        for (const auto& [fault, route] : more.faults)
            walk.faults.emplace(std::to_string(profiles) + " profiles, " + fault, route);
        walk.presses += more.presses;
    }
    Lab::gSessionProfiles = 1;
    const auto addWalk = [&](const std::vector<std::string>& starts, const std::string& folder)
    {
        const Lab::WalkResult more = Lab::walkMenus(starts, languages, folder);
        walk.faults.insert(more.faults.begin(), more.faults.end());
        walk.screens.insert(more.screens.begin(), more.screens.end());
        walk.presses += more.presses;
    };
    // The game names these screens itself.
    addWalk({"pause/B1_pause", "pause/B3a_pse", "pause/B14a_drw", "pause/B14b_fnl", "pause/B14de_ol",
             "pause/kickers"},
            "pause/");
    addWalk(screensIn("online/"), "online/"); // most of them are reached only from within a lobby
    // The same screens beside thirty talkative people
    Lab::gSessionCompany = &company;
    addWalk({"online/lobby"}, "online/");
    Lab::gSessionCompany = nullptr;
    Lab::LobbyCompany::leave();
    addWalk({"cst/15_sea", "cst/52_nm_nw"}, "cst/");
    addWalk({"demo/demo_lgl", "demo/50d_titl", "demo/Sell1", "demo/OTB1", "demo/OTB2", "demo/WhatsNew",
             "demo/B1d_paus", "demo/B14bd_fn"},
            "demo/");
    // All screens of a season when they are full, and the hub, or what it leads to, at each moment.
    for (const std::string_view moment : Lab::kSeasonMoments)
    {
        const bool isOver = moment == "out" || moment == "lost" || moment == "won";
        Lab::gSessionSeason = moment;
        addWalk({"championship/hub"}, moment == "final" ? "championship/"
                                      : isOver          ? "championship/end"
                                                        : "championship/hub");
    }
    Lab::gSessionSeason.clear();
    // To the walker, the choice of sides before them is the same screen in all modes.
    addWalk({"modes/situation", "modes/legs", "modes/coop"}, "modes/");
    for (const std::string& screen : listScreens())
        if (!walk.screens.contains(screen) && screen != kPopup && screen != kReplayPanel)
            walk.faults.emplace(screen + ": nobody loads it", "");
    return reportWalk(walk);
}

bool checkWalkerSeesFaults()
{
    const Lab::WalkResult walk = Lab::walkMenus({kFaultyScreen}, {"eng"});
    bool all = true;
    for (const char* kind :
         {"the mouse cannot reach", "no focus", "triangle does not leave", "no handler", "missing text",
          "warning", "cut text", "overlapping texts", "text outside", "does nothing"})
        if (std::ranges::none_of(walk.faults, [&](const auto& fault)
                                 { return fault.first.find(kind) != std::string::npos; }))
        {
            std::printf("FAILED the walker does not see \"%s\" in %s\n", kind, kFaultyScreen.c_str());
            all = false;
        }
    return all;
}

Forge::Picture capturePicture(bool overMatch)
{
    return Lab::captureFrame(
        [&]
        {
            if (overMatch)
            {
                RM_updateScene(0);
                RM_render();
            }
            KIVINTEGRATION_render();
        });
}

int playScreen(const std::string& screen, const Lab::Arguments& arguments, const std::string& size,
               const std::string& png)
{
    constexpr int kStepsIntoPlay = 1200;
    const auto match = arguments.has("--over-match") ? Lab::ShownMatch::enter(arguments.settings()) : nullptr;
    if (match)
        match->step(kStepsIntoPlay);
    if (!size.empty())
        Lab::setPictureSize(size);
    Lab::MenuSession session(screen, arguments.value("--language"), match != nullptr);
    KivHost.debugPrint = PRINT_message;
    session.settle();
    if (!session.play(arguments.value("--keys")))
    {
        std::fprintf(stderr, "lab menu: --keys has an unknown word\n");
        return Lab::kUsageError;
    }
    std::printf("screen %s\n", session.screen().c_str());
    return png.empty() || Forge::writePicture(capturePicture(match != nullptr), png) ? 0 : 1;
}

// Writes a picture of the screen in both sizes, and of a season's screen at each of its moments.
int drawSheet(const Lab::Arguments& arguments)
{
    std::filesystem::create_directories(arguments.value("--sheet"));
    for (const std::string size : {"1024x768", "1920x1080"})
        for (const std::string& screen : listScreens())
        {
            std::vector<std::string> moments = {""};
            if (screen.starts_with("championship/"))
                moments.assign(Lab::kSeasonMoments.begin(), Lab::kSeasonMoments.end());
            for (const std::string& moment : moments)
            {
                Lab::gSessionSeason = moment;
                std::string name = screen + (moment.empty() ? "" : "_" + moment) + "_" + size + ".png";
                std::ranges::replace(name, '/', '_');
                if (const int failure =
                        playScreen(screen, arguments, size, arguments.value("--sheet") + "/" + name))
                    return failure;
            }
        }
    return 0;
}

int show(const Lab::Arguments& arguments)
{
    if (arguments.has("--handlers"))
        return listUnwrittenHandlers();
    // The menus look for other machines, and nobody outside shall hear of it.
    if (!Lab::isNetworkTour(arguments.value("--tour")) && !Lab::enterOwnNetwork())
        std::printf("This system allows no network of one's own: the machine's is used.\n");
    if (arguments.has("--tour"))
        return Lab::runTour(arguments.value("--tour"), arguments.value("--pictures"), arguments.settings()) !=
               0;
    constexpr int kPeople = 30, kLinesPerSecond = 12;
    std::optional<Lab::LobbyCompany> company;
    if (arguments.has("--check"))
        company.emplace(kPeople, kLinesPerSecond);
    if (!Lab::startMenus(arguments.settings(), arguments.has("--png") || arguments.has("--sheet")))
        return 1;
    if (const std::string language = arguments.value("--language");
        !language.empty() && !GUI::Language::get().isAvailable(language))
    {
        std::fprintf(stderr, "lab menu: there is no such --language, only");
        for (const std::string& code : GUI::Language::get().codes())
            std::fprintf(stderr, " %s", code.c_str());
        std::fputc('\n', stderr);
        return Lab::kUsageError;
    }
    if (arguments.has("--ask"))
    {
        const std::string request = arguments.value("--ask");
        if (!FEHANDLER_isWritten(HandlerKind::data, request.substr(0, request.find('?'))))
        {
            std::fprintf(stderr, "lab menu: there is no such request\n");
            return Lab::kUsageError;
        }
        FE_switchLanguage(arguments.value("--language", "eng"));
        return std::puts(KIVINTEGRATION_getData(request).c_str()) < 0;
    }
    Lab::gSessionSeason = arguments.value("--season");
    if (!Lab::gSessionSeason.empty() &&
        std::ranges::find(Lab::kSeasonMoments, Lab::gSessionSeason) == Lab::kSeasonMoments.end())
    {
        std::fprintf(stderr, "lab menu: there is no such --season\n");
        return Lab::kUsageError;
    }
    if (arguments.has("--check") && !Lab::gSessionSeason.empty())
        return !reportWalk(
            Lab::walkMenus({"championship/hub"}, walkedLanguages(arguments.has("--brief")), "championship/"));
    if (arguments.has("--check") && arguments.has("--folder"))
    {
        const std::string folder = arguments.value("--folder");
        if (screensIn(folder).empty())
        {
            std::fprintf(stderr, "lab menu: there is no such --folder\n");
            return Lab::kUsageError;
        }
        const std::vector<std::string> languages = walkedLanguages(arguments.has("--brief"));
        bool good = reportWalk(Lab::walkMenus(screensIn(folder), languages, folder));
        Lab::gSessionCompany = &*company;
        if (folder.starts_with("online"))
            good = reportWalk(Lab::walkMenus({"online/lobby"}, languages, folder)) && good;
        Lab::gSessionCompany = nullptr;
        return !good;
    }
    if (arguments.has("--check"))
        return std::ranges::count(std::array{Lab::runMenuHostChecks(),
                                             checkScreens(arguments.has("--brief"), *company),
                                             checkWalkerSeesFaults()},
                                  false) != 0;
    if (arguments.has("--sheet"))
        return drawSheet(arguments);
    const std::string screen = arguments.words().empty() ? "" : arguments.words()[0];
    if (!screen.empty() && !System::AsynchLoader::get().fileExists(VAR_format("FE_DIR") + screen + ".big"))
    {
        std::fprintf(stderr, "lab menu: there is no such screen\n");
        return Lab::kUsageError;
    }
    return playScreen(screen, arguments, arguments.value("--size"), arguments.value("--png"));
}

const Lab::Subject kSubject(
    "menu", "plays the menus through the game's own host",
    {{"SCREEN", "the movie to start on; without one, the title"},
     {"--keys WORDS", "keys such as \"down r1 pad:cross type:Ada\", and clicks on the stage such as 300,200"},
     {"--size WIDTHxHEIGHT", "of the picture"},
     {"--language CODE", "of the texts"},
     {"--over-match", "shows the screen over a match"},
     {"--season WHEN", "begins in a championship (new, qualifying, finals, final, out, lost, won) or a "
                       "tournament (league, cup, groups)"},
     {"--png FILE", "writes the picture"},
     {"--sheet DIR", "draws every screen at 1024 x 768 and 1920 x 1080"},
     {"--tour NAME", "plays the whole game by presses: friendly, legs … (tours.h), or all; \"network\" and "
                     "\"online\" play two games at once, \"network:match\" only one of these tours"},
     {"--pictures DIR", "writes a picture of each screen of the tour"},
     {"--ask REQUEST", "prints a data handler's reply"},
     {"--handlers", "lists the handlers that are not written"},
     {"--check", "walks all screens with each device in each language, and fails on any fault; with --season "
                 "only those of that season"},
     {"--folder NAME", "with --check: only the screens in it, such as \"online/\""},
     {"--brief", "with --check: in one language"},
     Lab::kSettingsOption},
    show);

} // namespace
