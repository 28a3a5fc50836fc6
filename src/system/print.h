// The log, with channels that can be switched on and off, and the function that ends the program after a
// fatal error. A message begins with the function's name and " - " and ends with a line feed. Any thread may
// call these functions; messages are never mixed.
//
// At first, the general channel and the console are on. The environment variables PRINT_CHANNEL and
// PRINT_DEVICE select others: a list of names separated by commas, "all" or "none"
// (PRINT_CHANNEL=general,file).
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
    fileLog,  // "file log": ~/.local/share/Vorn/vorn.log, overwritten at each start
    count
};

// Writes to the general channel.
void PRINT_message(const char* format, ...) __attribute__((format(printf, 1, 2)));
void PRINT_channelmessage(PrintChannel channel, const char* format, ...)
    __attribute__((format(printf, 2, 3)));
void PRINT_channelmessagev(PrintChannel channel, const char* format, va_list arguments);

void PRINT_enablechannel(PrintChannel channel, bool on);
void PRINT_enabledevice(PrintDevice device, bool on);
// Switches on exactly the named ones; the syntax is that of the environment variables. Returns the first
// unknown name, or an empty text.
std::string_view PRINT_selectchannels(std::string_view names);
std::string_view PRINT_selectdevices(std::string_view names);

// For programming errors and missing start-up data only: prints "ERROR: …", runs the shutdown callbacks and
// ends the process with exit code 1. If several threads call it, the first one is reported. Threads other
// than the main one leave the shutdown to that (shutdown.h).
[[noreturn]] void ERROR_report(const char* format, ...) __attribute__((format(printf, 1, 2)));
// Sets a source position that ERROR_report() prints as "FILE %s LINE %d" when this thread calls it. Null
// removes it. The name is not copied.
void ERROR_setposition(const char* file, int line);
