// A stream of actions before it has a place in an image: jumps go to labels, and pushes hold their values.
#pragma once

#include "forge/movie/syntax.h"
#include "kiv/image/actions.h"

namespace Forge::Movie
{

struct Register
{
    std::int32_t number;
};
struct PoolEntry
{
    std::int32_t index;
};
using Operand = std::variant<Constant, Register, PoolEntry>;

struct Label
{
    std::size_t number;
};

struct Instruction
{
    KivAction action;
    std::int32_t word = 0;          // a frame, a register, whether to play
    std::vector<std::string> texts; // of a function: its name, then its parameters
    std::vector<Operand> values;
    Label to = {}; // of a jump; the end of a `with` block or a function's body
};

class Code
{
public:
    Code& add(Instruction instruction)
    {
        m_instructions.push_back(std::move(instruction));
        m_canJoin = m_instructions.back().action == KivAction::push;
        return *this;
    }
    Code& add(KivAction action) { return add(Instruction{action}); }
    Code& jump(KivAction action, Label to) { return add({.action = action, .to = to}); }
    Code& store(Register into) { return add({KivAction::storeRegister, into.number}); }

    // Pushes in a row become one action.
    template<class... Values>
    Code& push(Values... values)
    {
        if (!m_canJoin)
            add(KivAction::push);
        (m_instructions.back().values.emplace_back(std::move(values)), ...);
        return *this;
    }

    Label newLabel()
    {
        m_places.push_back(0);
        return {m_places.size() - 1};
    }
    Code& place(Label label)
    {
        m_places[label.number] = m_instructions.size();
        m_canJoin = false;
        return *this;
    }

    const std::vector<Instruction>& instructions() const { return m_instructions; }
    std::size_t placeOf(Label label) const { return m_places[label.number]; } // the instruction behind it

private:
    std::vector<Instruction> m_instructions;
    std::vector<std::size_t> m_places;
    bool m_canJoin = false;
};

} // namespace Forge::Movie
