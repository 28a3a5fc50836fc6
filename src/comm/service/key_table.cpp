#include "comm/service/key_table.h"

namespace
{

// Takes the next character that counts off the name, in upper case; 0 at its end.
char takeLetter(std::string_view& name)
{
    while (!name.empty())
    {
        const char c = name.front();
        name.remove_prefix(1);
        if (c > ' ' && c < 127)
            return System::upperCase(c);
    }
    return '\0';
}

} // namespace

std::size_t KeyTableHash::operator()(std::string_view name) const
{
    std::size_t hash = 0;
    while (const char c = takeLetter(name))
        hash = hash * 131 + std::size_t(c);
    return hash;
}

bool KeyTableEqual::operator()(std::string_view a, std::string_view b) const
{
    for (;;)
    {
        const char c = takeLetter(a);
        if (c != takeLetter(b))
            return false;
        if (!c)
            return true;
    }
}
