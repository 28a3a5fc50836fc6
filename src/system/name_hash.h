// The hash of a name, for everything in files or code that is numbered by such a hash: hash tables, move
// groups, scene bindings. Different names can have the same hash ("COLR" and "COM1" do), so a table must
// compare the names as well.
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
