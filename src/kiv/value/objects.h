// The values that have members: plain objects, functions and the built-in classes. What the classes can do
// stands in script/.
#pragma once

#include "kiv/display/object.h"
#include "kiv/host/requests.h"
#include "kiv/value/members.h"

// Also a prototype, the locals of a call, Math, Key and _global.
struct KivObject : KivValue
{
    KivMemberTable members;

    explicit KivObject(KivType itsType, int exponent = 4) : KivValue(itsType), members(exponent) {}
    static bool isOne(const KivValue& value)
    {
        return value.isAmong(KivType::activation, KivType::prototype) ||
               value.isAmong(KivType::nativeFunction, KivType::scriptFunction);
    }
};

template<KivType kType>
struct KivObjectOf : KivObject
{
    KivObjectOf() : KivObject(kType) {}
    static bool isOne(const KivValue& value) { return value.type == kType; }
};

// What a call was given, as it lies on the stack. One that was not given is undefined.
struct KivArguments
{
    KivValue* const* end;
    int count;

    KivValue& operator[](int i) const { return i < count ? *end[-1 - i] : *KivUndefined; }
};

struct KivMethod
{
    KivName name;
    KivValuePtr (*call)(KivValue& self, KivArguments arguments); // a null result is undefined
};

struct KivNativeFunction : KivObjectOf<KivType::nativeFunction>
{
    const KivMethod& method;

    explicit KivNativeFunction(const KivMethod& itsMethod) : method(itsMethod) {}
};

struct KivScriptFunction : KivObjectOf<KivType::scriptFunction>
{
    // These two lie in a movie's image, which stays as long as the scope lasts.
    const KivFunctionBlock* block;
    const KivMovie* movie;
    KivScope scope;
    KivPtr<KivObject> captured; // the locals of the call in which it was made; it works in those
};

inline bool KivIsFunction(const KivValue& value)
{
    return value.isAmong(KivType::nativeFunction, KivType::scriptFunction);
}

struct KivArray : KivObjectOf<KivType::array>
{
    KivVector<KivValuePtr> elements; // null is a hole

    int length() const { return int(elements.size()); }
    KivValue* GetItem(int index) const;
    void SetItem(int index, KivValue* value);
    bool SetByName(std::string_view name, KivValue* value); // false when the name is no number
    // False, with a message, when no array may be so long.
    static bool mayHold(std::size_t length);
};

struct KivSound : KivObjectOf<KivType::sound>
{
    KivObjectPtr movie;
    std::optional<KivHandle> attached;
};

struct KivColour : KivObjectOf<KivType::colour>
{
    KivDisplayPtr target;
};

// A day and time as they are written, in no time zone. It has no members of its own.
struct KivDate : KivValue
{
    std::int64_t seconds = 0; // since 1970

    KivDate() : KivValue(KivType::date) {}
    static bool isOne(const KivValue& value) { return value.type == KivType::date; }
};

KivMemberTable* KivGetMemberTable(KivValue& value); // null for what has none
