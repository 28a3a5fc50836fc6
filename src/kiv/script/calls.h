// Making functions, calling them, and `new`.
#pragma once

#include "kiv/script/variables.h"

KivValuePtr KivMakeScriptFunction(KivFunctionBlock& block, const KivScope& scope);

// Takes so many arguments off the stack, the first from the top. The result is never null; it is undefined
// for what is no function, and for a function whose clip has gone.
KivValuePtr KivInvokeFunction(KivValue& self, KivValue& function, int count);
KivValuePtr KivCall(KivValue& self, KivValue& function, std::span<const KivValuePtr> arguments = {});

// Takes its arguments likewise. Null when the name is no function's.
KivValuePtr KivNewObject(KivWhere where, const KivName& name, int count);
