// Texts. Names and the menus' replies are UTF-8 in a VornString. Texts that are drawn, typed or sent to other
// machines are UTF-16, in a WideString or in a field of fixed size that ends at its first 0.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

using WideString = std::u16string;

namespace System
{

class VornString : public std::string
{
public:
    using std::string::string;
    VornString() = default;
    VornString(std::string text) : std::string(std::move(text)) {}

    static VornString fromInt(std::int32_t value);
    // Returns the number with one to seven decimals, truncated: 100.0, 37.5, 0.05. Infinity and NaN give 0.0.
    static VornString fromFloat(float value);

    // Any UTF-16 text, even one with single surrogates, stays the same when it is converted to UTF-8 and
    // back. Invalid UTF-8 becomes U+FFFD, the replacement character.
    static VornString fromWide(std::u16string_view text);
    static WideString toWide(std::string_view text);
};

// Converts only the letters a to z, whatever the locale.
constexpr char upperCase(char c)
{
    return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
}

constexpr char lowerCase(char c)
{
    return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
}

// Removes the first character from the text and returns it. Returns 0 if it is invalid or incomplete, or if
// the text is empty.
char32_t utf8Decode(std::string_view& text);
// Copies as many whole characters as fit before a final 0, and fills the rest of the field with 0.
void copyUtf8(std::span<char> field, std::string_view text);

// In the pattern, "*" matches any number of characters and "?" exactly one. Case-sensitive.
bool matchesWildcard(std::string_view pattern, std::string_view name);

} // namespace System

std::size_t WSTR_length(const char16_t* text);
// Copies as much as fits, always followed by a 0. Returns the number of characters without that 0.
std::size_t WSTR_copy(std::span<char16_t> destination, std::u16string_view source);
// Copies the text and fills the rest of the field with 0. A text as long as the field isn't followed by a 0.
void WSTR_ncopyfill(std::span<char16_t> field, std::u16string_view source);

// For protocols with 8-bit characters: each byte becomes one character; in the other direction, each
// character is cut to its low byte.
WideString WSTR_fromnarrow(std::string_view text);
std::string WSTR_tonarrow(std::u16string_view text);
