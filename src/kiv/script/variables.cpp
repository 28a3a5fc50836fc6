/*
 * Resolves the names and paths of scripts to values, and stores, lists and loads variables.
 * Reading and writing both let KivSplitPath part a path into the object it leads to and a last
 * name. Reading then tries members, locals and built-in names in lookUp, and repeats without the
 * override when nothing came up; writing tries built-in properties first, then locals, then
 * members. The context in kiv().script supplies self, the global object and the activation that
 * holds the locals, so results depend on the call that is running.
 */
#include "kiv/script/variables.h"

#include "kiv/display/events.h"
#include "kiv/display/properties.h"
#include "kiv/host/runtime.h"
#include "kiv/script/classes.h"
#include "kiv/value/convert.h"
#include "system/number.h"

// An object may be its own prototype.
static constexpr int kMostPrototypes = 64;

// Looks at this one object and follows no prototypes. A null object gives null, so calls can be
// nested.
static KivValue* ownMember(KivValue* object, const KivName& name)
{
    const KivMemberTable* members = object ? KivGetMemberTable(*object) : nullptr;
    return members ? members->Find(name) : nullptr;
}

static KivValue* findSpecial(KivValue& start, const KivName& name)
{
    KivInterpreterContext& script = kiv().script;
    KivDisplayObject* shown = start.as<KivDisplayObject>();
    switch (name.kind)
    {
    case KivNameKind::self:
        return script.self;
    case KivNameKind::root:
        while (shown && shown->parent)
            shown = shown->parent.get();
        return shown;
    case KivNameKind::parent:
        return shown ? shown->parent.get() : nullptr;
    case KivNameKind::level:
        // Just the last character counts: a name that ends in 3 gives level 3.
        return &KivGetLevel(name.text.back() - '0');
    case KivNameKind::global:
        return script.global.get();
    case KivNameKind::math:
        return script.math.get();
    case KivNameKind::key:
        return script.key.get();
    case KivNameKind::externObject:
        return KivExtern;
    case KivNameKind::super:
    {
        // Two prototype links up from self. A missing one gives undefined rather than null, so
        // lookUp takes it as found and tries no further place.
        KivValue* super = ownMember(ownMember(script.self, kKivProto), kKivProto);
        return super ? super : KivUndefined;
    }
    default:
        return nullptr;
    }
}

KivValue* KivFindMember(KivWhere where, const KivName& name)
{
    KivValue* object = where.override ? where.override : where.object;
    // Relies on the order of KivNameKind, where the special names start at self. They are answered
    // even for an undefined object, and are not looked for among its members.
    if (name.kind >= KivNameKind::self)
        return findSpecial(*object, name);
    if (!object->defined)
        return nullptr;
    // The nearest object comes first, so its own member hides one of the same name in a prototype.
    // The limit ends a chain that runs in a circle.
    for (int link = 0; object && link < kMostPrototypes; ++link)
    {
        const KivMemberTable* members = KivGetMemberTable(*object);
        if (!members)
            break;
        if (KivValue* found = members->Find(name))
            return found;
        object = members->Find(kKivProto);
    }
    return kiv().script.global->members.Find(name);
}

// Walks the path one part at a time. "menu.item" finds menu, goes on inside it and gives menu with
// the leaf "item"; "/menu:title" starts at level 0 and gives menu with "title" at the colon. The
// override serves the first part alone, since each step builds a new KivWhere without it.
static KivPath KivResolvePath(KivWhere where, std::string_view rest)
{
    if (rest.starts_with('/'))
    {
        where = {&KivGetLevel(0)};
        rest.remove_prefix(1);
    }
    for (;;)
    {
        // Skips a leading "..", whose dots would otherwise count as separators.
        const std::size_t end = rest.find_first_of("/.:", rest.starts_with("..") ? 2 : 0);
        if (end == rest.npos)
            return {where.override ? where.override : where.object, rest};
        KivValue* const member = KivFindMember(where, rest.substr(0, end));
        const bool endsObject = rest[end] == ':';
        rest.remove_prefix(end + 1);
        // A part that is found ends the walk only at a colon. A missing one ends it with null at
        // "/" or ".", but at a colon the walk goes on in the same object.
        if (member ? endsObject : !endsObject)
            return {member, rest};
        where = {member ? member : where.object};
    }
}

KivPath KivSplitPath(KivWhere where, const KivName& path)
{
    if (path.kind == KivNameKind::path)
        return KivResolvePath(where, path.text);
    return {where.override ? where.override : where.object, path};
}

// Null when nothing is found.
static KivValuePtr lookUp(KivWhere where, const KivName& path, KivLocals locals)
{
    const auto [object, leaf] = KivSplitPath(where, path);
    // A path that ends in a separator leaves an empty leaf and names the object itself.
    if (object && leaf.text.empty())
        return object;
    // An object reached by a path or by the override goes before the locals; the current object
    // comes after them.
    if (object && object != where.object)
        if (KivValue* found = KivFindMember({object, where.override}, leaf))
            return found;

    const KivObject* activation = locals == KivLocals::none ? nullptr : kiv().script.activation;
    if (KivValue* found = activation ? activation->members.Find(leaf) : nullptr)
        return found;
    if (!object)
        return nullptr;
    // With `only`, the locals of a running call stand in for these members, and just the built-in
    // names are left to try.
    if (!activation || locals == KivLocals::first)
        if (KivValue* found = KivFindMember({object}, leaf))
            return found;
    return KivBuiltInMember(*object, leaf);
}

KivValuePtr KivGetVariable(KivWhere where, const KivName& path, KivLocals locals)
{
    // The name is a literal text here, so it is itself the value and no variable is looked up.
    if (path.kind == KivNameKind::textKey)
        return path.value ? path.value : KivMakeString(path.text);
    KivValuePtr found = lookUp(where, path, locals);
    if (!found && where.override)
        found = lookUp({where.object}, path, locals);
    return found ? std::move(found) : KivUndefined;
}

// True when nothing is left to store.
static bool setBuiltIn(KivValue& object, const KivName& name, KivValue* value)
{
    if (KivDisplayObject* shown = object.as<KivDisplayObject>())
        return shown->is(KivType::shape) || (value && KivSetClipProperty(*shown, name, *value));
    if (KivArray* array = object.as<KivArray>())
        return array->SetByName(name.text, value);
    // The host gets each value as text, and a removal as an empty one.
    if (object.is(KivType::externObject))
        KivHost.setExternVariable(name.text, value ? KivValueToString(*value) : "");
    return object.is(KivType::externObject);
}

static void storeMember(KivValue* object, const KivName& name, KivValue* value)
{
    if (KivDisplayObject* shown = object->as<KivDisplayObject>())
    {
        // An undefined value counts as a handler taken away, though it is still stored as a member
        // below.
        KivUpdateHandlers(*shown, name, !value || !value->defined);
        // Members set on a button land in its parent.
        if (shown->button())
            object = shown->parent.get();
    }
    if (KivMemberTable* members = KivGetMemberTable(*object))
        members->Set(name, value);
}

void KivSetVariable(KivWhere where, const KivName& path, KivValue* value, KivLocals locals)
{
    const auto [object, leaf] = KivSplitPath(where, path);
    const KivValuePtr held = object; // the member that is replaced may be all that holds it
    // Built-in properties come before locals, so a store to a name that setBuiltIn accepts does
    // not reach a local of that name.
    if (!object || setBuiltIn(*object, leaf, value))
        return;
    KivObject* activation = locals == KivLocals::none ? nullptr : kiv().script.activation;
    if (activation && (locals == KivLocals::only || activation->members.Find(leaf)))
        activation->members.Set(leaf, value);
    else
        storeMember(object, leaf, value);
}

bool KivIsTarget(KivValue& value)
{
    return value.as<KivDisplayObject>() || value.as<KivObject>();
}

KivValuePtr KivFindTarget(KivWhere where, const KivName& path)
{
    if (path.text.empty())
        return where.object;
    const auto [object, leaf] = KivSplitPath(where, path);
    // No override is passed, because splitting the path has already applied it.
    KivValue* target = object && !leaf.text.empty() ? KivFindMember({object}, leaf) : object;
    return target && KivIsTarget(*target) ? target : nullptr;
}

KivValuePtr KivResolveTargetValue(KivWhere where, KivValue& targetOrPath)
{
    // The text of a clip that has gone is empty, which would name the clip that asks.
    if (!targetOrPath.defined)
        return nullptr;
    return KivIsTarget(targetOrPath) ? &targetOrPath
                                     : KivFindTarget(where, KivValueToText(targetOrPath)->name());
}

void KivEnumerate(KivValue& first)
{
    KivInterpreterContext& script = kiv().script;
    // Goes in first and so comes off last, which tells the reader of the stack where the names
    // end. A name that both an object and its prototype have is pushed twice.
    script.push(KivUndefined);
    KivValue* object = &first;
    for (int link = 0; object && KivGetMemberTable(*object) && link < kMostPrototypes; ++link)
    {
        for (const KivMemberTable::Bucket& member : KivGetMemberTable(*object)->all())
            if (!member.key->name().is(kKivProto) && !member.key->name().is(kKivPrototype))
                script.push(member.key);
        object = ownMember(object, kKivProto);
    }
}

// "a%41+b" becomes "aA b". A "%" with fewer than two characters behind it, or with digits that
// NUMBER_read refuses, stays as it is.
static KivStringPtr decoded(std::string_view text)
{
    KivString result;
    for (; !text.empty(); text.remove_prefix(1))
    {
        const auto byte = text[0] == '%' && text.size() > 2 ? NUMBER_read<std::uint8_t>(text.substr(1, 2), 16)
                                                            : std::nullopt;
        result += byte ? char(*byte) : text[0] == '+' ? ' ' : text[0];
        // Drops the two digits; the loop's own step drops the "%".
        text.remove_prefix(byte ? 2 : 0);
    }
    return new KivStringValue(std::move(result));
}

void KivLoadVariablesInto(KivWhere where, std::string_view source)
{
    // Storing a pair may remove the member that holds the object, which must last through the
    // loop.
    const KivValuePtr held = where.object;
    // The views below point into this text, so it has to outlive them.
    const KivStringPtr answer = KivTakeHostText(KivHost.loadVariables(source));
    for (std::string_view rest = answer->text; !rest.empty();)
    {
        const std::string_view pair = rest.substr(0, rest.find('&'));
        // The last pair has no "&" behind it, so the step is cut to what is left.
        rest.remove_prefix(std::min(pair.size() + 1, rest.size()));
        // An answer without data begins with its "&".
        if (pair.empty())
            continue;
        const std::size_t sign = pair.find('=');
        // A pair without "=" ends the reading: "a=1&b&c=2" stores just a.
        if (sign == pair.npos)
            break;
        if (sign != 0)
            KivSetVariable(where, decoded(pair.substr(0, sign))->name(), decoded(pair.substr(sign + 1)).get(),
                           KivLocals::first);
    }
}
