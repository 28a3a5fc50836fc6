// PCode, the instruction set of render methods, as it lies in object files.
//
// An instruction is a word with the opcode in its upper half and its length in words in the lower half,
// followed by its operands. A technique is a header, instructions and a zero word; another zero word follows
// a method's last technique.
//
// Most instructions that take a parameter read the one at the cursor: the k-th instruction after the header
// reads parameter k - 1. Those meant for pass blocks name their parameter by index.
#pragma once

#include "system/ref.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

namespace QVGL
{

class IndexBuffer;
class RegionVertexBuffer;
class VertexBuffer;

// The usual opcode of each operation; kOpcodes below lists all.
enum class Opcode : std::uint16_t
{
    nothing = 1,
    staticStream = 4,
    dynamicStream = 5,
    staticIndices = 7,
    dynamicIndices = 8,
    // A model drops these three from a draw that follows one of the same identity.
    sharedVertexConstants = 2,
    sharedState = 10,
    sharedVertexMatrix = 12,
    draw = 16,
    drawIndexed = 17,
    programPalette = 19,   // blends the bones' matrices into vertex constants
    processorPalette = 22, // blends them for a skinned stream
    skinningSetUp = 28,
    vertexConstants = 30,
    stageTexture = 32,
    state = 33,
    vertexMatrix = 35,
    drawVertices = 47, // these two work out the number of primitives
    drawElements = 48,
    lights = 50,
    worldTransform = 51,
    viewTransform = 52,
    textureTransform = 53, // of stage 0; the next seven opcodes are those of the other stages
    projectionTransform = 61,
    onlyTransform = 62, // the world transform, with identity for view and projection
    passes = 64,        // a pass block: for each pass its instructions and a separator, then a zero word
    passesIndexed = 65,
    passesByElements = 66,
    passesIndexedByElements = 67,
    separator = 68,
    header = 69,
    pixelMatrix = 70,
    pixelConstants = 72,
    skinnedStream = 75,
    dynamicStreamByIndex = 76,
    textureFactor = 77
};

struct Instruction
{
    std::uint32_t word;

    static constexpr Instruction of(Opcode opcode, std::size_t words)
    {
        return {std::uint32_t(opcode) << 16 | std::uint32_t(words)};
    }
    static Instruction* at(std::uint32_t* words) { return reinterpret_cast<Instruction*>(words); }

    std::uint32_t number() const { return word >> 16; }
    std::uint32_t length() const { return word & 0xFFFF; }
    bool isEnd() const { return word == 0; }
    Opcode operation() const; // the usual opcode among those that do the same
    bool isPassBlock() const
    {
        return number() >= std::uint32_t(Opcode::passes) && number() < std::uint32_t(Opcode::separator);
    }
    Instruction* next() { return this + length(); }
    std::uint32_t operand(std::size_t index) const { return this[index].word; } // the first is 1

    template<class Operands>
    Operands& as()
    {
        return *reinterpret_cast<Operands*>(this + 1);
    }
};

// The operands of the stream instructions. References to buffers, and what is said about them, are set at run
// time.
struct StaticStream
{
    struct Variant
    {
        std::int32_t baseVertex;
        Ref<VertexBuffer> buffer;
    };
    std::uint32_t stream, stride, format;
    Ref<Variant> table;
    std::uint32_t unused;
    Ref<std::byte> vertices; // one variant after the other
    std::uint32_t vertexCount;
    std::int32_t variants; // negative: that many, all with the vertices of the first
    std::uint32_t owned;   // 0 if the table is another technique's

    std::uint32_t tableSize() const
    {
        return variants < 0 ? 0u - std::uint32_t(variants) : std::uint32_t(variants);
    }
    std::uint32_t storedVariants() const { return variants < 0 ? 1 : tableSize(); }
    std::span<std::byte> verticesOf(std::uint32_t variant) const
    {
        const std::size_t size = std::size_t(vertexCount) * stride;
        return {vertices.get() + (variants < 0 ? 0 : variant * size), size};
    }
};

// What a dynamic buffer holds, so that resident data are not copied again.
struct DynamicContents
{
    std::uint32_t count, deviceGeneration;
};

struct DynamicStream
{
    std::uint32_t stream, stride, format;
    Ref<VertexBuffer> buffer;
    std::uint32_t capacity; // vertices
    DynamicContents contents;
    std::uint32_t unused[2];
    std::uint32_t parameter; // of Opcode::dynamicStreamByIndex
    std::uint32_t unused11;
};

struct StaticIndices
{
    std::uint32_t indexSize, owned;
    Ref<IndexBuffer> buffer;
    Ref<const std::uint16_t> indices;
    std::uint32_t count;
};

struct DynamicIndices
{
    std::uint32_t indexSize;
    Ref<IndexBuffer> buffer;
    DynamicContents contents;
    std::uint32_t unused;
};

// A vertex is a position and the index of its palette entry; with GpuVertexFormat::kNormal in the format, a
// normal and one more word follow.
struct SkinnedStream
{
    std::uint32_t stream, stride, format;
    Ref<RegionVertexBuffer> buffer;
    std::uint32_t unused;
    Ref<std::byte> vertices;
    std::uint32_t vertexCount;
    std::int32_t variants;
    std::uint32_t owned, unused10;
    std::int32_t baseVertex; // of the last draw

    std::span<std::byte> source() const { return {vertices.get(), std::size_t(vertexCount) * stride}; }
};

// The numbers of palette entries that blend three, two and one bones; they stand in this order.
struct SkinningCounts
{
    std::uint32_t threeBones, twoBones, oneBone;

    std::uint64_t total() const { return std::uint64_t(threeBones) + twoBones + oneBone; }
    std::size_t bonesOf(std::size_t entry) const
    {
        return entry < threeBones ? 3 : entry < threeBones + twoBones ? 2 : 1;
    }
};

enum class ParameterAccess : std::uint8_t
{
    none,
    cursor,
    byIndex
};

struct OpcodeInfo
{
    Opcode operation = Opcode::nothing;
    std::uint8_t operands = 0; // at least so many words
    ParameterAccess access = ParameterAccess::none;
};

// Indexed by opcode. The variants for different processors all run the same vector code.
inline constexpr auto kOpcodes = []
{
    using enum Opcode;
    using enum ParameterAccess;
    std::array<OpcodeInfo, 78> table;
    table.fill({}); // GCC 12 would zero elements that are never assigned, not give them their defaults
    const auto add = [&](OpcodeInfo info, std::initializer_list<int> others = {})
    {
        table[std::size_t(info.operation)] = info;
        for (const int opcode : others)
            table[std::size_t(opcode)] = info;
    };
    add({vertexConstants, 2, cursor}, {2, 31, 46});
    add({vertexMatrix, 1, cursor}, {12});
    add({pixelConstants, 2, cursor}, {73});
    add({pixelMatrix, 1, cursor}, {71});
    add({stageTexture, 2, cursor}, {9});
    add({state, 0, cursor}, {10});
    add({staticStream, sizeof(StaticStream) / 4});
    add({dynamicStream, sizeof(DynamicStream) / 4, cursor});
    add({dynamicStreamByIndex, sizeof(DynamicStream) / 4, byIndex});
    add({skinnedStream, sizeof(SkinnedStream) / 4});
    add({staticIndices, sizeof(StaticIndices) / 4});
    add({dynamicIndices, sizeof(DynamicIndices) / 4, cursor});
    add({skinningSetUp, 3, cursor});
    add({programPalette, 2, cursor}, {20, 21, 37, 38, 39});
    add({processorPalette, 0, cursor}, {23, 24, 40, 41, 42});
    add({lights, 2, byIndex});
    add({textureTransform, 1, byIndex}, {54, 55, 56, 57, 58, 59, 60});
    for (const Opcode opcode :
         {worldTransform, viewTransform, projectionTransform, onlyTransform, textureFactor})
        add({opcode, 1, byIndex});
    add({drawIndexed}, {18});
    add({drawElements}, {49});
    add({draw});
    add({drawVertices});
    for (const Opcode opcode : {passes, passesIndexed, passesByElements, passesIndexedByElements})
        add({opcode, 1});
    add({separator});
    add({header, 1});
    return table;
}();

inline Opcode Instruction::operation() const
{
    return kOpcodes[number()].operation;
}

// Returns the index of the parameter that a byIndex instruction names.
inline std::uint32_t ParameterIndexOf(Instruction& instruction)
{
    return instruction.operation() == Opcode::dynamicStreamByIndex ? instruction.as<DynamicStream>().parameter
                                                                   : instruction.operand(1);
}

// How a draw instruction or pass block draws.
struct DrawKind
{
    enum class Count
    {
        given, // DrawCounts::primitives
        fromVertices,
        fromElements
    };
    bool indexed;
    Count count;
};
std::optional<DrawKind> DrawKindOf(Opcode operation); // nothing for instructions that don't draw

// The functions below expect checked PCode.

// Calls visit(instruction, parameter at the cursor) for each instruction of a technique, those in pass blocks
// included; a block comes after its contents. Returns where the next technique begins.
template<class Visit>
std::uint32_t* ForEachInstruction(std::uint32_t* technique, Visit visit)
{
    Instruction* instruction = Instruction::at(technique);
    for (std::uint32_t position = 0; !instruction->isEnd(); instruction = instruction->next(), ++position)
    {
        const std::uint32_t cursor = position ? position - 1 : 0;
        if (instruction->isPassBlock())
            for (Instruction* nested = instruction + 1; !nested->isEnd(); nested = nested->next())
                visit(*nested, cursor);
        visit(*instruction, cursor);
    }
    return &instruction[1].word;
}

// Returns where each technique of a method's PCode begins, and last the closing zero word. Null has none.
std::vector<std::uint32_t*> SplitTechniques(std::uint32_t* pcode);

// Appends instructions to a method's PCode, for the built-in methods and the assembler.
class PCodeWriter
{
public:
    // Returns the index of the instruction's word. Operands that are left out are 0.
    std::size_t add(Opcode opcode, std::span<const std::uint32_t> operands);
    std::size_t add(Opcode opcode, std::initializer_list<std::uint32_t> operands = {})
    {
        return add(opcode, std::span(operands));
    }
    void beginPassBlock(Opcode opcode);
    void endPassBlock();
    void endTechnique() { m_words.push_back(0); }
    std::vector<std::uint32_t> finish() const;

private:
    std::vector<std::uint32_t> m_words;
    std::size_t m_block = 0;
};

} // namespace QVGL
