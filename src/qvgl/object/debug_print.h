// What the graphics library has to say about the files it is given.
#pragma once

#include <cstdarg>
#include <string_view>

namespace QVGL
{

// Levels up to 2 are shown: 0 is for errors, 3 and more for who is looking for one.
void DebugPrintf(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));
// The one line about a damaged file: "who - source why: refused".
void ReportRefusal(const char* who, std::string_view source, std::string_view why);

// Shows the messages elsewhere, as the renderer does on the screen; null goes back to the log.
using PrintHook = void (*)(const char* format, va_list arguments);
void SetPrintHook(PrintHook hook);

} // namespace QVGL
