/*
 * Drops messages above level 2 and passes the others, as a format and a va_list, to the one shared
 * hook or, without a hook, to the program's general channel.
 */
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

void ReportRefusal(const char* who, std::string_view source, std::string_view why)
{
    // A string_view need not end in a terminator, so its length is passed along.
    DebugPrintf(0, "%s - %.*s %.*s: refused\n", who, int(source.size()), source.data(), int(why.size()),
                why.data());
}

} // namespace QVGL
