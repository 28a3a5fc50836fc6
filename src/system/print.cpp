#include "system/print.h"

#include "platform/folders.h"
#include "system/shutdown.h"
#include "system/threads.h"

#include <cstdlib>
#include <filesystem>

static constexpr std::string_view kChannels[] = {"real",     "alert", "general", "memory", "connection",
                                                 "graphics", "file",  "input",   "system", "3d",
                                                 "font",     "codec", "math",    "qvgl",   "capture"};
static_assert(std::size(kChannels) == std::size_t(PrintChannel::count));
static constexpr std::string_view kDevices[] = {"console", "debugger", "file log"};
static_assert(std::size(kDevices) == std::size_t(PrintDevice::count));

template<class Name>
static constexpr std::uint32_t bit(Name name)
{
    return 1u << std::uint32_t(name);
}

// The enabled channels and devices, one bit each.
static std::atomic<std::uint32_t> s_channels = bit(PrintChannel::general);
static std::atomic<std::uint32_t> s_devices = bit(PrintDevice::console);

static std::mutex s_output; // keeps messages of several threads apart, and in the same order on all devices
static std::FILE* s_log;

// Flushes after every message, so that none is missing after a crash.
static void write(std::string_view text)
{
    const std::lock_guard lock(s_output);
    std::FILE* const files[] = {stdout, stderr, s_log};
    for (std::size_t i = 0; i < std::size(files); ++i)
        if (files[i] && s_devices & bit(i))
        {
            std::fwrite(text.data(), 1, text.size(), files[i]);
            std::fflush(files[i]);
        }
}

void PRINT_channelmessagev(PrintChannel channel, const char* format, va_list arguments)
{
    if (!(s_channels.load(std::memory_order_relaxed) & bit(channel)))
        return;
    va_list again;
    va_copy(again, arguments);
    char text[1024];
    const int length = std::vsnprintf(text, sizeof text, format, arguments);
    if (length < int(sizeof text))
        write({text, std::size_t(std::max(length, 0))});
    else
    {
        std::string longText(std::size_t(length), '\0');
        std::vsnprintf(longText.data(), longText.size() + 1, format, again);
        write(longText);
    }
    va_end(again);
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

static void openLog()
{
    const std::lock_guard lock(s_output);
    if (s_log)
        return;
    const std::string folder = PLATFORM_userDataFolder() + "/Vorn";
    std::error_code error; // ignored: fopen() fails then, which is reported below
    std::filesystem::create_directories(folder, error);
    const std::string path = folder + "/vorn.log";
    if (!std::filesystem::is_fifo(path, error)) // to open a named pipe would wait until somebody reads it
        s_log = std::fopen(path.c_str(), "w");
    if (!s_log)
        std::fprintf(stderr, "PRINT_enabledevice - cannot write %s\n", path.c_str());
}

void PRINT_enablechannel(PrintChannel channel, bool on)
{
    on ? s_channels |= bit(channel) : s_channels &= ~bit(channel);
}

void PRINT_enabledevice(PrintDevice device, bool on)
{
    if (on && device == PrintDevice::fileLog)
        openLog();
    on ? s_devices |= bit(device) : s_devices &= ~bit(device);
}

struct Selection
{
    std::uint32_t bits = 0;
    std::string_view unknown;
};
static Selection select(std::string_view names, std::span<const std::string_view> known)
{
    Selection selection;
    while (!names.empty())
    {
        const std::string_view name = names.substr(0, names.find(','));
        names.remove_prefix(std::min(name.size() + 1, names.size()));
        if (const auto at = std::ranges::find(known, name); at != known.end())
            selection.bits |= bit(at - known.begin());
        else if (name == "all")
            selection.bits |= bit(known.size()) - 1;
        else if (name != "none" && selection.unknown.empty())
            selection.unknown = name;
    }
    return selection;
}

std::string_view PRINT_selectchannels(std::string_view names)
{
    const Selection selection = select(names, kChannels);
    s_channels = selection.bits;
    return selection.unknown;
}

std::string_view PRINT_selectdevices(std::string_view names)
{
    const Selection selection = select(names, kDevices);
    if (selection.bits & bit(PrintDevice::fileLog))
        openLog();
    s_devices = selection.bits;
    return selection.unknown;
}

// Runs before main(), so that the environment variables apply from the first message on.
static bool readEnvironment()
{
    const std::pair<const char*, std::string_view (*)(std::string_view)> variables[] = {
        {"PRINT_CHANNEL", PRINT_selectchannels}, {"PRINT_DEVICE", PRINT_selectdevices}};
    for (const auto& [variable, apply] : variables)
        if (const char* names = std::getenv(variable); names && *names)
            if (const std::string unknown(apply(names)); !unknown.empty())
                std::fprintf(stderr, "%s - \"%s\" is unknown\n", variable, unknown.c_str());
    return true;
}
[[maybe_unused]] static const bool s_environmentRead = readEnvironment();

struct Position
{
    const char* file = nullptr;
    int line = 0;
};
static thread_local Position t_position;

void ERROR_setposition(const char* file, int line)
{
    t_position = {file, line};
}

void ERROR_report(const char* format, ...)
{
    char text[512];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);

    // One error often causes others. So of the other threads only the first one's report is printed.
    static std::atomic<bool> s_reported;
    if (!s_reported.exchange(true) || THREAD_ismain())
    {
        // The reason must be visible, whatever channels and devices were selected.
        PRINT_enablechannel(PrintChannel::general, true);
        PRINT_enabledevice(PrintDevice::console, true);
        PRINT_message("ERROR: %s%s", text, std::string_view(text).ends_with('\n') ? "" : "\n");
        if (t_position.file)
            PRINT_message("FILE %s LINE %d\n", t_position.file, t_position.line);
    }
    SHUTDOWN_exit(1);
}
