// Runs the byte code of image/actions.h. It trusts what KivCheckMovie has checked, and nothing else: any
// action takes any value.
#pragma once

#include "kiv/value/objects.h"

// The actions of a frame, a button or a clip event, up to their end. `this` is the clip.
void KivInterpret(const KivAction* actions, KivDisplayObject& clip);
// A function's body. Gives what it returns, or null.
KivValuePtr KivInterpretFunction(const KivFunctionBlock& function, KivDisplayObject& clip, KivValue& self,
                                 KivObject& locals);
