/*
 * Converts an effect between a flat run of 32-bit words and an EffectBlock. BlockReader takes the
 * words from front to back and clears m_sound at the first failure; later reads then give zeros
 * and empty lists, the loops stop, and read() alone has to reject the block. Write puts out the
 * layout that BlockReader expects, so the two must change together.
 */
#include "qvgl/program/effect_block.h"

#include "qvgl/state/prim_state.h"
#include "qvgl/state/stage_block.h"

namespace
{

using Kind = EffectAssignment::Kind;

constexpr std::size_t kStageBlockWords = sizeof(QVGL::TextureStageBlock) / 4;
constexpr std::size_t kUncountedAssignments = 3; // a pass has that many more than its counts say

// Reader and writer both ask this, so that they agree on which kinds have their length in front of
// their words.
bool hasLengthWord(Kind kind)
{
    return kind == Kind::vertexShader || kind == Kind::pixelShader || kind == Kind::vertexFormat;
}

// Reads words by index, so it may only be called once take() has delivered the full length.
bool isSound(const EffectAssignment& assignment)
{
    const std::vector<std::uint32_t>& words = assignment.words;
    switch (assignment.kind)
    {
    case Kind::texture:
        return words[0] < kGpuStages && words[1] < kGpuStages;
    case Kind::stageBlock:
        return words.back() < kGpuStages;
    case Kind::stateWord:
        // ETTStateAssignment::Apply writes four bytes at this offset, so it must be a multiple of
        // four inside the struct: 8 passes, 6 does not.
        return words[0] % 4 == 0 && words[0] < sizeof(QVGL::GeoPrimState);
    case Kind::vertexFormat:
        return !words.empty() && words[0] % 2 == 0; // odd handles are the device's own programs
    default:
        return true;
    }
}

class BlockReader
{
public:
    explicit BlockReader(std::span<const std::uint32_t> words) : m_rest(words) {}

    std::optional<EffectBlock> read()
    {
        EffectBlock block;
        block.slotCount = word();
        word();
        block.declaration = take(word());
        // The test of m_sound ends the loop at the first failure, however large a damaged count
        // is.
        for (std::uint32_t count = word(); count && m_sound; --count)
            block.techniques.push_back(technique());
        // Words left over after the last technique are no error. A slot count of 256 passes; 0 and
        // 257 do not.
        if (!m_sound || block.slotCount == 0 || block.slotCount > EffectBlock::kMostSlots)
            return std::nullopt;
        return block;
    }

private:
    std::vector<std::uint32_t> take(std::size_t count)
    {
        // Once false, m_sound stays false. A request beyond the remaining words takes nothing at
        // all.
        m_sound = m_sound && count <= m_rest.size();
        if (!m_sound)
            return {};
        const auto taken = m_rest.first(count);
        m_rest = m_rest.subspan(count);
        return {taken.begin(), taken.end()};
    }

    std::uint32_t word()
    {
        const std::vector<std::uint32_t> taken = take(1);
        return m_sound ? taken[0] : 0;
    }

    std::uint64_t sumOfTwoCounts()
    {
        // In 64 bits the sum can't wrap: 0xFFFFFFFF and 2 would give 1 in 32 bits. The first count
        // has a statement of its own because the operands of + may be evaluated in either order.
        const std::uint64_t first = word();
        return first + word();
    }

    EffectTechnique technique()
    {
        EffectTechnique result;
        word();
        result.slot = word();
        result.assignments = assignments(sumOfTwoCounts());
        for (std::uint32_t passes = word(); passes && m_sound; --passes)
        {
            word();
            // Counts of 2 and 1 mean six assignments, as three more are always present.
            const std::uint64_t count = sumOfTwoCounts() + kUncountedAssignments;
            word();
            result.passes.push_back(assignments(count));
        }
        return result;
    }

    std::vector<EffectAssignment> assignments(std::uint64_t count)
    {
        std::vector<EffectAssignment> result;
        for (; count && m_sound; --count)
        {
            const Kind kind = Kind(word());
            // A stage block, a texture and a state word have fixed lengths. Any other kind without
            // a length word takes no words and stays in the list.
            const std::size_t length = hasLengthWord(kind)                                ? word()
                                       : kind == Kind::stageBlock                         ? kStageBlockWords
                                       : kind == Kind::texture || kind == Kind::stateWord ? 2
                                                                                          : 0;
            result.push_back({kind, take(length)});
            // The order matters: after a failed take() the words are empty, and isSound must not
            // look at them.
            m_sound = m_sound && isSound(result.back());
        }
        return result;
    }

    std::span<const std::uint32_t> m_rest;
    bool m_sound = true;
};

void append(std::vector<std::uint32_t>& words, const std::vector<EffectAssignment>& assignments)
{
    for (const EffectAssignment& assignment : assignments)
    {
        words.push_back(std::uint32_t(assignment.kind));
        if (hasLengthWord(assignment.kind))
            words.push_back(std::uint32_t(assignment.words.size()));
        words.insert(words.end(), assignment.words.begin(), assignment.words.end());
    }
}

} // namespace

std::optional<EffectBlock> EffectBlock::Parse(std::span<const std::uint32_t> words)
{
    return BlockReader(words).read();
}

std::vector<std::uint32_t> EffectBlock::Write() const
{
    std::vector<std::uint32_t> words{slotCount, 0, std::uint32_t(declaration.size())};
    words.insert(words.end(), declaration.begin(), declaration.end());
    words.push_back(std::uint32_t(techniques.size()));
    for (const EffectTechnique& technique : techniques)
    {
        // The whole count goes into the first of the two counts and 0 into the second; the reader
        // adds them up.
        words.insert(words.end(), {0, technique.slot, std::uint32_t(technique.assignments.size()), 0});
        append(words, technique.assignments);
        words.push_back(std::uint32_t(technique.passes.size()));
        // A copy, since the padding below must not change the technique.
        for (std::vector<EffectAssignment> pass : technique.passes)
        {
            // Fills a short pass up to three with assignments of kind none, because the
            // subtraction below would wrap otherwise. One assignment becomes three with a count of
            // 0; five stay five with a count of 2.
            pass.resize(std::max(pass.size(), kUncountedAssignments));
            words.insert(words.end(), {0, std::uint32_t(pass.size() - kUncountedAssignments), 0, 0});
            append(words, pass);
        }
    }
    return words;
}
