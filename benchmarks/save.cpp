// Profiles and saved files.
#include "file/config.h"
#include "hot_path.h"
#include "save/options.h"
#include "save/profiles.h"
#include "save/saved_files.h"
#include "system/print.h"
#include "system/settings.h"

#include <filesystem>
#include <unistd.h>

namespace
{

// Gives a benchmark a save folder of its own and deletes it afterwards.
struct SaveBench
{
    SaveBench()
    {
        PRINT_enablechannel(PrintChannel::general, false);
        // The folder's name is ready here although it is declared below, because member
        // initialisers run before the constructor's body.
        CONFIG_load({"SAVE_FOLDER=" + folder});
    }
    ~SaveBench()
    {
        // A write still under way could otherwise put a file into the folder while it is being
        // removed.
        SAVE_waitForWrites();
        std::filesystem::remove_all(folder);
        PRINT_enablechannel(PrintChannel::general, true);
    }
    // The process number keeps two runs at the same time apart.
    const std::string folder =
        std::filesystem::temp_directory_path() / ("vorn-save-bench-" + std::to_string(getpid()));
};

} // namespace

HOT_PATH("save: options to text and back", at_most(50, "us"))
{
    const SaveBench bench;
    for (auto _ : state)
        Options::Get().ApplyProfileString(Options::Get().BuildProfileString({}));
}

HOT_PATH("save: list 150 files", at_most(10, "ms"))
{
    const SaveBench bench;
    for (int i = 0; i < 150; ++i)
        SAVE_write("profile" + std::to_string(i),
                   {SaveType::profile, u"bench", 1, std::vector<std::byte>(7000)});
    for (auto _ : state)
        benchmark::DoNotOptimize(SAVE_list());
}

// What the frame in which a save begins has to wait for it.
HOT_PATH("save: begin to save ten profiles", at_most(2, "ms"))
{
    const SaveBench bench;
    auto& manager = GUI::ProfileManager::Get();
    auto& files = GUI::GuioStatus::Get();
    for (int i = 0; i < 10; ++i)
    {
        GUI::UserProfile profile;
        profile.SetName("Bench " + std::to_string(i));
        // The name and id are read here, before the next line moves the profile away.
        files.AddEntry(SaveType::profile, {}, profile.name, profile.id);
        manager.Put(std::move(profile));
    }
    for (auto _ : state)
    {
        GUI::GUIO::Get().SaveChanges();
        // The writing itself is left out of the time. Marking the profiles as changed gives the
        // next round something to save again.
        state.PauseTiming();
        SAVE_waitForWrites();
        files.MarkChanged(SaveType::profile);
        state.ResumeTiming();
    }
    // Both are references to shared objects, so this empties them for whatever runs next.
    manager = {};
    files = {};
}
