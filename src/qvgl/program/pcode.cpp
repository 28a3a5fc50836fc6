/*
 * Classifies the drawing opcodes, finds where techniques start and builds PCode word by word. A
 * head word carries its instruction's length, and a zero word ends a technique, a pass block and
 * the whole PCode.
 */
#include "qvgl/program/pcode.h"

namespace QVGL
{

std::optional<DrawKind> DrawKindOf(Opcode operation)
{
    using enum DrawKind::Count;
    switch (operation)
    {
    case Opcode::draw:
    case Opcode::passes:
        return DrawKind{false, given};
    case Opcode::drawIndexed:
    case Opcode::passesIndexed:
        return DrawKind{true, given};
    case Opcode::drawVertices:
        return DrawKind{false, fromVertices};
    case Opcode::passesByElements:
        return DrawKind{false, fromElements};
    case Opcode::drawElements:
    case Opcode::passesIndexedByElements:
        return DrawKind{true, fromElements};
    default:
        return std::nullopt;
    }
}

std::vector<std::uint32_t*> SplitTechniques(std::uint32_t* pcode)
{
    // The last pointer is to the closing zero word, so two techniques give three pointers; null
    // PCode gives a single null.
    std::vector<std::uint32_t*> starts{pcode};
    while (pcode && *starts.back())
        starts.push_back(ForEachInstruction(starts.back(), [](Instruction&, std::uint32_t) {}));
    return starts;
}

std::size_t PCodeWriter::add(Opcode opcode, std::span<const std::uint32_t> operands)
{
    const std::size_t at = m_words.size();
    // Operands left out become zeros: one given of three still makes 4 words.
    const std::size_t length =
        1 + std::max<std::size_t>(operands.size(), kOpcodes[std::size_t(opcode)].operands);
    m_words.push_back(Instruction::of(opcode, length).word);
    m_words.insert(m_words.end(), operands.begin(), operands.end());
    m_words.resize(at + length);
    return at;
}

void PCodeWriter::beginPassBlock(Opcode opcode)
{
    m_block = m_words.size();
    m_words.push_back(Instruction::of(opcode, 0).word);
}

void PCodeWriter::endPassBlock()
{
    m_words.push_back(0);
    // With the head at index 10 and three words of contents, the zero is at 14 and the length is
    // 5. The OR needs the length of 0 that beginPassBlock wrote.
    m_words[m_block] |= std::uint32_t(m_words.size() - m_block);
}

std::vector<std::uint32_t> PCodeWriter::finish() const
{
    std::vector<std::uint32_t> words = m_words;
    words.push_back(0);
    return words;
}

} // namespace QVGL
