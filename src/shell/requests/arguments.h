// The arguments of a request from a menu, which is one line of the form "command?name=value&name=value".
// Names are compared in any case, and the first of two equal names counts. Nothing is decoded.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct FeArgs
{
    struct Pair
    {
        std::size_t name, value; // offsets into the buffer
    };

    std::string command; // the text before the first "?"
    std::string buffer;  // the request, cut into null-terminated names and values
    std::vector<Pair> pairs;
};

// Items without "=" are dropped. A second "=", and an "&" that ends the request, belong to the value.
FeArgs FEARGS_parse(std::string_view request);

const char* FEARGS_getString(const FeArgs& arguments, std::string_view name); // null if it is missing
inline std::string_view FEARGS_getText(const FeArgs& arguments, std::string_view name) // "" if it is missing
{
    const char* const text = FEARGS_getString(arguments, name);
    return text ? text : "";
}
bool FEARGS_has(const FeArgs& arguments, std::string_view name);
// These read the value's leading digits; without any, the result is 0.
std::int32_t FEARGS_getIntOr(const FeArgs& arguments, std::string_view name, std::int32_t ifMissing);
std::int32_t FEARGS_getInt(const FeArgs& arguments, std::string_view name);
