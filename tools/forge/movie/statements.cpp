// Statements, and the bodies of functions.

#include "forge/movie/script.h"

#include <ranges>

namespace Forge::Movie
{

using Kind = Node::Kind;
using Action = KivAction;

// Every block gets a compiler of its own, so registers, exits and labels are not shared between
// blocks; what is shared comes in through `constants` and `clip`.
Code ScriptCompiler::compile(const Node& block, const Constants& constants, ClipNames& clip)
{
    ScriptCompiler compiler(constants, clip);
    compiler.body(block);
    return std::move(compiler.m_code);
}

// Lets a declaration be stored to by the same route as an ordinary assignment.
static Node nameOf(const Node& declaration)
{
    return {Kind::name, declaration.where, declaration.text};
}

// Its functions first, so that they can be called above the place where they stand.
void ScriptCompiler::body(const Node& block)
{
    for (const Node& node : block.parts)
        if (node.kind == Kind::function)
        {
            // A built-in's name can be taken only where it is a local one.
            if (isBuiltIn(node.text) && !m_scopes.local(nameOf(node)))
                node.where.fail(node.text + " is built in");
            beginStore(nameOf(node));
            function(node);
            endStore(nameOf(node));
        }
    for (const Node& node : block.parts)
        if (node.kind != Kind::function)
            statement(node);
}

void ScriptCompiler::function(const Node& node)
{
    Scopes::Locals locals = m_scopes.enter(node);
    // The loops around a function are set aside while its body is compiled, or a "break" inside
    // could jump to a label outside the function. They are put back at the end.
    const std::vector<Exit> exits = std::exchange(m_exits, {});
    const Label end = m_code.newLabel();
    locals.parameters.insert(locals.parameters.begin(), "");
    m_code.add({.action = Action::defineFunction, .texts = locals.parameters, .to = end});
    // The other locals are defined before the body runs, so they exist throughout the function,
    // wherever they are declared.
    for (const std::string& local : locals.others)
        m_code.push(local, Undefined()).add(Action::defineLocal);
    body(node.parts[0]);
    m_code.place(end);
    m_exits = exits;
    m_scopes.leave();
}

void ScriptCompiler::statement(const Node& node)
{
    switch (node.kind)
    {
    case Kind::nothing:
        return;
    case Kind::block:
        for (const Node& part : node.parts)
            statement(part);
        return;
    case Kind::declare:
        m_scopes.toWrite(nameOf(node));
        // A declaration with a value is compiled as an assignment.
        if (node.parts[0])
            effect({Kind::assign, node.where, "", {nameOf(node), node.parts[0]}});
        return;
    case Kind::function:
        // body takes only the functions directly in its block, so one that arrives here is nested
        // deeper.
        node.where.fail("a function with a name stands outside any \"if\", loop or block");
    case Kind::ifElse:
        return ifElse(node);
    case Kind::loop:
    case Kind::doWhile:
        return loop(node);
    case Kind::forEach:
        return node.text == "in" ? forIn(node) : forOf(node);
    case Kind::switchCase:
        return switchCase(node);
    case Kind::jumpOut:
        return jumpOut(node);
    case Kind::giveBack:
        // returnValue takes a value from the stack, so a return without one pushes an empty
        // constant.
        value(node.parts[0] ? node.parts[0] : Node{Kind::constant});
        m_code.add(Action::returnValue);
        return;
    default:
        return effect(node);
    }
}

void ScriptCompiler::ifElse(const Node& node)
{
    const Label otherwise = m_code.newLabel(), end = m_code.newLabel();
    jumpWhen(false, node.parts[0], otherwise);
    statement(node.parts[1]);
    // Without an "else" both labels fall on the same place and the jump is not needed.
    if (node.parts[2])
        m_code.jump(Action::jump, end);
    m_code.place(otherwise);
    statement(node.parts[2]);
    m_code.place(end);
}

void ScriptCompiler::loopBody(const Node& node, Exit exit)
{
    // The exit holds only while this body is compiled; jumpOut searches the list from its end.
    m_exits.push_back(exit);
    statement(node);
    m_exits.pop_back();
}

void ScriptCompiler::loop(const Node& node)
{
    const Label top = m_code.newLabel(), next = m_code.newLabel(), test = m_code.newLabel(),
                end = m_code.newLabel();
    // The test stands at the bottom, which saves a jump in each round. A `loop` enters there,
    // while a `doWhile` runs its body first. "continue" goes to `next`, so that the step in
    // parts[1] is not skipped.
    if (node.kind == Kind::loop)
        m_code.jump(Action::jump, test);
    m_code.place(top);
    loopBody(node.parts[2], {end, next});
    m_code.place(next);
    statement(node.parts[1]);
    m_code.place(test);
    if (node.parts[0])
        jumpWhen(true, node.parts[0], top);
    else
        m_code.jump(Action::jump, top);
    m_code.place(end);
}

// The names wait on the stack, above an undefined.
void ScriptCompiler::forIn(const Node& node)
{
    const Label next = m_code.newLabel(), leave = m_code.newLabel(), end = m_code.newLabel();
    // Takes one name off the stack and keeps it in kA; the undefined below the names ends the loop
    // and is used up by the comparison.
    const auto takeName = [&]
    { m_code.store(kA).push(Undefined()).add(Action::equals2).jump(Action::jumpIf, end); };
    value(node.parts[1]);
    m_code.add(Action::enumerate2).place(next);
    takeName();
    beginStore(node.parts[0]);
    m_code.push(kA);
    endStore(node.parts[0]);
    loopBody(node.parts[2], {leave, next});
    // "break" comes to `leave`, which takes off the names still waiting, down to the undefined.
    // Without it they would stay on the stack.
    m_code.jump(Action::jump, next).place(leave);
    takeName();
    m_code.jump(Action::jump, leave).place(end);
}

// The array and the next index wait on the stack.
void ScriptCompiler::forOf(const Node& node)
{
    const Label next = m_code.newLabel(), end = m_code.newLabel();
    value(node.parts[1]);
    m_code.push(0).place(next);
    keepBoth();
    // The index on the stack is raised at once, while kB keeps the current one for the test and
    // the access, so "continue" can go straight to `next`. The length is read anew in each round.
    // With two elements the tests are 0 < 2, 1 < 2 and 2 < 2, and the last one leaves.
    m_code.add(Action::increment).push(kB, kA, "length").add(Action::getMember).add(Action::less2);
    m_code.add(Action::logicalNot).jump(Action::jumpIf, end);
    beginStore(node.parts[0]);
    m_code.push(kA, kB).add(Action::getMember);
    endStore(node.parts[0]);
    loopBody(node.parts[2], {end, next});
    m_code.jump(Action::jump, next).place(end).add(Action::pop).add(Action::pop);
}

// The value is off the stack before any case runs.
void ScriptCompiler::switchCase(const Node& node)
{
    const Label end = m_code.newLabel();
    Label otherwise = end;
    std::vector<Label> bodies;
    const Type type = value(node.parts[0]);
    for (std::size_t i = 1; i < node.parts.size(); i += 2)
    {
        bodies.push_back(m_code.newLabel());
        if (!node.parts[i])
        {
            // The default is only noted here and jumped to after all tests have failed, so it may
            // stand anywhere among the cases.
            otherwise = bodies.back();
            continue;
        }
        const Label next = m_code.newLabel();
        // The comparison uses up the copy, and the value stays for the next case.
        m_code.add(Action::pushDuplicate);
        equality(type, compared(node.parts[i]));
        m_code.add(Action::logicalNot).jump(Action::jumpIf, next);
        m_code.add(Action::pop).jump(Action::jump, bodies.back()).place(next);
    }
    m_code.add(Action::pop).jump(Action::jump, otherwise);
    for (std::size_t i = 0; i < bodies.size(); ++i)
    {
        m_code.place(bodies[i]);
        // The parts after the first are pairs of test and body, so body i is at 2 + 2i. The bodies
        // follow one another without jumps, so one without a "break" runs on into the next.
        loopBody(node.parts[2 + i * 2], {end});
    }
    m_code.place(end);
}

void ScriptCompiler::jumpOut(const Node& node)
{
    for (const Exit& exit : m_exits | std::views::reverse)
        if (const auto to = node.text == "break" ? exit.onBreak : exit.onContinue)
        {
            m_code.jump(Action::jump, *to);
            return;
        }
    node.where.fail("\"" + node.text + "\" stands in no loop");
}

} // namespace Forge::Movie
