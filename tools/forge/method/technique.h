// Assembles one technique of a method: its PCode and its passes.
#pragma once

#include "forge/method/method.h"
#include "forge/method/shader.h"
#include "qvgl/program/pcode.h"
#include "qvgl/state/stage_block.h"

namespace Forge
{

class TechniqueAssembler
{
public:
    // `header` is the statement "technique SLOT [fixed_function]".
    TechniqueAssembler(Method& method, std::vector<NamedRegisters> vertexInputs,
                       const MethodStatement& header);

    void add(const MethodStatement& statement);
    // Appends the technique to the PCode and to the method's effect.
    void finish(QVGL::PCodeWriter& pcode);

private:
    struct Pending
    {
        QVGL::Opcode opcode;
        std::vector<std::uint32_t> operands;
    };
    struct Pass
    {
        std::vector<Pending> setUp;
        std::vector<EffectAssignment> assignments;
        std::optional<ShaderAssembler> vertexShader, pixelShader;
        std::optional<QVGL::TextureStageBlock> stages;
    };

    std::uint32_t parameterIndex(const std::string& name) const;
    void addAtParameter(const std::string& name, Pending instruction);
    bool addUpload(const MethodStatement& statement);
    bool addStream(const MethodStatement& statement);
    void addInstruction(const MethodStatement& statement);
    void addToPass(const MethodStatement& statement, Pass& pass);
    std::vector<EffectAssignment> assignmentsOf(const Pass& pass) const;
    void writeDraw(QVGL::PCodeWriter& pcode) const;

    Method& m_method;
    const std::vector<NamedRegisters> m_vertexInputs;
    const std::uint32_t m_slot;
    const bool m_fixedFunction;
    std::map<std::uint32_t, Pending> m_atParameter; // those that read the cursor, by their parameter
    std::vector<Pending> m_afterParameters;
    std::optional<QVGL::Opcode> m_draw;
    std::vector<NamedRegisters> m_vertexConstants, m_pixelConstants, m_textures;
    std::vector<Pass> m_passes;
    ShaderAssembler* m_shader = nullptr; // the one that takes shader instructions now
};

} // namespace Forge
