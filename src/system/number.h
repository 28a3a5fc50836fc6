// Numbers as people and files write them.
#pragma once

#include <charconv>
#include <optional>
#include <string_view>

// The text as a whole: "-12", "0.5". Nothing when it is no number or too large. A base may follow.
template<class Number>
std::optional<Number> NUMBER_read(std::string_view text, auto... base)
{
    Number number;
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number, base...);
    return stop == end && error == std::errc() ? std::optional(number) : std::nullopt;
}
