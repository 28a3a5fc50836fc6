// The methods of strings. Places and lengths count 16-bit characters; `split` and the change of case go by
// bytes.

#include "kiv/script/classes.h"
#include "kiv/value/convert.h"
#include "system/text.h"

namespace
{

using Place = std::int64_t;

WideString wide(KivValue& value)
{
    return System::VornString::toWide(KivValueToText(value)->text);
}

// From `first` up to, but not including, `end`. `first` must not lie beyond the text, or substr
// throws; the callers see to it.
KivValuePtr part(std::u16string_view text, Place first, Place end)
{
    return KivMakeString(System::VornString::fromWide(text.substr(first, end - first)));
}

// For arguments that may be missing. The result has 64 bits, so the sums and differences of places
// below do not overflow.
Place argumentOr(KivArguments a, int i, Place otherwise)
{
    return i < a.count ? KivToInteger(a[i]) : otherwise;
}

// A negative position counts from the end of the text.
Place fromEitherEnd(Place place, Place length)
{
    // With a length of 5, -2 gives 3 and -9 gives 0. A place beyond the end is returned as it is,
    // and the callers must deal with it.
    return place < 0 ? std::max<Place>(place + length, 0) : place;
}

KivValuePtr charAt(KivStringValue& self, KivArguments a)
{
    const WideString text = wide(self);
    const Place at = KivToInteger(a[0]);
    // A place outside the text gives null, not an empty string.
    return at >= 0 && at < std::ssize(text) ? part(text, at, at + 1) : nullptr;
}

KivValuePtr concat(KivStringValue& self, KivArguments a)
{
    KivString text = self.text;
    for (int i = 0; i < a.count; ++i)
        text += KivValueToString(a[i]);
    return new KivStringValue(std::move(text));
}

KivValuePtr indexOf(KivStringValue& self, KivArguments a)
{
    // If nothing is found, `npos` becomes -1 in the conversion to 32 bits. A second argument is
    // not looked at, so the search starts at the beginning.
    return a.count ? KivMakeInteger(std::int32_t(wide(self).find(wide(a[0])))) : nullptr;
}

// In either order; nothing between them is undefined.
template<bool countsFromEnd>
KivValuePtr between(KivStringValue& self, KivArguments a)
{
    const WideString text = wide(self);
    const Place length = std::ssize(text);
    const auto place = [&](int i)
    {
        // A missing argument stands for the end of the text: for "hello", substring(2) runs from 2
        // to 5, and with no arguments both places are 5 and the result is null.
        const Place given = argumentOr(a, i, length);
        return std::clamp<Place>(countsFromEnd ? fromEitherEnd(given, length) : given, 0, length);
    };
    const Place one = place(0), other = place(1);
    // substring(3, 1) of "hello" swaps the places and gives "el"; slice(-2) gives "lo".
    return one == other ? nullptr : part(text, std::min(one, other), std::max(one, other));
}

KivValuePtr substr(KivStringValue& self, KivArguments a)
{
    const WideString text = wide(self);
    const Place first = fromEitherEnd(KivToInteger(a[0]), std::ssize(text));
    // At most what is left behind `first`: "hello".substr(3, 9) gets 2 characters. A start beyond
    // the end, such as 7, makes this -2.
    const Place count = std::min(argumentOr(a, 1, std::ssize(text)), std::ssize(text) - first);
    // The test for a negative count also keeps a start beyond the end away from part(). A start
    // exactly at the end gives an empty string, not null.
    return a.count && count >= 0 ? part(text, first, first + count) : nullptr;
}

// Any byte of the separator parts, and there are no empty pieces.
KivValuePtr split(KivStringValue& self, KivArguments a)
{
    const KivPtr pieces = new KivArray;
    // Without a separator the whole text is the one piece.
    if (a.count == 0)
    {
        pieces->SetItem(0, &self);
        return pieces;
    }
    const std::string_view text = self.text;
    const KivString separator = KivValueToString(a[0]);
    const Place most = argumentOr(a, 1, INT32_MAX);
    // Each round first skips bytes of the separator, which is why "a,,b" gives two pieces. The
    // loop ends when nothing but such bytes is left, or when there are `most` pieces.
    for (std::size_t at = 0;
         pieces->length() < most && (at = text.find_first_not_of(separator, at)) != text.npos;)
    {
        // An empty separator skips nothing and makes every byte a piece.
        const std::size_t end = separator.empty() ? at + 1 : text.find_first_of(separator, at);
        // For the last piece `end` may be `npos`. The length is then too large, and substr cuts it
        // to the rest of the text; the next search from `npos` finds nothing and ends the loop.
        pieces->elements.emplace_back(KivMakeString(text.substr(at, end - at)));
        at = end;
    }
    return pieces;
}

template<char (*changed)(char)>
KivValuePtr inCase(KivStringValue& self, KivArguments)
{
    // Works on a copy, since the string itself may be in use elsewhere.
    KivString text = self.text;
    std::ranges::transform(text, text.begin(), changed);
    return new KivStringValue(std::move(text));
}

template<KivValuePtr (*method)(KivStringValue&, KivArguments)>
constexpr auto of = KivMethodOf<KivStringValue, method>;

constexpr KivMethod kMethods[] = {{"charAt", of<charAt>},
                                  {"concat", of<concat>},
                                  {"indexOf", of<indexOf>},
                                  {"slice", of<between<true>>},
                                  {"substring", of<between<false>>},
                                  {"substr", of<substr>},
                                  {"split", of<split>},
                                  {"toLowerCase", of<inCase<System::lowerCase>>},
                                  {"toUpperCase", of<inCase<System::upperCase>>},
                                  {"charCodeAt", KivDoNothing},
                                  {"fromCharCode", KivDoNothing},
                                  {"lastIndexOf", KivDoNothing}};

} // namespace

// The length is a value, given at once, and is counted after the conversion to 16-bit characters;
// it can be less than the number of bytes.
KivValuePtr KivStringMethod(KivStringValue& string, const KivName& name)
{
    if (name.isInAnyCase(kKivLength))
        return KivMakeInteger(std::int32_t(wide(string).size()));
    return KivNativeOf(KivFindRow(kMethods, name, KivCase::any));
}
