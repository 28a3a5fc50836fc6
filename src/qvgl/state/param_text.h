// Object files describe states and textures in texts such as
//
//     SetShading=QVGL::S_FLAT;PCEXTOBJ_SetAlphaBlend=QVGL::PCBF_ONE,QVGL::PCBF_ONE,QVGL::PCBO_ADD
//
// This parser splits such a text into statements. Blanks are not trimmed.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace QVGL
{

struct ParamStatement
{
    std::string name;
    std::vector<std::string> arguments; // at least one, which may be empty

    bool Is(std::string_view wanted, std::size_t count) const
    {
        return name == wanted && arguments.size() == count;
    }
};

namespace ParamText
{
std::vector<ParamStatement> Parse(std::string_view text);
}

inline bool ParseBool(std::string_view text)
{
    return text == "true";
}
// These return the number that the text begins with, after any blanks.
std::optional<int> ParseInteger(const std::string& text); // clamped to the range of int
float ParseFloat(const std::string& text);                // 0 if there is no number

struct Enumerator
{
    std::string_view name; // without "QVGL::"
    int value;
};
// Returns the value of the named enumerator. For an unknown name it returns 0 and prints `complaint`, with
// the name in place of its %s.
std::uint32_t ParseEnumerator(std::span<const Enumerator> known, const std::string& text,
                              const char* complaint);

} // namespace QVGL
