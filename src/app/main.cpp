// The program: starts the services, plays, ends through the shutdown list.

#include "system/memory.h"
#include "system/print.h"
#include "system/shutdown.h"
#include "system/timer.h"

int main()
{
    SHUTDOWN_add([] { MEM_reportleaks(); }); // the first on the list runs last
    TIMER_init();
    PRINT_message("Vorn\n");
    SHUTDOWN_exit(0);
}
