#include "comm/service/tag_field.h"

#include "comm/net/address.h"
#include "system/byte_order.h"
#include "system/text.h"

#include <charconv>
#include <chrono>

namespace
{

constexpr std::string_view kFlagLetters = "@ABCDEFGHIJKLMNOPQRSTUVWXYZ0123"; // one for each bit from bit 0
constexpr std::string_view kDefaultScrambleKey = "VO";

constexpr bool isControl(char c)
{
    return std::uint8_t(c) < ' ';
}

constexpr bool isBlankOrControl(char c)
{
    return std::uint8_t(c) <= ' ';
}

// Maps the characters of tags to themselves in upper case, and all others to 0.
constexpr auto kTagCharacters = []
{
    std::array<char, 256> map{};
    for (int c = 0; c < 128; ++c)
        if (const char upper = System::upperCase(char(c));
            (upper >= 'A' && upper <= 'Z') || (c >= '0' && c <= '9') || c == '_')
            map[c] = upper;
    return map;
}();

char tagCharacter(char c)
{
    return kTagCharacters[std::uint8_t(c)];
}

// Returns the tag at the text's start, or "" unless "=" or ":" follows it.
std::string_view tagOf(std::string_view line)
{
    std::size_t length = 0;
    while (length < line.size() && tagCharacter(line[length]))
        ++length;
    return length < line.size() && (line[length] == '=' || line[length] == ':') ? line.substr(0, length)
                                                                                : std::string_view();
}

// Returns where the line with the tag begins, or npos.
std::size_t findEntry(std::string_view body, std::string_view tag)
{
    const auto isSame = [](char a, char b) { return tagCharacter(a) && tagCharacter(a) == tagCharacter(b); };
    if (tag.empty())
        return body.npos;
    for (std::size_t at = 0; at + tag.size() < body.size(); ++at)
    {
        const char after = body[at + tag.size()];
        if ((after == '=' || after == ':') &&
            std::equal(tag.begin(), tag.end(), body.begin() + std::ptrdiff_t(at), isSame))
            return at;
        while (at < body.size() && !isBlankOrControl(body[at]))
            ++at;
    }
    return body.npos;
}

std::size_t findControl(std::string_view text, std::size_t from)
{
    while (from < text.size() && !isControl(text[from]))
        ++from;
    return from;
}

std::string_view textIn(std::span<const char> buffer)
{
    const void* const end = std::memchr(buffer.data(), '\0', buffer.size());
    return {buffer.data(), end ? std::size_t(static_cast<const char*>(end) - buffer.data()) : buffer.size()};
}

// Puts the line "TAG=value", or the bare value in place of the whole body if there is no tag.
int putValue(std::span<char> body, std::string_view tag, std::string_view value)
{
    if (tag.empty())
    {
        if (body.size() < value.size() + 2)
            return -1;
        body[0] = '\0';
        return value.empty() ? 0 : TagFieldPut(body, value);
    }
    std::string line;
    line.reserve(tag.size() + 1 + value.size());
    line.append(tag).append(1, '=').append(value);
    return TagFieldPut(body, line);
}

void appendHex(std::string& text, std::uint8_t byte)
{
    constexpr char kDigits[] = "0123456789abcdef";
    text += kDigits[byte >> 4];
    text += kDigits[byte & 15];
}

// Returns -1 for other characters.
int hexDigit(char c)
{
    if (c >= '0' && c <= '9')
        return c - '0';
    c = System::lowerCase(c);
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

// Returns the byte that the text's first two characters write in hexadecimal, or -1.
int hexByte(std::string_view text)
{
    if (text.size() < 2 || hexDigit(text[0]) < 0 || hexDigit(text[1]) < 0)
        return -1;
    return hexDigit(text[0]) << 4 | hexDigit(text[1]);
}

// Takes one character off the text's start; "%" and two hexadecimal digits are one.
char takeCharacter(std::string_view& text)
{
    const int escaped = text.front() == '%' ? hexByte(text.substr(1)) : -1;
    const char c = escaped >= 0 ? char(escaped) : text.front();
    text.remove_prefix(escaped >= 0 ? 3 : 1);
    return c;
}

bool isQuote(char c)
{
    return c == '"' || c == '\'';
}

std::string_view withoutQuotes(std::string_view text)
{
    if (text.empty() || !isQuote(text.front()))
        return text;
    const char quote = text.front();
    text.remove_prefix(1);
    return text.substr(0, text.find(quote));
}

std::uint32_t currentTime()
{
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::uint32_t(std::chrono::duration_cast<std::chrono::seconds>(now).count());
}

// Reads "year.month.day hour:minute:second", whose date may also be joined by "-".
std::optional<std::uint32_t> calendarTime(std::string_view text)
{
    constexpr std::array<std::string_view, 6> kSeparators = {".-", ".-", " ", ":", ":", ""};
    std::array<int, 6> parts{};
    const char *at = text.data(), *const end = at + text.size();
    for (std::size_t i = 0; i < parts.size(); ++i)
    {
        const auto [next, error] = std::from_chars(at, end, parts[i]);
        if (error != std::errc() || parts[i] < 0)
            return {};
        at = next;
        if (kSeparators[i].empty())
            break;
        if (at == end || kSeparators[i].find(*at++) == kSeparators[i].npos)
            return {};
    }
    const auto [year, month, day, hour, minute, second] = parts;
    const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(unsigned(month)),
                                           std::chrono::day(unsigned(day))};
    // The 61st and 62nd second are leap seconds.
    if (year < 1970 || year > 2099 || month > 12 || day > 31 || !date.ok() || hour > 23 || minute > 59 ||
        second > 61)
        return {};
    const auto days = std::chrono::sys_days(date).time_since_epoch().count();
    return std::uint32_t(((std::int64_t(days) * 24 + hour) * 60 + minute) * 60 + second);
}

} // namespace

TagValue TagFieldFind(std::string_view body, std::string_view tag)
{
    const std::size_t entry = findEntry(body, tag);
    if (entry == body.npos)
        return {};
    std::size_t at = entry + tag.size() + 1;
    if (at < body.size() && body[at] == ' ')
        ++at;
    return body.substr(at, findControl(body, at) - at);
}

int TagFieldPut(std::span<char> body, std::string_view line)
{
    line = line.substr(0, findControl(line, 0));
    if (line.empty() || isBlankOrControl(line.front()))
        return -1;

    const std::string_view text = textIn(body);
    std::size_t start = findEntry(text, tagOf(line));
    std::size_t end = text.size();
    bool needsSeparator = false; // before the line
    if (start == text.npos)
    {
        start = text.size();
        needsSeparator = !text.empty() && text.back() != '\n';
    }
    else
    {
        end = findControl(text, start);
        if (text.substr(start, end - start) == line)
            return 0;
        if (end < text.size() && text[end] == '\n')
            ++end;
    }

    const std::size_t added = std::size_t(needsSeparator) + line.size() + 1;
    if (text.size() - (end - start) + added + 1 > body.size())
        return -1;
    char* const at = body.data() + start;
    std::memmove(at + added, body.data() + end, text.size() - end);
    body[text.size() - (end - start) + added] = '\0';
    if (needsSeparator)
        *at = '\n';
    std::memcpy(at + needsSeparator, line.data(), line.size());
    at[added - 1] = '\n';
    return int(line.size());
}

int TagFieldPutInt(std::span<char> body, std::string_view tag, std::int32_t value)
{
    return putValue(body, tag, std::to_string(value));
}

int TagFieldPutFlags(std::span<char> body, std::string_view tag, std::uint32_t bits)
{
    std::string letters;
    for (std::size_t bit = 0; bit < kFlagLetters.size(); ++bit)
        if (bits >> bit & 1)
            letters += kFlagLetters[bit];
    return putValue(body, tag, letters);
}

int TagFieldPutAddr(std::span<char> body, std::string_view tag, std::uint32_t host)
{
    return putValue(body, tag, NetAddrText(host));
}

int TagFieldPutToken(std::span<char> body, std::string_view tag, std::uint32_t token)
{
    std::string characters;
    for (int shift = 24; shift >= 0; shift -= 8)
        if (const std::uint32_t c = token >> shift & 0xFF; c >= 0x21 && c <= 0x7F)
            characters += char(c);
    return putValue(body, tag, characters);
}

int TagFieldPutString(std::span<char> body, std::string_view tag, TagValue text)
{
    if (!text)
        return TagFieldDelete(body, tag);
    const bool quoted = text->find(' ') != text->npos;
    std::string encoded(quoted ? "\"" : "");
    encoded.reserve(text->size() + 2);
    for (const char c : *text)
        // An apostrophe at the start would be taken for a quotation mark.
        if (isControl(c) || std::uint8_t(c) >= 127 || c == '"' || c == '%' || c == ':' || c == '=' ||
            (c == '\'' && encoded.empty()))
        {
            encoded += '%';
            appendHex(encoded, std::uint8_t(c));
        }
        else
            encoded += c;
    if (quoted)
        encoded += '"';
    return putValue(body, tag, encoded);
}

int TagFieldPutBinary(std::span<char> body, std::string_view tag, std::span<const std::byte> bytes)
{
    std::string digits = "$";
    for (const std::byte byte : bytes)
        appendHex(digits, std::uint8_t(byte));
    return putValue(body, tag, digits);
}

int TagFieldPutScrambled(std::span<char> body, std::string_view tag, std::string_view key,
                         std::string_view text)
{
    if (key.empty())
        key = kDefaultScrambleKey;
    std::string digits = "$";
    std::uint8_t running = 0;
    for (std::size_t i = 0; i < text.size(); ++i)
    {
        running = std::uint8_t(std::rotl(std::uint8_t(running ^ text[i]), 3) ^ key[i % key.size()]);
        appendHex(digits, running);
    }
    return putValue(body, tag, digits);
}

int TagFieldPutDate(std::span<char> body, std::string_view tag, std::uint32_t secondsSince1970)
{
    const std::uint32_t time = secondsSince1970 ? secondsSince1970 : currentTime();
    constexpr std::uint32_t kSecondsADay = 24 * 60 * 60;
    const std::chrono::year_month_day date{std::chrono::sys_days(std::chrono::days(time / kSecondsADay))};
    const std::uint32_t second = time % kSecondsADay;
    char text[40];
    std::snprintf(text, sizeof text, "%d.%u.%u %u:%02u:%02u", int(date.year()), unsigned(date.month()),
                  unsigned(date.day()), second / 3600, second / 60 % 60, second % 60);
    return putValue(body, tag, text);
}

int TagFieldMerge(std::span<char> body, std::string_view lines)
{
    int count = 0;
    for (;;)
    {
        while (!lines.empty() && isBlankOrControl(lines.front()))
            lines.remove_prefix(1);
        if (lines.empty() || lines.front() == ':' || lines.front() == '=')
            return count;
        const std::size_t end = findControl(lines, 0);
        count += TagFieldPut(body, lines.substr(0, end)) >= 0;
        lines.remove_prefix(end);
    }
}

int TagFieldDelete(std::span<char> body, std::string_view tag)
{
    const std::string_view text = textIn(body);
    const std::size_t start = findEntry(text, tag);
    if (start == text.npos)
        return -1;
    std::size_t end = findControl(text, start);
    while (end < text.size() && isControl(text[end]))
        ++end;
    const std::size_t left = text.size() - end;
    std::memmove(body.data() + start, body.data() + end, left);
    body[start + left] = '\0';
    return 0;
}

std::int32_t TagFieldGetInt(TagValue value, std::int32_t defaultValue)
{
    if (!value)
        return defaultValue;
    if (value->starts_with('+'))
        value->remove_prefix(1);
    std::int32_t number = 0;
    const auto [end, error] = std::from_chars(value->data(), value->data() + value->size(), number);
    return error == std::errc::result_out_of_range ? defaultValue : number;
}

std::uint32_t TagFieldGetFlags(TagValue value, std::uint32_t defaultValue)
{
    if (!value)
        return defaultValue;
    std::uint32_t bits = 0;
    for (const char c : *value)
    {
        const std::size_t bit = kFlagLetters.find(c);
        if (bit == kFlagLetters.npos)
            break;
        bits |= 1u << bit;
    }
    return bits;
}

std::uint32_t TagFieldGetAddr(TagValue value, std::uint32_t defaultValue)
{
    if (!value)
        return defaultValue;
    const std::string_view dotted = value->substr(0, value->find_first_not_of("0123456789."));
    // 0.0.0.0 is an address, too: the one that isn't known.
    const std::uint32_t host = NetAddrFromText(dotted);
    return host || dotted == "0.0.0.0" ? host : defaultValue;
}

std::uint32_t TagFieldGetToken(TagValue value, std::uint32_t defaultValue)
{
    const auto isPart = [](char c) { return !isBlankOrControl(c) && c != 127; };
    if (!value || value->empty() || !isPart(value->front()))
        return defaultValue;
    std::uint32_t token = 0x20202020;
    for (std::size_t i = 0; i < std::min<std::size_t>(value->size(), 4) && isPart((*value)[i]); ++i)
        token = token << 8 | std::uint8_t((*value)[i]);
    return token;
}

std::string TagFieldGetString(TagValue value, std::size_t size, std::string_view defaultValue)
{
    std::string text;
    if (value)
        for (std::string_view rest = withoutQuotes(*value); !rest.empty() && text.size() < size;)
        {
            const char c = takeCharacter(rest);
            if (!c)
                break;
            text += c;
        }
    else
        text = defaultValue;
    if (size == 0 || text.size() < size)
        return text;
    std::size_t end = size - 1;
    while (end > 0 && (std::uint8_t(text[end]) & 0xC0) == 0x80) // inside a character
        --end;
    text.resize(end);
    return text;
}

std::string TagFieldGetLine(TagValue value, std::size_t size)
{
    std::string text = TagFieldGetString(value, size);
    std::erase_if(text, isControl);
    return text;
}

std::string TagFieldGetItem(TagValue value, std::size_t size, std::string_view defaultValue, int index,
                            char separator)
{
    if (!value)
        return TagFieldGetString({}, size, defaultValue);
    // Quotation marks may enclose the whole list or a single item.
    std::string_view list = *value;
    if (const std::string_view inside = withoutQuotes(list); inside.size() + 2 == list.size())
        list = inside;
    for (; index > 0; --index)
    {
        const std::size_t end = list.find(separator);
        if (end == list.npos)
            return TagFieldGetString({}, size, defaultValue);
        list.remove_prefix(end + 1);
    }
    return TagFieldGetString(list.substr(0, list.find(separator)), size);
}

int TagFieldGetBinary(TagValue value, std::span<std::byte> output)
{
    if (!value || !value->starts_with('$'))
        return -1;
    std::size_t count = 0;
    for (std::string_view rest = value->substr(1); output.empty() || count < output.size();
         rest.remove_prefix(2))
    {
        const int byte = hexByte(rest);
        if (byte < 0)
            break;
        if (!output.empty())
            output[count] = std::byte(byte);
        ++count;
    }
    return int(count);
}

std::string TagFieldGetScrambled(TagValue value, std::string_view key)
{
    if (key.empty())
        key = kDefaultScrambleKey;
    std::string text(std::size_t(std::max(TagFieldGetBinary(value, {}), 0)), '\0');
    TagFieldGetBinary(value, std::as_writable_bytes(std::span(text)));
    std::uint8_t running = 0;
    for (std::size_t i = 0; i < text.size(); ++i)
    {
        const std::uint8_t next = std::uint8_t(text[i]);
        text[i] = char(std::rotr(std::uint8_t(next ^ key[i % key.size()]), 3) ^ running);
        running = next;
    }
    return text;
}

std::uint32_t TagFieldGetDate(TagValue value, std::uint32_t defaultValue)
{
    if (value)
    {
        const bool hexadecimal = value->starts_with('$');
        const std::string_view digits = value->substr(hexadecimal);
        std::uint32_t seconds = 0;
        const char* const textEnd = digits.data() + digits.size();
        const auto [end, error] = std::from_chars(digits.data(), textEnd, seconds, hexadecimal ? 16 : 10);
        if (error == std::errc() && (hexadecimal || end == textEnd || *end == ' '))
            return seconds;
        if (const auto time = calendarTime(*value))
            return *time;
    }
    return defaultValue ? defaultValue : currentTime();
}

int TagFieldGetStruct(TagValue value, std::span<std::byte> record, std::string_view format)
{
    struct Item
    {
        char kind = 0;
        std::size_t count = 0; // 0 if the format gives none
    };
    std::string_view rest = value.value_or("");
    std::size_t at = 0;
    const auto skipComma = [&]
    {
        if (rest.starts_with(','))
            rest.remove_prefix(1);
    };
    const auto takeNumber = [&](std::size_t bytes)
    {
        const bool negative = rest.starts_with('-');
        rest.remove_prefix(negative);
        std::uint32_t number = 0;
        for (std::size_t i = 0; i < bytes * 2 && !rest.empty() && hexDigit(rest.front()) >= 0; ++i)
        {
            number = number << 4 | std::uint32_t(hexDigit(rest.front()));
            rest.remove_prefix(1);
        }
        skipComma();
        return negative ? 0 - number : number;
    };
    // Returns false when the record is full.
    const auto unpack = [&](Item item)
    {
        const std::size_t size = item.kind == 'b'   ? 1
                                 : item.kind == 'w' ? 2
                                 : item.kind == 'l' ? 4
                                                    : std::max<std::size_t>(item.count, 1);
        if (size > record.size() - at)
            return false;
        const std::span<std::byte> field = record.subspan(at, size);
        at += size;
        if (item.kind == 's')
        {
            std::fill(field.begin(), field.end(), std::byte());
            for (std::size_t i = 0;
                 i + 1 < size && !rest.empty() && (rest.front() >= '0' || rest.front() == '%'); ++i)
                field[i] = std::byte(takeCharacter(rest));
            skipComma();
        }
        else if (item.kind != 'a')
        {
            std::array<std::byte, 4> number;
            BYTES_writeLittle<std::uint32_t>(number.data(), takeNumber(size));
            std::copy_n(number.begin(), size, field.begin());
        }
        return true;
    };

    Item last;
    std::size_t count = 0;
    for (std::size_t i = 0; i < format.size(); ++i)
        if (const char c = format[i]; c == '#')
            i = std::min(format.find('=', i), format.size());
        else if (c >= '0' && c <= '9')
            count = std::min<std::size_t>(count * 10 + std::size_t(c - '0'), record.size() + 1);
        else if (c == '*' && last.kind)
            while (unpack(last))
                ;
        else if (std::string_view("abwls").find(c) != std::string_view::npos)
        {
            last = {c, std::exchange(count, 0)};
            if (!unpack(last))
                break;
        }
    return int(at);
}

int TagFieldCopy(std::span<char> output, std::string_view text)
{
    if (output.empty())
        return 0;
    const std::size_t length = std::min(text.size(), output.size() - 1);
    std::memcpy(output.data(), text.data(), length);
    output[length] = '\0';
    return int(length);
}
