/*
 * Converts text between UTF-8, UTF-16 and one-byte characters, formats numbers, fills fixed-size
 * fields and matches wildcards. The UTF-8 reader consumes its input from the front and reports an
 * error as 0, which its caller must tell apart from a real zero character. Copies into fixed
 * fields cut what doesn't fit, and differ in whether a closing zero is guaranteed.
 */
#include "system/text.h"

namespace System
{

VornString VornString::fromInt(std::int32_t value)
{
    return std::to_string(value);
}

VornString VornString::fromFloat(float value)
{
    if (!std::isfinite(value))
        return "0.0";
    // This is exact: the fraction has 24 bits, so its product with 10^7 fits into a double's 53 bits.
    double whole = 0;
    const double fraction = std::modf(std::abs(double(value)), &whole);
    char text[64];
    // Digits after the seventh are cut off, not rounded. The largest float has 39 digits before
    // the point, so 64 characters are enough.
    int length = std::snprintf(text, sizeof text, "%s%.0f.%07d", value < 0 ? "-" : "", whole,
                               int(fraction * 10'000'000));
    // Keeps one digit after the point: 2.5000000 becomes "2.5", and 3.0000000 becomes "3.0".
    while (text[length - 1] == '0' && text[length - 2] != '.')
        length--;
    return VornString(text, std::size_t(length));
}

static bool isFirstHalf(char32_t c)
{
    return c >= 0xD800 && c < 0xDC00;
}

static bool isSecondHalf(char32_t c)
{
    return c >= 0xDC00 && c < 0xE000;
}

VornString VornString::fromWide(std::u16string_view text)
{
    VornString result;
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); i++)
    {
        char32_t c = text[i];
        // Joins two halves into one character: D83D and DE00 give 0x10000 + 0xF400 + 0x200 =
        // 0x1F600. A half without its partner is written as three bytes, like other characters of
        // its size.
        if (isFirstHalf(c) && i + 1 < text.size() && isSecondHalf(text[i + 1]))
            c = 0x10000 + ((c - 0xD800) << 10) + (text[++i] - 0xDC00);
        const int more = c < 0x80 ? 0 : c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
        static constexpr int kLead[] = {0, 0xC0, 0xE0, 0xF0};
        // The lead byte holds the top bits, and each following byte six more: 0xE9 becomes C3 A9.
        result += char(kLead[more] | c >> 6 * more);
        for (int shift = 6 * (more - 1); shift >= 0; shift -= 6)
            result += char(0x80 | (c >> shift & 0x3F));
    }
    return result;
}

WideString VornString::toWide(std::string_view text)
{
    WideString result;
    result.reserve(text.size());
    while (!text.empty())
    {
        // Must be noted before decoding, which removes the byte. It separates a real zero
        // character from the 0 that stands for invalid input.
        const bool isZero = text.front() == 0;
        char32_t c = utf8Decode(text);
        if (c == 0 && !isZero)
            c = 0xFFFD;
        if (c >= 0x10000)
        {
            // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 in the same step: 0x1F600
            // gives D83D here, and DE00 below.
            result += char16_t(0xD7C0 + (c >> 10));
            c = 0xDC00 | (c & 0x3FF);
        }
        result += char16_t(c);
    }
    return result;
}

char32_t utf8Decode(std::string_view& text)
{
    const auto take = [&]
    {
        const auto byte = std::uint8_t(text.front());
        text.remove_prefix(1);
        return byte;
    };
    if (text.empty())
        return 0;
    const std::uint8_t lead = take();
    if (lead < 0x80)
        return lead;
    if (lead < 0xC0 || lead >= 0xF8)
        return 0;
    const int more = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
    // The more bytes follow, the fewer bits the lead byte holds: 5, 4 or 3.
    char32_t c = lead & (0x3F >> more);
    for (int i = 0; i < more; i++)
    {
        // The byte that doesn't fit stays in `text`, so the next call can start a new character
        // with it.
        if (text.empty() || (text.front() & 0xC0) != 0x80)
            return 0;
        c = c << 6 | (take() & 0x3F);
    }
    // The shortest encoding is the only valid one. These are the lowest characters for each number of bytes.
    static constexpr char32_t kLeast[] = {0, 0x80, 0x800, 0x10000};
    return c >= kLeast[more] && c <= 0x10FFFF ? c : 0;
}

} // namespace System

std::size_t WSTR_length(const char16_t* text)
{
    return std::char_traits<char16_t>::length(text);
}

std::size_t WSTR_copy(std::span<char16_t> destination, std::u16string_view source)
{
    if (destination.empty())
        return 0;
    // Leaves room for the closing zero: a field of 10 takes at most 9 units.
    const std::size_t length = source.copy(destination.data(), destination.size() - 1);
    destination[length] = 0;
    return length;
}

void WSTR_ncopyfill(std::span<char16_t> field, std::u16string_view source)
{
    // Unlike WSTR_copy(), this writes no closing zero if the source fills the whole field.
    std::ranges::fill(field.subspan(source.copy(field.data(), field.size())), u'\0');
}

WideString WSTR_fromnarrow(std::string_view text)
{
    WideString result;
    // Without the cast, bytes from 0x80 on would be sign-extended where char is signed, and 0xE9
    // would become 0xFFE9.
    for (const char c : text)
        result += std::uint8_t(c);
    return result;
}

std::string WSTR_tonarrow(std::u16string_view text)
{
    std::string result;
    for (const char16_t c : text)
        result += char(c);
    return result;
}

bool System::matchesWildcard(std::string_view pattern, std::string_view name)
{
    constexpr std::size_t kNone = std::string_view::npos;
    std::size_t at = 0, star = kNone, starEnd = 0; // the last "*" matches the name up to starEnd
    for (std::size_t i = 0; i < name.size();)
        if (at < pattern.size() && pattern[at] == '*')
        {
            star = at++;
            starEnd = i;
        }
        else if (at < pattern.size() && (pattern[at] == '?' || pattern[at] == name[i]))
            ++at, ++i;
        else if (star != kNone)
        {
            // On a mismatch, the last "*" takes one more character and matching resumes behind it.
            // With "*ab" and "aab", the second "a" fails against "b", the star takes the first
            // "a", and "ab" then fits.
            at = star + 1;
            i = ++starEnd;
        }
        else
            return false;
    // The name is used up, so what is left of the pattern may contain nothing but stars.
    return pattern.find_first_not_of('*', at) == kNone;
}

void System::copyUtf8(std::span<char> field, std::string_view text)
{
    const auto continuesCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };
    // The field needs at least one byte, as its last one is kept for the zero.
    std::size_t length = std::min(text.size(), field.size() - 1);
    // Moves the cut back to the start of a character. The bytes 61 C3 A9 in a field of 3 are cut
    // to 61, not to 61 C3.
    while (length > 0 && length < text.size() && continuesCharacter(text[length]))
        --length;
    std::fill(std::copy_n(text.begin(), length, field.begin()), field.end(), 0);
}
