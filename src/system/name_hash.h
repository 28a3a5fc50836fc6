// The hash of a name, one for every table that files or other code number by it: hash tables, move groups,
// scene bindings. Two names may share a hash, as "COLR" and "COM1" do, so a table compares the names as well.
#pragma once

#include <cstdint>
#include <string_view>

constexpr std::uint32_t NAME_hash(std::string_view name)
{
    std::uint32_t hash = 5381;
    for (const char c : name)
        hash = hash * 33 + static_cast<std::uint8_t>(c);
    return hash * 33; // the terminating 0 counts as a byte
}
