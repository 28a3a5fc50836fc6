// What stands in an item's parentheses, worked out, with its style under it. Whoever reads an item takes the
// attributes that it knows; one that is left over is an error that lists those.
#pragma once

#include "forge/movie/constants.h"

namespace Forge::Movie
{

struct Setting
{
    Constant value;
    Where where;
};
using Style = std::map<std::string, Setting>;
using Styles = std::map<std::string, Style>;

class Attributes
{
public:
    Attributes(const Item& item, const Constants& constants, const Styles& styles);

    std::optional<Setting> take(const std::string& name);
    // If `otherwise` is empty, the attribute is required.
    float number(const std::string& name, std::optional<float> otherwise);
    std::int32_t whole(const std::string& name, std::int32_t otherwise, std::int32_t least,
                       std::int32_t most);
    std::uint32_t colour(const std::string& name, std::uint32_t otherwise); // 0xRRGGBB
    std::string text(const std::string& name, std::string otherwise = {});
    bool truth(const std::string& name, bool otherwise);
    // The index of one of these texts; 0 when it is not given.
    int oneOf(const std::string& name, std::initializer_list<std::string_view> choices);
    std::string name(); // the item's own, or what `name:` works out to

    const Style& all() const { return m_given; }
    void finish() const;

private:
    const Item& m_item;
    Style m_given;
    std::string m_asked;
};

} // namespace Forge::Movie
