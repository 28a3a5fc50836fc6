// The words of a text, line by line, for the generator's own formats. "//" begins a comment; a line that
// begins at the margin begins a new item.
//
// An item whose first line has choices in braces, "KICK_{LEFT:45,RIGHT:-45}", is read once for every
// combination of them. $1 stands for the choice in the first braces, or for what follows its colon.
#pragma once

#include "forge/forge.h"
#include "forge/text/words.h"
#include "system/number.h"

namespace Motion
{

class Lines
{
public:
    Lines(std::string_view text, std::string_view file) : m_text(text), m_file(file) {}

    // Goes to the next line with words in it; false at the text's end.
    bool next();

    bool indented() const { return m_indented; }
    bool more() const { return m_at < m_words.size(); }
    // The line's next word; fails at its end.
    std::string word()
    {
        if (!more())
            fail("something is missing at the end");
        return m_words[m_at++];
    }
    // Takes the word when it comes next.
    bool take(std::string_view word)
    {
        const bool found = more() && m_words[m_at] == word;
        m_at += found;
        return found;
    }
    bool nextIsNumber() const { return more() && asNumber(m_words[m_at]); }
    float number()
    {
        const std::string text = word();
        const std::optional<float> value = asNumber(text);
        if (!value)
            fail("\"" + text + "\" is no number");
        return *value;
    }
    [[noreturn]] void fail(const std::string& what) const
    {
        throw Forge::Error(m_file + ":" + std::to_string(m_number) + ": " + what);
    }
    int line() const { return m_number; }

private:
    // The item that is being repeated.
    struct Repeat
    {
        std::string_view text; // from its first line on
        int number = 0;        // of the line before that
        std::size_t pass = 0, passes = 1;
        std::vector<std::string> values; // of $1, $2 and so on in this pass
    };

    bool readLine();
    void chooseInBraces();
    void replaceVariables();

    static std::optional<float> asNumber(const std::string& text)
    {
        const auto value = NUMBER_read<float>(text);
        return value && std::isfinite(*value) ? value : std::nullopt;
    }

    std::string_view m_text;
    std::string m_file;
    std::vector<std::string> m_words;
    std::size_t m_at = 0;
    int m_number = 0;
    bool m_indented = false;
    Repeat m_repeat;
};

} // namespace Motion
