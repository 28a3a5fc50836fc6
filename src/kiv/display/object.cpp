/*
 * Keeps the names of display objects in step with the members of the sprite above them, and builds
 * paths from these names. A name that is set becomes a member of the parent sprite, and a path
 * climbs from parent to parent up to a level. Asking for a path can change the tree, since a
 * nameless object on the way gets a name.
 */
#include "kiv/display/object.h"

static std::size_t g_objects;

KivDisplayObject::KivDisplayObject(KivDisplayObject* itsParent, std::int32_t itsDepth)
    : KivValue(KivType::level), parent(itsParent), depth(itsDepth),
      nesting(itsParent ? itsParent->nesting + 1 : 0)
{
    ++g_objects;
}

KivDisplayObject::~KivDisplayObject()
{
    --g_objects;
}

std::size_t KivDisplayObject::howMany()
{
    return g_objects;
}

void KivTextField::dropHostText()
{
    // With null here the next KivRefreshTextField builds again, even for the same text.
    builtText = nullptr;
    if (hostText)
        KivHost.releaseText(std::exchange(hostText, nullptr));
}

// Null for a level, for an object without a name and for a child of a button, which has no
// members.
static KivMemberTable* membersOfParent(const KivDisplayObject& object)
{
    KivSprite* parent = object.parent ? object.parent->sprite() : nullptr;
    return parent && object.name ? &parent->members : nullptr;
}

void KivSetName(KivDisplayObject& object, KivStringPtr name)
{
    object.name = std::move(name);
    if (KivMemberTable* members = membersOfParent(object))
        members->Set(object.name->name(), &object);
}

void KivDropName(KivDisplayObject& object)
{
    // Another may have taken the name since.
    if (KivMemberTable* members = membersOfParent(object);
        members && members->Find(object.name->name()) == &object)
        members->Remove(object.name->name());
}

static KivString pathOf(KivDisplayObject& object, KivPathForm form)
{
    // Level 0 is empty in the slash form, so that "menu" below it becomes "/menu";
    // KivGetTargetPath turns the level alone into "/".
    if (!object.parent)
        return form == KivPathForm::slashes && object.depth == 0
                   ? KivString()
                   : KivString("_level").append(std::to_string(object.depth));
    if (!object.name)
        KivSetName(object, KivMakeString("instance" + std::to_string(object.depth)));
    return pathOf(*object.parent, form) + (form == KivPathForm::dots ? '.' : '/') + object.name->text;
}

KivString KivGetTargetPath(KivDisplayObject& object, KivPathForm form)
{
    KivString path = pathOf(object, form);
    return path.empty() ? "/" : path;
}
