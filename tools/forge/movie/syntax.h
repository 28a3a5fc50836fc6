// A movie's source as a tree: layout items, and the scripts and expressions in them. content/movies/README.md
// shows the language.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <variant>
#include <vector>

namespace Forge::Movie
{

struct Where
{
    std::shared_ptr<const std::string> file;
    int line = 1, column = 1;

    [[noreturn]] void fail(const std::string& what) const; // "file:line:column: what"
};

using Undefined = std::monostate;
using Constant = std::variant<Undefined, bool, std::int32_t, float, std::string>;

// Behind each kind: its text, and its parts.
struct Node
{
    enum class Kind
    {
        nothing,
        constant,
        name,        // the name
        array,       // ; elements
        object,      // ; key, value, key, value …
        function,    // its name or ""; body, parameters …
        member,      // ; object, key
        call,        // ; callee, arguments …
        construct,   // the class; arguments …
        unary,       // operator; operand
        prefix,      // "++" or "--"; target
        postfix,     // likewise
        binary,      // operator; left, right
        conditional, // ; test, then, else
        assign,      // the operator before "=", or ""; target, value

        block,      // ; statements
        declare,    // the name; value or nothing
        ifElse,     // ; test, then, else
        loop,       // ; test, step, body
        doWhile,    // likewise
        forEach,    // "in" or "of"; variable, object, body
        switchCase, // ; value, test (nothing for the default), block, test, block …
        jumpOut,    // "break" or "continue"
        giveBack    // ; value or nothing
    };

    Kind kind = Kind::nothing;
    Where where;
    std::string text;
    std::vector<Node> parts;
    Constant value;

    explicit operator bool() const { return kind != Kind::nothing; }
};

struct Attribute
{
    Where where;
    std::string name;
    Node value;
};

// keyword name(attributes) { items }
struct Item
{
    Where where;
    std::string keyword, name;
    std::vector<Attribute> attributes;
    std::vector<Item> items;
    Node node; // the block of `script` and `on`; the value of `const`, `repeat` and `import`
};

std::vector<Item> parseMovie(const std::string& file, std::string_view source);

} // namespace Forge::Movie
