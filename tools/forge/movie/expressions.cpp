// Values, operators and assignments.

#include "forge/movie/script.h"

#include <numbers>

namespace Forge::Movie
{

using Kind = Node::Kind;
using Action = KivAction;
using Type = ScriptCompiler::Type;

// Follows the order of the alternatives in Constant, and has to change along with it.
static Type typeOf(const Constant& value)
{
    constexpr Type kByIndex[] = {Type::undefined, Type::boolean, Type::integer, Type::number, Type::string};
    return kByIndex[value.index()];
}

static bool isNumeric(Type type)
{
    return type == Type::integer || type == Type::number;
}

// Adds no code, so a caller may ask before deciding what to push. Sums are not worked out here: 2
// + 3 is left to the player.
std::optional<Constant> ScriptCompiler::constantOf(const Node& node) const
{
    if (node.kind == Kind::constant)
        return node.value;
    if (node.kind == Kind::name && m_scopes.constant(node))
        return *m_scopes.constant(node);
    if (node.kind == Kind::member && m_scopes.isFree(node.parts[0], "Math") &&
        node.parts[1].value == Constant("PI"))
        return std::numbers::pi_v<float>;
    // Wraps the operand as a constant node for evaluate(), so -5 becomes one integer and a double
    // negation works through the recursion. A text is left to unary(), as evaluate() would fail
    // for it.
    if (node.kind == Kind::unary && node.text == "-")
        if (const auto operand = constantOf(node.parts[0]); operand && numberOf(*operand))
            return evaluate({Kind::unary, node.where, "-", {{.kind = Kind::constant, .value = *operand}}},
                            {});
    return std::nullopt;
}

// Adds code that leaves exactly one value on the stack, and tells its type as far as it is known.
// Type::any makes the callers choose the more careful code.
Type ScriptCompiler::value(const Node& node)
{
    if (const auto constant = constantOf(node))
    {
        m_code.push(*constant);
        return typeOf(*constant);
    }
    switch (node.kind)
    {
    case Kind::unary:
        return unary(node);
    case Kind::binary:
        return binary(node);
    case Kind::conditional:
        return choice(node);
    case Kind::call:
        // No type means that the call left nothing on the stack, so an undefined is pushed to keep
        // to one value.
        if (const auto type = call(node))
            return *type;
        m_code.push(Undefined());
        return Type::undefined;
    case Kind::name:
        m_code.push(m_scopes.toRead(node)).add(Action::getVariable);
        break;
    case Kind::member:
        value(node.parts[0]);
        value(node.parts[1]);
        m_code.add(Action::getMember);
        break;
    case Kind::array:
        pushArguments(node.parts);
        m_code.add(Action::initArray);
        break;
    case Kind::object:
        // The parts are two for each member, so an object with two members has four parts and
        // pushes a count of 2.
        for (const Node& part : node.parts)
            value(part);
        m_code.push(int(node.parts.size() / 2)).add(Action::initObject);
        break;
    case Kind::function:
        function(node);
        break;
    case Kind::construct:
        construct(node);
        break;
    case Kind::assign:
        assignment(node, true);
        break;
    default:
        // What is left are ++ and --, before or behind their target.
        step(node, true);
    }
    return Type::any;
}

// For an expression whose value nobody uses: the stack ends as it began. Assignments and steps are
// told not to keep their value, which saves storing and popping it.
void ScriptCompiler::effect(const Node& node)
{
    if (node.kind == Kind::assign)
        return assignment(node, false);
    if (node.kind == Kind::prefix || node.kind == Kind::postfix)
        return step(node, false);
    if (node.kind != Kind::call)
        value(node);
    // A call that leaves nothing must not be followed by a pop, which would take a value belonging
    // to something else.
    if (node.kind != Kind::call || call(node))
        m_code.add(Action::pop);
}

// ---- Truth

// Turns the value into whether it is false. The player's own test takes every object and most texts for 0, so
// anything that may be one is judged by its text.
void ScriptCompiler::falseness(Type type)
{
    // For these types the player's own test is enough.
    if (type != Type::any && type != Type::string)
    {
        m_code.add(Action::logicalNot);
        return;
    }
    // The text is kept in register A, as each comparison uses up its operands. Whatever was in
    // that register before is lost. A "0" or "false" ends as true.
    m_code.add(Action::toString).store(kA).push("").add(Action::stringEquals);
    for (const char* text : {"0", "false"})
        m_code.push(kA, text).add(Action::stringEquals).add(Action::logicalOr);
}

void ScriptCompiler::jumpWhen(bool truth, const Node& test, Label to)
{
    // A negation costs no code here: it swaps the outcome to wait for.
    if (test.kind == Kind::unary && test.text == "!")
        return jumpWhen(!truth, test.parts[0], to);
    if (test.kind == Kind::binary && (test.text == "&&" || test.text == "||"))
    {
        // The value of the left side that settles the whole: true for "||", false for "&&".
        const bool decides = test.text == "||";
        const Label past = m_code.newLabel();
        // To jump when a && b is true, a false a skips to past and b decides. To jump when it is
        // false, a false a goes to the target at once. Either way the right side runs just when it
        // is needed.
        jumpWhen(decides, test.parts[0], decides == truth ? to : past);
        jumpWhen(truth, test.parts[1], to);
        m_code.place(past);
        return;
    }
    const Type type = value(test);
    // The jump takes a boolean or integer as it is when truth is wanted. Anything else goes
    // through falseness(), and is turned round once more to wait for truth.
    if (!truth || (type != Type::boolean && type != Type::integer))
    {
        falseness(type);
        if (truth)
            m_code.add(Action::logicalNot);
    }
    m_code.jump(Action::jumpIf, to);
}

Type ScriptCompiler::choice(const Node& node)
{
    const Label otherwise = m_code.newLabel(), end = m_code.newLabel();
    jumpWhen(false, node.parts[0], otherwise);
    const Type first = value(node.parts[1]);
    m_code.jump(Action::jump, end).place(otherwise);
    const Type second = value(node.parts[2]);
    // Placing the label also keeps the next push from joining one in the second branch. The first
    // branch jumps here and would miss the joined values.
    m_code.place(end);
    return first == second ? first : Type::any;
}

// "&&" and "||" give one of their two sides.
Type ScriptCompiler::either(const Node& node)
{
    const Label end = m_code.newLabel();
    const Type first = value(node.parts[0]);
    // One copy is for the test, the other stays as the result if the left side decides. If not, it
    // is popped before the right side runs, so both ways leave one value.
    m_code.add(Action::pushDuplicate);
    falseness(first);
    // "&&" keeps a false left side and "||" a true one. In 0 || 5 the test says false, turned
    // round from true, so there is no jump and 5 is the result.
    if (node.text == "||")
        m_code.add(Action::logicalNot);
    m_code.jump(Action::jumpIf, end).add(Action::pop);
    const Type second = value(node.parts[1]);
    m_code.place(end);
    return first == second ? first : Type::any;
}

// ---- Comparisons

// The two values on top stay there, and are in the registers too.
void ScriptCompiler::keepBoth()
{
    // Storing leaves the value on the stack, so the top must be popped to reach the one below.
    // With x under y this ends with x in A, y in B, and both on the stack as before.
    m_code.store(kB).add(Action::pop).store(kA).push(kB);
}

// Against an integer the player would cut "2.5" down to 2.
static Constant forComparing(const Constant& constant)
{
    const auto* whole = std::get_if<std::int32_t>(&constant);
    // Within 2 to the 24th a float holds each integer exactly. Beyond, 16777217 would turn into
    // 16777216, so such a constant stays an integer.
    return whole && *whole > -(1 << 24) && *whole < 1 << 24 ? Constant(float(*whole)) : constant;
}

Type ScriptCompiler::compared(const Node& node)
{
    const auto constant = constantOf(node);
    return value(constant ? Node{.kind = Kind::constant, .value = forComparing(*constant)} : node);
}

// The typed "equals" minds no case and finds all clips equal; the one for texts knows no numbers.
void ScriptCompiler::equality(Type left, Type right)
{
    // One side that is surely no text is enough for the typed test. If one is surely a text, the
    // texts are compared.
    const auto mayBeText = [](Type type) { return type == Type::any || type == Type::string; };
    if (!mayBeText(left) || !mayBeText(right))
        m_code.add(Action::equals2);
    else if (left == Type::string || right == Type::string)
        m_code.add(Action::stringEquals);
    else
    {
        // Neither type is known, so both tests must agree. "A" and "a" pass the first and fail the
        // second. The registers hold the operands for the second test, since the first uses them
        // up.
        keepBoth();
        m_code.add(Action::equals2).push(kA, kB).add(Action::stringEquals).add(Action::logicalAnd);
    }
}

// The player's "greater" cuts numbers down to integers, so all four are made of its "less".
Type ScriptCompiler::comparison(const Node& node)
{
    const Type left = compared(node.parts[0]), right = compared(node.parts[1]);
    if (node.text == "==" || node.text == "!=")
        equality(left, right);
    else
    {
        // Swaps the operands through the registers: a > b is b < a, and a <= b is the opposite of
        // that.
        if (node.text == ">" || node.text == "<=")
            m_code.store(kB).add(Action::pop).store(kA).add(Action::pop).push(kB, kA);
        m_code.add(Action::less2);
    }
    // Covers "!=", "<=" and ">=", whose code so far has computed "==", "<" and ">".
    if (node.text != "==" && node.text.ends_with('='))
        m_code.add(Action::logicalNot);
    return Type::boolean;
}

// ---- Arithmetic

Type ScriptCompiler::unary(const Node& node)
{
    // Comes before the operand is evaluated, because delete needs the place and not the value in
    // it.
    if (node.text == "delete")
    {
        remove(node.parts[0]);
        return Type::integer;
    }
    const Type type = value(node.parts[0]);
    // ~5 is 5 xor -1, which is -6. A minus on anything but a constant number multiplies by -1, and
    // a plus just converts to a number.
    if (node.text == "!")
        falseness(type);
    else if (node.text == "~")
        m_code.push(-1).add(Action::bitXor);
    else if (node.text == "-")
        m_code.push(-1).add(Action::multiply);
    else
        m_code.add(Action::toNumber);
    return node.text == "!" ? Type::boolean : node.text == "~" ? Type::integer : Type::number;
}

// With the left side on the stack.
Type ScriptCompiler::arithmetic(const std::string& sign, Type left, const Node& right)
{
    // Only a sum keeps integers beyond 16 million exact, and the numbers of texts are that large.
    const auto constant = constantOf(right);
    // Turns a - 3 into a + -3. The left side is made a number first, or the addition would join a
    // text "5" to it. Negative constants keep to the subtraction, as the lowest integer has no
    // positive counterpart.
    if (const auto* whole = constant ? std::get_if<std::int32_t>(&*constant) : nullptr;
        whole && *whole >= 0 && sign == "-")
    {
        m_code.add(Action::toNumber).push(-*whole).add(Action::add2);
        return Type::number;
    }

    struct Operator
    {
        std::string_view sign;
        Action action;
        Type result;
    };
    constexpr Operator kOperators[] = {
        {"+", Action::add2, Type::any},           {"-", Action::subtract, Type::number},
        {"*", Action::multiply, Type::number},    {"/", Action::divide, Type::number},
        {"%", Action::modulo, Type::number},      {"&", Action::bitAnd, Type::integer},
        {"|", Action::bitOr, Type::integer},      {"^", Action::bitXor, Type::integer},
        {"<<", Action::bitLShift, Type::integer}, {">>", Action::bitRShift, Type::integer}};
    // The sign must be in the table: a miss would read past its end.
    const Operator& found = *std::ranges::find(kOperators, sign, &Operator::sign);
    const Type other = value(right);
    m_code.add(found.action);
    if (sign != "+")
        return found.result;
    // One known text makes the sum a text. With a side of unknown type the result may be either,
    // so it stays any.
    if (left == Type::string || other == Type::string)
        return Type::string;
    return isNumeric(left) && isNumeric(other) ? Type::number : Type::any;
}

Type ScriptCompiler::binary(const Node& node)
{
    if (node.text == "&&" || node.text == "||")
        return either(node);
    // The last test catches "==", "!=", "<=" and ">=". Shifts pass by it, since "<<" neither
    // equals "<" nor ends in "=".
    if (node.text == "<" || node.text == ">" || node.text.ends_with('='))
        return comparison(node);
    // The left side's code is added while the arguments are evaluated, the right side's inside
    // arithmetic(), so the operands reach the stack in order.
    return arithmetic(node.text, value(node.parts[0]), node.parts[1]);
}

// ---- Assignments: what names the place goes on the stack first, then the value.

void ScriptCompiler::beginStore(const Node& target)
{
    // Leaves one entry for a variable, its name, and two for a member, the object and the member's
    // name. endStore() and remove() count on that.
    if (target.kind == Kind::name)
        m_code.push(m_scopes.toWrite(target));
    else if (target.kind != Kind::member)
        target.where.fail("only a variable or a member can be changed");
    else if (target.parts[1].value == Constant("length"))
        target.parts[1].where.fail("a length cannot be set: shorten an array with splice");
    else
    {
        value(target.parts[0]);
        value(target.parts[1]);
    }
}

void ScriptCompiler::loadTarget(const Node& target)
{
    if (target.kind == Kind::name)
        value(target);
    else
    {
        // Reads the member from copies, so the object and the index are evaluated once: in a[i++]
        // += 1 the index moves by one. The originals stay below the value for endStore().
        keepBoth();
        m_code.push(kA, kB).add(Action::getMember);
    }
}

void ScriptCompiler::endStore(const Node& target)
{
    // Must treat the target as beginStore() did, since the action decides how many entries are
    // taken from the stack.
    m_code.add(target.kind == Kind::member ? Action::setMember
               : m_scopes.local(target)    ? Action::defineLocal
                                           : Action::setVariable);
}

void ScriptCompiler::assignment(const Node& node, bool wanted)
{
    const Node& target = node.parts[0];
    beginStore(target);
    if (!node.text.empty())
    {
        loadTarget(target);
        // The type of the old value is not known while compiling, so it counts as any.
        arithmetic(node.text, Type::any, node.parts[1]);
    }
    else if (const Node& given = node.parts[1]; given.kind == Kind::function) // by this name it calls itself
        function({Kind::function, given.where, target.text, given.parts});
    else
        value(given);
    // Stored after the right side is done, because its code may use register A itself, and before
    // the store uses the value up.
    if (wanted)
        m_code.store(kA);
    endStore(target);
    if (wanted)
        m_code.push(kA);
}

void ScriptCompiler::step(const Node& node, bool wanted)
{
    const Node& target = node.parts[0];
    beginStore(target);
    loadTarget(target);
    // The result of x++ is the old value as a number: with "5" in x it is 5, and x becomes 6. The
    // prefix form stores after the change instead.
    if (wanted && node.kind == Kind::postfix)
        m_code.add(Action::toNumber).store(kA);
    m_code.add(node.text == "++" ? Action::increment : Action::decrement);
    if (wanted && node.kind == Kind::prefix)
        m_code.store(kA);
    endStore(target);
    if (wanted)
        m_code.push(kA);
}

void ScriptCompiler::remove(const Node& target)
{
    if (target.kind == Kind::name && m_scopes.local(target))
        target.where.fail("a local cannot be deleted");
    // A deletion needs the same entries on the stack as a store, without the value. So deleting a
    // length is refused there too.
    beginStore(target);
    m_code.add(target.kind == Kind::member ? Action::deleteMember : Action::deleteVariable);
}

} // namespace Forge::Movie
