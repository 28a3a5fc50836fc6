/*
 * Builds the name from left to right, putting the next value in place of each integer field. Any
 * other field, or a number of values that does not match, gives nothing.
 */
#include "render/format/file_name_format.h"

// Returns the length of the integer field that the text begins with, or 0 if it is none.
static std::size_t measureNameField(std::string_view text)
{
    // Starts behind the '%', which the caller has found. The zero and the width may be absent:
    // "%02d" gives 4, "%d" gives 2.
    std::size_t length = 1;
    const auto accept = [&](std::string_view characters)
    { return length < text.size() && characters.find(text[length]) != characters.npos && ++length; };
    accept("0");
    accept("123456789");
    return accept("diuxX") ? length : 0;
}

std::optional<std::string> SGSM_formatFileName(std::string_view format, std::span<const std::int32_t> values)
{
    if (values.empty())
        return std::string(format);
    std::string name;
    while (!format.empty())
    {
        std::size_t length = format.starts_with("%%") ? 2 : 1;
        if (format[0] != '%' || length == 2)
            name += format[0];
        else
        {
            length = measureNameField(format);
            if (!length || values.empty())
                return std::nullopt;
            // The width is at most 9 and a 32-bit value takes at most 11 characters, as in
            // "-2147483648".
            char number[16];
            std::snprintf(number, sizeof number, std::string(format.substr(0, length)).c_str(), values[0]);
            name += number;
            values = values.subspan(1);
        }
        format.remove_prefix(length);
    }
    return values.empty() ? std::optional(name) : std::nullopt;
}
