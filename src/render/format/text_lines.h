// The line reader for the scene's small text files, such as irradiance and effect parameters.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class TextLines
{
public:
    // The text ends with its size, or earlier at a byte of 0 or 0xFF.
    explicit TextLines(std::string_view text)
        : m_rest(text.substr(0, text.find_first_of(std::string_view("\0\xFF", 2))))
    {
    }

    // Returns the next line without its line feed, or nothing if no line feed follows.
    std::optional<std::string> next()
    {
        const std::size_t end = m_rest.find('\n');
        if (end == m_rest.npos)
            return std::nullopt;
        std::string line(m_rest.substr(0, end));
        m_rest.remove_prefix(end + 1);
        return line;
    }

private:
    std::string_view m_rest;
};
