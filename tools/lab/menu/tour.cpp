#include "lab/menu/tour.h"

#include "app/game.h"
#include "forge/forge.h"
#include "gui/host/integration.h"
#include "input/controllers.h"
#include "lab/menu/menu_session.h"
#include "lab/render/checks.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "platform/window.h"
#include "save/store.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"
#include "system/shutdown.h"

#include <filesystem>
#include <sstream>

namespace Lab
{
namespace
{

// A tour is a list of words:
//     folder/screen    waits until that screen shows, and writes its picture
//     play:600         lets the match run so many steps; it runs on through its introduction
//     play:screen      lets the match run until it opens a screen
//     wait:40          lets so many frames pass, in which a screen over the match can answer
//     home:1354        checks a value of the running match (kFacts)
//     game_replay_save  sends a command, as a screen over the match would
//     leave             gives up the match
//     any other word   a key
constexpr std::pair<std::string_view, std::string_view> kTours[] = {
    {"friendly",
     "main/title cross main/01_main cross friendly/teams right cross friendly/teams down circle cross "
     "friendly/match cross play:1500 home:1318 away:1330 "
     "triangle pause/B1_pause up up up up cross pause/facts triangle pause/B1_pause triangle play:300 "
     "triangle pause/B1_pause up cross left cross "
     "main/01_main cross friendly/teams down cross friendly/teams right cross friendly/match cross "
     "play:screen "
     "pause/B1_pause cross play:screen pause/B14b_fnl down cross pause/facts cross pause/B14b_fnl up cross "
     "main/01_main"},
    // With HALF_SECONDS=5, in which no goal falls.
    {"draw",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:screen pause/B1_pause cross play:screen pause/B14a_drw cross play:300 triangle pause/B1_pause "
     "cross "
     "play:screen pause/B1_pause up cross left cross main/01_main"},
    {"penalties", "main/title cross main/01_main down cross friendly/teams cross friendly/teams cross "
                  "friendly/match cross "
                  "play:screen pause/B1_pause cross play:screen pause/B14b_fnl cross main/01_main cross "
                  "friendly/teams cross "
                  "friendly/teams cross friendly/match cross play:300 FRIENDLY_MODE:0"},
    {"team", "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match "
             "down cross "
             "team/lineup down down cross down cross r1 team/tactics right r1 team/takers right triangle "
             "friendly/match "
             "down cross friendly/08_ss right cross friendly/match right up cross friendly/ground right down "
             "right cross "
             "friendly/match up left cross play:1500 triangle pause/B1_pause down down cross team/lineup "
             "down cross up up up up "
             "cross r1 team/tactics r1 team/takers triangle pause/B1_pause down cross friendly/08_ss cross "
             "pause/B1_pause "
             "up up up cross play:600"},
    // A replay is saved in one match, and shown after it.
    {"replay",
     "main/title cross main/01_main cross friendly/teams right cross friendly/teams down circle cross "
     "friendly/match cross play:2500 game_replay_enter play:10 game_replay_save wait:40 game_replay_exit "
     "play:10 leave "
     "main/01_main down down cross profile/list r1 r1 r1 profile/files down cross play:10 "
     "game_replay_frewind "
     "play:60 "
     "wait:10 home:1318 away:1330 game_replay_exit profile/files"}};

int factOfMatch(std::string_view name)
{
    if (name == "home" || name == "away")
        return TEAMSHEET_get(name == "away").teamId;
    if (name == "goals")
        return match().statistics.teams[0].goals + match().statistics.teams[1].goals;
    return VAR_getint(name);
}

int s_pictures = 0; // drawn so far
const ShellStep kCountPictures(Picture::menus, "tour", [] { ++s_pictures; });

class Tour
{
public:
    Tour(std::string_view words, std::string folder) : m_folder(std::move(folder))
    {
        std::istringstream list{std::string(words)};
        m_words.assign(std::istream_iterator<std::string>(list), {});
        m_devices.pads.push_back({.id = 1, .name = "pad", .standard = true});
    }

    int faults() const { return m_faults; }

    // Runs before each frame of the game.
    const DeviceState& advance()
    {
        constexpr int kFramesBetweenPresses = 4, kLongestWait = 3000;
        // A match that is behind its clock takes several steps for one picture, but its menus move with the
        // pictures.
        const bool isMenuOverMatch = !FE_inFrontEnd && match().flow.screen;
        if (m_isAdvancing || (isMenuOverMatch && std::exchange(m_lastPicture, s_pictures) == s_pictures) ||
            --m_pause > 0)
            return m_devices;
        m_isAdvancing = true;
        if (!std::exchange(m_held, {}).empty())
        {
            holdKey(m_devices, m_pressed, MenuDevice::keyboard, false);
            m_pause = kFramesBetweenPresses;
        }
        else if (m_next == m_words.size())
            APP_quitGame();
        else if (follow(m_words[m_next]))
        {
            ++m_next;
            m_waited = 0;
        }
        else if (++m_waited > kLongestWait)
        {
            report(m_words[m_next] + " does not come; " + currentPlace());
            APP_quitGame();
        }
        m_isAdvancing = false;
        return m_devices;
    }

private:
    static std::string currentPlace()
    {
        return KIVINTEGRATION_isRunning() ? "the screen is " + currentScreen() : "no menu runs";
    }

    void report(const std::string& fault)
    {
        std::printf("FAILED %s\n", fault.c_str());
        ++m_faults;
    }

    // Returns whether the word is done with.
    bool follow(const std::string& word)
    {
        const std::size_t colon = word.find(':');
        if (word.find('/') != word.npos)
            return waitFor(word);
        if (word.starts_with("play:"))
            return playMatch(word.substr(colon + 1));
        if (word.starts_with("game_"))
        {
            KIVINTEGRATION_doCommand(word, "");
            return true;
        }
        if (word == "leave")
        {
            BE_exitReason = ExitReason::frontEnd;
            return true;
        }
        if (word.starts_with("wait:"))
        {
            if (m_waited < std::atoi(word.c_str() + colon + 1))
                return false;
            writePicture("match");
            return true;
        }
        if (colon != word.npos)
        {
            const int value = factOfMatch(word.substr(0, colon));
            if (value != std::atoi(word.c_str() + colon + 1))
                report(word + ": it is " + std::to_string(value));
            return true;
        }
        m_pressed = m_held = word;
        if (!holdKey(m_devices, word, MenuDevice::keyboard, true))
            report(word + " is no key");
        return true;
    }

    bool waitFor(const std::string& screen)
    {
        const int framesOfMotion = FE_inFrontEnd ? 24 : 6; // over a match, each may stand for several
        if (!KIVINTEGRATION_isRunning() || currentScreen() != screen)
            return false;
        if (m_settled++ < framesOfMotion)
            return false;
        m_settled = 0;
        writePicture(screen);
        return true;
    }

    void writePicture(std::string name)
    {
        std::ranges::replace(name, '/', '_');
        if (!m_folder.empty())
            Forge::writePicture(captureFrame([] { SHELL_run<Picture>(); }),
                                m_folder + "/" + std::to_string(m_next + 100).substr(1) + "_" + name +
                                    ".png");
    }

    // The match's own loop keeps to the clock; a tour runs its steps as fast as it can.
    bool playMatch(const std::string& length)
    {
        constexpr int kLongestPeriod = 200'000;
        if (FE_inFrontEnd)
            return false;
        const bool untilScreen = length == "screen";
        const int steps = untilScreen ? kLongestPeriod : std::atoi(length.c_str());
        for (int i = 0; i < steps && BE_exitReason == ExitReason::none && !match().flow.screen; ++i)
            SHELL_run<MatchStep>();
        if (untilScreen && BE_exitReason == ExitReason::nextPeriod)
            return false; // the game's loop begins it
        if (untilScreen && !match().flow.screen)
            report("the match opens no screen");
        writePicture("match");
        return true;
    }

    const std::string m_folder;
    std::vector<std::string> m_words;
    std::size_t m_next = 0;
    DeviceState m_devices;
    std::string m_held, m_pressed;
    int m_pause = 0, m_lastPicture = 0, m_waited = 0, m_settled = 0, m_faults = 0;
    bool m_isAdvancing = false;
};

} // namespace

int runTour(const std::string& name, const std::string& pictureFolder, std::vector<std::string> settings)
{
    const auto* const tour = std::ranges::find(kTours, name, [](const auto& entry) { return entry.first; });
    if (tour == std::end(kTours))
    {
        std::printf("FAILED there is no tour %s\n", name.c_str());
        return 1;
    }
    std::string saves = std::filesystem::temp_directory_path() / "vorn-tour-XXXXXX";
    if (!mkdtemp(saves.data()))
        return 1;
    if (!pictureFolder.empty())
        std::filesystem::create_directories(pictureFolder);
    WINDOW_useNoScreen();
    settings.push_back("SAVE_FOLDER=" + saves);
    settings.push_back("RANDOM_SEED=1");
    GAME_init(std::move(settings));
    Tour followed(tour->second, pictureFolder);
    CONTROLLERS_setdevices([&]() -> const DeviceState& { return followed.advance(); });
    GAME_main();
    CONTROLLERS_setdevices(nullptr);
    SAVE_waitForWrites(); // or a file might come while the folder goes
    std::filesystem::remove_all(saves);
    SHUTDOWN_exit(followed.faults() != 0);
}

} // namespace Lab
