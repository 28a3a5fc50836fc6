/*
 * Cuts a movie's source into tokens and hands them out one by one. The Tokens constructor runs a
 * Scanner over the entire source and keeps the result; after that, reading only moves the index
 * m_next. The scanner shortens m_rest from the front and moves m_where along with it, so each
 * token knows its place. Errors of both go through Where::fail, which throws.
 */
#include "forge/movie/tokens.h"

#include "forge/forge.h"
#include "system/number.h"
#include "system/text.h"

namespace Forge::Movie
{

void Where::fail(const std::string& what) const
{
    throw Error(*file + ":" + std::to_string(line) + ":" + std::to_string(column) + ": " + what);
}

namespace
{

// The longer ones first.
constexpr std::string_view kSigns[] = {
    "===", "!==", ">>>", "<<=", ">>=", "==", "!=", "<=", ">=", "&&", "||", "++", "--", "+=", "-=", "*=",
    "/=",  "%=",  "&=",  "|=",  "^=",  "<<", ">>", "=>", "+",  "-",  "*",  "/",  "%",  "&",  "|",  "^",
    "~",   "!",   "<",   ">",   "=",   "?",  ":",  ";",  ",",  ".",  "(",  ")",  "[",  "]",  "{",  "}"};

bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

// The cast matters: isalnum is undefined for a negative char, which a byte of a UTF-8 sequence may
// be. The 0 that at() gives behind the end is not of a word, so loops over words stop there.
bool isOfWord(char c)
{
    return std::isalnum(static_cast<unsigned char>(c)) || c == '_';
}

class Scanner
{
public:
    // All positions share one copy of the file's name. The source is only viewed and must outlive
    // the scanner.
    Scanner(const std::string& file, std::string_view source)
        : m_where{std::make_shared<const std::string>(file)}, m_rest(source)
    {
    }

    // Digits are tested before words, because isOfWord() accepts them too. A dot begins a number
    // only with a digit behind it: ".5" is one, ".x" is a sign and a word.
    Token next()
    {
        skipBlanks();
        Token token{Token::Kind::constant, m_where};
        const std::string_view start = m_rest;
        if (m_rest.empty())
            token.kind = Token::Kind::end;
        else if (isDigit(at(0)) || (at(0) == '.' && isDigit(at(1))))
            token.value = number();
        else if (at(0) == '"' || at(0) == '\'')
            token.value = text();
        else if (isOfWord(at(0)))
        {
            token.kind = Token::Kind::word;
            while (isOfWord(at(0)))
                advance();
        }
        else
        {
            token.kind = Token::Kind::sign;
            advance(sign().size());
        }
        // What was passed over, as written. A text keeps its quotes here, so "if" in quotes is not
        // taken for the keyword.
        token.text = start.substr(0, start.size() - m_rest.size());
        return token;
    }

private:
    char at(std::size_t i) const { return i < m_rest.size() ? m_rest[i] : 0; }

    // By characters, as an editor counts columns.
    std::string_view advance(std::size_t characters = 1)
    {
        // Returns the bytes passed, which may be more than the characters: "é" is one column but
        // two bytes.
        const std::string_view start = m_rest;
        while (characters-- > 0)
        {
            const char32_t c = System::utf8Decode(m_rest);
            if (c == 0)
                m_where.fail("this is no UTF-8");
            m_where.line += c == '\n';
            m_where.column = c == '\n' ? 1 : m_where.column + 1;
        }
        return start.substr(0, start.size() - m_rest.size());
    }

    void skipBlanks()
    {
        for (;;)
            if (std::isspace(static_cast<unsigned char>(at(0))))
                advance();
            else if (m_rest.starts_with("//"))
                while (!m_rest.empty() && at(0) != '\n')
                    advance();
            else if (m_rest.starts_with("/*"))
            {
                if (m_rest.find("*/", 2) == m_rest.npos)
                    m_where.fail("this comment has no end");
                for (advance(2); !m_rest.starts_with("*/");)
                    advance();
                advance(2);
            }
            else
                return;
    }

    std::string_view sign() const
    {
        // The first match wins. Were ">>" listed before ">>=", the latter would fall apart into
        // ">>" and "=".
        for (const std::string_view sign : kSigns)
            if (m_rest.starts_with(sign))
                return sign;
        m_where.fail("this sign means nothing here");
    }

    Constant number()
    {
        const Where where = m_where;
        const bool isHex = m_rest.starts_with("0x");
        std::string digits;
        // Takes all that clings to the number, so "12ab" fails as a whole. A sign belongs to it
        // only behind an exponent's e: "1e-3" is one number, but "0x1e-3" is a subtraction.
        while (isOfWord(at(0)) || at(0) == '.' ||
               (!isHex && digits.ends_with('e') && (at(0) == '-' || at(0) == '+')))
            digits += advance();
        // Hex digits fill all 32 bits: 0xFFFFFFFF becomes -1.
        if (const auto bits = isHex ? NUMBER_read<std::uint32_t>(digits.substr(2), 16) : std::nullopt)
            return std::int32_t(*bits);
        if (const auto whole = NUMBER_read<std::int32_t>(digits))
            return *whole;
        if (const auto number = NUMBER_read<float>(digits))
            return *number;
        where.fail(digits + " is no number");
    }

    std::string escaped()
    {
        const Where where = m_where;
        advance();
        // The two strings run in parallel: "t" is found at 2, where the other has the tab.
        if (const std::size_t plain = std::string_view("nrt\\\"'").find(at(0)); plain != m_rest.npos)
        {
            advance();
            return {"\n\r\t\\\"'"[plain]};
        }
        const auto code =
            at(0) == 'u' && at(4) ? NUMBER_read<std::uint16_t>(m_rest.substr(1, 4), 16) : std::nullopt;
        if (!code || *code == 0)
            where.fail("behind \\ stands n, r, t, a quote, \\, or u and four digits");
        advance(5);
        return System::VornString::fromWide(WideString(1, *code));
    }

    std::string text()
    {
        const Where where = m_where;
        const char quote = advance()[0];
        std::string text;
        // Only the quote that opened the text closes it, so the other kind may stand inside as it
        // is.
        while (at(0) != quote)
            if (m_rest.empty() || at(0) == '\n')
                where.fail("this text has no end");
            else if (at(0) == '\\')
                text += escaped();
            else
                text += advance();
        advance();
        return text;
    }

    Where m_where;
    std::string_view m_rest;
};

} // namespace

Tokens::Tokens(const std::string& file, std::string_view source)
{
    // The end is a token too, so the list is never empty and a parser that reads too far has
    // something to report.
    Scanner scanner(file, source);
    do
        m_tokens.push_back(scanner.next());
    while (m_tokens.back().kind != Token::Kind::end);
}

const Token& Tokens::next()
{
    const Token& token = peek();
    ++m_next;
    return token;
}

bool Tokens::take(std::string_view text)
{
    // The index moves only on a match.
    return sees(text) && ++m_next;
}

void Tokens::expect(std::string_view text)
{
    if (!take(text))
        expected("\"" + std::string(text) + "\"");
}

std::string Tokens::word(std::string_view what)
{
    // Keywords are words as well; the caller must turn them away where they do not fit.
    if (peek().kind != Token::Kind::word)
        expected(what);
    return next().text;
}

void Tokens::expected(std::string_view what) const
{
    // A text brings its own quotes, so it gets no second pair.
    const bool quoted = std::holds_alternative<std::string>(peek().value);
    peek().where.fail("expected " + std::string(what) + ", not " +
                      (atEnd()  ? "the end of the file"
                       : quoted ? peek().text
                                : "\"" + peek().text + "\""));
}

} // namespace Forge::Movie
