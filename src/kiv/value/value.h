// All that a script can see is a value: a small record that counts who holds it and ends with the last of
// them. Here are the head that all share and the plain ones; objects are in objects.h, what stands on the
// stage in display/object.h.
#pragma once

#include "kiv/value/memory.h"
#include "kiv/value/name.h"

// The first eight are also the types of a constant image's values.
enum class KivType : std::uint8_t
{
    string = 1,
    undefined = 3,
    registerReference, // these two kinds of reference exist only as operands of a push
    boolean,
    number,
    integer,
    poolReference,
    nativeFunction,
    scriptFunction,
    externObject,
    shape,
    sprite,
    button,
    textField,
    staticText,
    morph,
    clip,  // a sprite that shows a loaded movie
    level, // a place for a movie that has none
    activation,
    sound,
    array,
    math,
    key,
    global,
    colour,
    object,
    prototype,
    date
};

struct KivValue : KivHosted
{
    // A count that gets here stays: better a value that never ends than one that ends while it is held.
    static constexpr std::uint16_t kForEver = 0xFFFF;

    KivType type;
    bool defined = true; // false for the undefined value, and for what has left the stage
    std::uint16_t count = 0;

    constexpr explicit KivValue(KivType itsType, std::uint16_t itsCount = 0)
        : type(itsType), defined(itsType != KivType::undefined), count(itsCount)
    {
    }
    KivValue(const KivValue&) = delete;

    bool is(KivType wanted) const { return type == wanted && defined; }
    bool isAmong(KivType first, KivType last) const { return type >= first && type <= last && defined; }
    // Null when it is something else.
    template<class T>
    T* as()
    {
        return T::isOne(*this) ? static_cast<T*>(this) : nullptr;
    }
};

void KivDestroyObject(KivValue* value);

inline void KivAddRef(KivValue* value)
{
    value->count += value->count != KivValue::kForEver;
}

inline void KivRelease(KivValue* value)
{
    if (value->count != KivValue::kForEver && --value->count == 0)
        KivDestroyObject(value);
}

using KivValuePtr = KivPtr<KivValue>;

// A boolean, number, integer or reference.
struct KivScalar : KivValue
{
    std::int32_t bits;

    constexpr KivScalar(KivType itsType, std::int32_t itsBits, std::uint16_t itsCount = 0)
        : KivValue(itsType, itsCount), bits(itsBits)
    {
    }
    static bool isOne(const KivValue& v)
    {
        return v.isAmong(KivType::registerReference, KivType::poolReference);
    }
};
static_assert(sizeof(KivScalar) == 8);

// Its text never changes.
struct KivStringValue : KivValue
{
    explicit KivStringValue(KivString itsText) : KivValue(KivType::string), text(std::move(itsText)) {}
    static bool isOne(const KivValue& value) { return value.type == KivType::string; }

    KivName name()
    {
        if (m_kind == KivNameKind::unknown)
            learnName();
        return {text, m_hash, m_kind, this};
    }

private:
    void learnName();

    std::uint32_t m_hash = 0;
    KivNameKind m_kind = KivNameKind::unknown;

public:
    const KivString text;
};
using KivStringPtr = KivPtr<KivStringValue>;

extern KivValue* const KivUndefined;
extern KivValue* const KivExtern; // its members are the host's variables

KivValuePtr KivMakeScalar(KivType type, std::int32_t bits);
KivValuePtr KivMakeBoolean(bool value);
inline KivValuePtr KivMakeInteger(std::int32_t value)
{
    return KivMakeScalar(KivType::integer, value);
}
inline KivValuePtr KivMakeNumber(float value)
{
    return KivMakeScalar(KivType::number, std::bit_cast<std::int32_t>(value));
}
inline KivStringPtr KivMakeString(std::string_view text)
{
    return new KivStringValue(KivString(text));
}

// Numbers come and go with every action, so some of their records are kept. This gives them back.
void KivFreeSpareValues();
