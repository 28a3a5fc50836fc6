#include "shell/steps.h"

bool SHELL_isOrderReversed()
{
#ifdef __SANITIZE_ADDRESS__
    // No setting: steps join before any is read.
    static const bool reversed = std::getenv("VORN_REVERSE_STEPS") != nullptr;
    return reversed;
#else
    return false;
#endif
}
