/*
 * Runs a script's actions one by one, straight from the memory they lie in. Each step reads an
 * action, then any operands behind it, and works on the stack of the shared context, where a run
 * sees only the values it has pushed itself. Names are looked up from the clip together with the
 * override that `with` or setTarget may have set. Calls leave their arguments on the stack for the
 * code that makes the call, and a script function comes back here as a nested run. Actions without
 * a case of their own are passed on as operators.
 */
#include "kiv/script/interpreter.h"

#include "kiv/display/list.h"
#include "kiv/display/timeline.h"
#include "kiv/host/runtime.h"
#include "kiv/script/calls.h"
#include "kiv/script/operators.h"
#include "kiv/value/convert.h"

namespace
{

// The properties by the numbers that getProperty and setProperty use.
constexpr KivName kProperties[] = {
    "_x",          "_y",     "_xscale",      "_yscale",    "_currentframe", "_totalframes",  "_alpha",
    "_visible",    "_width", "_height",      "_rotation",  "_target",       "_framesloaded", "_name",
    "_droptarget", "_url",   "_highquality", "_focusrect", "_soundbuftime", "_quality",      "_xmouse",
    "_ymouse"};

// A text such as "0" is no index, so it is looked up as a member's name.
bool isIndex(const KivValue& name)
{
    return name.is(KivType::integer) || name.is(KivType::number);
}

// Returns nothing if the text isn't the address of a movie.
std::optional<std::string_view> movieOf(std::string_view url)
{
    // For a text shorter than the ending the cut is at 0 instead of wrapping below it, and the
    // comparison then fails. The result points into `url` and leaves out the ending.
    const std::size_t length = url.size() - std::min(url.size(), kKivMovieEnding.size());
    return KivNameCompare(url.substr(length), kKivMovieEnding) == 0 ? std::optional(url.substr(0, length))
                                                                    : std::nullopt;
}

// False when the text is no command.
bool KivFsCommand(std::string_view url, std::string_view argument)
{
    if (url.starts_with(kKivCommandPrefix))
        KivHost.fsCommand(url.substr(kKivCommandPrefix.size()), argument);
    return url.starts_with(kKivCommandPrefix);
}

// Made for a single call of run(). Its m_run sets the floor of the stack, `this` and the locals,
// and restores the former ones when the object ends, even if the run was given up.
class Interpreter
{
public:
    Interpreter(const KivAction* first, KivDisplayObject& clip, KivValue& self, KivObject* locals)
        : m_script(kiv().script), m_run(m_script, self, locals), m_clip(&clip), m_scope(clip), m_next(first)
    {
    }

    // With no end of its own it runs to the action `end`.
    KivValuePtr run(const KivAction* end = nullptr)
    {
        // givenUp is looked at before each action, so a limit passed in a nested call ends this
        // run too. A jump beyond `end` ends it as well.
        while (!m_script.givenUp && !(end && m_next >= end))
        {
            // Tested before the action is read, so that the first one after a `with` block already
            // runs without the override.
            if (m_next == m_withEnd)
                setOverride(nullptr);
            const KivAction action = *m_next++;
            if (action == KivAction::end)
                break;
            // The result takes its own hold of the value before the end of the run empties the
            // stack.
            if (action == KivAction::returnValue)
                return &m_script.top();
            perform(action);
        }
        return nullptr;
    }

private:
    KivWhere here() const { return {m_clip.get(), m_override.get()}; }
    void push(KivValuePtr value) { m_script.push(std::move(value)); }
    KivValuePtr pop() { return m_script.pop(); }
    KivStringPtr popText() { return KivValueToText(*pop()); }
    std::int32_t popInteger() { return KivToInteger(*pop()); }
    KivValuePtr popTarget() { return KivResolveTargetValue(here(), *pop()); }
    KivDisplayPtr popDisplayObject()
    {
        const KivValuePtr target = popTarget();
        return target ? target->as<KivDisplayObject>() : nullptr;
    }
    // Moves m_next past the operands. An action that has some must take them even if it has no use
    // for them, as gotoLabel does; otherwise they would be read as the next actions.
    template<class Block>
    Block& operands()
    {
        return KivTakeOperands<Block>(m_next);
    }

    void perform(KivAction action)
    {
        switch (action)
        {
        // The stack
        case KivAction::push:
            for (const Ref<KivValue> value : operands<KivValueBlock>().all())
                pushOperand(value.get());
            return;
        case KivAction::pop:
            return m_script.drop(1);
        case KivAction::pushDuplicate:
            return push(&m_script.top());
        case KivAction::storeRegister:
            m_script.registers[operands<std::uint32_t>()] = &m_script.top();
            return;
        case KivAction::constantPool:
            m_script.pool = operands<KivValueBlock>();
            return;
        case KivAction::jump:
            return jumpWhen(true);
        case KivAction::jumpIf:
            return jumpWhen(popInteger() != 0);

        // Variables and members
        case KivAction::getVariable:
            // An undefined name stays on the stack and is itself the result.
            if (m_script.top().defined)
                push(KivGetVariable(here(), popText()->name(), KivLocals::first));
            return;
        case KivAction::setVariable:
            return store(KivLocals::first);
        case KivAction::defineLocal:
            return store(KivLocals::only);
        case KivAction::defineLocal2:
            return declare();
        case KivAction::deleteVariable:
            // Null in place of a value deletes the name. The answer is 1 whether or not it was
            // there.
            KivSetVariable(here(), popText()->name(), nullptr, KivLocals::first);
            return push(KivMakeInteger(1));
        case KivAction::getMember:
            return push(readMember());
        case KivAction::setMember:
            return writeMember();
        case KivAction::deleteMember:
            return removeMember();
        case KivAction::getProperty:
            return push(readProperty());
        case KivAction::setProperty:
            return writeProperty();
        case KivAction::enumerate:
        case KivAction::enumerate2:
            return listMembers();
        case KivAction::setTarget:
            return target(operands<KivText>().get());
        case KivAction::setTarget2:
            return target(popText()->name());
        case KivAction::with:
            return beginWith();

        // Functions and objects
        case KivAction::defineFunction:
            return define();
        case KivAction::callFunction:
            return push(invokeFunction());
        case KivAction::callMethod:
            return push(invokeMethod());
        case KivAction::newObject:
            return push(construct());
        case KivAction::initArray:
            return push(makeArray());
        case KivAction::initObject:
            return push(makeObject());

        // The stage
        case KivAction::play:
        case KivAction::stop:
            return KivSetPlaying(*m_clip, action == KivAction::play);
        case KivAction::nextFrame:
        case KivAction::previousFrame:
            return KivStepFrame(*m_clip, action == KivAction::nextFrame ? 1 : -1);
        case KivAction::gotoFrame:
            KivGotoFrame(*m_clip, operands<std::int32_t>());
            return KivSetPlaying(*m_clip, false);
        case KivAction::gotoFrame2:
            return goToFrameOnStack(operands<std::int32_t>() != 0);
        case KivAction::gotoLabel:
            operands<KivText>();
            return;
        case KivAction::call:
            return KivCallFrame(*m_clip, popFrame());
        case KivAction::cloneSprite:
            return clone();
        case KivAction::removeSprite:
            if (const KivDisplayPtr object = popDisplayObject())
                KivRemoveCharacter(*object);
            return;
        case KivAction::targetPath:
            return push(pathOfTarget());

        // The host
        case KivAction::trace:
            // The text is an argument and not the format, so that percent signs in it are printed
            // as they are.
            return KivHost.debugPrint("%s", ("KivTrace: " + popText()->text + "\n").c_str());
        case KivAction::getUrl:
            return open(operands<KivUrlBlock>());
        case KivAction::getUrl2:
            return openFromStack();

        default:
            return KivRunOperator(action, m_script);
        }
    }

    void pushOperand(KivValue* value)
    {
        const auto index = [&] { return std::uint32_t(static_cast<KivScalar*>(value)->bits); };
        if (value && value->type == KivType::poolReference)
            value = index() < m_script.pool.count ? m_script.pool.items[index()].get() : nullptr;
        // Tested after the pool, so an entry of the pool may itself name a register.
        if (value && value->type == KivType::registerReference)
            value = m_script.registers[index()].get();
        push(value);
    }

    void jumpWhen(bool taken)
    {
        // Taken even when the jump is not. The distance counts from behind the operand: 0 goes on
        // with the next action.
        const std::int32_t distance = operands<std::int32_t>();
        if (taken)
            goOnAt(m_next + distance);
    }

    void goOnAt(const KivAction* action)
    {
        // Only a jump back can make a loop, so jumps ahead are not counted. Passing the limit sets
        // givenUp, and run() stops before the next action.
        if (action < m_next)
            m_script.countRound();
        m_next = action;
    }

    void store(KivLocals locals)
    {
        const KivValuePtr value = pop();
        KivSetVariable(here(), popText()->name(), value.get(), locals);
    }

    void declare()
    {
        const KivStringPtr name = popText();
        // Declaring a name without a value keeps what it already holds: a local x that is 5 stays
        // 5.
        if (!KivGetVariable(here(), name->name(), KivLocals::only)->defined)
            KivSetVariable(here(), name->name(), KivUndefined, KivLocals::only);
    }

    KivValuePtr readMember()
    {
        // Declarators are evaluated from left to right, so the name comes off first and then the
        // object below it. As arguments of one call the two pops would have no fixed order.
        const KivValuePtr name = pop(), object = pop();
        if (!name->defined || !object->defined)
            return nullptr;
        if (const KivArray* array = object->as<KivArray>(); array && isIndex(*name))
            return array->GetItem(KivToInteger(*name));
        if (object->is(KivType::externObject))
            return KivTakeHostText(KivHost.getExternVariable(KivValueToString(*name)));
        return KivGetVariable({object.get()}, KivValueToText(*name)->name(), KivLocals::none);
    }

    void writeMember()
    {
        const KivValuePtr value = pop(), name = pop(), object = pop();
        if (KivArray* array = object->as<KivArray>(); array && isIndex(*name))
            array->SetItem(KivToInteger(*name), value.get());
        else if (object->is(KivType::externObject))
            KivHost.setExternVariable(KivValueToString(*name), KivValueToString(*value));
        else if (KivIsTarget(*object))
            KivSetVariable({object.get(), m_override.get()}, KivValueToText(*name)->name(), value.get(),
                           KivLocals::none);
    }

    void removeMember()
    {
        const KivStringPtr name = popText();
        if (const KivValuePtr object = pop(); KivIsTarget(*object))
            KivSetVariable({object.get(), m_override.get()}, name->name(), nullptr, KivLocals::first);
        push(KivMakeInteger(1));
    }

    const KivName* popProperty()
    {
        // As unsigned, a negative number fails the same test as one that is too high: -1 becomes
        // 4294967295, while the last of the 22 names is number 21.
        const auto number = std::uint32_t(popInteger());
        if (number < std::size(kProperties))
            return &kProperties[number];
        KivReport("a script names a property that there is not");
        return nullptr;
    }

    KivValuePtr readProperty()
    {
        // The object is popped even if the number was bad, so that the stack stays in step.
        const KivName* property = popProperty();
        const KivValuePtr object = popTarget();
        return property && object
                   ? KivGetVariable({object.get(), m_override.get()}, *property, KivLocals::first)
                   : nullptr;
    }

    void writeProperty()
    {
        const KivValuePtr value = pop();
        const KivName* property = popProperty();
        if (const KivValuePtr object = popTarget(); property && object)
            KivSetVariable({object.get(), m_override.get()}, *property, value.get(), KivLocals::first);
    }

    void listMembers()
    {
        const KivValuePtr object = pop();
        KivStringValue* name = object->as<KivStringValue>();
        KivEnumerate(name ? *KivGetVariable(here(), name->name(), KivLocals::first) : *object);
    }

    // There is one override: blocks do not nest.
    void setOverride(KivValuePtr object, const KivAction* until = nullptr)
    {
        // Without `until`, as from setTarget, the override lasts until it is set again. That also
        // forgets the end of a `with` block it replaces.
        m_override = std::move(object);
        m_withEnd = until;
    }

    void target(const KivName& path)
    {
        setOverride(path.text.empty() ? nullptr : KivFindTarget(here(), path));
    }

    void beginWith()
    {
        const KivAction* end = operands<KivCode>().get();
        const KivValuePtr object = pop();
        // Resolved from the clip alone, without an earlier override. For an undefined object the
        // run goes on at the end of the block, where run() clears the override at once.
        setOverride(KivResolveTargetValue({m_clip.get()}, *object), end);
        if (!object->defined)
            goOnAt(end);
    }

    void define()
    {
        KivFunctionBlock& block = operands<KivFunctionBlock>();
        // The body lies right behind the block and must not run now. A function with a name is
        // stored as a variable and leaves nothing on the stack; one without is pushed.
        m_next += block.bodySize;
        KivValuePtr function = KivMakeScriptFunction(block, m_scope);
        if (*block.name)
            KivSetVariable(here(), block.name.get(), function.get(), KivLocals::first);
        else
            push(std::move(function));
    }

    // A misspelt name would else pass without a word.
    KivValuePtr invokeByName(KivValue& self, KivWhere where, const KivName& name, int count)
    {
        // Without an object the name is not looked up and counts as no function. KivInvokeFunction
        // is called all the same: the arguments are still on the stack, and nothing here takes
        // them off.
        const KivValuePtr function =
            where.object ? KivGetVariable(where, name, KivLocals::first) : KivUndefined;
        if (!KivIsFunction(*function))
            KivHost.debugPrint("Kiv: %.*s is no function\n", int(name.text.size()), name.text.data());
        return KivInvokeFunction(self, *function, count);
    }

    KivValuePtr invokeFunction()
    {
        // The function or its name lies on top, then the count, then the arguments, which stay.
        // For an array its first element is called.
        KivValuePtr function = pop();
        const int count = popInteger();
        if (const KivArray* array = function->as<KivArray>())
            function = array->GetItem(0);
        KivStringValue* name = function->as<KivStringValue>();
        if (!name)
            return KivInvokeFunction(*m_clip, *function, count);
        // The object that the path leads to becomes `this`; if there is none, the clip does.
        const auto [owner, leaf] = KivSplitPath(here(), name->name());
        const KivValuePtr self = owner ? owner : m_clip.get();
        return invokeByName(*self, {owner, m_override.get()}, leaf, count);
    }

    KivValuePtr invokeMethod()
    {
        const KivStringPtr name = popText();
        const KivValuePtr object = pop();
        return invokeByName(*object, {object->defined ? object.get() : nullptr}, name->name(), popInteger());
    }

    KivValuePtr construct()
    {
        const KivStringPtr name = popText();
        return KivNewObject(here(), name->name(), popInteger());
    }

    KivValuePtr makeArray()
    {
        const KivPtr array = new KivArray;
        const int wanted = popInteger();
        // Cut to what the stack holds, so a wrong count cannot make a huge array: 5 wanted with 3
        // on the stack gives 3, and -1 gives 0. The first element lies on top.
        array->elements.resize(m_script.arguments(wanted).count);
        for (KivValuePtr& element : array->elements)
            element = pop();
        return array;
    }

    KivValuePtr makeObject()
    {
        const int wanted = popInteger();
        const KivValuePtr object = KivNewObject(here(), "Object", 0);
        // Each pair takes two values: with 3 wanted and 5 on the stack there are 2 pairs. They are
        // popped even when there is no object.
        for (int pairs = std::min(wanted, m_script.size() / 2); pairs > 0; --pairs)
        {
            const KivValuePtr value = pop();
            const KivStringPtr name = popText();
            if (object)
                KivGetMemberTable(*object)->Set(name->name(), value.get());
        }
        return object;
    }

    // A label may be another sprite's; a number, even a whole one, is no frame.
    std::int32_t popFrame()
    {
        const KivValuePtr frame = pop();
        KivStringValue* label = frame->as<KivStringValue>();
        if (!label)
            return frame->is(KivType::integer) ? KivToInteger(*frame) : -1;
        const KivPath path = KivSplitPath(here(), label->name());
        const KivDisplayObject* owner = path.object ? path.object->as<KivDisplayObject>() : nullptr;
        return owner ? KivFindFrameLabel(*owner, path.leaf) : -1;
    }

    void goToFrameOnStack(bool play)
    {
        // With no such frame the clip neither moves nor changes between playing and standing
        // still.
        if (const std::int32_t frame = popFrame(); frame != -1)
        {
            KivGotoFrame(*m_clip, frame);
            KivSetPlaying(*m_clip, play);
        }
    }

    void clone()
    {
        const std::int32_t depth = popInteger();
        const KivStringPtr name = popText();
        if (const KivDisplayPtr source = popDisplayObject())
            KivCloneSprite(*source, name, depth);
    }

    KivValuePtr pathOfTarget()
    {
        const KivValuePtr object = popTarget();
        if (!object)
            return nullptr;
        KivDisplayObject* shown = object->as<KivDisplayObject>();
        return KivMakeString(shown ? KivGetTargetPath(*shown, KivPathForm::dots) : "");
    }

    void open(const KivUrlBlock& block)
    {
        if (KivFsCommand(block.url.get(), block.target.get()))
            return;
        if (const auto movie = movieOf(block.url.get()))
            kiv().movies.LoadInto(*movie, block.target.get());
    }

    void openFromStack()
    {
        KivValuePtr target = pop();
        const KivStringPtr url = popText(), path = KivValueToText(*target);
        if (KivFsCommand(url->text, path->text))
            return;
        // A text is first tried as a variable that may hold a clip. If it does not, the text
        // itself still serves as the path below.
        if (target->is(KivType::string))
            target = KivGetVariable(here(), path->name(), KivLocals::first);
        // An empty address counts as a movie with an empty name, so it does not reach the loading
        // of variables.
        const auto movie = url->text.empty() ? "" : movieOf(url->text);
        if (!movie)
            KivLoadVariablesInto({target.get(), m_override.get()}, url->text);
        else if (KivDisplayObject* shown = target->as<KivDisplayObject>())
            kiv().movies.LoadInto(*movie, *shown);
        else if (!path->text.empty())
            kiv().movies.LoadInto(*movie, path->text);
    }

    KivInterpreterContext& m_script;
    KivInterpreterContext::Run m_run;
    // Held, since the script may remove its own clip and run on.
    KivDisplayPtr m_clip;
    KivScope m_scope; // the clip may show something else before this run ends
    KivValuePtr m_override;
    const KivAction* m_next;
    // Null when the override has no end in the code; m_next never equals that.
    const KivAction* m_withEnd = nullptr;
};

} // namespace

// The locals of the call at hand stay in force. The value of a return is dropped.
void KivInterpret(const KivAction* actions, KivDisplayObject& clip)
{
    Interpreter(actions, clip, clip, kiv().script.activation).run();
}

// Reaching the end of the body without a return gives null, and so does giving up.
KivValuePtr KivInterpretFunction(const KivFunctionBlock& function, KivDisplayObject& clip, KivValue& self,
                                 KivObject& locals)
{
    return Interpreter(function.body(), clip, self, &locals).run(function.body() + function.bodySize);
}
