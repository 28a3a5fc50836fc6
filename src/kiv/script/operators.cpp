/*
 * Runs actions that take their operands off the script's stack and push one result back.
 * KivRunOperator picks a small function for the action and hands it to unary or binary, which pop
 * the operands, or to onNumbers or onIntegers, which convert both operands on the way. The
 * overloads of result turn a plain C++ answer into a script value, so the return type of an
 * operation decides the type the script gets. The comparisons share orderOfTexts and isNear, so a
 * change there reaches several actions.
 */
#include "kiv/script/operators.h"

#include "kiv/host/random.h"
#include "kiv/host/runtime.h"
#include "kiv/value/convert.h"
#include "system/text.h"

namespace
{

using Value = KivValue;

KivValuePtr result(bool value)
{
    return KivMakeBoolean(value);
}
KivValuePtr result(std::int32_t value)
{
    return KivMakeInteger(value);
}
KivValuePtr result(float value)
{
    return KivMakeNumber(value);
}
KivValuePtr result(KivValuePtr value)
{
    return value;
}

// The popped value lives until the whole statement ends, so an operation may return a pointer to
// its own operand, as toNumber does.
void unary(KivInterpreterContext& script, auto operation)
{
    script.push(result(operation(*script.pop())));
}

void binary(KivInterpreterContext& script, auto operation)
{
    // The right operand lies on top, so b must come off first; swapped, 7 - 2 would give -5.
    const KivValuePtr b = script.pop(), a = script.pop();
    script.push(result(operation(*a, *b)));
}

void onNumbers(KivInterpreterContext& script, auto operation)
{
    binary(script, [&](Value& a, Value& b) { return operation(KivToNumber(a), KivToNumber(b)); });
}

void onIntegers(KivInterpreterContext& script, auto operation)
{
    binary(script, [&](Value& a, Value& b) { return operation(KivToInteger(a), KivToInteger(b)); });
}

bool isNear(float a, float b)
{
    return std::abs(double(a) - double(b)) < 0.001;
}

bool either(KivType type, const Value& a, const Value& b)
{
    return a.type == type || b.type == type;
}

// Compares the values if both are strings; otherwise returns nothing.
std::optional<int> orderOfTexts(Value& a, Value& b)
{
    const KivStringValue *first = a.as<KivStringValue>(), *second = b.as<KivStringValue>();
    return first && second ? std::optional(KivNameCompare(first->text, second->text)) : std::nullopt;
}

// Adds as unsigned, since signed overflow is undefined: INT32_MAX + 1 gives INT32_MIN.
std::int32_t wrappingSum(std::int32_t a, std::int32_t b)
{
    return std::int32_t(std::uint32_t(a) + std::uint32_t(b));
}

// A string on either side joins texts: 2 and "3" give "23". An integer stays an integer unless the
// other side is a number: 2 + 3 gives the integer 5, 2 + 0.5 the number 2.5.
KivValuePtr sum(Value& a, Value& b)
{
    if (either(KivType::string, a, b))
        return KivConcatValues(a, b);
    if (either(KivType::integer, a, b) && !either(KivType::number, a, b))
        return result(wrappingSum(KivToInteger(a), KivToInteger(b)));
    return result(KivToNumber(a) + KivToNumber(b));
}

// An integer keeps its type and wraps; anything else becomes a number, so the string "5" steps up
// to the number 6.
KivValuePtr stepped(Value& value, std::int32_t by)
{
    return value.is(KivType::integer) ? result(wrappingSum(KivToInteger(value), by))
                                      : result(KivToNumber(value) + float(by));
}

bool isGreater(Value& a, Value& b)
{
    const auto order = orderOfTexts(a, b);
    // Without two strings both sides become integers, so 1.7 is not greater than 1.2.
    return order ? *order > 0 : KivToInteger(a) > KivToInteger(b);
}

bool isEqual(Value& a, Value& b)
{
    // Undefined equals only undefined; without this test it would be converted and could pass for
    // 0.
    if (!a.defined || !b.defined)
        return a.defined == b.defined;
    if (const auto order = orderOfTexts(a, b))
        return *order == 0;
    if (either(KivType::string, a, b) && either(KivType::boolean, a, b))
        return false;
    // The integer 1 and the number 1.0005 are equal, as one side is a number; "7" and 7 meet as
    // integers.
    return either(KivType::number, a, b) ? isNear(KivToNumber(a), KivToNumber(b))
                                         : KivToInteger(a) == KivToInteger(b);
}

KivValuePtr extracted(KivInterpreterContext& script)
{
    // The count is on top, then the index, then the text, so the order of these pops is fixed.
    // Indices start at 1, and smaller ones count as 1.
    const std::int32_t count = KivToInteger(*script.pop()), index = std::max(KivToInteger(*script.pop()), 1);
    const WideString text = System::VornString::toWide(KivValueToString(*script.pop()));
    // Clamped because substr throws when it starts past the end. For "abcdef" with index 3 and
    // count 2, first is 2 and the result "cd"; a negative count takes the rest.
    const std::size_t first = std::min<std::size_t>(index - 1, text.size());
    return KivMakeString(System::VornString::fromWide(text.substr(first, count < 0 ? text.npos : count)));
}

KivValuePtr characterOf(Value& code)
{
    // The cast keeps the low 16 bits: 65601 becomes 65, "A". Code 0 makes an empty text, because
    // the length passed on is then 0.
    const auto unit = char16_t(KivToInteger(code));
    return code.defined ? KivMakeString(System::VornString::fromWide({&unit, unit != 0})) : nullptr;
}

std::int32_t randomBelow(Value& limit)
{
    const auto count = std::uint32_t(KivToInteger(limit));
    // A limit of 0 must not reach the modulo, and draws nothing from KivRandom. A limit of 6 gives
    // 0 to 5.
    return count ? std::int32_t(KivRandom() % count) : 0;
}

} // namespace

bool KivIsLess(KivValue& a, KivValue& b)
{
    if (const auto order = orderOfTexts(a, b))
        return *order < 0;
    // Unlike isGreater, this keeps fractions when one side is a number: 1.2 is less than 1.7.
    return either(KivType::number, a, b) ? KivToNumber(a) < KivToNumber(b)
                                         : KivToInteger(a) < KivToInteger(b);
}

void KivRunOperator(KivAction action, KivInterpreterContext& script)
{
    using enum KivAction;
    switch (action)
    {
    case add:
        return onNumbers(script, std::plus());
    case subtract:
        return onNumbers(script, std::minus());
    case multiply:
        return onNumbers(script, std::multiplies());
    case divide:
        return onNumbers(script, [](float a, float b) { return b == 0 ? nullptr : result(a / b); });
    case modulo:
        // The result of fmod has the sign of a: -7 modulo 3 is -1.
        return onNumbers(script, [](float a, float b) { return b == 0 ? nullptr : result(std::fmod(a, b)); });
    case add2:
        return binary(script, sum);
    case increment:
    case decrement:
        return unary(script, [&](Value& a) { return stepped(a, action == increment ? 1 : -1); });

    case equals:
        return onNumbers(script, isNear);
    case less:
        return onNumbers(script, std::less());
    case equals2:
        return binary(script, isEqual);
    case less2:
        return binary(script, KivIsLess);
    case greater:
        return binary(script, isGreater);
    case strictEquals:
        return binary(script, [](Value& a, Value& b)
                      { return a.type == b.type && isNear(KivToNumber(a), KivToNumber(b)); });

    case logicalAnd:
        // Both operands are already on the stack, so nothing is skipped when the first is false.
        return onNumbers(script, [](float a, float b) { return a != 0 && b != 0; });
    case logicalOr:
        return onNumbers(script, [](float a, float b) { return a != 0 || b != 0; });
    case logicalNot:
        return unary(script, [](Value& a) { return KivToNumber(a) == 0; });

    case bitAnd:
        return onIntegers(script, std::bit_and());
    case bitOr:
        return onIntegers(script, std::bit_or());
    case bitXor:
        return onIntegers(script, std::bit_xor());
    case bitLShift:
        // The mask keeps the shift within 0 to 31, since 32 or more is undefined; 33 shifts by 1.
        return onIntegers(script, [](std::int32_t a, std::int32_t b) { return a << (b & 31); });
    case bitRShift:
        return onIntegers(script, [](std::int32_t a, std::int32_t b) { return a >> (b & 31); });

    case stringEquals:
        return binary(script,
                      [](Value& a, Value& b) { return KivValueToText(a)->text == KivValueToText(b)->text; });
    case stringAdd:
        return binary(script, KivConcatValues);
    case stringExtract:
        return script.push(extracted(script));
    case asciiToChar:
        return unary(script, characterOf);

    case toInteger:
        return unary(script, KivToInteger);
    case toNumber:
        // An integer goes back as it is, since a float cannot hold all integers beyond 2 to the
        // 24th.
        return unary(script, [](Value& a) { return a.is(KivType::integer) ? &a : result(KivToNumber(a)); });
    case toString:
        return unary(script, KivValueToText);

    case randomNumber:
        return unary(script, randomBelow);
    case getTime:
        return script.push(result(std::int32_t(kiv().clock)));
    default:
        return;
    }
}
