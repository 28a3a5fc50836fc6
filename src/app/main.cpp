// The program: starts the services, plays, ends through the shutdown list.

#include "system/print.h"
#include "system/shutdown.h"

int main()
{
    PRINT_message("Vorn\n");
    SHUTDOWN_exit(0);
}
