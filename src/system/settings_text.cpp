// Settings as people write them: values, ini text and the words of the command line.

#include "system/settings.h"

#include "system/print.h"

#include <charconv>

static std::string_view trim(std::string_view text)
{
    const auto isBlank = [](char c) { return c == ' ' || c == '\t' || c == '\r'; };
    while (!text.empty() && isBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

static std::string upperCase(std::string_view text)
{
    std::string result(text);
    for (char& c : result)
        if (c >= 'a' && c <= 'z')
            c = char(c - 'a' + 'A');
    return result;
}

static std::map<std::string, VarFunction>& functions()
{
    static std::map<std::string, VarFunction> all;
    return all;
}

void VAR_setfunction(std::string_view name, VarFunction function)
{
    functions()[upperCase(name)] = std::move(function);
}

template<class Number>
static std::optional<Number> readNumber(std::string_view text, auto... options)
{
    Number number;
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number, options...);
    return stop == end && error == std::errc() ? std::optional(number) : std::nullopt;
}

// Nothing when the text is no number: "inf" and "nan" are words.
static std::optional<VarValue> parseNumber(std::string_view text)
{
    if (text.starts_with("0x") || text.starts_with("0X"))
    {
        const auto bits = readNumber<std::uint32_t>(text.substr(2), 16);
        return bits ? std::optional(VarValue::ofInt(std::int32_t(*bits))) : std::nullopt;
    }
    if (text.starts_with('+'))
        text.remove_prefix(1);
    const std::size_t first = text.starts_with('-') ? 1 : 0;
    if (first == text.size() || std::string_view("0123456789.").find(text[first]) == std::string_view::npos)
        return std::nullopt;
    if (const auto integer = readNumber<std::int32_t>(text))
        return VarValue::ofInt(*integer);
    if (const auto floating = readNumber<float>(text))
        return VarValue::ofFloat(*floating);
    return std::nullopt;
}

static std::vector<std::string> splitArguments(std::string_view text)
{
    std::vector<std::string> arguments;
    if (trim(text).empty())
        return arguments;
    for (std::size_t comma = 0; comma != std::string_view::npos; text.remove_prefix(comma + 1))
    {
        comma = text.find(',');
        arguments.emplace_back(trim(text.substr(0, comma)));
        if (comma == std::string_view::npos)
            break;
    }
    return arguments;
}

VarValue VAR_parsevalue(std::string_view text)
{
    text = trim(text);
    if (text.size() >= 2 && text.starts_with('"') && text.ends_with('"'))
        return VarValue::ofString(text.substr(1, text.size() - 2));
    if (const auto number = parseNumber(text))
        return *number;
    if (const std::size_t open = text.find('('); open != std::string_view::npos && text.ends_with(')'))
    {
        const auto function = functions().find(upperCase(trim(text.substr(0, open))));
        if (function != functions().end() && function->second)
            return function->second(splitArguments(text.substr(open + 1, text.size() - open - 2)));
    }
    return VarValue::ofString(text);
}

static void setText(std::string_view name, std::string_view value)
{
    if (value.empty())
        VAR_unset(name);
    else
        VAR_set(name, VAR_parsevalue(value));
}

// Parts a line into what counts and its comment. A quoted value may hold "//".
static bool cutComment(std::string_view& line, std::string_view& comment)
{
    std::size_t from = 0;
    if (const std::size_t equals = line.find('='); equals != std::string_view::npos)
        if (const std::size_t value = line.find_first_not_of(" \t", equals + 1);
            value != std::string_view::npos && line[value] == '"' && line.find("//") > value)
        {
            from = line.find('"', value + 1);
            if (from == std::string_view::npos)
                return false;
            ++from;
            const std::string_view rest = trim(line.substr(from));
            if (!rest.empty() && !rest.starts_with("//"))
                return false;
        }
    if (const std::size_t slashes = line.find("//", from); slashes != std::string_view::npos)
    {
        comment = trim(line.substr(slashes + 2));
        line = line.substr(0, slashes);
    }
    line = trim(line);
    return true;
}

std::optional<std::vector<VarLine>> VAR_readini(std::string_view text, std::string_view source)
{
    std::vector<VarLine> lines;
    std::string section;
    for (int number = 1; !text.empty(); ++number)
    {
        const std::size_t end = std::min(text.find('\n'), text.size());
        std::string_view line = text.substr(0, end), comment;
        text.remove_prefix(std::min(end + 1, text.size()));

        const auto isBinary = [](char c) { return c >= 0 && c < ' ' && c != '\t' && c != '\r'; };
        bool good = std::none_of(line.begin(), line.end(), isBinary) && cutComment(line, comment);
        if (good && line.empty())
            continue;
        if (good && line.starts_with('['))
        {
            const std::string_view name = trim(line.substr(1, line.size() - 2));
            if (line.ends_with(']') && !name.empty())
            {
                section = upperCase(name) + "/";
                continue;
            }
            good = false;
        }
        const std::size_t equals = line.find('=');
        const std::string_view key = trim(line.substr(0, equals));
        if (!good || equals == std::string_view::npos || key.empty())
        {
            PRINT_message(
                "VAR_readini - %.*s:%d is neither \"[section]\" nor \"key = value\": nothing is taken\n",
                int(source.size()), source.data(), number);
            return std::nullopt;
        }
        lines.push_back({number, section + upperCase(key), trim(line.substr(equals + 1)), comment});
    }
    return lines;
}

int VAR_parseini(std::string_view text, std::string_view source, std::string_view prefix)
{
    const auto lines = VAR_readini(text, source);
    if (!lines)
        return -1;
    const VarSource from(source);
    const std::string before = prefix.empty() ? "" : std::string(prefix) + "/";
    for (const VarLine& line : *lines)
        setText(before + line.name, line.value);
    return int(lines->size());
}

static std::vector<std::string>& commandLine()
{
    static std::vector<std::string> words;
    return words;
}

void VAR_setcommandline(std::vector<std::string> words)
{
    commandLine() = std::move(words);
}

void VAR_applycommandline()
{
    const VarSource from("command line");
    for (std::string_view word : commandLine())
    {
        word.remove_prefix(std::min(word.find_first_not_of('-'), word.size()));
        const std::size_t equals = word.find('=');
        const std::string_view name = trim(word.substr(0, equals));
        if (name.empty())
            continue;
        if (equals == std::string_view::npos)
            VAR_setint(name, 1);
        else
            setText(name, trim(word.substr(equals + 1)));
    }
}
