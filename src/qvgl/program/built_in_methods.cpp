/*
 * Builds the render methods that the program carries in its code instead of loading them from a
 * file. A Description lists the parameters of a method; from it come the pcode, the vertex shader
 * and the passes, which build joins in one Storage block. GetBuiltInMethod shares a finished
 * method among its users for as long as one of them holds it. The order of the steps in a
 * Description numbers the parameters, and the registers that the steps name must match those that
 * the shader reads.
 */
#include "qvgl/program/built_in_methods.h"

#include "qvgl/program/effect_block.h"
#include "qvgl/program/pcode.h"
#include "qvgl/state/batch.h"
#include "qvgl/state/tar.h"
#include "system/memory.h"
#include "system/print.h"

namespace QVGL
{

namespace
{

using Words = std::vector<std::uint32_t>;
using Kind = EffectAssignment::Kind;

// The vertex shaders' inputs.
constexpr std::uint32_t kPositionInput = 0, kColourInput = 5, kCoordinatesInput = 7;

// One parameter, and what a shader technique does with it.
struct Step
{
    const char* parameter;
    Opcode opcode;
    // Passed on to the pcode writer unchanged. For a vertexMatrix it is the first of the four
    // constant registers that the matrix fills.
    Words operands;
};

struct Description
{
    const char* name;
    // A step's index is its parameter's number: Storage stores the names in this order, and the
    // fixed-function techniques refer to parameters by it.
    std::vector<Step> steps;
    Words declaration;
    Words matrices; // the first constant registers of those that a position passes through
    bool textured;
    // Zero also marks a method without indices, for which writeShaderTechnique ends with
    // drawVertices.
    std::uint32_t vertexFormat = 0; // of an indexed method, for its fixed-function techniques
    std::uint32_t slots = 1, fixedTechniquesPerSlot = 0;
};

// Describes a method whose positions, colours and coordinates come from separate streams, 0, 1 and
// 2. It has no fixed-function techniques.
Description describeDrawArray(const char* name, bool textured)
{
    using namespace GpuToken;
    Description method{.name = name, .matrices = {0}, .textured = textured, .slots = 2};
    method.steps = {
        {"Parameters", Opcode::nothing}, {"WVP", Opcode::vertexMatrix, {0}}, {"State", Opcode::state}};
    if (textured)
        method.steps.push_back({"Texture", Opcode::stageTexture, {0, sizeof(TAR)}});
    method.steps.push_back({"Coordinates", Opcode::dynamicStream, {0, sizeof(Vector4)}});
    method.steps.push_back({"Colours", Opcode::dynamicStream, {1, sizeof(std::uint32_t)}});
    // A stream token applies to the elements after it, so the stream numbers here must agree with
    // the first operands of the dynamicStream steps.
    method.declaration = {stream(0), element(kPositionInput, GpuElement::float4), stream(1),
                          element(kColourInput, GpuElement::colour)};
    if (textured)
    {
        method.steps.push_back({"UV", Opcode::dynamicStream, {2, sizeof(Vector4)}});
        method.declaration.insert(method.declaration.end(),
                                  {stream(2), element(kCoordinatesInput, GpuElement::float4)});
    }
    return method;
}

// Describes a method with indices whose vertices interleave position, colour and perhaps
// coordinates in stream 0.
Description describeIndexed(const char* name, bool textured)
{
    using namespace GpuToken;
    using namespace GpuVertexFormat;
    // This is the register into which the MVPMatrix step below loads: 0 with a texture, 12
    // without. Change both together.
    Description method{.name = name, .matrices = {textured ? 0u : 12u}, .textured = textured};
    // The format and the declaration describe the same vertex, one for the fixed-function passes
    // and one for the shader. Both must keep to the layout of TextureVertex or GouraudVertex,
    // whose size becomes the stride.
    method.vertexFormat = kPosition | kDiffuse | (textured ? kTexture : 0);
    method.declaration = {stream(0), element(kPositionInput, GpuElement::float3),
                          element(kColourInput, GpuElement::colour)};
    if (textured)
    {
        method.declaration.push_back(element(kCoordinatesInput, GpuElement::float2));
        method.steps = {{"Parameters", Opcode::nothing},
                        {"MVPMatrix", Opcode::vertexMatrix, {0}},
                        {"State", Opcode::state},
                        {"Texture", Opcode::stageTexture, {0, sizeof(TAR)}},
                        {"ModelMatrix", Opcode::vertexMatrix, {4}},
                        {"ViewMatrix", Opcode::vertexMatrix, {8}},
                        {"ProjectionMatrix", Opcode::vertexMatrix, {12}}};
    }
    else
        method.steps = {
            {"Parameters", Opcode::nothing},           {"ModelMatrix", Opcode::vertexMatrix, {0}},
            {"ViewMatrix", Opcode::vertexMatrix, {4}}, {"ProjectionMatrix", Opcode::vertexMatrix, {8}},
            {"MVPMatrix", Opcode::vertexMatrix, {12}}, {"State", Opcode::state}};
    const std::uint32_t stride = textured ? sizeof(TextureVertex) : sizeof(GouraudVertex);
    method.steps.push_back({"InterleavedVertices", Opcode::dynamicStream, {0, stride, method.vertexFormat}});
    method.steps.push_back({"Indices", Opcode::dynamicIndices, {sizeof(std::uint16_t)}});
    method.fixedTechniquesPerSlot = textured ? 2 : 1;
    return method;
}

Description describe(BuiltInMethod which)
{
    if (which == BuiltInMethod::daTexture)
        return describeDrawArray("DATexture", true);
    if (which == BuiltInMethod::daGouraud)
        return describeDrawArray("DAGouraud", false);
    if (which == BuiltInMethod::gouraud)
        return describeIndexed("Gouraud", false);
    // Texture and Particle share parameters and registers. Texture has two slots of three
    // techniques, six in all, and Particle has one slot of three.
    Description method = describeIndexed(which == BuiltInMethod::texture ? "Texture" : "Particle", true);
    if (which == BuiltInMethod::texture)
        method.slots = 2;
    else // particles come in view space, with identity for their model and view matrices
        method.matrices = {4, 8, 12};
    return method;
}

// Assembles the shader word by word: the position goes through the matrices in turn, then colour
// and, if textured, coordinates are copied to the output.
Words vertexShaderOf(const Description& method)
{
    using namespace GpuToken;
    Words words{kVertexVersion + 0x0101};
    std::uint32_t position = read(input, kPositionInput);
    for (std::uint32_t i = 0; i < method.matrices.size(); ++i)
    {
        // Four dot products with consecutive registers give the four components, picked by the
        // masks 1, 2, 4 and 8. For Particle, temporary 0 comes from registers 4 to 7, temporary 1
        // from 8 to 11 and temporary 2 from 12 to 15.
        for (std::uint32_t row = 0; row < 4; ++row)
            words.insert(words.end(), {dp4, written(temporary, i, 1 << row), position,
                                       read(constant, method.matrices[i] + row)});
        // The next matrix reads this result and writes to another temporary. Writing to the one
        // being read would change components that later rows still need.
        position = read(temporary, i);
    }
    words.insert(words.end(),
                 {mov, written(raster, 0), position, mov, written(colour, 0), read(input, kColourInput)});
    if (method.textured)
        words.insert(words.end(), {mov, written(coordinates, 0), read(input, kCoordinatesInput)});
    words.push_back(kEnd);
    return words;
}

// Shader and fixed-function passes differ in their first assignment alone: a vertex shader or a
// vertex format.
std::vector<EffectAssignment> passOf(const Description& method, bool fixedFunction)
{
    // An assignment holds plain words, so the block is reinterpreted as such. This compiles only
    // while its size is a multiple of four.
    const auto stages = std::bit_cast<std::array<std::uint32_t, sizeof(TextureStageBlock) / 4>>(
        TextureStageBlock::OfOneStage(method.textured ? GpuOperation::modulate : GpuOperation::second));
    return {fixedFunction ? EffectAssignment{Kind::vertexFormat, {method.vertexFormat}}
                          : EffectAssignment{Kind::vertexShader, vertexShaderOf(method)},
            {Kind::pixelShader},
            {Kind::stageBlock, {stages.begin(), stages.end()}},
            {Kind::texture, {0, 0}}};
}

void writeShaderTechnique(PCodeWriter& pcode, const Description& method)
{
    pcode.add(Opcode::header, {false, 0});
    for (const Step& step : method.steps)
        pcode.add(step.opcode, step.operands);
    // The draw comes after the steps, so the parameters are dealt with first.
    pcode.add(method.vertexFormat ? Opcode::drawElements : Opcode::drawVertices, {0});
    pcode.endTechnique();
}

// Writes a technique in which matrices and vertices are applied inside the pass block rather than
// at their own steps. It needs the four names looked up below, which describeIndexed provides.
void writeFixedFunctionTechnique(PCodeWriter& pcode, const Description& method)
{
    // A name that is not found would give the number of steps, one past the last.
    const auto indexOf = [&](std::string_view name)
    { return std::uint32_t(std::ranges::find(method.steps, name, &Step::parameter) - method.steps.begin()); };
    pcode.add(Opcode::header, {true, 0});
    for (const Step& step : method.steps)
    {
        // The step stays as a placeholder, since leaving it out would shift the numbers of the
        // parameters after it.
        const bool movesToPass = step.opcode == Opcode::vertexMatrix || step.opcode == Opcode::dynamicStream;
        pcode.add(movesToPass ? Opcode::nothing : step.opcode, step.operands);
    }
    const std::uint32_t vertices = indexOf("InterleavedVertices");
    Words stream = method.steps[vertices].operands;
    // Fills up with zeros as far as the field `parameter`, so that the number pushed next lands
    // exactly there.
    stream.resize(offsetof(DynamicStream, parameter) / 4);
    stream.push_back(vertices);

    pcode.beginPassBlock(Opcode::passesIndexedByElements);
    pcode.add(Opcode::dynamicStreamByIndex, stream);
    pcode.add(Opcode::worldTransform, {indexOf("ModelMatrix")});
    pcode.add(Opcode::viewTransform, {indexOf("ViewMatrix")});
    pcode.add(Opcode::projectionTransform, {indexOf("ProjectionMatrix")});
    pcode.add(Opcode::lights, {0, false});
    pcode.endPassBlock();
    pcode.endTechnique();
}

// A built-in method and what it refers to, in the memory region.
struct Storage
{
    using Name = std::array<char, 24>;
    // The textured methods with indices use all nine: seven steps and then the vertices and
    // indices. One more text holds the method's own name. Anything beyond these limits makes at()
    // throw.
    static constexpr std::size_t kMostParameters = 9, kMostWords = 512;

    // The method points into the arrays beside it, so a Storage must stay where it was built.
    Storage(const Description& description, const Words& words, const EffectBlock& effect)
    {
        const auto keep = [&](std::size_t index, std::string_view text)
        {
            // At most 23 characters are copied into an array of zeros, so the text stays
            // terminated.
            text.copy(texts.at(index).data(), sizeof(Name) - 1);
            return texts[index].data();
        };
        for (std::size_t i = 0; i < description.steps.size(); ++i)
            names.at(i) = keep(i, description.steps[i].parameter);
        for (std::size_t i = 0; i < words.size(); ++i)
            pcode.at(i) = words[i];
        method.pcode = pcode.data();
        method.parameterNames = names.data();
        method.noBind = 1;
        method.selector = RenderMethod::kNoSelector;
        method.name = keep(kMostParameters, description.name);
        method.Construct(effect);
    }
    // Runs while the arrays to which the method points still exist.
    ~Storage() { method.Destroy(); }

    RenderMethod method = {};
    std::array<std::uint32_t, kMostWords> pcode = {};
    std::array<Ref<const char>, kMostParameters + 1> names;
    std::array<Name, kMostParameters + 1> texts = {};
};

std::shared_ptr<const RenderMethod> build(const Description& method)
{
    PCodeWriter pcode;
    EffectBlock effect{.slotCount = method.slots, .declaration = method.declaration};
    // The descriptions leave out the end token; it is added here once for all of them.
    effect.declaration.push_back(GpuToken::kDeclarationEnd);
    for (std::uint32_t slot = 0; slot < method.slots; ++slot)
    {
        // The pcode and the effect list their techniques in the same order, slot by slot with the
        // shader first. Texture gives shader, fixed, fixed for slot 0 and the same again for slot
        // 1.
        writeShaderTechnique(pcode, method);
        effect.techniques.push_back({.slot = slot, .passes = {passOf(method, false)}});
        for (std::uint32_t i = 0; i < method.fixedTechniquesPerSlot; ++i)
        {
            writeFixedFunctionTechnique(pcode, method);
            effect.techniques.push_back({.slot = slot, .passes = {passOf(method, true)}});
        }
    }
    const std::shared_ptr<Storage> storage(
        MEM_new<Storage>("QVGL::Built-in render method", 0, method, pcode.finish(), effect),
        MEM_delete<Storage>);
    if (!storage)
        ERROR_report("QVGL::GetBuiltInMethod - out of memory\n");
    // The pointer leads to the method but shares ownership of the whole Storage, so pcode and
    // names live as long as the method is held.
    return {storage, &storage->method};
}

} // namespace

// The map holds weak pointers and keeps nothing alive. Once the last user lets go, the method is
// freed, and the next request builds it anew.
std::shared_ptr<const RenderMethod> GetBuiltInMethod(BuiltInMethod which)
{
    static std::map<BuiltInMethod, std::weak_ptr<const RenderMethod>> s_inUse;
    std::shared_ptr<const RenderMethod> method = s_inUse[which].lock();
    if (!method)
        s_inUse[which] = method = build(describe(which));
    return method;
}

} // namespace QVGL
