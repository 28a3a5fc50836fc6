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

std::size_t FE_appendNameChar(std::string& name, char character)
{
    if (name.size() < 64)
        name += character;
    return name.size();
}
