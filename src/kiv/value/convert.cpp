/*
 * Converts values between the script's types. Text becomes a number through numberAtStart, which
 * decides for both readers where a number may begin, before std::from_chars reads it. A value
 * becomes text in KivValueToString, which chooses by type; for an array it calls KivJoin, which
 * calls back for each item, and a static list of the arrays under way bounds that recursion.
 */
#include "kiv/value/convert.h"

#include "kiv/script/classes.h"
#include "kiv/value/objects.h"

#include <charconv>

// Empty unless digits follow: a player called "Nando" is no "nan".
static std::string_view numberAtStart(std::string_view text)
{
    // Blanks alone give npos, which min turns into the length, leaving an empty text.
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
    const std::size_t sign = text.starts_with('-') || text.starts_with('+');
    // sign is 0 or 1, the place where a digit or point must stand.
    if (text.find_first_of("0123456789.", sign) != sign)
        return {};
    // std::from_chars takes a minus but no plus, so just the plus is cut: "+12" becomes "12".
    return text.substr(text.starts_with('+'));
}

std::int32_t KivTextToInteger(std::string_view text)
{
    text = numberAtStart(text);
    std::int32_t number = 0;
    // Out of range, from_chars leaves number as it was, so the sign chooses the limit. "12.7"
    // stops at the point and gives 12.
    if (std::from_chars(text.begin(), text.end(), number).ec == std::errc::result_out_of_range)
        return text.starts_with('-') ? INT32_MIN : INT32_MAX;
    return number;
}

float KivTextToNumber(std::string_view text)
{
    text = numberAtStart(text);
    double number = 0;
    std::from_chars(text.begin(), text.end(), number);
    return float(number);
}

std::int32_t KivTruncate(float number)
{
    // Clamps as double, because a float cannot hold INT32_MAX and would round it up to a value
    // that overflows the cast. Clamping does not help with a NaN, hence the test.
    return std::isnan(number) ? 0 : std::int32_t(std::clamp<double>(number, INT32_MIN, INT32_MAX));
}

static KivString textOfNumber(auto number, auto... format)
{
    char text[64];
    return {text, std::to_chars(text, std::end(text), number, format...).ptr};
}

KivString KivJoin(const KivArray& array, std::string_view separator)
{
    // An array may hold itself.
    constexpr std::size_t kDeepest = 64;
    static std::vector<const KivArray*> joining;
    // An array met again inside itself adds an empty text: one that holds 1 and itself gives "1,".
    if (joining.size() == kDeepest || std::ranges::count(joining, &array))
        return {};
    joining.push_back(&array);
    KivString text;
    for (int i = 0; i < array.length(); ++i)
        text.append(i ? separator : "").append(KivValueToString(*array.GetItem(i)));
    joining.pop_back();
    return text;
}

KivString KivValueToString(KivValue& value)
{
    if (!value.defined)
        return {};
    if (KivDisplayObject* shown = value.as<KivDisplayObject>())
        return KivGetTargetPath(*shown, KivPathForm::slashes);
    switch (value.type)
    {
    case KivType::string:
        return static_cast<KivStringValue&>(value).text;
    case KivType::boolean:
        return KivToInteger(value) ? "true" : "false";
    case KivType::integer:
        return textOfNumber(KivToInteger(value));
    case KivType::number:
    {
        const float number = KivToNumber(value) + 0.0f; // no "-0"
        // Whole numbers show no decimals and other finite ones six: 3 gives "3", 0.5 gives
        // "0.500000".
        return textOfNumber(number, std::chars_format::fixed, number == std::trunc(number) ? 0 : 6);
    }
    case KivType::nativeFunction:
    {
        // Linked machines must see the same, so it is not an address.
        char text[32];
        std::snprintf(text, sizeof text, "[native function 0x%08x]",
                      static_cast<KivNativeFunction&>(value).method.name.hash);
        return text;
    }
    case KivType::scriptFunction:
        return "[function]";
    case KivType::sound:
        return "[sound]";
    case KivType::array:
        return KivJoin(static_cast<KivArray&>(value), ",");
    case KivType::prototype:
        return "[object (prototype)]";
    case KivType::date:
        return KivDateToString(static_cast<KivDate&>(value));
    default:
        return "[object]";
    }
}

KivStringPtr KivConcatValues(KivValue& a, KivValue& b)
{
    return new KivStringValue(KivValueToString(a) + KivValueToString(b));
}

KivStringPtr KivTakeHostText(char* text)
{
    KivStringPtr taken = KivMakeString(text ? text : "");
    if (text)
        KivHost.free(text);
    return taken;
}
