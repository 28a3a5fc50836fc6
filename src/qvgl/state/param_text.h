// Object files describe states and textures in texts such as
//
//     SetShading=QVGL::S_FLAT;PCEXTOBJ_SetAlphaBlend=QVGL::PCBF_ONE,QVGL::PCBF_ONE,QVGL::PCBO_ADD
//
// Blanks belong to the word that they stand in.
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
    std::vector<std::string> arguments; // one at least, which may be empty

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
// The number that the text begins with, after any blanks.
std::optional<int> ParseInteger(const std::string& text); // the nearest for one that is too large
float ParseFloat(const std::string& text);                // 0 for none

struct Enumerator
{
    std::string_view name; // without "QVGL::"
    int value;
};
// A text that is none of them is 0, and `complaint` is printed with it for its %s.
std::uint32_t ParseEnumerator(std::span<const Enumerator> known, const std::string& text,
                              const char* complaint);

} // namespace QVGL
