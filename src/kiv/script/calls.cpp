/*
 * Makes function values, calls native and script functions, and creates objects for `new`.
 * Arguments travel on the interpreter's stack: KivCall pushes them, and KivInvokeFunction reads
 * them, runs the function and drops them. A script function runs with the clip, activation and
 * constant pool from where it was made. The pool in force is shared through kiv().script, so
 * callScript has to put the caller's back.
 */
#include "kiv/script/calls.h"

#include "kiv/host/runtime.h"
#include "kiv/script/classes.h"
#include "kiv/script/interpreter.h"

// Makes the prototype when it is first asked for. Later calls find the same object, so what a
// script adds to it reaches the objects made before.
static KivValue* prototypeOf(KivObject& function)
{
    if (!function.members.Find(kKivPrototype))
        function.members.Set(kKivPrototype, new KivObject(KivType::prototype));
    return function.members.Find(kKivPrototype);
}

KivValuePtr KivMakeScriptFunction(KivFunctionBlock& block, const KivScope& scope)
{
    KivInterpreterContext& script = kiv().script;
    // A pool that another movie has left in force may be gone when the function runs.
    const bool ownPool = script.pool.count && KivLoadRequests::Holding(script.pool.items.get()) ==
                                                  KivLoadRequests::Holding(&block);
    // The pool is kept in the block, not in the function value: making another function from the
    // same block replaces it for both.
    block.pool = ownPool ? script.pool : KivValueBlock{};

    KivPtr function = new KivScriptFunction;
    function->block = &block;
    function->movie = scope.get() ? &scope.get()->instance->movie() : nullptr;
    function->scope = scope;
    function->captured = script.activation;
    prototypeOf(*function);
    return function;
}

static KivValuePtr callScript(KivValue& self, const KivScriptFunction& function, KivArguments arguments)
{
    KivDisplayObject* scope = function.scope.get();
    if (!scope)
        return nullptr;
    KivInterpreterContext& script = kiv().script;
    const KivFunctionBlock& block = *function.block;
    // A function made inside another one works in that one's locals, and its parameters are set
    // there too.
    const KivPtr locals = function.captured ? function.captured : new KivObject(KivType::activation, 2);
    // Goes by the parameters, not by the arguments, so surplus arguments get no name.
    for (std::uint32_t i = 0; i < block.parameters.count; ++i)
        locals->members.Set(block.parameters.items[i].get(), &arguments[i]);

    const KivValueBlock pool = std::exchange(script.pool, block.pool);
    KivValuePtr result = KivInterpretFunction(block, *scope, self, *locals);
    script.pool = pool;
    // A count above 1 means that something besides `locals` still holds them, such as a function
    // that was made during the call.
    if (!function.captured && locals->count > 1)
        script.closures.watch(*locals);
    return result;
}

KivValuePtr KivInvokeFunction(KivValue& self, KivValue& function, int count)
{
    KivInterpreterContext& script = kiv().script;
    const KivValuePtr held = &function; // it may remove itself from where it was found
    const KivArguments arguments = script.arguments(count);
    KivValuePtr result;
    if (const auto* native = function.as<KivNativeFunction>())
        result = native->method.call(self, arguments);
    else if (const auto* written = function.as<KivScriptFunction>())
        result = callScript(self, *written, arguments);
    script.drop(arguments.count);
    return result ? std::move(result) : KivUndefined;
}

KivValuePtr KivCall(KivValue& self, KivValue& function, std::span<const KivValuePtr> arguments)
{
    KivInterpreterContext& script = kiv().script;
    const int before = script.size();
    // Backwards, so that the first argument ends on top: for {a, b}, b is pushed before a.
    for (const KivValuePtr& argument : arguments | std::views::reverse)
        script.push(argument);
    return KivInvokeFunction(self, function, script.size() - before);
}

KivValuePtr KivNewObject(KivWhere where, const KivName& name, int count)
{
    KivInterpreterContext& script = kiv().script;
    const KivValuePtr constructor = KivGetVariable(where, name, KivLocals::first);
    if (!KivIsFunction(*constructor))
    {
        // No function will take the arguments, so they must go here, or the caller's stack would
        // be left with them.
        script.drop(script.arguments(count).count);
        return nullptr;
    }
    // Just looks at the arguments; KivInvokeFunction below takes the same ones and drops them.
    const KivValuePtr object = KivMakeObjectOfClass(name, *where.object, script.arguments(count));
    // Before the constructor runs, so that it can already use what the prototype offers. What the
    // constructor returns is ignored.
    if (KivMemberTable* members = KivGetMemberTable(*object))
        members->Set(kKivProto, prototypeOf(*constructor->as<KivObject>()));
    KivInvokeFunction(*object, *constructor, count);
    return object;
}
