// Which names accounts, personas and rooms may have: every list of the client has room for them. Case doesn't
// part one from another.
#pragma once

#include "system/text.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace Server
{

constexpr std::size_t kShortestName = 3, kLongestName = 16;

constexpr bool isValidName(std::string_view name)
{
    return name.size() >= kShortestName && name.size() <= kLongestName &&
           std::ranges::all_of(name,
                               [](char c)
                               {
                                   return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
                                          (c >= '0' && c <= '9') || c == '-' || c == '_';
                               });
}

constexpr bool isSameName(std::string_view a, std::string_view b)
{
    return std::ranges::equal(a, b, {}, System::lowerCase, System::lowerCase);
}

inline std::string inLowerCase(std::string_view name)
{
    std::string result(name);
    std::ranges::transform(result, result.begin(), System::lowerCase);
    return result;
}

} // namespace Server
