// What the program says: print channels for the log, and the one way to end on a broken program.
// A message begins with the function's name and " - " and ends with "\n". All calls may come from any thread;
// a message goes out in one piece.
//
// At the start the general channel and the console are on. The environment variables PRINT_CHANNEL and
// PRINT_DEVICE choose others: names parted by commas, "all" or "none" (PRINT_CHANNEL=general,file).
#pragma once

#include <cstdarg>
#include <string_view>

enum class PrintChannel
{
    real,
    alert,
    general,
    memory,
    connection,
    graphics,
    file,
    input,
    system,
    scene /* "3d" */,
    font,
    codec,
    math,
    qvgl,
    capture,
    count
};
enum class PrintDevice
{
    console,  // standard output
    debugger, // standard error
    fileLog,  // "file log": ~/.local/share/Vorn/vorn.log, new at each start
    count
};

void PRINT_message(const char* format, ...) __attribute__((format(printf, 1, 2))); // the general channel
void PRINT_channelmessage(PrintChannel channel, const char* format, ...)
    __attribute__((format(printf, 2, 3)));
void PRINT_channelmessagev(PrintChannel channel, const char* format, va_list arguments);

void PRINT_enablechannel(PrintChannel channel, bool on);
void PRINT_enabledevice(PrintDevice device, bool on);
// Exactly those that are named, as in the environment variables. Returns the first name that means nothing,
// else "".
std::string_view PRINT_selectchannels(std::string_view names);
std::string_view PRINT_selectdevices(std::string_view names);

// For a broken program or missing start-up data only: prints "ERROR: …", runs the shutdown list and ends the
// process with exit code 1. The first caller wins; other threads hand over to the main thread (shutdown.h).
[[noreturn]] void ERROR_report(const char* format, ...) __attribute__((format(printf, 1, 2)));
// Named in this thread's reports: "FILE %s LINE %d\n". Null clears it. The name is not copied.
void ERROR_setposition(const char* file, int line);
