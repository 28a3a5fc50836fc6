/*
 * Walks PCode and draw records ahead of drawing and returns the text of a fault, or an empty view.
 * FindMethodFault comes first: it counts the parameter names, then takes one technique at a time,
 * its layout before its operands, because operands can be read only once the lengths are known to
 * fit. FindRecordFault builds on that and follows each technique with a TechniqueCheck, which
 * gathers streams, indices and palette in instruction order and measures the draws against them.
 * FileExtents tells it whether a parameter's data exist.
 */
#include "qvgl/program/method_check.h"

#include "platform/gpu/gpu.h"
#include "qvgl/model/colour.h"
#include "qvgl/program/skinning.h"
#include "qvgl/state/prim_state.h"
#include "qvgl/state/tar.h"
#include "system/memory.h"

namespace QVGL
{

namespace
{

// Limits that no valid file reaches, so that a damaged one can't exhaust the memory.
constexpr std::uint32_t kMostVariants = 4096, kLargestStride = 256;

constexpr std::string_view kEndless = "has PCode that does not end";
constexpr std::string_view kBadOperand = "has PCode with an operand out of range";
constexpr std::string_view kShortParameter = "has a draw with a parameter that is missing or too short";

// Strides are whole words: 12 passes, 10 fails for its remainder and 260 for its size.
bool isStream(std::uint32_t stream, std::uint32_t stride)
{
    return stream < kGpuStreams && stride > 0 && stride <= kLargestStride && stride % 4 == 0;
}

// The sum is made in 64 bits, so a first register of 0xFFFFFFFF with a count of 2 gives
// 0x100000001 and fails instead of wrapping round to 1.
bool fitsRegisters(std::uint64_t first, std::uint64_t count, int available)
{
    return first + count <= std::uint64_t(available);
}

bool holdsWords(const DynamicLoader& file, Ref<std::byte> data, std::uint64_t bytes)
{
    return file.holds(reinterpret_cast<const std::uint32_t*>(data.get()), bytes / 4);
}

// The streams of a method that is only a parent have no data.
bool hasSoundOperands(Instruction& instruction, const DynamicLoader& file)
{
    // Operands are read without a length test, so findLayoutFault must have accepted the
    // instruction before.
    switch (instruction.operation())
    {
    // Operand 2 counts floats, four to a register: 16 floats fill 4 registers here, and
    // TechniqueCheck later asks the parameter for 64 bytes.
    case Opcode::vertexConstants:
        return fitsRegisters(instruction.operand(1), instruction.operand(2) / 4, kGpuVertexConstants);
    case Opcode::pixelConstants:
        return fitsRegisters(instruction.operand(1), instruction.operand(2) / 4, kGpuPixelConstants);
    case Opcode::vertexMatrix:
        return fitsRegisters(instruction.operand(1), 4, kGpuVertexConstants);
    case Opcode::pixelMatrix:
        return fitsRegisters(instruction.operand(1), 4, kGpuPixelConstants);
    // Here operand 2 counts registers. TechniqueCheck divides it by four to get the palette's
    // capacity, so 96 registers take 24 entries.
    case Opcode::programPalette:
        return fitsRegisters(instruction.operand(1), instruction.operand(2), kGpuVertexConstants);
    case Opcode::stageTexture:
        return instruction.operand(1) < kGpuStages &&
               (instruction.operand(2) == 0 || instruction.operand(2) == sizeof(TAR));
    case Opcode::skinningSetUp:
        return instruction.as<SkinningCounts>().total() <= kPaletteCapacity;
    case Opcode::dynamicStream:
    case Opcode::dynamicStreamByIndex:
        return isStream(instruction.as<DynamicStream>().stream, instruction.as<DynamicStream>().stride);
    case Opcode::dynamicIndices:
        return instruction.as<DynamicIndices>().indexSize == sizeof(std::uint16_t);
    case Opcode::staticIndices:
    {
        const StaticIndices& stream = instruction.as<StaticIndices>();
        return stream.indexSize == sizeof(std::uint16_t) &&
               (stream.count == 0 || file.holds(stream.indices.get(), stream.count));
    }
    case Opcode::staticStream:
    {
        // The variant limits are tested before a size is worked out from the variants. An empty
        // stream needs no data.
        const StaticStream& stream = instruction.as<StaticStream>();
        return isStream(stream.stream, stream.stride) && stream.variants != 0 &&
               stream.tableSize() <= kMostVariants &&
               (stream.vertexCount == 0 ||
                holdsWords(file, stream.vertices, stream.verticesOf(0).size() * stream.storedVariants()));
    }
    case Opcode::skinnedStream:
    {
        const SkinnedStream& stream = instruction.as<SkinnedStream>();
        // Without normals a vertex ends where the normal would begin, so the format leaves exactly
        // one valid stride.
        const std::size_t stride = stream.format & GpuVertexFormat::kNormal ? sizeof(SkinnedVertex)
                                                                            : offsetof(SkinnedVertex, normal);
        return stream.stream < kGpuStreams && stream.stride == stride &&
               stream.variants <= std::int32_t(kMostVariants) &&
               (stream.vertexCount == 0 || holdsWords(file, stream.vertices, stream.source().size()));
    }
    default:
        return true;
    }
}

// Checks opcodes and lengths up to the zero word that ends a technique or pass block, and moves `words` past
// that word.
std::string_view findLayoutFault(std::span<const std::uint32_t>& words, bool nested)
{
    while (!words.empty() && words[0] != 0)
    {
        const Instruction instruction{words[0]};
        // This has to precede the next test, which uses the number as an index into kOpcodes.
        if (instruction.number() >= kOpcodes.size())
            return "has PCode with an unknown opcode";
        // The length includes the head word, so an instruction with 2 operands needs at least 3
        // words. A length of 0 fails too, which keeps the loop moving forward.
        if (instruction.length() <= kOpcodes[instruction.number()].operands ||
            instruction.length() > words.size())
            return "has PCode with an instruction of a wrong length";
        // DrawKindOf also knows the passes opcodes, so those are refused inside a block as well.
        if (nested && DrawKindOf(instruction.operation()))
            return "has PCode that draws inside a pass block";
        if (instruction.isPassBlock())
        {
            // The contents follow the block's head word and must have a zero word of their own.
            // The call moves only this local span; the outer one then steps over the block by its
            // length.
            std::span<const std::uint32_t> contents = words.subspan(1, instruction.length() - 1);
            if (const auto fault = findLayoutFault(contents, true); !fault.empty())
                return fault;
        }
        words = words.subspan(instruction.length());
    }
    if (words.empty())
        return kEndless;
    words = words.subspan(1);
    return {};
}

// Relies on findLayoutFault having accepted the technique. The walk does not stop at a fault, so
// if there are several, the last one is returned.
std::string_view findTechniqueFault(std::uint32_t* technique, std::size_t parameters,
                                    const DynamicLoader& file)
{
    std::string_view fault;
    if (Instruction::at(technique)->operation() != Opcode::header)
        return "has a technique without its header";
    ForEachInstruction(
        technique,
        [&](Instruction& instruction, std::uint32_t cursor)
        {
            const ParameterAccess access = kOpcodes[instruction.number()].access;
            // Lights with a zero second operand read no parameter, so their index does not matter.
            // TechniqueCheck makes the same exception.
            const bool isUnlit = instruction.operation() == Opcode::lights && !instruction.operand(2);
            if (!hasSoundOperands(instruction, file))
                fault = kBadOperand;
            else if (access != ParameterAccess::none && !isUnlit &&
                     (access == ParameterAccess::cursor ? cursor : ParameterIndexOf(instruction)) >=
                         parameters)
                fault = "has PCode that reads a parameter that its method lacks";
        });
    return fault;
}

// Follows one technique through a draw record.
class TechniqueCheck
{
public:
    // Reads parameter 0 as DrawCounts at once, so the caller must already know that those bytes
    // exist. m_parameters has to stay declared before m_counts, which is initialised from it.
    TechniqueCheck(const DrawRecord& record, const FileExtents& extents)
        : m_parameters(record.parameters()), m_extents(extents),
          m_counts(*static_cast<const DrawCounts*>(m_parameters[0].data.get()))
    {
    }

    std::string_view run(std::uint32_t* technique)
    {
        ForEachInstruction(technique,
                           [this](Instruction& instruction, std::uint32_t cursor)
                           {
                               // Later instructions build on what earlier ones stored, so after
                               // the first fault the rest are passed over.
                               if (m_fault.empty())
                                   check(instruction, cursor);
                           });
        return m_fault;
    }

private:
    bool require(bool condition, std::string_view fault)
    {
        if (!condition && m_fault.empty())
            m_fault = fault;
        return condition;
    }

    // The index itself is not tested here; FindMethodFault has compared it with the number of
    // parameters.
    bool requireBytes(std::uint32_t parameter, std::uint64_t size)
    {
        return require(m_extents.hasBytes(m_parameters[parameter].data, size), kShortParameter);
    }

    // Returns the parameter's items, or none if they are not all there.
    template<class Item>
    std::span<const Item> items(std::uint32_t parameter)
    {
        const auto [count, data] = m_parameters[parameter];
        // The product needs 64 bits: in 32, 0x80000000 indices of two bytes would come to 0 bytes
        // and pass.
        if (!requireBytes(parameter, std::uint64_t(count) * sizeof(Item)))
            return {};
        return {static_cast<const Item*>(data.get()), count};
    }

    void check(Instruction& instruction, std::uint32_t cursor);
    void checkPalette(std::uint32_t bonesParameter, std::size_t capacity);
    void checkSkinnedVertices(const SkinnedStream& stream);
    void checkDraw(DrawKind kind);
    void addStream(std::uint32_t vertexCount) { m_vertexCount = std::min(m_vertexCount, vertexCount); }

    const DrawParameter* m_parameters;
    const FileExtents& m_extents;
    DrawCounts m_counts;
    std::string_view m_fault;
    // The starting value also marks that there is no stream yet. Nothing raises the count again
    // between the draws of a technique.
    std::uint32_t m_vertexCount = ~0u; // in the shortest stream
    // Stays empty without an index instruction, so an indexed draw of one or more elements then
    // fails.
    std::span<const std::uint16_t> m_indices;
    std::span<const SkinningEntry> m_skinningEntries;
    SkinningCounts m_skinningCounts = {};
    // Stays 0 until a palette instruction, so a skinned stream that has vertices fails if it comes
    // earlier.
    std::size_t m_paletteSize = 0;
};

void TechniqueCheck::check(Instruction& instruction, std::uint32_t cursor)
{
    using enum Opcode;
    // For an instruction that reads no parameter this is just the cursor, and it goes unused.
    const std::uint32_t parameter = kOpcodes[instruction.number()].access == ParameterAccess::byIndex
                                        ? ParameterIndexOf(instruction)
                                        : cursor;
    switch (instruction.operation())
    {
    case vertexConstants:
    case pixelConstants:
        requireBytes(parameter, instruction.operand(2) * sizeof(float));
        break;
    case vertexMatrix:
    case pixelMatrix:
    case worldTransform:
    case viewTransform:
    case projectionTransform:
    case textureTransform:
    case onlyTransform:
        requireBytes(parameter, sizeof(Matrix44));
        break;
    case textureFactor:
        requireBytes(parameter, sizeof(Vector4));
        break;
    case lights:
        if (instruction.operand(2))
            requireBytes(parameter, sizeof(DirectionalLights));
        break;
    case state:
        requireBytes(parameter, sizeof(GeoPrimState));
        break;
    case stageTexture:
        // A count of 0 still needs one texture record; a count of 3 needs three in a row.
        require(m_extents.countTextures(m_parameters[parameter].data) >=
                    std::max(m_parameters[parameter].count, 1u),
                "has a draw with a texture that is no texture record");
        break;
    case staticStream:
        // The vertices themselves were checked with the method, so only their number matters here.
        addStream(instruction.as<StaticStream>().vertexCount);
        break;
    case dynamicStream:
    case dynamicStreamByIndex:
        // For 100 vertices with a stride of 16 the parameter must hold 1600 bytes.
        requireBytes(parameter,
                     std::uint64_t(m_parameters[parameter].count) * instruction.as<DynamicStream>().stride);
        addStream(m_parameters[parameter].count);
        break;
    case skinnedStream:
        checkSkinnedVertices(instruction.as<SkinnedStream>());
        addStream(instruction.as<SkinnedStream>().vertexCount);
        break;
    case staticIndices:
        m_indices = {instruction.as<StaticIndices>().indices.get(), instruction.as<StaticIndices>().count};
        break;
    case dynamicIndices:
        m_indices = items<std::uint16_t>(parameter);
        break;
    case skinningSetUp:
        m_skinningEntries = items<SkinningEntry>(parameter);
        m_skinningCounts = instruction.as<SkinningCounts>();
        // checkPalette indexes the entries up to this total without a test of its own; a fault
        // here keeps the walk from reaching it.
        require(m_skinningCounts.total() <= m_skinningEntries.size(), kShortParameter);
        break;
    case programPalette:
        checkPalette(parameter, instruction.operand(2) / 4);
        break;
    case processorPalette:
        checkPalette(parameter, kPaletteCapacity);
        break;
    default:
        if (const auto kind = DrawKindOf(instruction.operation()))
            checkDraw(*kind);
    }
}

void TechniqueCheck::checkPalette(std::uint32_t bonesParameter, std::size_t capacity)
{
    const std::size_t bones = items<Matrix44>(bonesParameter).size();
    m_paletteSize = m_skinningCounts.total();
    require(m_paletteSize <= capacity, "has a draw with more palette entries than its shader takes");
    // Only as many bones as bonesOf gives for the entry are compared. In a skeleton of 3 bones the
    // highest valid one is 2.
    for (std::size_t entry = 0; entry < m_paletteSize; ++entry)
        for (std::size_t i = 0; i < m_skinningCounts.bonesOf(entry); ++i)
            require(m_skinningEntries[entry].bone(i) < bones, "has a draw with a bone beyond the skeleton");
}

void TechniqueCheck::checkSkinnedVertices(const SkinnedStream& stream)
{
    // Goes from one vertex's palette entry to the next by the stride, so vertices with and without
    // normals share the loop.
    for (std::size_t at = offsetof(SkinnedVertex, paletteEntry); at < stream.source().size();
         at += stream.stride)
        require(*reinterpret_cast<const std::uint32_t*>(&stream.vertices[at]) < m_paletteSize,
                "has a vertex with an entry beyond the skinning palette");
}

void TechniqueCheck::checkDraw(DrawKind kind)
{
    require(m_vertexCount != ~0u, "has a draw without vertices");
    // If the shortest stream has 100 vertices, a draw of 150 elements passes with 150 indices, but
    // fails without indices, where the elements are the vertices themselves.
    require(m_counts.vertices <= m_vertexCount &&
                m_counts.elements <= (kind.indexed ? m_indices.size() : m_vertexCount),
            "has a draw that is longer than its streams");
    // std::ranges::max must not be given an empty range. Indices past the element count are
    // compared too; with 100 vertices the highest may be 99.
    if (kind.indexed && !m_indices.empty())
        require(std::ranges::max(m_indices) < m_vertexCount, "has a draw with an index beyond its vertices");
}

} // namespace

FileExtents::FileExtents(const DynamicLoader& file) : m_file(file)
{
    // Imports are kept whatever their type, but of the file's own symbols only the texture
    // records, which countTextures looks up. If several share an address, emplace keeps the first.
    for (const DynamicLoader::Symbol& symbol : file.symbols())
        if (symbol.address && !symbol.absolute && (!symbol.own || symbol.type == "QVGL::TAR"))
            m_symbols.emplace(symbol.address.offset(), symbol);
}

bool FileExtents::hasBytes(Ref<void> data, std::uint64_t size) const
{
    // This holds for data of any type, so even two-byte indices must start at a multiple of four.
    if (data.offset() % 4 != 0)
        return false;
    if (m_file.holds(static_cast<const std::byte*>(data.get()), size))
        return true;
    const auto found = m_symbols.find(data.offset());
    if (found == m_symbols.end() || found->second.own)
        return false;
    // An import that is not a block of its own has no known size; none is larger than a matrix.
    const std::size_t blockSize = MEM_getsize(data.get());
    // Where the size is unknown, a request for one matrix passes and a request for two fails.
    return size <= (blockSize ? blockSize : sizeof(Matrix44));
}

std::uint32_t FileExtents::countTextures(Ref<void> data) const
{
    const auto found = m_symbols.find(data.offset());
    if (found == m_symbols.end() || found->second.type != "QVGL::TAR")
        return 0;
    // An import brings its own count, which is used only if its name has the runtime prefix.
    if (!found->second.own)
        return found->second.name.starts_with(DynamicLoader::kRuntimePrefix) ? found->second.count : 0;
    std::uint32_t count = 1;
    // Neighbouring records show as symbols exactly one TAR apart: hits at one and two record
    // sizes, but not at three, give 3.
    while (m_symbols.contains(data.offset() + count * std::uint32_t(sizeof(TAR))))
        ++count;
    return count;
}

std::string_view FindMethodFault(const RenderMethod& method, const DynamicLoader& file)
{
    std::size_t parameters = 0;
    // Each pointer is known to lie in the file before it is read. A null name ends the list.
    for (; file.holds(method.parameterNames.get(), parameters + 1) && method.parameterNames[parameters];
         ++parameters)
        if (!file.holdsText(method.parameterNames[parameters].get()))
            return "has a parameter without a name";
    // The loop also ends where the file's data do; that one more pointer is held shows that a null
    // name ended it.
    if (parameters == 0 || !file.holds(method.parameterNames.get(), parameters + 1))
        return "has a render method without its parameters";
    if (method.name && !file.holdsText(method.name.get()))
        return "has a render method without its name";
    // A negative selector means that there is none, and passes.
    if (method.selector >= std::int64_t(parameters))
        return "has a render method whose selector is no parameter";
    if (!method.pcode)
        return {};
    if (!file.holds(method.pcode.get()))
        return kEndless;

    // No length is stored with the PCode, so the span takes all the bytes that follow, and the
    // zero words tell where it ends.
    std::span<const std::uint32_t> words(method.pcode.get(), file.bytesFrom(method.pcode.get()).size() / 4);
    while (!words.empty() && words[0] != 0)
    {
        // Must be taken before findLayoutFault moves `words` on to the next technique.
        std::uint32_t* technique = method.pcode.get() + (words.data() - method.pcode.get());
        auto fault = findLayoutFault(words, false);
        if (fault.empty())
            fault = findTechniqueFault(technique, parameters, file);
        if (!fault.empty())
            return fault;
    }
    // A zero word where a technique would start ends the PCode.
    return words.empty() ? kEndless : std::string_view();
}

std::string_view FindRecordFault(const DrawRecord* record, const FileExtents& extents)
{
    // The order matters: the record must lie in the file before its method is followed, and the
    // method must be constructed before its selector and parameter count are used.
    if (!extents.file().holds(record) || !RenderMethod::IsConstructed(record->method.get()))
        return "has a draw without a render method";
    const RenderMethod& method = *record->method;
    const DrawParameter* parameters = record->parameters();
    if (!extents.file().holds(parameters, method.GetParameterCount()) ||
        !extents.hasBytes(parameters[0].data, sizeof(DrawCounts)) ||
        (method.selector >= 0 && !extents.hasBytes(parameters[method.selector].data, sizeof(SlotSelector))))
        return kShortParameter;

    // The split has no bounds to keep to, so the method must have passed FindMethodFault. Its last
    // entry marks the end of the PCode and is not run.
    const std::vector<std::uint32_t*> starts = SplitTechniques(method.pcode.get());
    // A new TechniqueCheck each time keeps streams, indices and palette from carrying over between
    // techniques.
    for (std::uint32_t* technique : std::span(starts).first(starts.size() - 1))
        if (const auto fault = TechniqueCheck(*record, extents).run(technique); !fault.empty())
            return fault;
    return {};
}

} // namespace QVGL
