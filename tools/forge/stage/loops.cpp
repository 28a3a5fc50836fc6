/*
 * Splits a stage text into lines of words and writes its loops out, which gives a flat list. Plain
 * lines are copied; the body of a loop is repeated for each value with the variable replaced, and
 * the result is unrolled again, so that nested loops come out too. Copies keep the number of their
 * source line, so that errors can point to it.
 */
#include "forge/stage/loops.h"

#include "forge/forge.h"
#include "forge/text/words.h"
#include "system/number.h"

#include <ranges>

namespace Forge
{

namespace
{

// Replaces each word of the form FIRST..LAST by the numbers of that range. Each keeps the word's ":REST".
std::vector<std::string> listValues(std::span<const std::string> words)
{
    // "1..3:x" gives "1:x", "2:x" and "3:x". A word without two 16-bit numbers around the dots
    // stays whole, and a falling range such as "3..1" gives nothing.
    std::vector<std::string> values;
    for (const std::string_view whole : words)
    {
        const std::string_view word = whole.substr(0, whole.find(':')), rest = whole.substr(word.size());
        const std::size_t dots = word.find("..");
        const auto first = NUMBER_read<std::int16_t>(word.substr(0, dots));
        const auto last = dots == word.npos ? std::nullopt : NUMBER_read<std::int16_t>(word.substr(dots + 2));
        if (!first || !last)
            values.emplace_back(whole);
        else
            for (int value = *first; value <= *last; ++value)
                values.push_back(std::to_string(value).append(rest));
    }
    return values;
}

std::vector<StageLine> substitute(std::span<const StageLine> body, const std::string& variable,
                                  const std::string& value)
{
    // Names and values are paired at their colons: "a:b" with "1:x" puts 1 for {a}, then x for
    // {b}. If only one of them has a colon, both are taken whole.
    if (const std::size_t name = variable.find(':'), part = value.find(':');
        std::max(name, part) != value.npos)
        return substitute(substitute(body, variable.substr(0, name), value.substr(0, part)),
                          variable.substr(name + 1), value.substr(part + 1));
    // The search below steps over each inserted value, since a value that contains the pattern
    // would otherwise be replaced without end.
    const std::string pattern = "{" + variable + "}";
    std::vector<StageLine> lines(body.begin(), body.end());
    for (StageLine& line : lines)
        for (std::string& word : line.words)
            for (std::size_t at = 0; (at = word.find(pattern, at)) != word.npos; at += value.size())
                word.replace(at, pattern.size(), value);
    return lines;
}

// Returns the index of the `end` that closes the loop which the lines begin with.
std::size_t findLoopEnd(std::span<const StageLine> lines, std::string_view source)
{
    // Inner loops raise the depth, so only the `end` that matches the first line brings it back to
    // 0.
    int depth = 0;
    for (std::size_t i = 0; i < lines.size(); ++i)
    {
        depth += (lines[i].words[0] == "for") - (lines[i].words[0] == "end");
        if (depth == 0)
            return i;
    }
    failAtLine(source, lines[0], "this loop has no end");
}

void unroll(std::span<const StageLine> lines, std::string_view source, std::vector<StageLine>& result)
{
    for (; !lines.empty(); lines = lines.subspan(1))
    {
        const std::vector<std::string>& words = lines[0].words;
        if (words[0] != "for")
        {
            result.push_back(lines[0]);
            continue;
        }
        if (words.size() < 4 || words[2] != "in")
            failAtLine(source, lines[0], "expected: for NAME in VALUE ...");
        const std::size_t end = findLoopEnd(lines, source);
        // The value goes in before inner loops are read, so their ranges may depend on it: with a
        // = 2, "1..{a}" becomes "1..2".
        for (const std::string& value : listValues(std::span(words).subspan(3)))
            unroll(substitute(lines.subspan(1, end - 1), words[1], value), source, result);
        // The `end` is now in front, and the step of the for statement drops it.
        lines = lines.subspan(end);
    }
}

} // namespace

std::vector<StageLine> unrollLoops(std::string_view text, std::string_view source)
{
    std::vector<StageLine> lines, result;
    int number = 0;
    // Lines without words are counted but not kept, so the numbers stay right and words[0] exists
    // in every line that unroll() sees.
    for (const auto line : std::views::split(text, '\n'))
        if (StageLine read = {++number, splitWords({line.begin(), line.end()})}; !read.words.empty())
            lines.push_back(std::move(read));
    unroll(lines, source, result);
    return result;
}

void failAtLine(std::string_view source, const StageLine& line, std::string_view why)
{
    throw Error(std::string(source) + ":" + std::to_string(line.number) + ": " + std::string(why));
}

} // namespace Forge
