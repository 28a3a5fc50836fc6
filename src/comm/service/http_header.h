// The header of an HTTP request or answer: a first line, and then lines "Name: value", which end in "\r\n".
#pragma once

#include "system/text.h"

#include <algorithm>
#include <optional>
#include <string_view>

constexpr std::string_view kEndOfHttpHeader = "\r\n\r\n";

// Returns the value of the first line with that name, without the blanks around it. Case doesn't matter in
// names.
inline std::optional<std::string_view> findHttpLine(std::string_view header, std::string_view name)
{
    for (std::size_t end = header.find('\n'); end != header.npos; end = header.find('\n'))
    {
        header.remove_prefix(end + 1);
        if (header.size() <= name.size() || header[name.size()] != ':' ||
            !std::ranges::equal(header.substr(0, name.size()), name, {}, System::lowerCase,
                                System::lowerCase))
            continue;
        std::string_view value = header.substr(name.size() + 1);
        value = value.substr(0, value.find_first_of("\r\n"));
        value.remove_prefix(std::min(value.find_first_not_of(' '), value.size()));
        return value.substr(0, value.find_last_not_of(' ') + 1);
    }
    return {};
}
