#include "lab/menu/tour.h"

#include "app/game.h"
#include "input/controllers.h"
#include "lab/fake_device.h"
#include "lab/menu/network_tour.h"
#include "lab/menu/tour_player.h"
#include "lab/menu/tours.h"
#include "lab/menu/wander.h"
#include "platform/window.h"
#include "save/store.h"
#include "system/memory.h"
#include "system/shutdown.h"

#include <filesystem>
#include <iterator>
#include <sstream>
#include <sys/wait.h>
#include <unistd.h>

namespace Lab
{

void playRun(std::string_view words, const std::string& pictureFolder, std::vector<std::string> settings)
{
    WINDOW_useNoScreen();
    // The first on the list runs last, after GAME_init's, which has named the leaks.
    SHUTDOWN_add(
        []
        {
            if (!MEM_uses().empty())
                SHUTDOWN_exit(1);
        });
    settings.push_back("RANDOM_SEED=1");
    GAME_init(std::move(settings));
    TourPlayer player(words, pictureFolder);
    CONTROLLERS_setdevices([&]() -> const DeviceState& { return player.advance(); });
    GAME_main();
    CONTROLLERS_setdevices(nullptr);
    player.finish();
    SAVE_waitForWrites(); // or a file might come while the folder goes
    SHUTDOWN_exit(player.faults() != 0);
}

// The game starts and ends once in a process, so each run has its own. Returns whether all found no fault.
static bool takeTour(const TourPlan& plan, const std::string& pictureFolder,
                     std::vector<std::string> settings)
{
    constexpr std::string_view kRestart = " restart ";
    std::string saves = std::filesystem::temp_directory_path() / "vorn-tour-XXXXXX";
    if (!mkdtemp(saves.data()))
        return false;
    std::istringstream list{std::string(plan.settings)};
    settings.insert(settings.end(), std::istream_iterator<std::string>(list), {});
    settings.push_back("SAVE_FOLDER=" + saves);
    bool good = true;
    int runs = 0;
    for (std::string_view left = plan.words; good && !left.empty();)
    {
        const std::size_t end = std::min(left.find(kRestart), left.size());
        std::string pictures = pictureFolder;
        if (!pictures.empty())
        {
            pictures += runs++ == 0 ? "" : "/after_restart_" + std::to_string(runs - 1);
            std::filesystem::create_directories(pictures);
        }
        std::fflush(stdout);
        const pid_t child = fork();
        if (child == 0 && pictures.empty() && !plan.isDrawn)
            useFakeDevice();
        if (child == 0)
            playRun(left.substr(0, end), pictures, settings);
        int status = 1;
        if (child > 0)
            waitpid(child, &status, 0);
        good = status == 0;
        left.remove_prefix(std::min(end + kRestart.size(), left.size()));
    }
    std::filesystem::remove_all(saves);
    return good;
}

int runTour(const std::string& name, const std::string& pictureFolder,
            const std::vector<std::string>& settings)
{
    if (isNetworkTour(name))
        return runNetworkTour(name, pictureFolder, settings) ? 0 : 1;
    const Wander wander = planWander(1, kShortWander, false);
    const TourPlan wandering = {"wander", kWanderSettings, wander.words, false};
    if (name == wandering.name)
        return takeTour(wandering, pictureFolder, settings) ? 0 : 1;
    if (name != "all")
    {
        const auto* const plan = std::ranges::find(kTours, name, &TourPlan::name);
        if (plan != std::end(kTours))
            return takeTour(*plan, pictureFolder, settings) ? 0 : 1;
        std::printf("FAILED there is no tour %s\n", name.c_str());
        return 1;
    }
    int failed = 0;
    std::vector<TourPlan> plans(std::begin(kTours), std::end(kTours));
    plans.push_back(wandering);
    for (const TourPlan& plan : plans)
    {
        const std::string tour(plan.name);
        const bool good = takeTour(plan, pictureFolder.empty() ? "" : pictureFolder + "/" + tour, settings);
        std::printf("%-10s %s\n", tour.c_str(), good ? "passed" : "FAILED");
        failed += !good;
    }
    return failed;
}

} // namespace Lab
