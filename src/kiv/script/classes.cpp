/*
 * Finds the built-in members of a value by its type, and makes the objects that `new` starts from.
 * The small classes are constant tables of names and functions: a lookup finds the row, and
 * KivNativeOf turns it into the function value that scripts get. Such a function receives its
 * object and the arguments, and returns null when it has nothing to give. The global object gets
 * only constructors that do nothing; what an instance is made of is chosen by class name from the
 * same table.
 */
#include "kiv/script/classes.h"

#include "kiv/display/properties.h"
#include "kiv/host/random.h"
#include "kiv/host/runtime.h"
#include "kiv/image/relocate.h"
#include "kiv/value/convert.h"
#include "system/angle.h"

namespace
{

// ---- Math

template<int count, float (*function)(float, float)>
KivValuePtr withExactly(KivValue&, KivArguments a)
{
    // Another number of arguments gives null. With a count of 1 the second argument is still read
    // and converted, but the functions of that kind ignore it.
    return a.count == count ? KivMakeNumber(function(KivToNumber(a[0]), KivToNumber(a[1]))) : nullptr;
}

template<float (*function)(float)>
KivValuePtr ofRadians(KivValue&, KivArguments a)
{
    // MATH_sin and MATH_cos count angles in turns, scripts in radians; atan2 in the table below
    // converts the other way.
    return KivMakeNumber(function(KivToNumber(a[0]) * kTurnsPerRadian));
}

KivValuePtr rounded(KivValue&, KivArguments a)
{
    // Halves go away from zero: 2.5 gives 3 and -2.5 gives -3.
    return a.count ? KivMakeInteger(KivTruncate(std::round(KivToNumber(a[0])))) : nullptr;
}

KivValuePtr randomFraction(KivValue&, KivArguments)
{
    // The highest numbers would be rounded up to 1.
    return KivMakeNumber(std::min(float(KivRandom()) * 0x1p-32f, 1 - 0x1p-24f));
}

// With a NaN the comparison in min and max is false, so both return their second argument:
// min(NaN, 1) is 1, but min(1, NaN) is NaN.
constexpr KivMethod kMath[] = {
    {"sin", ofRadians<MATH_sin>},
    {"cos", ofRadians<MATH_cos>},
    {"atan2", withExactly<2, [](float y, float x) { return MATH_atan2(y, x) * kRadiansPerTurn; }>},
    {"min", withExactly<2, [](float a, float b) { return a < b ? a : b; }>},
    {"max", withExactly<2, [](float a, float b) { return b < a ? a : b; }>},
    {"floor", withExactly<1, [](float a, float) { return std::floor(a); }>},
    {"ceil", withExactly<1, [](float a, float) { return std::ceil(a); }>},
    {"round", rounded},
    {"random", randomFraction}};

// ---- Key: of the input that started the script

KivInputWord input()
{
    return {kiv().script.event};
}

KivValuePtr keyCode(KivValue&, KivArguments)
{
    // The keys that are no characters, as a keyboard numbers them.
    constexpr int kSpecial[] = {-1, 0x25, 0x27, 0x24, 0x23, 0x2D, 0x2E, -1,   0x08, -1,
                                -1, -1,   -1,   0x0D, 0x26, 0x28, 0x21, 0x22, 0x09, 0x1B};
    // The key is unsigned, so one comparison guards the table. Key 13 gives 0x0D from it, 'a' (97)
    // gives 'A' (65), and 200 stays 200.
    const std::uint32_t key = input().key();
    return KivMakeInteger(key < std::size(kSpecial) ? kSpecial[key]
                          : key < 127               ? System::upperCase(char(key))
                                                    : int(key));
}

constexpr KivMethod kKey[] = {
    {"getAscii", [](KivValue&, KivArguments) { return KivMakeInteger(input().key()); }},
    {"getCode", keyCode},
    {"getController", [](KivValue&, KivArguments) { return KivMakeInteger(input().source() - 1); }}};

// ---- Sound and Color

KivValuePtr attachSound(KivSound& sound, KivArguments a)
{
    const KivMovie* movie = sound.movie ? sound.movie->movie : nullptr;
    // A name that is not exported, or is no sound, leaves the sound attached before in place.
    const KivCharacter* found = movie ? KivFindExport(*movie, KivValueToString(a[0])) : nullptr;
    if (const auto* record = found ? found->as<KivSoundRecord>() : nullptr)
        sound.attached = record->handle;
    return nullptr;
}

KivValuePtr startSound(KivSound& sound, KivArguments)
{
    if (sound.attached)
        KivHost.playSound(*sound.attached);
    return nullptr;
}

constexpr KivMethod kSound[] = {{"attachSound", KivMethodOf<KivSound, attachSound>},
                                {"start", KivMethodOf<KivSound, startSound>},
                                {"stop", KivDoNothing}};

KivValuePtr setRgb(KivColour& colour, KivArguments a)
{
    // The lowest byte is blue, so the channels go in that order while the number shifts down:
    // 0x112233 sets blue to 0x33, green to 0x22 and red to 0x11.
    std::int32_t bytes = KivToInteger(a[0]);
    if (colour.target)
        for (const auto channel : {&KivPropertyCache::blue, &KivPropertyCache::green, &KivPropertyCache::red})
            KivSetCachedProperty(*colour.target, channel, float(std::exchange(bytes, bytes >> 8) & 0xFF));
    return nullptr;
}

constexpr KivMethod kColour[] = {{"setRGB", KivMethodOf<KivColour, setRgb>}};

// ---- new

KivValuePtr makeArray(KivValue&, KivArguments a)
{
    // Each argument becomes an element, even a single number: `new Array(5)` has one element, 5.
    const KivPtr array = new KivArray;
    for (int i = 0; i < a.count; ++i)
        array->SetItem(i, &a[i]);
    return array;
}

KivValuePtr makeSound(KivValue& clip, KivArguments)
{
    const KivPtr sound = new KivSound;
    if (const KivDisplayObject* shown = clip.as<KivDisplayObject>(); shown && shown->instance)
        sound->movie = KivLoadRequests::Holding(shown->instance->character);
    return sound;
}

KivValuePtr makeColour(KivValue&, KivArguments a)
{
    // Only a sprite becomes the target; for anything else setRGB has no effect.
    const KivPtr colour = new KivColour;
    if (KivDisplayObject* shown = a[0].as<KivDisplayObject>(); shown && shown->sprite())
        colour->target = shown;
    return colour;
}

KivValuePtr makeObject(KivValue&, KivArguments)
{
    return new KivObject(KivType::object);
}

struct Class
{
    KivName name;
    KivValuePtr (*make)(KivValue& clip, KivArguments arguments);
    KivMethod constructor = {name, KivDoNothing}; // it only holds the prototype
};

constexpr Class kClasses[] = {{"Object", makeObject},
                              {"Array", makeArray},
                              {"Sound", makeSound},
                              {"Color", makeColour},
                              {"Date", [](KivValue&, KivArguments a) { return KivMakeDate(a); }}};

} // namespace

// The function value is kept under the address of the row, so pass only rows that outlive the
// context, as the constant tables do.
KivValuePtr KivNativeOf(const KivMethod* method)
{
    return method ? kiv().script.nativeOf(*method) : nullptr;
}

KivValuePtr KivDoNothing(KivValue&, KivArguments)
{
    return nullptr;
}

void KivRegisterBuiltinClasses()
{
    for (const Class& builtIn : kClasses)
        kiv().script.global->members.Set(builtIn.name, KivNativeOf(&builtIn.constructor).get());
}

KivValuePtr KivMakeObjectOfClass(const KivName& name, KivValue& clip, KivArguments arguments)
{
    // Class names match in any case, so `new array` makes an array too; a name without a row gives
    // a plain object.
    const Class* builtIn = KivFindRow(kClasses, name, KivCase::any);
    return (builtIn ? builtIn->make : makeObject)(clip, arguments);
}

KivValuePtr KivBuiltInMember(KivValue& object, const KivName& name)
{
    // Clips are told apart by their C++ class, before the type is looked at.
    if (KivDisplayObject* shown = object.as<KivDisplayObject>())
        return KivGetClipMember(*shown, name);
    switch (object.type)
    {
    case KivType::string:
        return KivStringMethod(static_cast<KivStringValue&>(object), name);
    case KivType::array:
        return KivArrayMethod(static_cast<KivArray&>(object), name);
    case KivType::date:
        return KivDateMethod(name);
    case KivType::math:
        return KivNativeOf(KivFindRow(kMath, name, KivCase::exact));
    case KivType::key:
        return KivNativeOf(KivFindRow(kKey, name, KivCase::exact));
    case KivType::sound:
        return KivNativeOf(KivFindRow(kSound, name, KivCase::exact));
    case KivType::colour:
        return KivNativeOf(KivFindRow(kColour, name, KivCase::exact));
    default:
        return nullptr;
    }
}
