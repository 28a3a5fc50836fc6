// Checks what a movie's source names outside itself, as far as it is written out: texts ("$123"), handlers
// and other movies. Names that a script puts together are left to `lab menu --check`.
#pragma once

#include <functional>
#include <string>

namespace Forge::Movie
{

struct KnownNames
{
    std::function<bool(int id)> hasText;
    std::function<bool(const std::string& movie)> hasMovie;
};

// Throws a Forge::Error for the first name that leads nowhere.
void checkReferences(const std::string& file, std::string_view source, const KnownNames& known);

} // namespace Forge::Movie
