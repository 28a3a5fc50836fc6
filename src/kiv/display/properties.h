// The members that every display object has without anybody storing them: "_x", "_alpha", "gotoAndPlay", a
// field's "text". Reading minds the case of a name; writing does not.
#pragma once

#include "kiv/display/object.h"

KivValuePtr KivGetClipMember(KivDisplayObject& object, const KivName& name); // null for any other name
// False when the value is to be stored as an ordinary member, instead or as well.
bool KivSetClipProperty(KivDisplayObject& object, const KivName& name, KivValue& value);

// Computes matrix and colour again from all cached properties.
void KivSetCachedProperty(KivDisplayObject& object, float KivPropertyCache::*property, float value);
