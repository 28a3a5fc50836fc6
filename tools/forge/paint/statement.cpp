/*
 * Turns the text of a source into a tree of statements and hands out the words of one statement at
 * a time. The reader splits each line into words, keeps blocks on a stack until their "end", and
 * reads a used file straight into the body of its "use". PaintArguments then walks along a
 * statement's words without copying them, so the statement must outlive it.
 */
#include "forge/paint/statement.h"

#include "system/number.h"

#include <filesystem>
#include <iomanip>
#include <sstream>

namespace Forge
{

static std::vector<std::string> splitQuotedWords(const std::string& line)
{
    std::vector<std::string> words;
    std::istringstream stream(line);
    // Blanks are skipped before the test for the end. Otherwise blanks at the end of a line would
    // lead to one more read, whose failure would pass for a missing quote.
    for (std::string word; stream >> std::ws && !stream.eof();)
    {
        const bool isQuoted = stream.peek() == '"';
        if (!(stream >> std::quoted(word)))
            throw Error("a closing quote is missing");
        // A comment starts only at the beginning of a word without quotes; a quoted text may begin
        // with two slashes.
        if (!isQuoted && word.starts_with("//"))
            break;
        words.push_back(word);
    }
    return words;
}

// These go on to their "end".
static constexpr std::string_view kBlocks[] = {"group", "repeat", "clip", "fade", "scene"};

static std::vector<PaintStatement> readFile(const Place& place, const std::string& source, int depth)
{
    constexpr int kDeepestUse = 8;
    // Stops files that use each other in a circle. The first source has depth 0, so chains of up
    // to eight uses are read.
    if (depth > kDeepestUse)
        throw Error(source + " uses itself");
    std::istringstream lines(place.readText(source));
    std::vector<PaintStatement> open(1); // the file, then the blocks that have not ended yet
    std::string text;
    for (int line = 1; std::getline(lines, text); ++line)
        try
        {
            const std::vector<std::string> words = splitQuotedWords(text);
            if (words.empty())
                continue;
            PaintStatement statement = {source, line, words[0], {words.begin() + 1, words.end()}};
            if (std::ranges::find(kBlocks, words[0]) != std::end(kBlocks))
            {
                open.push_back(std::move(statement));
                continue;
            }
            if (words[0] == "end")
            {
                if (open.size() == 1)
                    throw Error("there is no block to end");
                // The "end" itself is dropped: the finished block takes its place and goes into
                // the body of whatever encloses it.
                statement = std::move(open.back());
                open.pop_back();
            }
            else if (words[0] == "use" && words.size() > 1)
                statement.body =
                    readFile(place, std::filesystem::path(source).replace_filename(words[1]), depth + 1);
            open.back().body.push_back(std::move(statement));
        }
        catch (const Error& error)
        {
            // An error in a used file gets a place at every level, the outermost first, as in
            // "a.paint:3: b.paint:5: ...".
            throw Error(source + ":" + std::to_string(line) + ": " + error.what());
        }
    if (open.size() > 1)
        throw Error(source + ":" + std::to_string(open.back().line) + ": this block has no end");
    return std::move(open[0].body);
}

std::vector<PaintStatement> readPaintStatements(const Place& place, const std::string& source)
{
    return readFile(place, source, 0);
}

bool PaintArguments::numberFollows() const
{
    return !empty() && NUMBER_read<double>(m_words[0]);
}

const std::string& PaintArguments::word()
{
    if (empty())
        throw Error("the line ends too early");
    // `exchange` moves the span on and returns the old one, whose first word is the result. The
    // reference points into the statement, not into this object.
    return std::exchange(m_words, m_words.subspan(1))[0];
}

double PaintArguments::number()
{
    constexpr double kLargest = 1e6;
    const std::string& text = word();
    const std::optional<double> value = NUMBER_read<double>(text);
    // Written as a negation so that NaN, for which every comparison is false, is refused too.
    if (!value || !(std::abs(*value) <= kLargest))
        throw Error(text + ": a number is expected");
    return *value;
}

double PaintArguments::positiveNumber()
{
    const double value = number();
    if (value <= 0)
        throw Error("a number above 0 is expected");
    return value;
}

int PaintArguments::wholeNumber(int lowest, int highest)
{
    const std::string& text = word();
    const std::optional<int> value = NUMBER_read<int>(text);
    if (!value || *value < lowest || *value > highest)
        throw Error(text + ": a whole number from " + std::to_string(lowest) + " to " +
                    std::to_string(highest) + " is expected");
    return *value;
}

bool PaintArguments::keyword(std::string_view name)
{
    if (empty() || m_words[0] != name)
        return false;
    word();
    return true;
}

void PaintArguments::expectEnd() const
{
    if (!empty())
        throw Error(m_words[0] + " is not expected here");
}

} // namespace Forge
