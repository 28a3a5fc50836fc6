// Texts. Names and replies are UTF-8 in a VornString; what is drawn, typed or sent to other machines is
// UTF-16: a WideString, or a field of fixed size that ends at its first 0.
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
    // One to seven decimals, cut and not rounded: 100.0, 37.5, 0.05. What is no number reads 0.0.
    static VornString fromFloat(float value);

    // No UTF-16 text changes on the way to UTF-8 and back, halves of a pair included. Bytes that are no UTF-8
    // become U+FFFD, the sign for an unknown character.
    static VornString fromWide(std::u16string_view text);
    static WideString toWide(std::string_view text);
};

// Of a to z only, whatever the locale.
constexpr char upperCase(char c)
{
    return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
}

constexpr char lowerCase(char c)
{
    return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
}

// Takes the first character off the text. 0 for a malformed or cut one, and at the text's end.
char32_t utf8Decode(std::string_view& text);
// Copies as many whole characters as fit before a terminating 0, and fills the rest of the field with 0.
void copyUtf8(std::span<char> field, std::string_view text);

// In the pattern, "*" stands for any run of characters and "?" for one. Case matters.
bool matchesWildcard(std::string_view pattern, std::string_view name);

} // namespace System

std::size_t WSTR_length(const char16_t* text);
// As much as fits, always ended by a 0. Returns the characters copied, without the 0.
std::size_t WSTR_copy(std::span<char16_t> destination, std::u16string_view source);
// Fills the field's rest with 0, so a text as long as the field has no 0 behind it.
void WSTR_ncopyfill(std::span<char16_t> field, std::u16string_view source);

// For protocols that know only 8-bit characters: each byte becomes one character, each character its low
// byte.
WideString WSTR_fromnarrow(std::string_view text);
std::string WSTR_tonarrow(std::u16string_view text);
