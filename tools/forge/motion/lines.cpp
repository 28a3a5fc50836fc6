/*
 * Feeds a text to its reader line by line and replays items whose first line offers choices. The
 * text is only a view that shrinks from the front, so going back to an item's start means
 * restoring an earlier view and line number.
 */
#include "forge/motion/lines.h"

namespace Motion
{

bool Lines::readLine()
{
    m_words.clear();
    m_at = 0;
    while (m_words.empty() && !m_text.empty())
    {
        const std::size_t end = std::min(m_text.find('\n'), m_text.size());
        const std::string_view line = m_text.substr(0, end);
        m_text.remove_prefix(std::min(end + 1, m_text.size()));
        // Empty lines count too, so that errors name the right line.
        ++m_number;
        m_indented = line.starts_with(' ') || line.starts_with('\t');
        m_words = Forge::splitWords(line);
    }
    return !m_words.empty();
}

bool Lines::next()
{
    const std::string_view text = m_text;
    const int number = m_number;
    const bool found = readLine();
    // A margin line or the text's end closes the current item. If passes remain, the line just
    // read is dropped and the item starts again; it will be met once more after the last pass.
    if (!found || !m_indented)
    {
        if (++m_repeat.pass < m_repeat.passes)
        {
            m_text = m_repeat.text;
            m_number = m_repeat.number;
            readLine();
        }
        else
            m_repeat = {.text = text, .number = number, .values = {}};
        chooseInBraces();
    }
    replaceVariables();
    return !m_words.empty();
}

// The pass number is read as a number with one digit for each pair of braces.
void Lines::chooseInBraces()
{
    m_repeat.passes = 1;
    m_repeat.values.clear();
    for (std::string& word : m_words)
        for (std::size_t open; (open = word.find('{')) != word.npos;)
        {
            const std::size_t close = word.find('}', open);
            if (close == word.npos)
                fail("a brace is not closed; choices have no spaces between them");
            std::vector<std::string> choices(1);
            for (const char letter : word.substr(open + 1, close - open - 1))
                if (letter == ',')
                    choices.emplace_back();
                else
                    choices.back() += letter;
            // With {a,b} and {x,y,z} there are 6 passes, the first braces changing fastest: pass 3
            // takes 3 / 1 % 2 = 1, b, and 3 / 2 % 3 = 1, y.
            const std::string& choice = choices[m_repeat.pass / m_repeat.passes % choices.size()];
            const std::size_t colon = choice.find(':');
            m_repeat.passes *= choices.size();
            m_repeat.values.push_back(colon == choice.npos ? choice : choice.substr(colon + 1));
            word.replace(open, close + 1 - open, choice.substr(0, colon));
        }
}

void Lines::replaceVariables()
{
    for (std::string& word : m_words)
        for (std::size_t at = 0; (at = word.find('$', at)) != word.npos;)
        {
            // "$0" or a "$" at the word's end gives a negative difference, which becomes a huge
            // index and fails below.
            const std::size_t index = std::size_t(word[at + 1] - '1');
            if (index >= m_repeat.values.size())
                fail("\"" + word + "\" names no braces of the item's first line");
            word.replace(at, 2, m_repeat.values[index]);
            // Skips the inserted text, so a "$" in it is not replaced again.
            at += m_repeat.values[index].size();
        }
}

} // namespace Motion
