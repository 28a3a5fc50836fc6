// The hash of a name, one for every table of names: settings, hash tables, move groups, scene bindings. Files
// hold such hashes, so the function can never change. Two names may share a hash: compare the names as well
// wherever they are at hand.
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
