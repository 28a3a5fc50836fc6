#include "db/names.h"

System::VornString FE_playerDisplayName(const DB::Record& player)
{
    for (const char* column : {"shortname", "pseudonym"})
        if (const std::string_view name = player.Text(column); !name.empty())
            return std::string(name);

    const std::string_view first = player.Text("firstname");
    const std::string surname(player.Text("surname"));
    std::string_view rest = first;
    if (System::utf8Decode(rest) == 0)
        return surname;
    return std::string(first.substr(0, first.size() - rest.size())) + " " + surname;
}

bool FE_stringLess(std::string_view a, std::string_view b)
{
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                        [](char x, char y) { return std::int8_t(x) < std::int8_t(y); });
}

char FE_plainLetter(char32_t character)
{
    constexpr char32_t kFirst = 0xC0;
    // The replacements for the characters U+00C0 to U+017F.
    constexpr std::string_view kPlain = "AAAAAAACEEEEIIIIDNOOOOO*OUUUUYTsaaaaaaaceeeeiiiidnooooo/ouuuuyty"
                                        "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlL"
                                        "lLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";
    static_assert(kPlain.size() == 0x180 - kFirst);
    if (character >= kFirst && character - kFirst < kPlain.size())
        return kPlain[character - kFirst];
    return character < 0x80 ? char(character) : '~';
}

bool FE_lettersLess(std::string_view a, std::string_view b)
{
    const auto letters = [](std::string_view text)
    {
        std::string plain;
        while (const char32_t character = System::utf8Decode(text))
            plain += System::lowerCase(FE_plainLetter(character));
        return plain;
    };
    const std::string lettersOfA = letters(a), lettersOfB = letters(b);
    return lettersOfA != lettersOfB ? lettersOfA < lettersOfB : FE_stringLess(a, b);
}

std::size_t FE_appendNameChar(std::string& name, char character)
{
    if (name.size() < 64)
        name += character;
    return name.size();
}
