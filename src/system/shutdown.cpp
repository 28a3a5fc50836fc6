#include "system/shutdown.h"

#include <cstdlib>

void SHUTDOWN_exit(int code)
{
    std::exit(code);
}
