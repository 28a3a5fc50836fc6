// Calls: of the script's functions, of methods, of `new`, and of the functions that are one action.

#include "forge/movie/script.h"
#include "kiv/image/records.h"

#include <ranges>

namespace Forge::Movie
{

using Kind = Node::Kind;
using Action = KivAction;
using Type = ScriptCompiler::Type;

// Its arguments are pushed as they are written, and the action follows.
struct BuiltIn
{
    // As plainNameOf spells it: a bare function, or object and method with a dot between them.
    std::string_view name;
    // How many the script has to write, not how many the action takes from the stack: builtInCall
    // adds some itself.
    std::size_t arguments;
    Action action;
    // Empty for actions that leave nothing on the stack, such as trace. builtInCall passes this on
    // to its caller.
    std::optional<Type> result;
};

namespace
{

// Entries may share an action, as the three with getUrl2 do; what sets them apart is done by name
// in builtInCall. Math.abs has callMethod here because that is the last action of its sequence.
constexpr BuiltIn kBuiltIns[] = {{"trace", 1, Action::trace},
                                 {"command", 2, Action::getUrl2},
                                 {"loadMovie", 2, Action::getUrl2},
                                 {"unloadMovie", 1, Action::getUrl2},
                                 {"duplicateMovieClip", 3, Action::cloneSprite},
                                 {"removeMovieClip", 1, Action::removeSprite},
                                 {"targetPath", 1, Action::targetPath, Type::any},
                                 {"getTimer", 0, Action::getTime, Type::integer},
                                 {"random", 1, Action::randomNumber, Type::integer},
                                 {"parseInt", 1, Action::toInteger, Type::integer},
                                 {"parseFloat", 1, Action::toNumber, Type::number},
                                 {"Number", 1, Action::toNumber, Type::number},
                                 {"String", 1, Action::toString, Type::string},
                                 {"String.fromCharCode", 1, Action::asciiToChar, Type::any},
                                 {"Math.abs", 1, Action::callMethod, Type::number},
                                 // The player's operators as they are, for whoever wants to see their rules.
                                 {"action.add", 2, Action::add, Type::any},
                                 {"action.equals", 2, Action::equals, Type::any},
                                 {"action.less", 2, Action::less, Type::any},
                                 {"action.and", 2, Action::logicalAnd, Type::any},
                                 {"action.or", 2, Action::logicalOr, Type::any},
                                 {"action.not", 1, Action::logicalNot, Type::any},
                                 {"action.stringEquals", 2, Action::stringEquals, Type::any},
                                 {"action.stringExtract", 3, Action::stringExtract, Type::any},
                                 {"action.stringAdd", 2, Action::stringAdd, Type::any},
                                 {"action.less2", 2, Action::less2, Type::any},
                                 {"action.equals2", 2, Action::equals2, Type::any},
                                 {"action.strictEquals", 2, Action::strictEquals, Type::any},
                                 {"action.greater", 2, Action::greater, Type::any}};

// All that these objects can do, with the arguments that it takes.
constexpr std::pair<std::string_view, std::size_t> kFixedMethods[] = {
    {"Math.sin", 1},  {"Math.cos", 1},    {"Math.atan2", 2},   {"Math.round", 1},  {"Math.floor", 1},
    {"Math.ceil", 1}, {"Math.random", 0}, {"Key.getAscii", 0}, {"Key.getCode", 0}, {"Key.getController", 0}};

// The player knows these names, and does nothing.
constexpr std::pair<std::string_view, std::string_view> kIdleMethods[] = {
    {"charCodeAt", "compare the characters as texts"},
    {"lastIndexOf", "split the text"},
    {"hitTest", "use a button"},
    {"setMask", "masks are made by the timeline"},
    {"getURL", "write command(name, argument)"},
    {"loadMovie", "write loadMovie(name, clip)"},
    {"removeMovieClip", "write removeMovieClip(clip)"},
    {"duplicateMovieClip", "write duplicateMovieClip(clip, name, depth)"}};

// Has no place in the source, so errors should be reported at the node that the script wrote.
Node constantNode(Constant value)
{
    return {.kind = Kind::constant, .value = std::move(value)};
}

// "trace", "Math.abs"; or "".
std::string plainNameOf(const Node& callee, const Scopes& scopes)
{
    // A name that the scopes do not count as free yields no plain name, so the call is then
    // compiled as an ordinary one and misses the table of built-ins.
    if (callee.kind != Kind::member)
        return scopes.isFree(callee, callee.text) ? callee.text : "";
    // Only a key that is a constant text can be joined to the object's name; one that is worked
    // out at run time cannot.
    const auto* method = std::get_if<std::string>(&callee.parts[1].value);
    return method && scopes.isFree(callee.parts[0], callee.parts[0].text)
               ? callee.parts[0].text + "." + *method
               : "";
}

void requireArguments(const Node& call, std::string_view name, std::size_t count)
{
    // The first part of a call is the callee, so three parts mean two arguments.
    if (call.parts.size() - 1 != count)
        call.where.fail(std::string(name) + " takes " + std::to_string(count) +
                        (count == 1 ? " argument" : " arguments"));
}

// Looks through the whole expression, so a call deep inside a sum counts as well. A function that
// is merely written down has no effect, as its body does not run yet; that is why its parts are
// not searched.
bool hasEffect(const Node& node)
{
    constexpr Kind kActive[] = {Kind::call, Kind::construct, Kind::assign, Kind::prefix, Kind::postfix};
    if (std::ranges::count(kActive, node.kind) || (node.kind == Kind::unary && node.text == "delete"))
        return true;
    return node.kind != Kind::function && std::ranges::any_of(node.parts, hasEffect);
}

} // namespace

// goTo is not in the table because it is compiled as an ordinary call under another name, yet it
// is one of the names known here.
bool ScriptCompiler::isBuiltIn(std::string_view function)
{
    return function == "goTo" || std::ranges::count(kBuiltIns, function, &BuiltIn::name);
}

// The player wants the first argument on top, so the last would be worked out first. Where that could be
// noticed they are worked out in order into an array, and taken from there.
void ScriptCompiler::pushArguments(std::span<const Node> arguments, const std::vector<const Node*>& head)
{
    // The head, that is the object and the method's name, comes first because the script writes it
    // before the arguments.
    std::vector<const Node*> changing = head;
    for (const Node& argument : arguments)
        changing.push_back(&argument);
    // Constants are the same whenever they are pushed, so they need no place in the array. With
    // fewer than two others, or none that has an effect, the order cannot be noticed and the array
    // is left out.
    std::erase_if(changing, [&](const Node* node) { return constantOf(*node).has_value(); });
    if (changing.size() < 2 ||
        std::ranges::none_of(changing, [](const Node* node) { return hasEffect(*node); }))
        changing.clear();
    for (const Node* node : changing)
        value(*node);
    // store leaves the array on the stack, hence the pop. Calls nested in the arguments may use kA
    // themselves, which does no harm: they have all run before this store, and afterwards only
    // constants and members of the array are pushed.
    if (!changing.empty())
        m_code.push(int(changing.size())).add(Action::initArray).store(kA).add(Action::pop);

    const auto push = [&](const Node& node)
    {
        // initArray takes the top of the stack as element 0, so the array is in reverse. For
        // o.m(f(), g()) the method's name is constant and o, f() and g() are kept: g() is element
        // 0, f() 1 and o 3 - 0 - 1 = 2. Nodes are found by address, so a copy of one would be
        // worked out a second time.
        if (const auto found = std::ranges::find(changing, &node); found != changing.end())
            m_code.push(kA, int(changing.end() - found - 1)).add(Action::getMember);
        else
            value(node);
    };
    std::ranges::for_each(arguments | std::views::reverse, push);
    // From the bottom up the stack holds the arguments from last to first, their count, and then
    // the head in its own order, with the method's name on top.
    m_code.push(int(arguments.size()));
    for (const Node* node : head)
        push(*node);
}

std::optional<Type> ScriptCompiler::builtInCall(const Node& node, const BuiltIn& builtIn)
{
    // A copy, because some arguments are wrapped in sums below while the script's tree stays as it
    // is.
    std::vector<Node> arguments(node.parts.begin() + 1, node.parts.end());
    const auto sum = [](Node left, Node right) {
        return Node{Kind::binary, {}, "+", {std::move(left), std::move(right)}};
    };
    // The second argument of command may be left out. The other built-ins need their exact number.
    if (builtIn.name == "command" && arguments.size() == 1)
        arguments.push_back(constantNode(""));
    else
        requireArguments(node, builtIn.name, builtIn.arguments);

    // These changes come before any argument is compiled. What unloadMovie pushes here thus lies
    // below the clip, where loadMovie has its name.
    if (builtIn.name == "command")
        arguments[0] = sum(constantNode(std::string(kKivCommandPrefix)), arguments[0]);
    else if (builtIn.name == "loadMovie")
        arguments[0] = sum(arguments[0], constantNode(std::string(kKivMovieEnding)));
    else if (builtIn.name == "unloadMovie")
        m_code.push("");
    else if (builtIn.name == "duplicateMovieClip")
        arguments[2] = sum({Kind::unary, {}, "+", {arguments[2]}}, constantNode(kKivScriptDepth));
    // Pushed in the order in which they are written, unlike the arguments of methods in
    // pushArguments.
    for (const Node& argument : arguments)
        value(argument);
    // The argument is worked out once and its result doubled: -3 becomes -3 and 3, and max picks
    // 3. The 2 is the count of arguments for the callMethod that the table adds below.
    if (builtIn.name == "Math.abs") // the greater of it and its negative
        m_code.add(Action::pushDuplicate)
            .push(-1)
            .add(Action::multiply)
            .push(2, "Math")
            .add(Action::getVariable)
            .push("max");
    m_code.add(builtIn.action);
    return builtIn.result;
}

// The player's Math.min and Math.max take exactly two.
Type ScriptCompiler::extreme(const Node& node)
{
    if (node.parts.size() < 3)
        node.where.fail("this takes two arguments or more");
    // Works through the arguments in pairs, and each result stays on the stack as an argument of
    // the next call: min(5, 3, 4) makes 3 of 5 and 3, then 3 of 3 and 4. The order on the stack
    // does not matter to min and max, so the arguments can be pushed as written.
    value(node.parts[1]);
    for (const Node& argument : std::span(node.parts).subspan(2))
    {
        value(argument);
        m_code.push(2, "Math")
            .add(Action::getVariable)
            .push(node.parts[0].parts[1].value)
            .add(Action::callMethod);
    }
    return Type::number;
}

// Expects that call has already dealt with the built-ins, Math.min and Math.max. They are not in
// the list of fixed methods and would be refused here.
static void checkMethod(const Node& call, const std::string& plainName)
{
    const Node& key = call.parts[0].parts[1];
    // These are refused on whatever object they are called, even one of the script's own.
    for (const auto& [idle, advice] : kIdleMethods)
        if (key.value == Constant(std::string(idle)))
            key.where.fail("the player has no method " + std::string(idle) + ": " + std::string(advice));
    if (key.value == Constant("indexOf"))
        requireArguments(call, "indexOf", 1);
    // A variable of the script that is called Math or Key gives no plain name, so its methods
    // pass.
    if (!plainName.starts_with("Math.") && !plainName.starts_with("Key.") &&
        !plainName.starts_with("action."))
        return;
    const auto fixed = std::ranges::find(kFixedMethods, plainName, [](auto& method) { return method.first; });
    if (fixed == std::end(kFixedMethods))
        key.where.fail("the player has no " + plainName);
    requireArguments(call, plainName, fixed->second);
}

// Frames see to their own playing, so goTo must not: it may be called before their script has its turn.
static Node methodFor(const Node& key)
{
    // Other keys come back unchanged, as a copy.
    return key.value == Constant("goTo") ? constantNode("gotoAndStop") : key;
}

// The order of the cases matters: built-ins and extremes return before checkMethod sees them, and
// goTo only has its label noted before it goes on as a call.
std::optional<Type> ScriptCompiler::call(const Node& node)
{
    const Node& callee = node.parts[0];
    const std::span arguments = std::span(node.parts).subspan(1);
    const std::string name = plainNameOf(callee, m_scopes);
    if (const auto builtIn = std::ranges::find(kBuiltIns, name, &BuiltIn::name);
        builtIn != std::end(kBuiltIns))
        return builtInCall(node, *builtIn);
    if (name == "Math.min" || name == "Math.max")
        return extreme(node);
    if (name == "goTo")
    {
        requireArguments(node, name, 1);
        // Only a label that is a constant text can be handed to the clip now. A frame number, or a
        // text that is worked out later, passes without that.
        if (const auto label = constantOf(arguments[0]); label && std::holds_alternative<std::string>(*label))
            m_scopes.clip().useLabel(std::get<std::string>(*label), arguments[0].where);
    }

    if (callee.kind == Kind::member)
    {
        checkMethod(node, name);
        // Needs a variable of its own, since pushArguments keeps its address while it works.
        const Node method = methodFor(callee.parts[1]);
        pushArguments(arguments, {&callee.parts[0], &method});
        m_code.add(Action::callMethod);
        return Type::any;
    }
    const Node function =
        callee.kind == Kind::name ? methodFor(constantNode(m_scopes.toRead(callee))) : callee;
    pushArguments(arguments, {&function});
    m_code.add(Action::callFunction);
    return Type::any;
}

void ScriptCompiler::construct(const Node& node)
{
    // The part before the first dot, or the whole name if there is none.
    const Node first{Kind::name, node.where, node.text.substr(0, node.text.find('.'))};
    // newObject gets one name as a text. A local variable can be put in its place only if it is
    // the whole name, so with a local `shapes`, new shapes.Box is refused.
    if (m_scopes.local(first) && first.text != node.text)
        node.where.fail("put " + node.text + " into a variable of its own first");
    if (node.text == "Array" && node.parts.size() == 1)
        node.where.fail("new Array(n) would hold n, not have that length: write [] or [n]");
    // Here the parts are the arguments alone, without a callee in front. The name follows their
    // count and ends up on top.
    pushArguments(node.parts);
    m_code.push(m_scopes.local(first) ? m_scopes.toRead(first) : node.text).add(Action::newObject);
}

} // namespace Forge::Movie
