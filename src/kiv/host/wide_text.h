// Formats 16-bit texts, for the screens that build them.
#pragma once

#include <cstdarg>
#include <span>
#include <string>

// Like printf, with flags, width and precision, but: %s and %c take 16-bit text, %S and %C 8-bit; %f writes
// no 0 before the point; %e and %g write the whole part only; a sign stands outside the zeros that fill a
// width. Writes what fits and a 0 behind it; returns the units written, without the 0.
int KivSwprintf(std::span<char16_t> destination, const char16_t* format, ...);
int KivVsnwprintf(std::span<char16_t> destination, const char16_t* format, va_list arguments);

// What is no byte becomes \x263a, and so does a backslash before an x.
std::string KivWideToEscapedAscii(std::u16string_view text);
