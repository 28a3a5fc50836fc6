/*
 * Builds the tree of a movie from its tokens by recursive descent. file() reads items up to the
 * end of the source, and each item leads on to attributes, nested items, a block of statements or
 * an expression. The methods share one cursor in m_tokens: each takes the tokens of its piece and
 * leaves the cursor behind the last of them. A mistake ends the reading at once through
 * Where::fail, which throws, so there is no recovery and no half tree.
 */
#include "forge/movie/syntax.h"

#include "forge/movie/tokens.h"

namespace Forge::Movie
{
namespace
{

using Kind = Node::Kind;

// What people who know JavaScript will try, and the player cannot do.
constexpr std::pair<std::string_view, std::string_view> kRefused[] = {
    {"===", "write \"==\""},
    {"!==", "write \"!=\""},
    {">>>", "write \">>\""},
    {"=>", "write function (…) { … }"},
    {"let", "write \"var\""},
    {"const", "it belongs outside the script; in here write \"var\""},
    {"typeof", "compare with undefined"},
    {"instanceof", "give the object a member that says what it is"},
    {"arguments", "name the parameters, or pass an array"},
    {"with", "name the object each time"},
    {"class", "write a function and its prototype"},
    {"try", "nothing is ever thrown"},
    {"throw", "nothing could catch it"}};

// name() turns these down, so that a misplaced one is reported and not read as a variable. Behind
// a dot they are still good names for members.
constexpr std::string_view kKeywords[] = {"var",    "if",       "else", "while",   "do",    "for",
                                          "in",     "switch",   "case", "default", "break", "continue",
                                          "return", "function", "new",  "delete"};

// The loosest first.
const std::vector<std::vector<std::string_view>> kOperators = {
    {"||"},       {"&&"},     {"|"},          {"^"}, {"&"}, {"==", "!="}, {"<", ">", "<=", ">="},
    {"<<", ">>"}, {"+", "-"}, {"*", "/", "%"}};

// Many nodes are built in braces from calls that take tokens. C++ evaluates a braced list from
// left to right, so the parts are read in the order of the source. As arguments in round
// parentheses the same calls would have no fixed order.
class Parser
{
public:
    // All of the source becomes tokens here, so a sign that means nothing is reported before any
    // mistake of syntax, even one further up.
    Parser(const std::string& file, std::string_view source) : m_tokens(file, source) {}

    std::vector<Item> file()
    {
        std::vector<Item> items;
        while (!m_tokens.atEnd())
            items.push_back(item());
        return items;
    }

private:
    // ---- Layout

    Item item()
    {
        // Taken as any word and not by name(), which would refuse "const".
        Item item{here(), m_tokens.word("an element, a frame or a script")};
        if (item.keyword == "script")
            item.node = block();
        else if (item.keyword == "import")
            item.node = primary();
        else if (item.keyword == "on")
        {
            item.name = m_tokens.word("an event");
            item.node = block();
        }
        else if (item.keyword == "const")
        {
            item.name = name();
            m_tokens.expect("=");
            item.node = expression();
        }
        else if (item.keyword == "repeat")
        {
            item.name = name();
            item.node = inParentheses();
            items(item);
        }
        else
            element(item);
        // Optional between items, unlike the one behind a simple statement.
        m_tokens.take(";");
        return item;
    }

    // Any other keyword makes an element; whether there is such an element is not asked here.
    // Name, attributes and items may each be missing, but the check for "(" or "{" keeps a lone
    // word from passing as an element.
    void element(Item& item)
    {
        if (m_tokens.peek().kind == Token::Kind::word)
            item.name = name();
        if (!m_tokens.sees("(") && !m_tokens.sees("{"))
            m_tokens.expected("\"(\" or \"{\"");
        if (m_tokens.take("("))
            m_tokens.list(")", [&] { item.attributes.push_back(attribute()); });
        if (m_tokens.sees("{"))
            items(item);
    }

    Attribute attribute()
    {
        Attribute attribute{here(), m_tokens.word("an attribute's name")};
        m_tokens.expect(":");
        attribute.value = expression();
        return attribute;
    }

    void items(Item& parent)
    {
        m_tokens.expect("{");
        while (!closes(parent.where))
            parent.items.push_back(item());
    }

    // ---- Statements

    Node block()
    {
        Node block{Kind::block, here()};
        m_tokens.expect("{");
        while (!closes(block.where))
            block.parts.push_back(statement());
        return block;
    }

    Node statement()
    {
        const Where where = here();
        // A brace that begins a statement opens a block. Only where primary() looks for a value
        // does it open an object.
        if (m_tokens.sees("{"))
            return block();
        if (m_tokens.take("function"))
            return function(where, name());
        // The inner statement() takes an "else" before the outer one can look for it: in "if (a)
        // if (b) x; else y;" it belongs to b. Without one the third part is a node of kind
        // nothing, so there are three parts either way.
        if (m_tokens.take("if"))
            return {Kind::ifElse,
                    where,
                    "",
                    {inParentheses(), statement(), m_tokens.take("else") ? statement() : Node()}};
        // The empty step gives `while` the same three parts as `for`.
        if (m_tokens.take("while"))
            return {Kind::loop, where, "", {inParentheses(), Node(), statement()}};
        if (m_tokens.take("for"))
            return forLoop(where);
        if (m_tokens.take("switch"))
            return switchCase(where);
        Node simple = simpleStatement();
        // A lone ";" is a statement too: clause() sees it at once and returns an empty block.
        m_tokens.expect(";");
        return simple;
    }

    Node simpleStatement()
    {
        const Where where = here();
        if (m_tokens.sees("break") || m_tokens.sees("continue"))
            return {Kind::jumpOut, where, m_tokens.next().text};
        if (m_tokens.take("return"))
            return {Kind::giveBack, where, "", {m_tokens.sees(";") ? Node() : expression()}};
        if (!m_tokens.take("do"))
            return clause(";");
        // The body comes first in the source but last among the parts, so it must be read before
        // the list is begun.
        Node body = statement();
        m_tokens.expect("while");
        return {Kind::doWhile, where, "", {inParentheses(), Node(), std::move(body)}};
    }

    // Declarations or expressions with commas between them, or nothing.
    Node clause(std::string_view end)
    {
        // The end sign is only looked at; the caller takes it. It is ";" for a statement or the
        // start of a loop, and ")" for the step of a loop.
        Node all{Kind::block, here()};
        if (m_tokens.sees(end))
            return all;
        // Asked once, as one `var` covers the whole clause: "var a = 1, b" gives two declarations,
        // the second with nothing as its value.
        const bool declares = m_tokens.take("var");
        do
            all.parts.push_back(
                declares ? Node{Kind::declare, here(), name(), {m_tokens.take("=") ? expression() : Node()}}
                         : expression());
        while (m_tokens.take(","));
        return all;
    }

    Node forLoop(const Where& where)
    {
        m_tokens.expect("(");
        // The word that tells the two forms apart stands behind the variable. In "k in list" that
        // is peek(1); in "var k in list" `declares` adds one and it is peek(2).
        const bool declares = m_tokens.sees("var");
        if (const std::string way = m_tokens.peek(declares + 1).text; way == "in" || way == "of")
        {
            m_tokens.take("var");
            const Node variable{Kind::name, here(), name()};
            m_tokens.next();
            Node object = expression();
            m_tokens.expect(")");
            // Without `var` the first part is nothing, but it keeps its place, so the loop is the
            // second part in both cases.
            return {Kind::block,
                    where,
                    "",
                    {declares ? Node{Kind::declare, variable.where, variable.text, {Node()}} : Node(),
                     {Kind::forEach, where, way, {variable, std::move(object), statement()}}}};
        }
        Node first = clause(";");
        m_tokens.expect(";");
        Node test = m_tokens.sees(";") ? Node() : expression();
        m_tokens.expect(";");
        Node step = clause(")");
        m_tokens.expect(")");
        // "for (i = 0; i < 3; ++i) f();" becomes a block of two parts: the start, and a loop with
        // i < 3, ++i and f(). A missing test stays nothing.
        return {Kind::block,
                where,
                "",
                {std::move(first), {Kind::loop, where, "", {std::move(test), std::move(step), statement()}}}};
    }

    Node switchCase(const Where& where)
    {
        Node all{Kind::switchCase, where, "", {inParentheses()}};
        m_tokens.expect("{");
        while (!closes(where))
        {
            if (!m_tokens.sees("case") && !m_tokens.sees("default"))
                m_tokens.expected("\"case\" or \"default\"");
            // Tests and bodies take turns behind the value. "case 1: case 2: f();" adds 1, an
            // empty block, 2 and a block with f().
            all.parts.push_back(m_tokens.next().text == "case" ? expression() : Node());
            m_tokens.expect(":");
            // The reference holds while this body is read, since statements are added to
            // body.parts and not to all.parts. The next case may move it.
            Node& body = all.parts.emplace_back(Node{Kind::block, here()});
            // The "}" is left for closes(), which ends the outer loop with it.
            while (!m_tokens.sees("case") && !m_tokens.sees("default") && !m_tokens.sees("}"))
                body.parts.push_back(statement());
        }
        return all;
    }

    Node function(const Where& where, std::string itsName)
    {
        // Part 0 is kept free for the body, which is read after the parameters. So the first
        // parameter is part 1.
        Node function{Kind::function, where, std::move(itsName), {Node()}};
        m_tokens.expect("(");
        m_tokens.list(")", [&] { function.parts.push_back({Kind::name, here(), name()}); });
        function.parts[0] = block();
        return function;
    }

    // ---- Expressions

    Node expression()
    {
        Node left = binary(0);
        // Taking a token only moves the cursor, so this is still the sign afterwards, and the node
        // gets its position and not that of the left side.
        const Token& sign = m_tokens.peek();
        if (m_tokens.take("?"))
        {
            Node then = expression();
            m_tokens.expect(":");
            return {Kind::conditional, sign.where, "", {std::move(left), std::move(then), expression()}};
        }
        // Comparisons have been taken by now.
        if (sign.kind != Token::Kind::sign || !sign.text.ends_with('='))
            return left;
        // "+=" leaves "+" as the text, and "=" leaves "". The value is a full expression again, so
        // a = b = 1 is read as a = (b = 1).
        m_tokens.next();
        return {Kind::assign,
                sign.where,
                sign.text.substr(0, sign.text.size() - 1),
                {std::move(left), expression()}};
    }

    // Operands are read one level tighter, and behind the tightest level comes unary(). In 1 + 2 *
    // 3 the right side of "+" is therefore all of 2 * 3. The loop puts what it has on the left, so
    // 8 - 3 - 2 is (8 - 3) - 2.
    Node binary(std::size_t level)
    {
        if (level == kOperators.size())
            return unary();
        Node left = binary(level + 1);
        while (std::ranges::count(kOperators[level], m_tokens.peek().text))
        {
            const Token& sign = m_tokens.next();
            left = {Kind::binary, sign.where, sign.text, {std::move(left), binary(level + 1)}};
        }
        return left;
    }

    Node unary()
    {
        // Signs in front nest towards the operand, and chain() binds tighter than they do: -a.b
        // negates the member, not a.
        const Token& sign = m_tokens.peek();
        if (m_tokens.take("++") || m_tokens.take("--"))
            return {Kind::prefix, sign.where, sign.text, {unary()}};
        for (const char* known : {"!", "-", "+", "~", "delete"})
            if (m_tokens.take(known))
                return {Kind::unary, sign.where, sign.text, {unary()}};
        Node operand = chain();
        if (const Token& behind = m_tokens.peek(); m_tokens.take("++") || m_tokens.take("--"))
            operand = {Kind::postfix, behind.where, behind.text, {std::move(operand)}};
        // Behind an operand is where "===", ">>>" or "instanceof" would stand, so here they get
        // their advice instead of a puzzling message about a missing ";".
        if (!m_tokens.sees("const")) // which begins the next item
            refuseWhatThePlayerLacks();
        return operand;
    }

    Node chain()
    {
        for (Node node = primary();;)
        {
            // A copy, since node is moved away below. Every link has the position of the chain's
            // beginning: in a.b(c)[d] the call and both members are placed at a.
            const Where where = node.where;
            if (m_tokens.take("."))
                node = {Kind::member, where, "", {std::move(node), key()}};
            else if (m_tokens.take("["))
            {
                node = {Kind::member, where, "", {std::move(node), expression()}};
                m_tokens.expect("]");
            }
            else if (m_tokens.take("("))
                node = withList({Kind::call, where, "", {std::move(node)}}, ")");
            else
                return node;
        }
    }

    Node primary()
    {
        const Where where = here();
        if (m_tokens.peek().kind == Token::Kind::constant)
            return constant(where, m_tokens.next().value);
        if (m_tokens.sees("true") || m_tokens.sees("false"))
            return constant(where, m_tokens.next().text == "true");
        // Both words give the same empty constant, so the tree does not tell them apart.
        if (m_tokens.take("undefined") || m_tokens.take("null"))
            return constant(where, Undefined());
        if (m_tokens.sees("("))
            return inParentheses();
        if (m_tokens.take("["))
            return withList({Kind::array, where}, "]");
        if (m_tokens.take("{"))
            return object(where);
        if (m_tokens.take("function"))
            return function(where, "");
        if (m_tokens.take("new"))
            return construct(where);
        // The last choice, so whatever cannot begin a value fails here.
        return {Kind::name, where, name("a value")};
    }

    Node object(const Where& where)
    {
        Node object{Kind::object, where};
        m_tokens.list("}",
                      [&]
                      {
                          // key() makes a text constant of a bare word, so { a: 1 } and { "a": 1 }
                          // have the same key.
                          object.parts.push_back(m_tokens.peek().kind == Token::Kind::constant ? primary()
                                                                                               : key());
                          m_tokens.expect(":");
                          object.parts.push_back(expression());
                      });
        return object;
    }

    Node construct(const Where& where)
    {
        // A path such as a.b.C stays one text and does not become member nodes. The parentheses
        // are needed even without arguments.
        Node node{Kind::construct, where, name()};
        while (m_tokens.take("."))
            node.text += "." + name();
        m_tokens.expect("(");
        return withList(std::move(node), ")");
    }

    // ---- Pieces

    Where here() const { return m_tokens.peek().where; }
    static Node constant(const Where& where, Constant value)
    {
        return {Kind::constant, where, "", {}, std::move(value)};
    }
    // Any word will do, keywords and refused ones included, as nothing but a name can stand here.
    Node key()
    {
        const Where where = here();
        return constant(where, m_tokens.word("a member's name"));
    }

    std::string name(std::string_view what = "a name")
    {
        // Before the keywords, so that a refused word gets its own advice and not the general
        // message.
        refuseWhatThePlayerLacks();
        if (std::ranges::count(kKeywords, m_tokens.peek().text))
            m_tokens.expected(what);
        return m_tokens.word(what);
    }

    void refuseWhatThePlayerLacks() const
    {
        for (const auto& [text, advice] : kRefused)
            if (m_tokens.sees(text))
                here().fail("scripts have no \"" + std::string(text) + "\": " + std::string(advice));
    }

    // The caller has taken the opening sign. Arguments are added behind the parts the node has, so
    // a callee stays in front of them.
    Node withList(Node node, std::string_view closing)
    {
        m_tokens.list(closing, [&] { node.parts.push_back(expression()); });
        return node;
    }

    Node inParentheses()
    {
        m_tokens.expect("(");
        // The parentheses leave no node: the shape of the tree keeps the grouping.
        Node inner = expression();
        m_tokens.expect(")");
        return inner;
    }

    // The condition of the loops over braces: true once "}" is taken, false if another piece
    // follows. At the end of the file it blames the place where the open piece began, which helps
    // more than the last line would.
    bool closes(const Where& opened)
    {
        if (m_tokens.atEnd())
            opened.fail("this has no \"}\"");
        return m_tokens.take("}");
    }

    Tokens m_tokens;
};

} // namespace

std::vector<Item> parseMovie(const std::string& file, std::string_view source)
{
    // The tree outlives the parser and the source: nodes own their texts and share the file's
    // name.
    return Parser(file, source).file();
}

} // namespace Forge::Movie
