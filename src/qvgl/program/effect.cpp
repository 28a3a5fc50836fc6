/*
 * Turns a parsed EffectBlock into shader objects and device state. ETTObject::Read reads each
 * assignment, tests each technique against the present adapter and has SelectTechniques give the
 * slots the indices of techniques that passed. When drawing, BeginTechnique applies the current
 * technique's own assignments and ApplyPass those of one pass; they go to the device, the shader
 * caches or the caller's GeoPrimState. SetCurrentSlot must come before both, which read m_current,
 * and gStageTextures must hold the draw's textures by then.
 */
#include "qvgl/program/effect.h"

#include "qvgl/display/device_caps.h"
#include "qvgl/display/device_state.h"
#include "qvgl/display/display.h"
#include "qvgl/state/tar.h"
#include "system/memory.h"
#include "system/print.h"

using namespace QVGL;

namespace
{

using Kind = EffectAssignment::Kind;

constexpr std::uint32_t kAdapterWithoutPixelShaders = 0x10390330;
// Both ends belong to the range in which supportsStageState refuses the factor argument.
constexpr std::uint32_t kFirstAdapterWithoutFactor = 0x10025041, kLastAdapterWithoutFactor = 0x100250FE;

// Abilities have bit n - 1 for the value n.
bool hasValue(std::uint32_t abilities, GpuEnum auto value, GpuEnum auto highest)
{
    const auto number = std::uint32_t(value);
    // The range test comes first because 0 would wrap round to a huge shift, and a shift by 32 or
    // more is undefined. With abilities 0b101 the values 1 and 3 pass, and 2 fails as bit 1 is
    // clear.
    return number >= 1 && number <= std::uint32_t(highest) && abilities >> (number - 1) & 1;
}

bool supportsStageState(GpuStageState state, std::uint32_t value, const GpuAbilities& can,
                        std::uint32_t adapterId)
{
    using enum GpuStageState;
    const auto hasOperation = [&](GpuOperation operation)
    { return hasValue(can.operations, operation, GpuOperation::lerp); };
    const auto argument = GpuArgument(value);
    const bool hasArgument = argument != GpuArgument::temporary || can.temporaryArgument;
    switch (state)
    {
    case colourOperation:
    case alphaOperation:
        // addSigned2x needs the bit for subtract as well as its own.
        return hasOperation(GpuOperation(value)) &&
               (GpuOperation(value) != GpuOperation::addSigned2x || hasOperation(GpuOperation::subtract));
    case colourArgument0:
    case alphaArgument0:
        // Argument 0 matters to operations with three inputs, so an adapter with neither
        // multiplyAdd nor lerp is held to current, which passes everywhere.
        return argument == GpuArgument::current ||
               (hasArgument && (hasOperation(GpuOperation::multiplyAdd) || hasOperation(GpuOperation::lerp)));
    case colourArgument1:
    case colourArgument2:
    case alphaArgument1:
    case alphaArgument2:
        return hasArgument && (argument != GpuArgument::factor || adapterId < kFirstAdapterWithoutFactor ||
                               adapterId > kLastAdapterWithoutFactor);
    case result:
        // A stage writes to current or to the temporary register, so a result other than current
        // depends on the adapter having that register.
        return argument == GpuArgument::current || can.temporaryArgument;
    default:
        return true;
    }
}

bool supportsStages(const TextureStageBlock& block, const GpuAbilities& can, std::uint32_t adapterId)
{
    // A row's index is its GpuStageState, and its columns are the stages. Only columns 0 to
    // highestStage count: with a highestStage of 1, two values of each row are tested and the rest
    // may hold anything.
    for (std::size_t row = 0; row < block.rows.size(); ++row)
        for (const std::uint32_t value :
             std::span(block.rows[row]).first(std::size_t(block.highestStage) + 1))
            if (!supportsStageState(GpuStageState(row), value, can, adapterId))
                return false;
    // highestStage is an index, so an adapter with 2 stages accepts 1 and refuses 2.
    return block.highestStage < can.stages;
}

// The byte offset into GeoPrimState tells which field is meant. Fields that are not listed pass
// with any value, so a new field that depends on the adapter needs a case here.
bool supportsStateWord(std::uint32_t offset, std::uint32_t value, const GpuAbilities& can)
{
    constexpr GpuBlend kLastBlend = GpuBlend::bothOneMinusSourceAlpha;
    switch (offset)
    {
    case offsetof(GeoPrimState, depthTestMethod):
        return hasValue(can.depthCompares, GpuCompare(value), GpuCompare::always);
    case offsetof(GeoPrimState, alphaTestMethod):
        return hasValue(can.alphaCompares, GpuCompare(value), GpuCompare::always);
    case offsetof(GeoPrimState, blendOperation):
        return can.blendOperation && hasValue(can.sourceBlends, GpuBlend(value), kLastBlend);
    case offsetof(GeoPrimState, sourceBlend):
        return hasValue(can.sourceBlends, GpuBlend(value), kLastBlend);
    case offsetof(GeoPrimState, destinationBlend):
        return hasValue(can.destinationBlends, GpuBlend(value), kLastBlend);
    default:
        return true;
    }
}

// Versions are compared by their lower halves; the upper half says what kind of program it is.
bool isVersionWithin(GpuTokens program, int highest)
{
    // A program that starts with 0xFFFF0101 counts as 0x0101, which is within 0x0104 but beyond
    // 0x0100. The program must not be empty, since its first token is read unchecked.
    return int(program[0] & 0xFFFF) <= highest;
}

// Keeps the order of the list, which matters when two assignments set the same state: the later
// one wins.
std::vector<ETTStateAssignment> readAll(const std::vector<EffectAssignment>& sources, GpuTokens declaration)
{
    std::vector<ETTStateAssignment> assignments;
    for (const EffectAssignment& source : sources)
        assignments.push_back(ETTStateAssignment::Read(source, declaration));
    return assignments;
}

} // namespace

// Needs as many words as the kind calls for, which EffectBlock::Parse ensures: two for a texture
// or state word, a whole TextureStageBlock for a stage block, and at least one for a vertex
// format. A shader that can't be used leaves a null pointer here, and IsSupported reports it
// later.
ETTStateAssignment ETTStateAssignment::Read(const EffectAssignment& source, GpuTokens declaration)
{
    const DeviceCaps* caps = PCDisplay::GetCaps();
    const std::vector<std::uint32_t>& words = source.words;
    ETTStateAssignment assignment;
    assignment.m_kind = source.kind;
    switch (source.kind)
    {
    case Kind::texture:
    case Kind::stateWord:
        assignment.m_target = words[0];
        assignment.m_value = words[1];
        break;
    case Kind::stageBlock:
        // Having this block is also what makes IsStageBlock true.
        assignment.m_stages = std::make_unique<TextureStageBlock>();
        MEM_copy(assignment.m_stages.get(), words.data(), sizeof(TextureStageBlock));
        break;
    case Kind::vertexShader:
        // An empty program leaves m_vertexShader null, so its technique fails Validate.
        if (!words.empty())
            assignment.m_vertexShader = CreateVertexShaderObject(declaration, words);
        break;
    case Kind::vertexFormat:
        // Format bits serve as a handle without being compiled. Keeping them in m_vertexShader
        // lets IsSupported and Apply treat both vertex kinds alike.
        assignment.m_vertexShader = std::make_shared<VertexShaderObject>(GpuVertexShader(words[0]));
        break;
    case Kind::pixelShader:
        // Empty words select the texture stages and need no pixel shader ability, so their object
        // is created even without caps. The check for empty words must stay first, because
        // isVersionWithin reads the first token.
        if (words.empty() || (caps && isVersionWithin(words, caps->abilities.pixelShader) &&
                              caps->adapterId != kAdapterWithoutPixelShaders))
            assignment.m_pixelShader = CreatePixelShaderObject(words);
        break;
    default:
        break;
    }
    return assignment;
}

// The shader kinds were settled in Read and only show whether an object came of it; the other
// kinds are compared with the abilities here.
bool ETTStateAssignment::IsSupported(const GpuAbilities& abilities, std::uint32_t adapterId) const
{
    switch (m_kind)
    {
    case Kind::texture:
        return int(m_target) < abilities.stages;
    case Kind::stageBlock:
        return supportsStages(*m_stages, abilities, adapterId);
    case Kind::stateWord:
        return supportsStateWord(m_target, m_value, abilities);
    case Kind::vertexShader:
    case Kind::vertexFormat:
        return m_vertexShader != nullptr;
    case Kind::pixelShader:
        return m_pixelShader != nullptr;
    default:
        return true;
    }
}

// Call this only after IsSupported returned true, because the shader pointers are used unchecked.
// ETTObject keeps to that by selecting only techniques that passed Validate.
void ETTStateAssignment::Apply(GeoPrimState& state) const
{
    switch (m_kind)
    {
    case Kind::texture:
        // m_value is an index into the textures of the draw in progress, so the same effect can
        // serve draws with different textures. A null entry clears the stage, or the texture of an
        // earlier draw would stay bound.
        if (const TAR* texture = gStageTextures[m_value])
            texture->BindTo(int(m_target));
        else
            GetDevice()->setTexture(int(m_target), GpuTexture::none);
        break;
    case Kind::stageBlock:
        m_stages->Apply();
        break;
    case Kind::stateWord:
        // This changes only the GeoPrimState in memory; the device sees it once the caller applies
        // that state. The write is four bytes at a multiple of four inside the struct, as
        // EffectBlock::Parse demands.
        std::memcpy(reinterpret_cast<std::byte*>(&state) + m_target, &m_value, sizeof m_value);
        break;
    case Kind::vertexShader:
    case Kind::vertexFormat:
        SetVertexShaderCached(m_vertexShader->GetHandle());
        break;
    case Kind::pixelShader:
        SetPixelShaderCached(m_pixelShader->GetHandle());
        break;
    default:
        break;
    }
}

// The device can draw every technique in one pass, so only the required abilities must be checked.
bool ETTTechnique::Validate() const
{
    const DeviceCaps* caps = PCDisplay::GetCaps();
    const auto areSupported = [&](const std::vector<ETTStateAssignment>& list)
    {
        return std::ranges::all_of(list, [&](const ETTStateAssignment& assignment)
                                   { return assignment.IsSupported(caps->abilities, caps->adapterId); });
    };
    // caps is tested first because areSupported dereferences it. An empty list counts as
    // supported, so with an adapter a technique without assignments is valid.
    return caps && areSupported(assignments) &&
           std::ranges::all_of(passes, areSupported, &ETTPass::assignments);
}

std::shared_ptr<ETTObject> ETTObject::Read(const EffectBlock& block)
{
    // The deleter must be the counterpart of MEM_new, as the default one would hand the memory to
    // the wrong allocator.
    const std::shared_ptr<ETTObject> effect(MEM_new<ETTObject>("ETTObject", 0), MEM_delete<ETTObject>);
    if (!effect)
        ERROR_report("ETTObject::Read - out of memory\n");
    std::vector<bool> valid;
    for (const EffectTechnique& source : block.techniques)
    {
        // The reference holds for this round only, since the next emplace_back may move the
        // techniques. After Read the vector no longer changes, so m_current can point into it.
        ETTTechnique& technique = effect->m_techniques.emplace_back();
        technique.slot = source.slot;
        technique.assignments = readAll(source.assignments, block.declaration);
        for (const std::vector<EffectAssignment>& pass : source.passes)
            technique.passes.push_back({readAll(pass, block.declaration)});
        valid.push_back(technique.Validate());
    }
    // SelectTechniques takes the number of slots from this size and expects each entry to be
    // empty.
    effect->m_selected.resize(block.slotCount);
    effect->SelectTechniques(valid);
    return effect;
}

// If no technique of a slot is valid, the slot uses the first valid one of a later slot.
void ETTObject::SelectTechniques(const std::vector<bool>& valid)
{
    // The first index that the present slot may use. Take techniques of slots 0, 0 and 1 of which
    // only the last is valid: slot 0 searches from 0 and gets index 2, then first moves on to 2
    // and slot 1 gets index 2 as well.
    std::size_t first = 0;
    for (std::size_t slot = 0; slot < m_selected.size(); ++slot)
    {
        for (std::size_t index = first; index < valid.size() && !m_selected[slot]; ++index)
            if (valid[index])
                m_selected[slot] = index;
        while (first < m_techniques.size() && m_techniques[first].slot != slot + 1)
            ++first;
    }
}

std::size_t ETTObject::BeginTechnique(GeoPrimState& state) const
{
    // Stage blocks in the technique's own list take part in Validate but are not applied here;
    // those of a pass are applied by ApplyPass.
    for (const ETTStateAssignment& assignment : m_current->assignments)
        if (!assignment.IsStageBlock())
            assignment.Apply(state);
    return m_current->passes.size();
}

// The pass must be below the number that BeginTechnique returned. Its assignments come after the
// technique's and so override them.
void ETTObject::ApplyPass(std::size_t pass, GeoPrimState& state) const
{
    for (const ETTStateAssignment& assignment : m_current->passes[pass].assignments)
        assignment.Apply(state);
}
