#include "lab/menu/menu_session.h"

#include "app/display.h"
#include "db/database.h"
#include "gui/host/integration.h"
#include "gui/host/language.h"
#include "gui/host/pad_input.h"
#include "gui/host/screen_guard.h"
#include "gui/screens/flow.h"
#include "gui/screens/match/match_menu.h"
#include "input/input_system.h"
#include "input/mapping.h"
#include "kiv/host/runtime.h"
#include "kiv/script/variables.h"
#include "kiv/value/convert.h"
#include "lab/menu/lobby_company.h"
#include "lab/menu/season_state.h"
#include "lab/view/shown_match.h"
#include "platform/gpu/fake.h"
#include "render/frame/renderer.h"
#include "save/autoload.h"
#include "save/documents.h"
#include "save/saved_files.h"
#include "shell/jobs.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/periodic.h"
#include "system/random.h"
#include "system/settings.h"

#include <filesystem>
#include <sstream>

namespace Lab
{
namespace
{

struct SimulatedKey
{
    std::string_view name;
    int scanCode;
    int padButton; // from 1; 0 for a direction
    bool PadDevice::*direction = nullptr;
};
constexpr SimulatedKey kKeys[] = {{"up", 200, 0, &PadDevice::up},
                                  {"down", 208, 0, &PadDevice::down},
                                  {"left", 203, 0, &PadDevice::left},
                                  {"right", 205, 0, &PadDevice::right},
                                  {"triangle", 1, 1},
                                  {"circle", 31, 2},
                                  {"cross", 28, 3},
                                  {"square", 17, 4},
                                  {"l1", 16, 5},
                                  {"r1", 18, 6},
                                  {"l2", 44, 7},
                                  {"r2", 46, 8},
                                  {"select", 57, 9},
                                  {"start", 1, 10}};

constexpr int kFramesToAnswer = 3; // a new screen is loaded and has started

// As at the program's start, with so many more profiles as gSessionProfiles asks for.
void loadProfiles()
{
    GUI::ProfileManager::Get() = {};
    GUI::GuioStatus::Get() = {};
    GUI::GUIO::Get().problem = GUI::SaveProblem::none;
    SAVE_autoload();
    for (int i = 1; i < gSessionProfiles; ++i)
    {
        GUI::UserProfile profile;
        profile.SetName(std::string(GUI::UserProfile::kLongestName - 1, 'W') + char('A' + i));
        DOCUMENTS_addProfile(std::move(profile));
    }
    GUI::GUIO::Get().SaveChanges();
    if (gSessionProfiles == 0)
        GUI::ProfileManager::Get() = {};
    SAVE_waitForWrites();
}

std::string s_chosenSaveFolder; // empty: a temporary one

const std::string& temporarySaveFolder()
{
    // In memory if possible: the walker starts hundreds of sessions, and each waits for its saves.
    constexpr const char* kMemoryFolder = "/dev/shm";
    static std::string folder =
        (std::filesystem::exists(kMemoryFolder) ? kMemoryFolder : std::filesystem::temp_directory_path()) /
        std::filesystem::path("vorn-menu-XXXXXX");
    static const bool made =
        mkdtemp(folder.data()) && std::atexit([] { std::filesystem::remove_all(folder); }) == 0;
    return made ? folder : folder = "/proc/nowhere";
}

} // namespace

bool startMenus(const std::vector<std::string>& settings, bool realGpu)
{
    if (!startMatchRenderer(settings, realGpu ? nullptr : std::make_unique<FakeGpuSystem>()))
        return false;
    DB::LoadFrontEndDatabases();
    GUI::Language::get().reset();
    s_chosenSaveFolder = VAR_format("SAVE_FOLDER");
    return true;
}

void setPictureSize(const std::string& size)
{
    VAR_setint("DISPLAY/WIDTH", std::atoi(size.c_str()));
    VAR_setint("DISPLAY/HEIGHT", std::atoi(size.c_str() + size.find('x') + 1));
    APP_setdisplaymode();
}

MenuSession::MenuSession(const std::string& screen, const std::string& language, bool overMatch)
{
    RAND_seed(0); // or the same presses would lead to another draw, other news and longer lists
    plugPad();
    CONTROLLERS_setdevices([this]() -> const DeviceState& { return m_devices; });
    // Set for each session, because entering a match loads all settings afresh.
    VAR_setint("NO_KIV_ASYNCH", 1);
    if (!overMatch) // a session before may have chosen other sides
        for (const char* side : {"HOME_TEAM", "AWAY_TEAM"})
            VAR_setint(side, 0);
    const bool temporary = s_chosenSaveFolder.empty();
    VAR_setstring("SAVE_FOLDER", temporary ? temporarySaveFolder() : s_chosenSaveFolder);
    if (temporary)
        std::filesystem::remove_all(temporarySaveFolder() + "/user");
    INPUTSYS_loadmappings();
    INPUTSYS_setmode(InputMode::menu);
    FE_lastControllers = {};
    loadProfiles();
    if (temporary || !language.empty())
        FE_switchLanguage(language.empty() ? "eng" : language);
    FE_inFrontEnd = !overMatch;
    FE_firstStateRequest = screen.empty();
    FE_nextScreen = screen;
    FE_matchMenu = {.isOpen = screen.starts_with("pause/") || screen.starts_with("demo/B1") ||
                              screen.starts_with("online/7")};
    KIVINTEGRATION_doCommand("game_main_menu_which_sub", "submenu=0");
    if (!overMatch)
        KIVINTEGRATION_doCommand("game_mode_reset", "");
    if (temporary && !overMatch)
        writeSavedSeason();
    if (!gSessionSeason.empty())
        enterSeason(gSessionSeason);
    if (gSessionCompany)
        gSessionCompany->enter();
    KIVINTEGRATION_init();
    FE_setUiOverMatch(overMatch);
    FE_loadGlobalMovie();
    step(2 * kFramesToAnswer);
}

MenuSession::~MenuSession()
{
    KIVINTEGRATION_shutdown();
    CONTROLLERS_setdevices(nullptr);
    FE_mappingScreen = false;
    FE_matchMenu = {};
}

void MenuSession::step(int frames)
{
    for (int i = 0; i < frames; ++i)
    {
        INPUTSYS_fetch();
        FEJOBS_runAll();
        if (gSessionCompany)
            SYNCTASK_run(); // hears the lobby
        KIVINTEGRATION_takeInput();
        KIVINTEGRATION_update();
        SAVE_waitForWrites(); // so that a screen needs as many frames on every machine
    }
}

void MenuSession::settle()
{
    constexpr int kLongestMotion = 13;
    step(kLongestMotion);
    while (SCREENGUARD_isOn())
        step();
}

void MenuSession::draw()
{
    SGR_beginFrame(FrameClear::yes);
    KIVINTEGRATION_render();
    SGR_endFrame();
}

bool holdKey(DeviceState& devices, std::string_view name, MenuDevice device, bool held)
{
    const auto key = std::ranges::find(kKeys, name, &SimulatedKey::name);
    if (key == std::end(kKeys))
        return false;
    if (device == MenuDevice::keyboard)
        devices.keys[key->scanCode] = held;
    else if (key->direction)
        devices.pads[0].*key->direction = held;
    else
        devices.pads[0].buttons = std::uint32_t(held) << (key->padButton - 1);
    return true;
}

bool MenuSession::press(std::string_view name, MenuDevice device)
{
    for (const bool held : {true, false})
    {
        if (!holdKey(m_devices, name, device, held))
            return false;
        step(held ? 1 : kFramesToAnswer);
    }
    return true;
}

void MenuSession::plugPad()
{
    m_devices.pads.push_back({.id = 1, .name = "pad", .standard = true});
}

void MenuSession::unplugPad()
{
    m_devices.pads.clear();
}

void MenuSession::pointAt(KivPoint stagePoint)
{
    const KivPoint pixel = FE_getStageView().toPicture().apply(stagePoint);
    m_devices.mouse = {int(pixel.x), int(pixel.y), SGR_getScreenWidth(), SGR_getScreenHeight()};
    draw(); // the pointer hits what was last drawn
    step();
}

void MenuSession::click(KivPoint stagePoint)
{
    pointAt(stagePoint);
    m_devices.mouse.left = true;
    step();
    m_devices.mouse.left = false;
    step(kFramesToAnswer);
}

bool MenuSession::play(const std::string& words)
{
    constexpr std::string_view kPad = "pad:", kType = "type:";
    std::istringstream list(words);
    settle(); // the first screen has come by itself
    for (std::string word; list >> word; settle())
        if (KivPoint point; std::sscanf(word.c_str(), "%f,%f", &point.x, &point.y) == 2)
            click(point);
        else if (word.starts_with(kType))
        {
            m_devices.typed = std::u32string(word.begin() + kType.size(), word.end());
            step();
            m_devices.typed.clear();
            step(int(word.size()));
        }
        else if (word.starts_with(kPad) ? !press(word.substr(kPad.size()), MenuDevice::pad)
                                        : !press(word, MenuDevice::keyboard))
            return false;
    return true;
}

std::string currentScreen()
{
    return std::string(
        KivValueToString(*KivGetVariable({&KivGetLevel(0)}, "guide.current", KivLocals::none)));
}

} // namespace Lab
