#include "lab/soak/soaked_game.h"

#include "app/game.h"
#include "file/loader.h"
#include "gui/host/integration.h"
#include "input/controllers.h"
#include "kiv/host/callbacks.h"
#include "lab/fake_device.h"
#include "lab/league/stalls.h"
#include "lab/match/leftovers.h"
#include "lab/memory/bytes_in_use.h"
#include "lab/menu/menu_session.h"
#include "lab/soak/restless_player.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/line_up/sheet.h"
#include "platform/clock.h"
#include "platform/window.h"
#include "render/frame/renderer.h"
#include "save/store.h"
#include "shell/clock.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/shutdown.h"

#include <malloc.h>

#ifdef __SANITIZE_ADDRESS__
extern "C" std::size_t __sanitizer_get_current_allocated_bytes(); // GCC 12 has no header for it
#endif

namespace Lab
{
namespace
{

std::size_t heapInUse()
{
#ifdef __SANITIZE_ADDRESS__
    return __sanitizer_get_current_allocated_bytes();
#else
    return mallinfo2().uordblks;
#endif
}

struct SoakedGame
{
    RestlessPlayer player;
    SoakProgress& progress;
    int matches;
    Random32 random;                          // for all that is not the player's own doing
    int framesHere = 0;                       // since the front end or the match was entered
    std::size_t warmRegion = 0, warmHeap = 0; // bytes in use after the first matches
    bool wasInFrontEnd = true, failed = false;
    LeftoverWatch leftovers;
    RestartWatch restarts;
};
SoakedGame* s_game;

void fail(const char* fault)
{
    std::printf("FAILED %s\n", fault);
    s_game->failed = true;
    APP_quitGame();
}

const DeviceState& nextInput()
{
    constexpr int kFramesInMenus = 3000, kFramesInMatch = 40'000, kFramesInPractice = 6000,
                  kTooLong = 400'000;
    SoakedGame& game = *s_game;
    ++game.progress.frames;
    // What other threads do takes no frames, or the seed would not lead to the same fault again.
    SAVE_waitForWrites();
    System::AsynchLoader::get().loadAll();
    if (std::exchange(game.wasInFrontEnd, FE_inFrontEnd) != FE_inFrontEnd)
        game.framesHere = 0;
    if (++game.framesHere == kTooLong)
    {
        std::printf("screen %s\n", KIVINTEGRATION_isRunning() ? currentScreen().c_str() : "none");
        fail(FE_inFrontEnd ? "the menus lead to no match" : "the match does not end");
    }
    const auto place = FE_inFrontEnd         ? RestlessPlayer::Place::menu
                       : match().flow.screen ? RestlessPlayer::Place::overMatch
                                             : RestlessPlayer::Place::match;
    const int patience = FE_inFrontEnd                                      ? kFramesInMenus
                         : match().state.practiceMode == PracticeMode::none ? kFramesInMatch
                                                                            : kFramesInPractice;
    return game.player.advance(place, game.framesHere > patience);
}

void endMatch()
{
    if (!s_game)
        return;
    const auto& teams = match().statistics.teams;
    std::printf("match %d: mode %d practice %d, %d - %d %d:%d, ground %d, period %d, %d frames, reason %d\n",
                ++s_game->progress.matches, int(match().state.matchMode), int(match().state.practiceMode),
                TEAMSHEET_get(0).teamId, TEAMSHEET_get(1).teamId, teams[0].goals, teams[1].goals,
                VAR_getint("STADIUM"), int(match().state.clock.period), s_game->framesHere,
                int(BE_exitReason));
    std::fflush(stdout);
    s_game->restarts = {};
}

void watchMatch()
{
    if (!s_game || s_game->failed)
        return;
    for (const std::string& leftover : s_game->leftovers.afterStep())
        fail(leftover.c_str());
    if (s_game->restarts.isStuckAfterStep())
    {
        std::printf("play state %d, step %d\n", int(match().state.playState), match().state.clock.frame);
        fail(RestartWatch::kFault);
    }
}

void checkMemory()
{
    constexpr int kWarmMatches = 3; // until the names, texts and lists that are filled once are there
    constexpr std::size_t kRegionTolerance = 64 * 1024, kHeapPerMatch = 64 * 1024;
    // Fonts keep their letters in each size in which a screen has shown them. In matches at random, that adds
    // up to 3 MB after the first ones.
    constexpr std::size_t kHeapTolerance = 4 * 1024 * 1024;
    const std::size_t region = bytesInUse(), heap = heapInUse();
    std::printf("memory %zu bytes in the region, %zu in the heap\n", region, heap);
    const int matches = s_game->progress.matches;
    if (matches <= kWarmMatches)
    {
        s_game->warmRegion = region;
        s_game->warmHeap = heap;
    }
    else if (region > s_game->warmRegion + kRegionTolerance ||
             heap > s_game->warmHeap + kHeapTolerance + std::size_t(matches) * kHeapPerMatch)
        fail("the memory in use grows");
}

void enterMenus()
{
    if (!s_game)
        return;
    checkMemory();
    if (s_game->progress.matches >= s_game->matches)
        APP_quitGame();
}

// Most of those who choose to quit think better of it. The menus stand where they were.
void stay()
{
    constexpr std::uint32_t kOneLeavesOf = 20;
    if (!s_game || !FE_quitRequested || s_game->failed || s_game->progress.matches >= s_game->matches ||
        s_game->random.next() % kOneLeavesOf == 0)
        return;
    FE_quitRequested = false;
    FE_inFrontEnd = true;
    BE_exitReason = ExitReason::none;
}

// A machine that is too slow most of the time: a match makes up for it by several steps for one picture.
void passTime()
{
    constexpr std::uint64_t kFrame = 1'000'000'000 / kFramesPerSecond;
    constexpr std::uint32_t kOneOnTimeOf = 8, kFramesLate = 9;
    if (s_game && !FE_inFrontEnd && s_game->random.next() % kOneOnTimeOf != 0)
        PLATFORM_passTime(kFrame * kFramesLate);
}

const ShellStep kWatch(MatchStep::period, "soak", watchMatch);
const ShellStep kCount(MatchEnd::simulation, "a soaked match", endMatch);
const ShellStep kMenus(FrontEndEntry::modes, "soak", enterMenus);
const ShellStep kStay(FrontEndStep::afterMenus, "soak", stay);
const ShellStep kPicture(Picture::menus, "soak", passTime);

} // namespace

void runSoakedGame(std::uint32_t seed, int matches, const std::string& saveFolder,
                   std::vector<std::string> settings, SoakProgress& progress)
{
    SoakedGame game{RestlessPlayer(seed), progress, matches};
    s_game = &game;
    game.random.seed(~seed);
    constexpr int kHalves[] = {5, 10, 20, 40, 60}; // seconds
    const std::pair<std::string, std::string> own[] = {
        {"SAVE_FOLDER", saveFolder},
        {"RANDOM_SEED", std::to_string(seed)},
        {"HALF_SECONDS", std::to_string(kHalves[game.random.next() % std::size(kHalves)])},
        {"SUPER_SOAK_ALL_TEAMS_STADIUMS", "1"},
        {"RANDOM_TEAMS_STADIUMS", "1"},
        {"SOUND_DEVICE", "0"},
        {"NO_KIV_ASYNCH", "1"}};
    for (const auto& [name, value] : own)
        settings.insert(settings.begin(), name + "=" + value);
    WINDOW_useNoScreen();
    useFakeDevice();
    PLATFORM_simulateClock();
    GAME_init(std::move(settings));
    KivHost.debugPrint = PRINT_message; // what the screens' scripts do wrong
    CONTROLLERS_setdevices(nextInput);
    GAME_main();
    std::printf("match %d ends the run after %d frames\n", int(progress.matches), int(progress.frames));
    CONTROLLERS_setdevices(nullptr);
    SAVE_waitForWrites();
    SHUTDOWN_exit(game.failed);
}

} // namespace Lab
