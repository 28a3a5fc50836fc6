// The words, numbers, texts and signs of a movie's source, one after the other.
#pragma once

#include "forge/movie/syntax.h"

namespace Forge::Movie
{

struct Token
{
    enum class Kind
    {
        end,
        word,
        sign,
        constant // a number or a text
    };

    Kind kind;
    Where where;
    std::string text; // as it is written
    Constant value;
};

class Tokens
{
public:
    Tokens(const std::string& file, std::string_view source);

    const Token& peek(std::size_t ahead = 0) const
    {
        return m_tokens[std::min(m_next + ahead, m_tokens.size() - 1)];
    }
    bool atEnd() const { return peek().kind == Token::Kind::end; }
    bool sees(std::string_view text) const { return peek().text == text; }
    const Token& next();
    bool take(std::string_view text);
    void expect(std::string_view text);
    std::string word(std::string_view what);
    [[noreturn]] void expected(std::string_view what) const;

    // Things with commas between them, up to and with the closing sign.
    void list(std::string_view closing, auto readOne)
    {
        while (!take(closing))
        {
            readOne();
            if (!sees(closing) && !take(","))
                expected("\",\" or \"" + std::string(closing) + "\"");
        }
    }

private:
    std::vector<Token> m_tokens;
    std::size_t m_next = 0;
};

} // namespace Forge::Movie
