/*
 * Gathers an item's attributes, with those of its style beneath, into one map from which the typed
 * readers take them out by name. Each reader goes through take, which also notes the name, so
 * finish can tell what is left over and list what was asked for. It must therefore be called after
 * the last reader. The item is held by reference and has to outlive this object.
 */
#include "forge/movie/attributes.h"

namespace Forge::Movie
{

Attributes::Attributes(const Item& item, const Constants& constants, const Styles& styles) : m_item(item)
{
    Style styled;
    for (const Attribute& attribute : item.attributes)
        if (attribute.name == "style")
        {
            // The style's name is looked up as written, not evaluated. A second style replaces the
            // first one whole.
            const auto style = styles.find(attribute.value.text);
            if (style == styles.end())
                attribute.value.where.fail("there is no such style above");
            styled = style->second;
            // Errors in a style's settings then point to the item that uses it.
            for (auto& [name, setting] : styled)
                setting.where = attribute.value.where;
        }
        else if (!m_given
                      .emplace(attribute.name, Setting{evaluate(attribute.value, constants), attribute.where})
                      .second)
            attribute.where.fail(attribute.name + " stands there twice");
    // merge moves only names that are not there yet, so the item's own win wherever the style
    // stands: size 20 beside a style with size 12 stays 20.
    m_given.merge(styled);
}

std::optional<Setting> Attributes::take(const std::string& name)
{
    // Noted even if it is not given, so that the list in finish is complete.
    m_asked += (m_asked.empty() ? "" : ", ") + name;
    const auto taken = m_given.extract(name);
    return taken ? std::optional(taken.mapped()) : std::nullopt;
}

float Attributes::number(const std::string& name, std::optional<float> otherwise)
{
    const auto setting = take(name);
    if (!setting && !otherwise)
        m_item.where.fail("this " + m_item.keyword + " needs a " + name);
    if (setting && !numberOf(setting->value))
        setting->where.fail(name + " is a number");
    return setting ? float(*numberOf(setting->value)) : *otherwise;
}

std::int32_t Attributes::whole(const std::string& name, std::int32_t otherwise, std::int32_t least,
                               std::int32_t most)
{
    const auto setting = take(name);
    // Only a whole number in the constant counts, and nothing is rounded. The default is not held
    // to the range.
    const auto* value = setting ? std::get_if<std::int32_t>(&setting->value) : &otherwise;
    if (setting && (!value || *value < least || *value > most))
        setting->where.fail(name + " is a whole number from " + std::to_string(least) + " to " +
                            std::to_string(most));
    return *value;
}

std::uint32_t Attributes::colour(const std::string& name, std::uint32_t otherwise)
{
    return whole(name, otherwise, 0, 0xFFFFFF);
}

std::string Attributes::text(const std::string& name, std::string otherwise)
{
    const auto setting = take(name);
    if (setting && !std::holds_alternative<std::string>(setting->value))
        setting->where.fail(name + " is a text");
    return setting ? std::get<std::string>(setting->value) : otherwise;
}

bool Attributes::truth(const std::string& name, bool otherwise)
{
    const auto setting = take(name);
    if (setting && !std::holds_alternative<bool>(setting->value))
        setting->where.fail(name + " is true or false");
    return setting ? std::get<bool>(setting->value) : otherwise;
}

int Attributes::oneOf(const std::string& name, std::initializer_list<std::string_view> choices)
{
    const auto setting = take(name);
    std::string known;
    for (int index = 0; const std::string_view choice : choices)
    {
        // Without a setting the first round returns 0, so there must be at least one choice.
        if (!setting || setting->value == Constant(std::string(choice)))
            return index;
        known += (index++ ? ", \"" : "\"") + std::string(choice) + "\"";
    }
    setting->where.fail(name + " is one of " + known);
}

std::string Attributes::name()
{
    // A `name:` goes before the item's own name, and both are held to the same rule.
    const std::string name = text("name", m_item.name);
    if (name.find_first_of("./:$") != name.npos)
        m_item.where.fail("a name has none of . / : $");
    return name;
}

void Attributes::finish() const
{
    // Settings that came from the style count too. The map is sorted, so the first in the alphabet
    // is reported.
    for (const auto& [name, setting] : m_given)
        setting.where.fail(m_item.keyword + " has no " + name + "; it has " + m_asked);
}

} // namespace Forge::Movie
