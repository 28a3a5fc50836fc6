#include "system/print.h"

#include "system/shutdown.h"

static constexpr std::string_view kChannels[] = {"real",     "alert", "general", "memory", "connection",
                                                 "graphics", "file",  "input",   "system", "3d",
                                                 "font",     "codec", "math",    "qvgl",   "capture"};
static_assert(std::size(kChannels) == std::size_t(PrintChannel::count));

static std::atomic<std::uint32_t> s_channels = 1u << std::uint32_t(PrintChannel::general);

void PRINT_channelmessagev(PrintChannel channel, const char* format, va_list arguments)
{
    if (s_channels & 1u << std::uint32_t(channel))
        std::vprintf(format, arguments);
}

void PRINT_channelmessage(PrintChannel channel, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    PRINT_channelmessagev(channel, format, arguments);
    va_end(arguments);
}

void PRINT_message(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    PRINT_channelmessagev(PrintChannel::general, format, arguments);
    va_end(arguments);
}

void ERROR_report(const char* format, ...)
{
    char text[512];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    PRINT_message("ERROR: %s", text);
    SHUTDOWN_exit(1);
}
