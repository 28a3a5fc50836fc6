/*
 * Answers reads and writes of built-in members by looking up the name in tables of small
 * functions. Reads try the common table, then the one for text fields, then the methods. Writes to
 * place, scale, rotation and alpha go into the object's KivPropertyCache, from which
 * KivSetCachedProperty builds matrix and colour again. A field's text, colour and scroll go into
 * its KivTextField instead, and reach the host at the next refresh.
 */
#include "kiv/display/properties.h"

#include "kiv/display/bounds.h"
#include "kiv/display/text_field.h"
#include "kiv/host/runtime.h"
#include "kiv/script/classes.h"
#include "kiv/value/convert.h"
#include "system/angle.h"

namespace
{

using Cache = KivPropertyCache;
using Shown = KivDisplayObject;

// In turns, from -0.25 up to 0.25: half a turn is told as scales below 0.
float KivNormaliseAngle(float turns)
{
    // Doubling makes half a turn a whole one, which the wrap takes away: 0.5 becomes 1, then 0,
    // while 0.3 becomes 0.6, then -0.4, then -0.2.
    return MATCHMATH_wrapTurn(turns * 2) / 2;
}

Cache& KivMakePropertyCache(Shown& object)
{
    if (object.properties)
        return *object.properties;
    const KivMatrix& m = object.matrix;
    const float ofDown = KivNormaliseAngle(MATH_atan2(-m.c, m.d)),
                ofRight = KivNormaliseAngle(MATH_atan2(m.b, m.a));
    // The middle between both axes, for a matrix may be skewed and the cache has only one angle.
    // The difference is wrapped too, so that it goes the short way: from 0.24 to -0.24 it is
    // -0.48, which wraps to 0.02, and the middle is 0.25, not 0.
    const float angle = ofDown + KivNormaliseAngle(ofRight - ofDown) / 2;
    const auto [sine, cosine] = MATH_sincos(angle);
    // Near a quarter turn the cosine is almost 0, and so are a and d, so the scales come from b
    // and c over the sine.
    const bool upright = std::abs(cosine) >= 0.0001f;
    const auto& add = object.colour.add;
    object.properties.reset(new Cache{.x = m.tx,
                                      .y = m.ty,
                                      .xScale = (upright ? m.a / cosine : m.b / sine) * 100,
                                      .yScale = (upright ? m.d / cosine : -m.c / sine) * 100,
                                      .rotation = angle * 360,
                                      .alpha = object.colour.multiply[0] * 100,
                                      .red = add[1] * 255,
                                      .green = add[2] * 255,
                                      .blue = add[3] * 255});
    return *object.properties;
}

// Reads without making a cache, since that would take the object away from the timeline.
KivValuePtr cachedOr(const Shown& object, float Cache::*property, float otherwise)
{
    return KivMakeNumber(object.properties ? *object.properties.*property : otherwise);
}

float widthOf(const Shown& object)
{
    const KivBounds box = KivGetLocalBounds(object);
    return box.right - box.left;
}

float heightOf(const Shown& object)
{
    const KivBounds box = KivGetLocalBounds(object);
    return box.bottom - box.top;
}

KivValuePtr frameCountOf(Shown& object)
{
    return object.sprite() ? KivMakeNumber(float(object.sprite()->frameCount())) : nullptr;
}

// Loaded and total are the same number, so a script that waits until they are equal goes on at
// once.
KivValuePtr bytesOf(Shown&)
{
    return KivMakeNumber(1024);
}

struct Getter
{
    KivName name;
    KivValuePtr (*get)(Shown& object);
};

// A getter may return null, as the frame counts do for what is no sprite; KivGetClipMember then
// returns null as for an unknown name. Before its first tick a sprite has frame -1, so
// "_currentframe" gives 0.
constexpr Getter kGetters[] = {
    {"_x", [](Shown& o) { return KivMakeNumber(o.matrix.tx); }},
    {"_y", [](Shown& o) { return KivMakeNumber(o.matrix.ty); }},
    {"_xscale", [](Shown& o) { return cachedOr(o, &Cache::xScale, o.matrix.a * 100); }},
    {"_yscale", [](Shown& o) { return cachedOr(o, &Cache::yScale, o.matrix.d * 100); }},
    {"_alpha", [](Shown& o) { return cachedOr(o, &Cache::alpha, o.colour.multiply[0] * 100); }},
    {"_visible", [](Shown& o) { return cachedOr(o, &Cache::visible, 1); }},
    {"_rotation", [](Shown& o) { return KivMakeNumber(KivMakePropertyCache(o).rotation); }},
    {"_width", [](Shown& o) { return KivMakeNumber(widthOf(o)); }},
    {"_height", [](Shown& o) { return KivMakeNumber(heightOf(o)); }},
    {"_currentframe",
     [](Shown& o) { return o.sprite() ? KivMakeNumber(float(o.sprite()->frame + 1)) : nullptr; }},
    {"_totalframes", frameCountOf},
    {"_framesloaded", frameCountOf},
    {"_target", [](Shown& o) { return KivValuePtr(KivValueToText(o)); }},
    {"_name", [](Shown& o) { return KivValuePtr(o.name); }},
    {"_xmouse", [](Shown& o) { return KivMakeNumber(kiv().input.pointer.x - KivGetGlobalOrigin(o).x); }},
    {"_ymouse", [](Shown& o) { return KivMakeNumber(kiv().input.pointer.y - KivGetGlobalOrigin(o).y); }},
    {"getBytesLoaded", bytesOf},
    {"getBytesTotal", bytesOf}};

constexpr KivName kText = "text", kTextColor = "textColor", kScroll = "scroll";

// These use textField() without a test, so they may be called only once it is known not to be
// null.
constexpr Getter kFieldGetters[] = {
    {kText, [](Shown& o) { return KivValuePtr(KivGetFieldText(o)); }},
    {kTextColor, [](Shown& o) { return KivMakeInteger(o.textField()->record().colour & 0xFFFFFF); }},
    {kScroll, [](Shown& o) { return KivMakeInteger(o.textField()->scroll); }},
    {"maxscroll", [](Shown& o) { return KivMakeInteger(o.textField()->maxScroll); }}};

template<float Cache::*property>
void setCached(Shown& object, KivValue& value)
{
    KivSetCachedProperty(object, property, KivToNumber(value));
}

template<float Cache::*property>
void setPosition(Shown& object, KivValue& value)
{
    if (value.defined)
        setCached<property>(object, value);
}

// What has no size cannot be given one.
void setSize(Shown& object, float Cache::*scale, float factor, float wanted, float size)
{
    // Scales in proportion: a factor of 2, a size of 100 and a wanted size of 50 give 2 * 0.5 *
    // 100, thus 100 per cent.
    if (size > 0)
        KivSetCachedProperty(object, scale, factor * (wanted / size) * 100);
}

struct Setter
{
    KivName name;
    void (*set)(Shown& object, KivValue& value);
};

// Writing "this" changes nothing, but its row makes KivSetClipProperty return true, so the caller
// is not told to store a member of that name.
constexpr Setter kSetters[] = {{"_x", setPosition<&Cache::x>},
                               {"_y", setPosition<&Cache::y>},
                               {"_xscale", setCached<&Cache::xScale>},
                               {"_yscale", setCached<&Cache::yScale>},
                               {"_rotation", setCached<&Cache::rotation>},
                               {"_alpha", setCached<&Cache::alpha>},
                               {"_visible", setCached<&Cache::visible>},
                               {"_width", [](Shown& o, KivValue& v)
                                { setSize(o, &Cache::xScale, o.matrix.a, KivToNumber(v), widthOf(o)); }},
                               {"_height", [](Shown& o, KivValue& v)
                                { setSize(o, &Cache::yScale, o.matrix.d, KivToNumber(v), heightOf(o)); }},
                               {"this", [](Shown&, KivValue&) {}}};

void setLookOfField(KivTextField& field, const KivName& name, KivValue& value)
{
    const auto change = [&](auto& word, auto to)
    {
        if (std::exchange(word, to) != to)
            field.dropHostText();
    };
    // The top byte is always set: 0x123456 is kept as 0xFF123456. Scroll stays between 0 and
    // maxScroll - 1: with a maxScroll of 5, 9 becomes 4 and -3 becomes 0.
    if (name.isInAnyCase(kTextColor) && (value.is(KivType::integer) || value.is(KivType::number)))
        change(field.colour, std::uint32_t(KivToInteger(value)) | 0xFF000000);
    else if (name.isInAnyCase(kScroll))
        change(field.scroll, std::max(std::min(KivToInteger(value), field.maxScroll - 1), 0));
}

} // namespace

void KivSetCachedProperty(KivDisplayObject& object, float KivPropertyCache::*property, float value)
{
    Cache& cache = KivMakePropertyCache(object);
    cache.*property = value;
    const auto [sine, cosine] = MATH_sincos(cache.rotation / 360);
    const float x = cache.xScale * 0.01f, y = cache.yScale * 0.01f;
    // Built from the cache alone, so a skew that the timeline's matrix had is gone after the first
    // write. Scales of 200 and 100 with a rotation of 90 give 0, 2, -1, 0 before the position.
    object.matrix = {cosine * x, sine * x, -sine * y, cosine * y, cache.x, cache.y};
    object.colour.multiply[0] = cache.alpha * 0.01f;
    // The cache has no field for add[0], so that one is carried over.
    object.colour.add = {object.colour.add[0], cache.red / 255, cache.green / 255, cache.blue / 255};
}

KivValuePtr KivGetClipMember(KivDisplayObject& object, const KivName& name)
{
    const Getter* getter = KivFindRow(kGetters, name, KivCase::exact);
    if (!getter && object.textField())
        getter = KivFindRow(kFieldGetters, name, KivCase::exact);
    return getter ? getter->get(object) : KivClipMethod(name);
}

bool KivSetClipProperty(KivDisplayObject& object, const KivName& name, KivValue& value)
{
    if (KivTextField* field = object.textField())
    {
        if (name.isInAnyCase(kText))
        {
            KivSetFieldText(object, value);
            return true;
        }
        // Colour and scroll have no row in kSetters, so for them the search below ends in false
        // and the caller stores an ordinary member as well.
        setLookOfField(*field, name, value);
    }
    else if (!object.container())
        return false;
    const Setter* setter = KivFindRow(kSetters, name, KivCase::any);
    if (setter)
        setter->set(object, value);
    return setter;
}
