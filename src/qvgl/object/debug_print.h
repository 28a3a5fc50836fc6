// The graphics library's messages, mostly about the files that it loads.
#pragma once

#include <cstdarg>
#include <string_view>

namespace QVGL
{

// Prints a message of level 0 (errors) to 2. Higher levels are debugging detail and are dropped.
void DebugPrintf(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));
// Reports a damaged file in one line: "who - source why: refused".
void ReportRefusal(const char* who, std::string_view source, std::string_view why);

// Redirects the messages, for example to the renderer's on-screen log. Null restores the program's log.
using PrintHook = void (*)(const char* format, va_list arguments);
void SetPrintHook(PrintHook hook);

} // namespace QVGL
