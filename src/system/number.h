// Converts texts to numbers.
#pragma once

#include <charconv>
#include <optional>
#include <string_view>

// Returns the number that the whole text stands for, such as "-12" or "0.5". Returns nothing if the text is
// no number or the number is too large. For integers, a base may follow.
template<class Number>
std::optional<Number> NUMBER_read(std::string_view text, auto... base)
{
    Number number;
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number, base...);
    return stop == end && error == std::errc() ? std::optional(number) : std::nullopt;
}
