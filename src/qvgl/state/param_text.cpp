/*
 * Splits a description into named statements with arguments in a single pass, and turns the
 * argument texts into numbers and enumerator values.
 */
#include "qvgl/state/param_text.h"

#include "qvgl/object/debug_print.h"

namespace QVGL
{

std::vector<ParamStatement> ParamText::Parse(std::string_view text)
{
    constexpr std::string_view kMarks = "=,;";
    std::vector<ParamStatement> statements;
    bool inside = false;
    // For an empty text, or one of marks alone, the search gives npos and the loop does not run.
    for (std::size_t at = text.find_first_not_of(kMarks); at <= text.size();)
    {
        const std::size_t end = std::min(text.find_first_of(kMarks, at), text.size());
        // The end of the text counts as a semicolon. "A=" therefore takes a last pass with `at`
        // equal to the size, which gives A its one empty argument.
        const char mark = end < text.size() ? text[end] : ';';
        std::string word(text.substr(at, end - at));
        if (mark == '=' && !inside)
            statements.push_back({std::move(word), {}});
        else if (mark != '=' && inside)
            statements.back().arguments.push_back(std::move(word));
        inside = mark == '=' || (inside && mark == ',');
        at = end + 1;
    }
    return statements;
}

std::optional<int> ParseInteger(const std::string& text)
{
    using Limits = std::numeric_limits<int>;
    char* end;
    // strtol saturates on overflow, and long may be wider than int, so clamping before the cast
    // keeps 99999999999 from wrapping.
    const long number = std::strtol(text.c_str(), &end, 10);
    if (end == text.c_str())
        return std::nullopt;
    return int(std::clamp<long>(number, Limits::min(), Limits::max()));
}

float ParseFloat(const std::string& text)
{
    return std::strtof(text.c_str(), nullptr);
}

std::uint32_t ParseEnumerator(std::span<const Enumerator> known, const std::string& text,
                              const char* complaint)
{
    constexpr std::string_view kScope = "QVGL::";
    // A name without the prefix is not looked up at all, and ends in the complaint.
    if (text.starts_with(kScope))
        for (const Enumerator& enumerator : known)
            if (enumerator.name == std::string_view(text).substr(kScope.size()))
                return std::uint32_t(enumerator.value);
    DebugPrintf(0, complaint, text.c_str());
    return 0;
}

} // namespace QVGL
