// Parses settings: values, ini text and the words of the command line.

#include "system/settings.h"

#include "system/number.h"
#include "system/print.h"
#include "system/settings_copy.h"

// The carriage return counts as blank, so lines that end in "\r\n" read the same as those that end
// in "\n".
static std::string_view trim(std::string_view text)
{
    const auto isBlank = [](char c) { return c == ' ' || c == '\t' || c == '\r'; };
    while (!text.empty() && isBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

static std::map<std::string, VarFunction>& functions()
{
    // Built at the first call, so a function can be registered from another file's static
    // initializer, whatever order these run in.
    static std::map<std::string, VarFunction> all;
    return all;
}

void VAR_setfunction(std::string_view name, VarFunction function)
{
    // A second call with the same name in any case replaces the function. An empty function stays
    // in the map, but VAR_parsevalue() treats it as unknown.
    functions()[VAR_normalname(name)] = std::move(function);
}

// Returns nothing if the text is no number. "inf" and "nan" count as texts.
static std::optional<VarValue> parseNumber(std::string_view text)
{
    // Hexadecimal digits are read as 32 unsigned bits and then reinterpreted, so that 0xFFFFFFFF
    // gives -1 instead of being out of range.
    if (text.starts_with("0x") || text.starts_with("0X"))
    {
        const auto bits = NUMBER_read<std::uint32_t>(text.substr(2), 16);
        return bits ? std::optional(VarValue::ofInt(std::int32_t(*bits))) : std::nullopt;
    }
    if (text.starts_with('+'))
        text.remove_prefix(1);
    const std::size_t first = text.starts_with('-') ? 1 : 0;
    // A digit or a point must follow the optional minus. This keeps "inf" and "nan" from reaching
    // the float reader, and it refuses an empty text or a lone "-".
    if (first == text.size() || std::string_view("0123456789.").find(text[first]) == std::string_view::npos)
        return std::nullopt;
    // The integer must be tried first, because "12" would also pass as a float and the setting
    // would get the wrong type.
    if (const auto integer = NUMBER_read<std::int32_t>(text))
        return VarValue::ofInt(*integer);
    if (const auto floating = NUMBER_read<float>(text))
        return VarValue::ofFloat(*floating);
    return std::nullopt;
}

static std::vector<std::string> splitArguments(std::string_view text)
{
    std::vector<std::string> arguments;
    // NAME() passes no arguments, rather than a single empty one. Between commas, empty arguments
    // are kept: "1,,2" gives "1", "" and "2".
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
    // Tested before numbers and calls, so that "12" in quotes stays a text. The size check keeps a
    // single quote character from counting as both the opening and the closing one.
    if (text.size() >= 2 && text.starts_with('"') && text.ends_with('"'))
        return VarValue::ofString(text.substr(1, text.size() - 2));
    if (const auto number = parseNumber(text))
        return *number;
    if (const std::size_t open = text.find('('); open != std::string_view::npos && text.ends_with(')'))
    {
        const auto function = functions().find(VAR_normalname(trim(text.substr(0, open))));
        // The arguments lie between the first "(" and the final ")". For "NAME(1, 2)", open is 4
        // and the size 10, so the 4 characters "1, 2" are passed on.
        if (function != functions().end() && function->second)
            return function->second(splitArguments(text.substr(open + 1, text.size() - open - 2)));
    }
    return VarValue::ofString(text);
}

static void setText(std::string_view name, std::string_view value)
{
    // Tests the text as written: "key =" arrives empty and removes the value, while key = ""
    // arrives as two quote characters and sets an empty text.
    if (value.empty())
        VAR_unset(name);
    else
        VAR_set(name, VAR_parsevalue(value));
}

// Returns what comes before the names of the section's entries, or nothing if the line is invalid.
static std::optional<std::string> readSection(std::string_view line)
{
    line = trim(line.substr(0, line.find("//")));
    // The caller has checked that the line begins with "[". If nothing else is left, the length
    // wraps round, but the name comes out empty and the line counts as invalid.
    const std::string_view name = trim(line.substr(1, line.size() - 2));
    return line.ends_with(']') && !name.empty() ? std::optional(VAR_normalname(name) + "/") : std::nullopt;
}

// "//" within quotes doesn't begin a comment.
static bool readEntry(std::string_view line, VarLine& entry)
{
    const std::size_t equals = line.find('=');
    if (equals == std::string_view::npos)
        return false;
    const std::string_view key = trim(line.substr(0, equals)), right = trim(line.substr(equals + 1));
    // The value ends behind its closing quote, or else at the comment. If the closing quote is
    // missing, npos + 1 gives 0: the whole right side becomes the rest, which doesn't begin with
    // "//", and the line is refused.
    const std::size_t end =
        right.starts_with('"') ? right.find('"', 1) + 1 : std::min(right.find("//"), right.size());
    const std::string_view rest = trim(right.substr(end));
    entry.name = VAR_normalname(key);
    entry.value = trim(right.substr(0, end));
    entry.comment = trim(rest.substr(std::min<std::size_t>(2, rest.size())));
    // A "//" in the key means that the "=" stands inside a comment, as in "word // a = b". The
    // entry is filled in even when the result is false, so callers must check it first.
    return !key.empty() && key.find("//") == std::string_view::npos &&
           (rest.empty() || rest.starts_with("//"));
}

struct IniLines
{
    std::vector<VarLine> entries;
    std::vector<int> broken; // the numbers of the invalid lines
};

// The entries below an invalid section line are left out.
static IniLines readLines(std::string_view text)
{
    // Where char is signed, the bytes of UTF-8 characters beyond ASCII are negative. The test for
    // c >= 0 lets them pass.
    const auto isBinary = [](char c) { return c >= 0 && c < ' ' && c != '\t'; };
    IniLines lines;
    // Empty text means that no section has begun, so entries at the top get no prefix. Nothing at
    // all means that the last section line was invalid.
    std::optional<std::string> section = "";
    for (int number = 1; !text.empty(); ++number)
    {
        const std::size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = trim(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
        // Skipped lines still count in `number`, and a comment line may contain control
        // characters.
        if (line.empty() || line.starts_with("//"))
            continue;

        const bool isText = std::none_of(line.begin(), line.end(), isBinary);
        if (line.starts_with('['))
        {
            section = isText ? readSection(line) : std::nullopt;
            if (!section)
                lines.broken.push_back(number);
        }
        else if (VarLine entry{number, {}, {}, {}}; !isText || !readEntry(line, entry))
            lines.broken.push_back(number);
        else if (section)
        {
            entry.name.insert(0, *section);
            lines.entries.push_back(std::move(entry));
        }
    }
    return lines;
}

VarText VAR_readini(std::string_view text)
{
    IniLines lines = readLines(text);
    return {std::move(lines.entries), lines.broken.empty() ? 0 : lines.broken.front()};
}

int VAR_parseini(std::string_view text, std::string_view source, std::string_view prefix,
                 const std::function<bool(const VarLine&)>& accepts)
{
    // The whole text is read before the first value is set. That way a refused text leaves all
    // settings as they were.
    const IniLines lines = readLines(text);
    for (const int number : lines.broken)
    {
        PRINT_message("VAR_parseini - %.*s:%d is neither \"[section]\" nor \"key = value\": the %s\n",
                      int(source.size()), source.data(), number,
                      accepts ? "line is ignored" : "text is refused");
        if (!accepts)
            return -1;
    }
    const VarSource from(source);
    const std::string before = prefix.empty() ? "" : std::string(prefix) + "/";
    // `accepts` sees the name without the prefix. Entries are set in the order of the text, so the
    // last one wins if a key is repeated.
    for (const VarLine& line : lines.entries)
        if (!accepts || accepts(line))
            setText(before + line.name, line.value);
    // Counts the valid entries in the text, including those that removed a value or that `accepts`
    // turned down.
    return int(lines.entries.size());
}

static std::vector<std::string>& commandLine()
{
    static std::vector<std::string> words;
    return words;
}

void VAR_setcommandline(std::vector<std::string> words)
{
    // Stores the words without setting anything; the settings change when VAR_applycommandline()
    // runs.
    commandLine() = std::move(words);
}

const std::vector<std::string>& VAR_getcommandline()
{
    return commandLine();
}

VarLine VAR_readword(std::string_view word)
{
    // Drops all leading dashes, so "--KEY=2" equals "KEY=2". A word made of dashes alone ends up
    // with an empty name, which VAR_applycommandline() skips.
    word.remove_prefix(std::min(word.find_first_not_of('-'), word.size()));
    const std::size_t equals = word.find('=');
    // Without "=", substr() takes the whole word as the name, and the value refers to a literal
    // that outlives `word`.
    return {.name = VAR_normalname(trim(word.substr(0, equals))),
            .value = equals == std::string_view::npos ? "1" : trim(word.substr(equals + 1))};
}

void VAR_applycommandline()
{
    const VarSource from("command line");
    for (const std::string& word : commandLine())
        if (const VarLine line = VAR_readword(word); !line.name.empty())
            setText(line.name, line.value);
}
