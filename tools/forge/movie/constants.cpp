/*
 * Works out constant expressions while a movie is compiled. evaluate() goes down the tree and
 * hands each operator with its two finished values to calculate(), which joins texts or computes
 * in double. The result is then stored as an integer again where it is whole, and whatever cannot
 * be computed fails at its place in the source.
 */
#include "forge/movie/constants.h"

namespace Forge::Movie
{

// Empty for texts, even "5", and for booleans.
std::optional<double> numberOf(const Constant& value)
{
    if (const auto* whole = std::get_if<std::int32_t>(&value))
        return *whole;
    if (const auto* number = std::get_if<float>(&value))
        return *number;
    return std::nullopt;
}

// 6 / 3 gives the integer 2, which can serve as a repeat count; 3 / 2 gives the float 1.5. The
// limit keeps the cast in range.
static Constant constantOf(double number)
{
    const bool isWhole = number == std::trunc(number) && std::abs(number) <= INT32_MAX;
    return isWhole ? Constant(std::int32_t(number)) : Constant(float(number));
}

static std::string textOf(const Constant& value, const Where& where)
{
    if (const auto* whole = std::get_if<std::int32_t>(&value))
        return std::to_string(*whole);
    if (const auto* text = std::get_if<std::string>(&value))
        return *text;
    where.fail("only texts and whole numbers can be added to a text here");
}

static Constant calculate(char sign, const Constant& left, const Constant& right, const Where& where)
{
    // One text is enough to make this a joining: "frame" + 3 gives "frame3". A float on the other
    // side fails.
    if (sign == '+' &&
        (std::holds_alternative<std::string>(left) || std::holds_alternative<std::string>(right)))
        return textOf(left, where) + textOf(right, where);
    const auto a = numberOf(left), b = numberOf(right);
    if (!a || !b)
        where.fail("this needs numbers");
    if ((sign == '/' || sign == '%') && *b == 0)
        where.fail("this divides by 0");
    return constantOf(sign == '+'   ? *a + *b
                      : sign == '-' ? *a - *b
                      : sign == '*' ? *a * *b
                      : sign == '/' ? *a / *b
                                    : std::fmod(*a, *b));
}

Constant evaluate(const Node& node, const Constants& constants)
{
    const auto part = [&](int i) { return evaluate(node.parts[i], constants); };
    if (node.kind == Node::Kind::constant)
        return node.value;
    if (node.kind == Node::Kind::name)
    {
        const auto found = constants.find(node.text);
        if (found == constants.end())
            node.where.fail("there is no constant " + node.text);
        return found->second;
    }
    // Negation is 0 minus the operand, so negating a text fails like any other subtraction with
    // one.
    if (node.kind == Node::Kind::unary && node.text == "-")
        return calculate('-', 0, part(0), node.where);
    if (node.kind == Node::Kind::binary &&
        std::string_view("+-*/%").find(node.text) != std::string_view::npos)
        return calculate(node.text[0], part(0), part(1), node.where);
    node.where.fail("outside a script there are only constants and + - * / %");
}

} // namespace Forge::Movie
