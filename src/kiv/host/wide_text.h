// printf-style formatting of UTF-16 text, for the screens.
#pragma once

#include <cstdarg>
#include <span>
#include <string>

// Like printf, with flags, width and precision, except that: %s and %c take UTF-16 text, %S and %C 8-bit
// text; %f writes no 0 before the decimal point; %e and %g write only the integer part; and a sign does not
// count towards a zero-padded width. The output is truncated to fit and null-terminated. Returns the number
// of code units written, without the terminator.
int KivSwprintf(std::span<char16_t> destination, const char16_t* format, ...);
int KivVsnwprintf(std::span<char16_t> destination, const char16_t* format, va_list arguments);

// Escapes characters above 255 in the form \x263a. A backslash that is followed by an x is escaped too.
std::string KivWideToEscapedAscii(std::u16string_view text);
