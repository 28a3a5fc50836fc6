// From a script's tree to the player's actions. Where an action does not do what the script says, others are
// put around it; what cannot be had is refused. statements.cpp, expressions.cpp and calls.cpp each hold their
// share of the one class.
#pragma once

#include "forge/movie/code.h"
#include "forge/movie/names.h"

namespace Forge::Movie
{

struct BuiltIn;

class ScriptCompiler
{
public:
    // The block of a `script` or `on` item, which runs on the clip with these names.
    static Code compile(const Node& block, const Constants& constants, ClipNames& clip);

    // What is known of a value before the script runs; it saves the long ways round.
    enum class Type
    {
        any,
        undefined,
        boolean,
        integer,
        number,
        string
    };

private:
    // Registers hold values only between neighbouring actions: any call may use them.
    static constexpr Register kA{0}, kB{1};

    struct Exit
    {
        Label onBreak;
        std::optional<Label> onContinue; // none in a switch
    };

    ScriptCompiler(const Constants& constants, ClipNames& clip) : m_scopes(constants, clip) {}

    // Statements leave the stack as it was.
    void body(const Node& block);
    void statement(const Node& node);
    void ifElse(const Node& node);
    void loop(const Node& node);
    void loopBody(const Node& node, Exit exit);
    void forIn(const Node& node);
    void forOf(const Node& node);
    void switchCase(const Node& node);
    void jumpOut(const Node& node);
    void function(const Node& node);

    // Expressions leave one value on it.
    Type value(const Node& node);
    void effect(const Node& node); // or none
    Type unary(const Node& node);
    Type binary(const Node& node);
    Type arithmetic(const std::string& sign, Type left, const Node& right);
    Type comparison(const Node& node);
    Type compared(const Node& node);
    void equality(Type left, Type right);
    Type choice(const Node& node);
    Type either(const Node& node);
    void falseness(Type type);
    void jumpWhen(bool truth, const Node& test, Label to);
    void keepBoth();

    void assignment(const Node& node, bool wanted);
    void step(const Node& node, bool wanted);
    void beginStore(const Node& target);
    void loadTarget(const Node& target);
    void endStore(const Node& target);
    void remove(const Node& target);

    std::optional<Constant> constantOf(const Node& node) const;
    // `head` is written before the arguments, and pushed behind them and their count.
    void pushArguments(std::span<const Node> arguments, const std::vector<const Node*>& head = {});

    // Calls leave no value when they give no type.
    std::optional<Type> call(const Node& node);
    std::optional<Type> builtInCall(const Node& node, const BuiltIn& builtIn);
    Type extreme(const Node& node);
    void construct(const Node& node);
    static bool isBuiltIn(std::string_view function);

    Code m_code;
    Scopes m_scopes;
    std::vector<Exit> m_exits;
};

} // namespace Forge::Movie
