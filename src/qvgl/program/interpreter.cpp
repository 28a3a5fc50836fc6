/*
 * Runs a technique's instructions: the header first, then the rest up to the end, with a cursor
 * that moves on by one draw parameter for each. They fill shader constants, textures, streams and
 * indices, and a draw instruction then goes through the effect's passes with them. Base vertex and
 * vertex limit last for one run, while s_carried keeps the primitive state, index count and
 * palette for later runs. The effect's current slot must be set before RunTechnique.
 */
#include "qvgl/program/interpreter.h"

#include "qvgl/display/device_caps.h"
#include "qvgl/display/display.h"
#include "qvgl/program/effect.h"
#include "qvgl/program/fixed_function.h"
#include "qvgl/program/skinning.h"
#include "qvgl/program/streams.h"
#include "qvgl/state/buffers.h"
#include "qvgl/state/tar.h"
#include "system/colour.h"

namespace QVGL
{

namespace
{

constexpr int kFloatsPerRegister = 4, kRegistersPerMatrix = 4;

// What one draw leaves for the next.
struct CarriedOver
{
    // Points into the data of a draw's parameter and does not own it. ForgetPrimitiveState must be
    // called before that data goes away.
    GeoPrimState* state = nullptr;
    std::uint32_t indexCount = 0; // in the pending index buffer
    std::array<Matrix44, kPaletteCapacity> palette;
};
CarriedOver s_carried;

// Checks neither type nor null: the instruction that asks decides what the parameter holds, and
// the data must be there.
template<class Value>
Value& valueOf(const DrawParameter& parameter)
{
    return *static_cast<Value*>(parameter.data.get());
}

class Interpreter
{
public:
    // Members are initialised in the order of their declaration, so m_parameters has to stay
    // declared ahead of m_cursor and m_counts, which read it.
    Interpreter(const ETTObject& effect, const DrawRecord& record)
        : m_effect(effect), m_parameters(record.parameters()), m_cursor(m_parameters),
          m_counts(valueOf<const DrawCounts>(m_parameters[0]))
    {
    }

    void run(Instruction* header)
    {
        // The header does not move the cursor, so the instruction after it also starts at
        // parameter 0.
        execute(*header);
        for (Instruction* instruction = header->next(); !instruction->isEnd();
             instruction = instruction->next())
        {
            execute(*instruction);
            // Moves on even after an instruction that uses no parameter or finds its own by index;
            // otherwise all later ones would read the wrong data.
            ++m_cursor;
        }
    }

private:
    void execute(Instruction& instruction);
    void setTransform(Instruction& instruction) const;
    void setTexture(std::uint32_t slot, std::uint32_t stride) const;
    void setVertices(std::uint32_t stream, const VertexBuffer* buffer, std::uint32_t count);
    void setStaticStream(const StaticStream& stream);
    void setDynamicStream(DynamicStream& stream, const DrawParameter& vertices);
    void setSkinnedStream(SkinnedStream& stream);
    std::span<Matrix44> buildPalette() const;
    void drawPasses(Instruction& instruction);
    void drawOnce(DrawKind kind, GpuPrimitive primitive) const;

    static void setIndices(const IndexBuffer* buffer, std::uint32_t count)
    {
        SetIndicesPending(buffer);
        // Without a buffer the count is 0, which makes drawOnce skip indexed draws.
        s_carried.indexCount = buffer ? count : 0;
    }

    const ETTObject& m_effect;
    const DrawParameter* const m_parameters;
    const DrawParameter* m_cursor;
    const DrawCounts m_counts;
    bool m_fixedFunction = false;
    std::int32_t m_baseVertex = 0;
    // Starts at the largest value so that the first stream sets it and later ones can only lower
    // it.
    std::uint32_t m_vertexCount = ~0u; // in the shortest stream
    const SkinningEntry* m_skinningEntries = nullptr;
    SkinningCounts m_skinningCounts = {};
};

void Interpreter::execute(Instruction& instruction)
{
    using enum Opcode;
    const auto operand = [&](std::size_t index) { return int(instruction.operand(index)); };
    switch (instruction.operation())
    {
    case header:
        m_fixedFunction = operand(1) != 0;
        return BeginTechniqueState(m_fixedFunction);
    case vertexConstants:
        // The operand counts floats, while the call wants registers: 16 floats are 4 registers.
        return SetVertexShaderConstant(operand(1), &valueOf<float>(*m_cursor),
                                       operand(2) / kFloatsPerRegister);
    case pixelConstants:
        return SetPixelShaderConstant(operand(1), &valueOf<float>(*m_cursor),
                                      operand(2) / kFloatsPerRegister);
    case vertexMatrix:
        // Transposed, each register holds a column of the matrix, so a shader gets each coordinate
        // by one dot product with the vertex. The temporary matrix lasts until the call returns.
        return SetVertexShaderConstant(operand(1), MAT4_transpose(valueOf<Matrix44>(*m_cursor))[0],
                                       kRegistersPerMatrix);
    case pixelMatrix:
        return SetPixelShaderConstant(operand(1), MAT4_transpose(valueOf<Matrix44>(*m_cursor))[0],
                                      kRegistersPerMatrix);
    case stageTexture:
        return setTexture(instruction.operand(1), instruction.operand(2));
    case state:
        // Only remembered here. drawPasses applies it after the effect has written its own state
        // words into it.
        s_carried.state = &valueOf<GeoPrimState>(*m_cursor);
        return;
    case staticStream:
        return setStaticStream(instruction.as<StaticStream>());
    case dynamicStream:
        return setDynamicStream(instruction.as<DynamicStream>(), *m_cursor);
    case dynamicStreamByIndex:
        return setDynamicStream(instruction.as<DynamicStream>(), m_parameters[ParameterIndexOf(instruction)]);
    case skinnedStream:
        return setSkinnedStream(instruction.as<SkinnedStream>());
    case staticIndices:
        return setIndices(instruction.as<StaticIndices>().buffer.get(),
                          instruction.as<StaticIndices>().count);
    case dynamicIndices:
        FillDynamicIndices(instruction.as<DynamicIndices>(), *m_cursor, m_counts.resident);
        return setIndices(instruction.as<DynamicIndices>().buffer.get(), m_cursor->count);
    case skinningSetUp:
        // Must run before the instruction that builds the palette, whose own parameter holds the
        // matrices.
        m_skinningEntries = &valueOf<SkinningEntry>(*m_cursor);
        m_skinningCounts = instruction.as<SkinningCounts>();
        return;
    case programPalette:
    {
        // Skin matrices arrive transposed, which is how a vertex shader wants them.
        const int matrices = std::min(int(buildPalette().size()), operand(2) / kRegistersPerMatrix);
        // Only whole matrices are sent: with 12 in the palette and an operand of 30, the smaller
        // of 12 and 30 / 4 is 7, which makes 28 registers.
        return SetVertexShaderConstant(operand(1), s_carried.palette[0][0], matrices * kRegistersPerMatrix);
    }
    case processorPalette:
        // Turns the matrices round in place, in the carried palette, where setSkinnedStream reads
        // them for SkinVertices.
        for (Matrix44& matrix : buildPalette())
            matrix = MAT4_transpose(matrix);
        return;
    case lights:
        // A second operand of 0 turns lighting off without reading a parameter.
        return SetFixedFunctionLights(operand(2) ? &valueOf<DirectionalLights>(m_parameters[operand(1)])
                                                 : nullptr);
    case worldTransform:
    case viewTransform:
    case projectionTransform:
    case textureTransform:
    case onlyTransform:
        return setTransform(instruction);
    case textureFactor:
    {
        const Vector4& colour = valueOf<Vector4>(m_parameters[operand(1)]);
        // Alpha comes first in the packed colour, so w leads.
        return SetTextureFactorCached(Sorvik::Colour::pack(colour.w, colour.x, colour.y, colour.z));
    }
    case nothing:
    case separator:
        return;
    default:
        // Whatever has no case above is taken for a draw, so a new opcode that sets state needs
        // its own case.
        return drawPasses(instruction);
    }
}

void Interpreter::setTransform(Instruction& instruction) const
{
    Gpu& device = *GetDevice();
    const Matrix44& matrix = valueOf<Matrix44>(m_parameters[instruction.operand(1)]);
    switch (instruction.operation())
    {
    case Opcode::viewTransform:
        return device.setTransform(GpuTransform::view, matrix.m);
    case Opcode::projectionTransform:
        return device.setTransform(GpuTransform::projection, matrix.m);
    case Opcode::textureTransform:
    {
        // One operation covers a run of numbers, one for each stage, so the distance from the
        // first is the stage: textureTransform + 2 sets the transform of stage 2.
        const std::uint32_t stage = instruction.number() - std::uint32_t(Opcode::textureTransform);
        return device.setTransform(GpuTransform(std::uint32_t(GpuTransform::texture0) + stage), matrix.m);
    }
    case Opcode::onlyTransform:
        // The one matrix stands for the whole transform and goes into world. View and projection
        // are set first so that nothing of an earlier draw remains in them.
        device.setTransform(GpuTransform::view, Matrix44().m);
        device.setTransform(GpuTransform::projection, Matrix44().m);
        [[fallthrough]];
    default:
        return device.setTransform(GpuTransform::world, matrix.m);
    }
}

// A parameter with fewer records than the model has variants gives its last one.
void Interpreter::setTexture(std::uint32_t slot, std::uint32_t stride) const
{
    const auto* first = static_cast<const std::byte*>(m_cursor->data.get());
    // The count is raised to 1 before the subtraction, as 0 - 1 would wrap. With 3 records variant
    // 5 gets record 2; with 0 or 1 it gets record 0.
    const std::uint32_t variant = std::min(gModelVariant, std::max(m_cursor->count, 1u) - 1);
    // A null entry makes the pass clear the stage that uses this slot.
    gStageTextures[slot] = first ? reinterpret_cast<const TAR*>(first + stride * variant) : nullptr;
}

void Interpreter::setVertices(std::uint32_t stream, const VertexBuffer* buffer, std::uint32_t count)
{
    SetStreamSourceCached(int(stream), buffer);
    // Every stream must reach as far as the draw does: streams of 100 and 80 vertices allow 80. A
    // missing buffer gives 0, and drawOnce then draws nothing.
    m_vertexCount = std::min(m_vertexCount, buffer ? count : 0);
}

void Interpreter::setStaticStream(const StaticStream& stream)
{
    if (!stream.table)
        return setVertices(stream.stream, nullptr, 0);
    // A variant beyond the table uses its last entry.
    const StaticStream::Variant& variant = stream.table[std::min(gModelVariant, stream.tableSize() - 1)];
    m_baseVertex = variant.baseVertex;
    setVertices(stream.stream, variant.buffer.get(), stream.vertexCount);
}

void Interpreter::setDynamicStream(DynamicStream& stream, const DrawParameter& vertices)
{
    // The stream is filled before it is set, and the resident flag goes along because the data may
    // be in it already.
    FillDynamicStream(stream, vertices, m_counts.resident);
    setVertices(stream.stream, stream.buffer.get(), vertices.count);
}

void Interpreter::setSkinnedStream(SkinnedStream& stream)
{
    // Without a buffer the slot is empty, and the stream then counts 0 vertices, so the draw is
    // skipped.
    const auto slot = stream.buffer ? stream.buffer->LockSlot(stream.source(), int(gModelVariant))
                                    : RegionVertexBuffer::Slot();
    if (slot.vertices.empty())
        return setVertices(stream.stream, nullptr, 0);
    // A vertex shader may use the normals whatever the device offers, but the fixed function has
    // no use for them on an adapter without lights.
    const bool needsNormals = !m_fixedFunction || PCDisplay::GetCaps()->abilities.lights > 0;
    // Reads the palette as an earlier instruction left it, so that one has to come first in the
    // PCode.
    SkinVertices(stream.source(), stream.stride, needsNormals, s_carried.palette.data(),
                 slot.vertices.data());
    // The vertices must be unlocked before the draw reads them.
    stream.buffer->Unlock();
    // Drawing has to start where the locked slot begins in the buffer, so the base vertex is taken
    // over from each lock.
    m_baseVertex = stream.baseVertex = slot.baseVertex;
    setVertices(stream.stream, stream.buffer.get(), stream.vertexCount);
}

// Needs a previous skinningSetUp and the cursor on the matrices. The total must not exceed
// kPaletteCapacity, since neither the pointer nor first() is checked against it.
std::span<Matrix44> Interpreter::buildPalette() const
{
    BuildSkinningPalette(m_skinningEntries, m_skinningCounts, &valueOf<Matrix44>(*m_cursor),
                         s_carried.palette.data());
    return std::span(s_carried.palette).first(m_skinningCounts.total());
}

void Interpreter::drawPasses(Instruction& instruction)
{
    // Nothing can be drawn before some state instruction has run, in this draw or an earlier one.
    if (!s_carried.state)
        return;
    const DrawKind kind = *DrawKindOf(instruction.operation());
    // A pass block is followed by the set-up instructions of its passes, divided by separators.
    Instruction* setUp = instruction.isPassBlock() ? &instruction + 1 : nullptr;
    const std::size_t passes = m_effect.BeginTechnique(*s_carried.state);
    for (std::size_t pass = 0; pass < passes; ++pass)
    {
        while (setUp && !setUp->isEnd())
        {
            // Steps on before looking at the instruction, so a separator is used up and the next
            // pass starts behind it. With A, separator, B, pass 0 executes A and pass 1 executes
            // B; further passes find nothing to execute.
            Instruction& nested = *std::exchange(setUp, setUp->next());
            if (nested.operation() == Opcode::separator)
                break;
            execute(nested);
        }
        // The order is needed: the nested instructions choose the textures that ApplyPass binds,
        // ApplyPass writes state words that Apply sends to the device, and the primitive type is
        // read last because a pass may have changed it.
        m_effect.ApplyPass(pass, *s_carried.state);
        s_carried.state->Apply();
        drawOnce(kind, s_carried.state->primitiveType);
    }
}

void Interpreter::drawOnce(DrawKind kind, GpuPrimitive primitive) const
{
    const auto [each, lost] = GPU_primitiveRule(primitive);
    // A triangle strip gets one primitive from each corner but loses two, so 10 corners make 8.
    // Raising the corners to at least the lost ones keeps a count of 1 from wrapping and gives 0.
    const auto primitivesOf = [&](std::uint32_t corners)
    { return (std::max(corners, std::uint32_t(lost)) - std::uint32_t(lost)) / std::uint32_t(each); };
    // The count comes from the draw's own numbers, either as given or worked out from its vertices
    // or elements, and is then cut to what the buffers hold.
    const std::uint32_t wanted = kind.count == DrawKind::Count::given ? m_counts.primitives
                                 : kind.count == DrawKind::Count::fromVertices
                                     ? primitivesOf(m_counts.vertices)
                                     : primitivesOf(m_counts.elements);
    // The primitive type can change after a file was checked, so the buffers' ends are respected here.
    const int primitives =
        int(std::min(wanted, primitivesOf(kind.indexed ? s_carried.indexCount : m_vertexCount)));
    if (primitives <= 0 || m_vertexCount == 0)
        return;
    if (!kind.indexed)
        return DrawPrimitiveCounted(m_baseVertex, int(m_counts.vertices), primitives);
    // The base vertex is set ahead of ApplyIndices so that the pending index buffer goes to the
    // device with the right one.
    SetBaseVertexIndexPending(m_baseVertex);
    ApplyIndices();
    DrawIndexedPrimitiveCounted(int(m_counts.vertices), 0, primitives);
}

} // namespace

void RunTechnique(std::uint32_t* technique, const ETTObject& effect, const DrawRecord& record)
{
    // Clears what the last draw left, so a slot that this technique does not fill counts as no
    // texture.
    gStageTextures = {};
    Interpreter(effect, record).run(Instruction::at(technique));
}

// Until the next state instruction, drawPasses then returns without drawing.
void ForgetPrimitiveState()
{
    s_carried.state = nullptr;
}

} // namespace QVGL
