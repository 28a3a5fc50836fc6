// How a script's names find their values: among the locals of the call, in the clip or object with its
// prototypes, in _global, and last among what is built in. A name may be a path: "menu.item", "/menu:title",
// "../title".
#pragma once

#include "kiv/value/objects.h"

// Where a name is looked for. The override, which a script sets for a while, goes before the object.
struct KivWhere
{
    KivValue* object;
    KivValue* override = nullptr;
};

// Null when there is none. Knows the special names, not those that are built in.
KivValue* KivFindMember(KivWhere where, const KivName& name);

struct KivPath
{
    KivValue* object; // null when the path leads nowhere
    KivName leaf;
};
KivPath KivSplitPath(KivWhere where, const KivName& path);

// Whether the locals of the call at hand count.
enum class KivLocals
{
    none,
    first,
    only // when there is a call, else like none
};
KivValuePtr KivGetVariable(KivWhere where, const KivName& path, KivLocals locals); // never null
// `first` stores into a local that exists, `only` makes one. A null value removes.
void KivSetVariable(KivWhere where, const KivName& path, KivValue* value, KivLocals locals);

bool KivIsTarget(KivValue& value); // a display object, or an object with members
// Null when the path leads to no target.
KivValuePtr KivFindTarget(KivWhere where, const KivName& path);
KivValuePtr KivResolveTargetValue(KivWhere where, KivValue& targetOrPath);

// Pushes undefined, then the names of its members and of its prototypes'.
void KivEnumerate(KivValue& object);

// Asks the host, and stores the pairs of its answer, "name=value&name=value", as strings.
void KivLoadVariablesInto(KivWhere where, std::string_view source);
