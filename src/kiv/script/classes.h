// What is built in: the methods of clips, strings, arrays, dates, Math, Key, sounds and colours. Each class
// is a table of methods in a file of its own; the small ones share one.
#pragma once

#include "kiv/value/objects.h"

// Puts Object, Array, Sound, Color and Date into _global.
void KivRegisterBuiltinClasses();
// What `new` begins with, by the name of the class in any case: a plain object for all but those.
KivValuePtr KivMakeObjectOfClass(const KivName& name, KivValue& clip, KivArguments arguments);

// These give null for a name that is not built in.
KivValuePtr KivBuiltInMember(KivValue& object, const KivName& name);
KivValuePtr KivClipMethod(const KivName& name);
KivValuePtr KivStringMethod(KivStringValue& string, const KivName& name);
KivValuePtr KivArrayMethod(KivArray& array, const KivName& name);
KivValuePtr KivDateMethod(const KivName& name);

KivValuePtr KivMakeDate(KivArguments arguments);
KivString KivDateToString(const KivDate& date); // "Thu Jun 17 12:00:00 2004"

// For the classes' own files.
KivValuePtr KivNativeOf(const KivMethod* method); // null for null
KivValuePtr KivDoNothing(KivValue& self, KivArguments arguments);

// A method that has a `this` of its own class; on anything else it does nothing.
template<class Class, KivValuePtr (*method)(Class& self, KivArguments arguments)>
KivValuePtr KivMethodOf(KivValue& self, KivArguments arguments)
{
    Class* own = self.as<Class>();
    return own ? method(*own, arguments) : nullptr;
}
