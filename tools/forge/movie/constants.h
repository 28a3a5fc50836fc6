// Values that are known when a movie is made: those of `const` and `repeat`, and sums of them.
#pragma once

#include "forge/movie/syntax.h"

#include <map>
#include <optional>

namespace Forge::Movie
{

using Constants = std::map<std::string, Constant, std::less<>>;

Constant evaluate(const Node& expression, const Constants& constants); // fails for anything else
std::optional<double> numberOf(const Constant& value);

} // namespace Forge::Movie
