// Assembles a vertex or pixel shader of a method into the tokens of platform/gpu/tokens.h.
#pragma once

#include "forge/method/statements.h"

namespace Forge
{

// A name for a run of registers: a vertex's element, or the constants that the PCode loads from a parameter.
struct NamedRegisters
{
    std::string name;
    std::uint32_t first, count;
};

class ShaderAssembler
{
public:
    enum class Stage
    {
        vertex,
        pixel
    };
    ShaderAssembler(Stage stage, std::vector<NamedRegisters> inputs, std::vector<NamedRegisters> constants);

    // Returns false if the statement is no shader instruction. Throws an Error for a wrong operand.
    bool add(const MethodStatement& statement);
    Stage stage() const { return m_stage; }
    std::vector<std::uint32_t> finish() const;

private:
    struct Register;
    Register findRegister(std::string_view text, std::uint32_t rows) const;
    std::uint32_t destination(std::string_view text) const;
    std::uint32_t source(std::string_view text, std::uint32_t rows = 1) const;
    void addMatrixProduct(const MethodStatement& statement, std::uint32_t dotProduct);

    Stage m_stage;
    std::vector<NamedRegisters> m_inputs, m_constants;
    std::vector<std::uint32_t> m_tokens;
};

} // namespace Forge
