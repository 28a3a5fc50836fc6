#include "app/game.h"

#include "file/config.h"
#include "file/loader.h"
#include "file/paths.h"
#include "input/input_system.h"
#include "input/recording.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/instance.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/memory.h"
#include "system/periodic.h"
#include "system/print.h"
#include "system/random.h"
#include "system/settings.h"
#include "system/shutdown.h"
#include "system/timer.h"

// A second start ends here and shows the first one's window (messages.cpp).
static void claimSaveFolder()
{
    const std::string folder = APP_getsavefolder();
    if (!PLATFORM_isWritable(folder))
        PRINT_message("GAME_init - nothing can be saved: %s cannot be written\n", folder.c_str());
    else if (!INSTANCE_claim(folder))
    {
        PRINT_message("GAME_init - the game runs already; another needs a SAVE_FOLDER of its own\n");
        SHUTDOWN_exit(0);
    }
}

// A recorded session begins with the random numbers that it had.
static void seedRandom()
{
    std::uint32_t seed = VAR_exists("RANDOM_SEED") ? std::uint32_t(VAR_getint("RANDOM_SEED"))
                                                   : std::uint32_t(PLATFORM_nanoseconds());
    if (const char* path = VAR_getstring("INPUT_PLAY"))
        seed = RECORDING_play(path).value_or(seed);
    if (const char* path = VAR_getstring("INPUT_RECORD"))
        RECORDING_record(path, seed);
    RAND_seed(seed);
    RAND_seed16(seed);
}

static const ShellStep kInput(StartUp::input, "input", INPUTSYS_init);

void GAME_init(std::vector<std::string> commandLine)
{
    SHUTDOWN_add([] { MEM_reportleaks(); }); // the first on the list runs last
    CONFIG_load(std::move(commandLine));
    claimSaveFolder();
    if (!System::AsynchLoader::get().openMain("data/vorn.fat"))
        ERROR_report("GAME_init - the game's files are missing\n");
    TIMER_init();
    seedRandom();
    for (const ShellStep<StartUp>* step : ShellStep<StartUp>::all())
    {
        const std::uint64_t begin = PLATFORM_nanoseconds();
        step->run();
        PRINT_channelmessage(PrintChannel::system, "GAME_init - %s in %.1f ms\n", step->name().data(),
                             double(PLATFORM_nanoseconds() - begin) * 1e-6);
    }
    if (const float seconds = VAR_getfloat("AUTO_EXIT"); seconds > 0)
        SYNCTASK_add(APP_quitGame, 0, int(seconds * TIMER_getfrequency()));
}
