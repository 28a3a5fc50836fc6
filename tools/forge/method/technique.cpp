/*
 * Builds one technique from its statements, which have to arrive in the order of the text. Until
 * the first "pass", they become pending instructions and claim registers and texture stages by
 * name; after it, they fill the latest pass, whose shaders and bindings look those names up.
 * Instructions that load a parameter are kept sorted by the parameter's index, the others in the
 * order they came. Nothing reaches the PCode until finish, which writes the instructions and the
 * draw, then adds the passes to the method's effect.
 */
#include "forge/method/technique.h"

#include "forge/method/states.h"
#include "qvgl/program/skinning.h"
#include "qvgl/state/tar.h"

namespace Forge
{

namespace
{

using QVGL::Opcode;
using AssignmentKind = EffectAssignment::Kind;

constexpr std::uint32_t kRegistersPerMatrix = 4, kFloatsPerRegister = 4;

// Describes a keyword that loads a parameter into shader constants. The pixel rows name the same
// opcode twice, so the word "shared" makes a difference only for vertex constants.
struct Upload
{
    std::string_view name;
    Opcode opcode, sharedOpcode;
    bool toPixels, isMatrix;
};
constexpr Upload kUploads[] = {
    {"vertex_matrix", Opcode::vertexMatrix, Opcode::sharedVertexMatrix, false, true},
    {"vertex_constants", Opcode::vertexConstants, Opcode::sharedVertexConstants, false, false},
    {"pixel_matrix", Opcode::pixelMatrix, Opcode::pixelMatrix, true, true},
    {"pixel_constants", Opcode::pixelConstants, Opcode::pixelConstants, true, false}};

// A draw has two forms: `opcode` stands alone when no pass has set-up instructions, and
// `passBlock` opens a block that lists them pass by pass.
struct Draw
{
    std::string_view name;
    Opcode opcode, passBlock;
};
constexpr Draw kDraws[] = {{"draw", Opcode::draw, Opcode::passes},
                           {"draw_indexed", Opcode::drawIndexed, Opcode::passesIndexed},
                           {"draw_vertices", Opcode::drawVertices, Opcode::passesByElements},
                           {"draw_elements", Opcode::drawElements, Opcode::passesIndexedByElements}};

struct SetUp
{
    std::string_view name;
    Opcode opcode;
};
constexpr SetUp kSetUps[] = {{"world_transform", Opcode::worldTransform},
                             {"view_transform", Opcode::viewTransform},
                             {"projection_transform", Opcode::projectionTransform},
                             {"only_transform", Opcode::onlyTransform},
                             {"texture_transform", Opcode::textureTransform},
                             {"texture_factor", Opcode::textureFactor},
                             {"lights", Opcode::lights}};

// Gives the name the next free registers and returns the first.
std::uint32_t allocate(std::vector<NamedRegisters>& used, const std::string& name, std::uint32_t count,
                       std::uint32_t available)
{
    // The registers are handed out without gaps, so the last entry alone tells where the free ones
    // start. After a matrix in registers 0 to 3, constants of two registers get 4 and 5, and the
    // next name starts at 6.
    const std::uint32_t first = used.empty() ? 0 : used.back().first + used.back().count;
    if (first + count > available)
        throw Error("there is no room for '" + name + "': only " + std::to_string(available) +
                    " are available");
    used.push_back({name, first, count});
    return first;
}

std::uint32_t stageOf(const MethodStatement& statement, std::size_t index)
{
    const auto stage = statement.number<std::uint32_t>(index);
    if (stage >= kGpuStages)
        throw Error("there is no stage " + statement.word(index));
    return stage;
}

} // namespace

TechniqueAssembler::TechniqueAssembler(Method& method, std::vector<NamedRegisters> vertexInputs,
                                       const MethodStatement& header)
    : m_method(method), m_vertexInputs(std::move(vertexInputs)), m_slot(header.number<std::uint32_t>(1)),
      m_fixedFunction(header.words.back() == "fixed_function")
{
    // The flag is recognised as the last word, so the expected length depends on it: "technique 0
    // fixed_function" has three words and "technique 0" has two.
    header.expectWords(m_fixedFunction ? 3 : 2);
    const std::vector<EffectTechnique>& earlier = method.effect.techniques;
    // A slot may repeat the one before or follow it directly, so several techniques can share a
    // slot. The subtraction is unsigned: after slot 2, slot 3 gives 1 and passes, while slot 1
    // wraps round to a huge number and is refused like slot 4.
    if (earlier.empty() ? m_slot != 0 : m_slot - earlier.back().slot > 1)
        throw Error("the techniques' slots must count up from 0");
    // A fixed-function pass takes its vertex format from stream 0, which therefore has to exist.
    if (method.streams.empty())
        throw Error("the method has no stream");
}

std::uint32_t TechniqueAssembler::parameterIndex(const std::string& name) const
{
    // The distance from the start of the array to the found element is the index, so the lookup
    // has to return a reference into the vector itself and not a copy.
    return std::uint32_t(&lookUpNamed(m_method.parameters, name, "parameter") - m_method.parameters.data());
}

void TechniqueAssembler::addAtParameter(const std::string& name, Pending instruction)
{
    // The map sorts by parameter index, so the statements can come in any order. It holds one
    // instruction for each parameter, and a failed insertion reveals the second load.
    if (!m_atParameter.emplace(parameterIndex(name), std::move(instruction)).second)
        throw Error("a technique can load '" + name + "' only once");
}

// Returns false for a keyword that is no upload, so that the caller can try the other kinds of
// instruction.
bool TechniqueAssembler::addUpload(const MethodStatement& statement)
{
    const Upload* upload = findNamed(kUploads, statement.keyword());
    if (!upload)
        return false;
    const std::string& name = statement.word(1);
    const MethodParameter& parameter = m_method.parameters[parameterIndex(name)];
    // A matrix takes four registers. Other parameters take as many as their count says or, if they
    // have values, one for every four floats: 8 values need 2 registers.
    const auto registers = upload->isMatrix ? kRegistersPerMatrix
                           : parameter.values.empty()
                               ? parameter.count
                               : std::uint32_t(parameter.values.size()) / kFloatsPerRegister;
    Pending instruction{statement.words.back() == "shared" ? upload->sharedOpcode : upload->opcode};
    instruction.operands = {upload->toPixels
                                ? allocate(m_pixelConstants, name, registers, kGpuPixelConstants)
                                : allocate(m_vertexConstants, name, registers, kGpuVertexConstants)};
    // Constants vary in length, so their instruction also carries the number of floats: 2
    // registers give 8. A matrix instruction has only its first register.
    if (!upload->isMatrix)
        instruction.operands.push_back(registers * kFloatsPerRegister);
    addAtParameter(name, instruction);
    return true;
}

bool TechniqueAssembler::addStream(const MethodStatement& statement)
{
    const std::string& keyword = statement.keyword();
    // Reads the stream's number from word 1 and returns it with the stride and the format. It is
    // called only inside the branches that need it, because the index statements have no stream
    // number there.
    const auto streamOperands = [&]() -> std::vector<std::uint32_t>
    {
        const auto number = statement.number<std::uint32_t>(1);
        if (number >= m_method.streams.size())
            throw Error("the method has no stream " + statement.word(1));
        return {number, m_method.streams[number].stride, m_method.streams[number].format};
    };
    if (keyword == "static_stream" || keyword == "skinned_stream")
    {
        Pending instruction{keyword == "static_stream" ? Opcode::staticStream : Opcode::skinnedStream,
                            streamOperands()};
        // Brings the operands to the word offset of `variants`, with zeros in the new places, so
        // that the 1 pushed next lands exactly on that field. A change in the layout of
        // StaticStream moves it along.
        instruction.operands.resize(offsetof(QVGL::StaticStream, variants) / 4);
        instruction.operands.push_back(1);
        // Static data belongs to no parameter, so the instruction must stay out of the map, where
        // its place would count as one.
        m_afterParameters.push_back(instruction);
    }
    else if (keyword == "dynamic_stream")
        addAtParameter(statement.word(2), {Opcode::dynamicStream, streamOperands()});
    else if (keyword == "static_indices")
        m_afterParameters.push_back({Opcode::staticIndices, {sizeof(std::uint16_t)}});
    else if (keyword == "dynamic_indices")
        addAtParameter(statement.word(1), {Opcode::dynamicIndices, {sizeof(std::uint16_t)}});
    else
        return false;
    return true;
}

// Tries the uploads, then the streams, then the keywords below. What is left has to name a draw,
// and a later draw replaces an earlier one.
void TechniqueAssembler::addInstruction(const MethodStatement& statement)
{
    const std::string& keyword = statement.keyword();
    if (addUpload(statement) || addStream(statement))
        return;
    if (keyword == "state")
        addAtParameter(statement.word(1), {Opcode::state});
    else if (keyword == "texture")
        addAtParameter(statement.word(1),
                       {Opcode::stageTexture,
                        {allocate(m_textures, statement.word(1), 1, kGpuStages), sizeof(QVGL::TAR)}});
    else if (keyword == "skinning")
        addAtParameter(statement.word(1), {Opcode::skinningSetUp});
    else if (keyword == "program_palette")
    {
        m_method.paletteCapacity = statement.number<std::uint8_t>(2);
        // Each matrix of the palette takes four registers, so a capacity of 20 claims 80. They
        // come from the same vertex constants as the uploads and can run out together with them.
        const std::uint32_t registers = m_method.paletteCapacity * kRegistersPerMatrix;
        addAtParameter(
            statement.word(1),
            {Opcode::programPalette,
             {allocate(m_vertexConstants, statement.word(1), registers, kGpuVertexConstants), registers}});
    }
    else if (keyword == "processor_palette")
    {
        // Only a capacity that is still 0 gets the default, so a number set by an earlier
        // statement stays.
        if (m_method.paletteCapacity == 0)
            m_method.paletteCapacity = QVGL::kPaletteCapacity;
        addAtParameter(statement.word(1), {Opcode::processorPalette});
    }
    else
        m_draw = lookUpNamed(kDraws, keyword, "instruction").opcode;
}

void TechniqueAssembler::addToPass(const MethodStatement& statement, Pass& pass)
{
    const std::string& keyword = statement.keyword();
    // The current shader is offered each statement first. One that it doesn't take falls through
    // to the statements of the pass, and the shader stays current until another shader or pass
    // begins.
    if (m_shader && m_shader->add(statement))
        return;
    if (keyword == "vertex_shader")
        m_shader =
            &pass.vertexShader.emplace(ShaderAssembler::Stage::vertex, m_vertexInputs, m_vertexConstants);
    else if (keyword == "pixel_shader")
        m_shader = &pass.pixelShader.emplace(ShaderAssembler::Stage::pixel, std::vector<NamedRegisters>(),
                                             m_pixelConstants);
    else if (keyword == "bind")
        pass.assignments.push_back(
            {AssignmentKind::texture,
             {stageOf(statement, 1), lookUpNamed(m_textures, statement.word(2), "loaded texture").first}});
    else if (keyword == "override")
    {
        const StateWord word = readStateWord(statement);
        pass.assignments.push_back({AssignmentKind::stateWord, {word.offset, word.value}});
    }
    else if (keyword == "stage")
        readStage(statement, pass.stages ? *pass.stages : pass.stages.emplace());
    else
    {
        // These instructions name their parameter by index in the first operand, unlike those
        // before the passes, which depend on their position.
        Pending instruction{lookUpNamed(kSetUps, keyword, "statement of a pass").opcode,
                            {parameterIndex(statement.word(1))}};
        // The stage is added to the opcode itself, so the texture transform opcodes have to be
        // consecutive: stage 2 gives the opcode two after the first.
        if (instruction.opcode == Opcode::textureTransform)
            instruction.opcode = Opcode(std::uint32_t(instruction.opcode) + stageOf(statement, 2));
        else if (instruction.opcode == Opcode::lights)
            instruction.operands.push_back(true);
        pass.setUp.push_back(instruction);
    }
}

void TechniqueAssembler::add(const MethodStatement& statement)
{
    if (statement.keyword() == "pass")
    {
        // The pointer leads into the last pass, and adding a pass can move all of them in memory.
        // It is cleared first, which also keeps statements of the new pass from going to the old
        // shader.
        m_shader = nullptr;
        m_passes.emplace_back();
    }
    else if (m_passes.empty())
        addInstruction(statement);
    else
        addToPass(statement, m_passes.back());
}

// The pixel shader comes before the stages, which are ignored while one is set.
std::vector<EffectAssignment> TechniqueAssembler::assignmentsOf(const Pass& pass) const
{
    // The two flags must differ: a fixed-function technique may not have a vertex shader in a
    // pass, and other techniques must have one.
    if (m_fixedFunction == pass.vertexShader.has_value())
        throw Error("a pass needs a vertex shader, unless its technique is fixed_function");
    std::vector<EffectAssignment> assignments{
        m_fixedFunction ? EffectAssignment{AssignmentKind::vertexFormat, {m_method.streams[0].format}}
                        : EffectAssignment{AssignmentKind::vertexShader, pass.vertexShader->finish()},
        {AssignmentKind::pixelShader,
         pass.pixelShader ? pass.pixelShader->finish() : std::vector<std::uint32_t>()}};
    // Without a pixel shader the stages are always assigned, as a default block if the pass has no
    // stage statement. With one, the pass's stage statements are left out.
    if (!pass.pixelShader)
    {
        const auto words = std::bit_cast<std::array<std::uint32_t, sizeof(QVGL::TextureStageBlock) / 4>>(
            pass.stages.value_or(QVGL::TextureStageBlock()));
        assignments.push_back({AssignmentKind::stageBlock, {words.begin(), words.end()}});
    }
    // The bindings and overrides of the pass come last, in the order of their statements.
    assignments.insert(assignments.end(), pass.assignments.begin(), pass.assignments.end());
    return assignments;
}

void TechniqueAssembler::writeDraw(QVGL::PCodeWriter& pcode) const
{
    if (std::ranges::all_of(m_passes, [](const Pass& pass) { return pass.setUp.empty(); }))
    {
        pcode.add(*m_draw, {0});
        return;
    }
    // m_draw was taken from this same table, so the search finds a row. finish has checked before
    // that a draw is set.
    pcode.beginPassBlock(std::ranges::find(kDraws, *m_draw, &Draw::opcode)->passBlock);
    // Every pass ends with a separator, even one without set-up, so that the number of separators
    // matches the number of passes.
    for (const Pass& pass : m_passes)
    {
        for (const Pending& instruction : pass.setUp)
            pcode.add(instruction.opcode, instruction.operands);
        pcode.add(Opcode::separator);
    }
    pcode.endPassBlock();
}

void TechniqueAssembler::finish(QVGL::PCodeWriter& pcode)
{
    if (!m_draw || m_passes.empty())
        throw Error("the technique above needs a draw and a pass");
    pcode.add(Opcode::header, {m_fixedFunction, 0});
    // The k-th instruction reads parameter k, so the gaps are filled.
    std::uint32_t cursor = 0;
    // If only parameters 0 and 2 are loaded, the output is the first load, a `nothing` and the
    // second load. Parameters after the last loaded one get no filler.
    for (const auto& [parameter, instruction] : m_atParameter)
    {
        for (; cursor < parameter; ++cursor)
            pcode.add(Opcode::nothing);
        pcode.add(instruction.opcode, instruction.operands);
        ++cursor;
    }
    // These may only follow the loop, since an instruction among the loads would shift the
    // parameters of all later ones.
    for (const Pending& instruction : m_afterParameters)
        pcode.add(instruction.opcode, instruction.operands);
    writeDraw(pcode);
    pcode.endTechnique();

    EffectTechnique technique{.slot = m_slot};
    for (const Pass& pass : m_passes)
        technique.passes.push_back(assignmentsOf(pass));
    m_method.effect.techniques.push_back(technique);
    // Slots never go down from one technique to the next, so the latest slot plus one is the
    // count.
    m_method.effect.slotCount = m_slot + 1;
}

} // namespace Forge
