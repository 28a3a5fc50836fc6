// Keys that nobody can guess.
#pragma once

#include <cstddef>
#include <string>

namespace Server
{

// Of letters and digits, without those that people mistake for others.
std::string randomText(std::size_t length);

} // namespace Server
