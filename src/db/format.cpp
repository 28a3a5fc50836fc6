/*
 * Each call replaces one placeholder number throughout the text and moves on to the next. Integers
 * and characters are turned into strings first and take the same path.
 */
#include "db/format.h"

FeFormatString& FEFMT_fillString(FeFormatString& format, std::string_view value)
{
    // The number goes up even if the text lacks this placeholder, so the values after it still
    // meet their own.
    const std::string placeholder = "{" + std::to_string(format.next++) + "}";
    std::string& text = format.text;
    // Text that was inserted is not searched for placeholders.
    for (std::size_t at = text.find(placeholder); at != std::string::npos;
         at = text.find(placeholder, at + value.size()))
    {
        if (at > 0 && text[at - 1] == '\\')
            break;
        text.replace(at, placeholder.size(), value);
    }
    return format;
}

FeFormatString& FEFMT_fillInt(FeFormatString& format, std::int32_t value)
{
    return FEFMT_fillString(format, std::to_string(value));
}

FeFormatString& FEFMT_fillChar(FeFormatString& format, char value)
{
    return FEFMT_fillString(format, {&value, 1});
}
