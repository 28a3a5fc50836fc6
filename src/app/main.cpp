// The program: starts the services, plays, ends through the shutdown list.

#include "file/config.h"
#include "file/loader.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/shutdown.h"
#include "system/timer.h"

int main(int count, char** words)
{
    SHUTDOWN_add([] { MEM_reportleaks(); }); // the first on the list runs last
    CONFIG_load({words + 1, words + count});
    if (!System::AsynchLoader::get().openMain("data/vorn.fat"))
        ERROR_report("main - the game's files are missing\n");
    TIMER_init();
    PRINT_message("Vorn: %zu settings, no match to play yet\n", VAR_list().size());
    SHUTDOWN_exit(0);
}
