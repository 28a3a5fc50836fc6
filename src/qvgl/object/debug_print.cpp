#include "qvgl/object/debug_print.h"

#include "system/print.h"

namespace QVGL
{

static constexpr int kLastShown = 2;
static PrintHook s_hook = nullptr;

void SetPrintHook(PrintHook hook)
{
    s_hook = hook;
}

void DebugPrintf(int level, const char* format, ...)
{
    if (level > kLastShown)
        return;
    va_list arguments;
    va_start(arguments, format);
    if (s_hook)
        s_hook(format, arguments);
    else
        PRINT_channelmessagev(PrintChannel::general, format, arguments);
    va_end(arguments);
}

} // namespace QVGL
