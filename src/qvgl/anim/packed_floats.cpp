// Block-compressed single floats and vectors: 16 bits for an absolute key, 8 bits for a delta.

#include "qvgl/anim/packed_channel.h"

namespace QVGLAnim
{

namespace
{

// A component is a run of consecutive pose floats, each with its own base and ranges. Keys are
// cached in the pose's own units, so output needs no further scaling.
template<std::size_t floats>
struct FloatsCodec
{
    using Head = PackedFloatsRecord;
    using Range = FloatsRange<floats>;
    using Key = std::array<float, floats>;
    using Table = std::array<DeltaScale, floats>;
    static constexpr std::size_t kHeadSize = sizeof(Head), kDeltaBytes = floats;
    static constexpr int kFloats = floats;

    const Head& head;

    int slot(int component) const { return head.slots[component]; }

    static Table prepare(const Range& range)
    {
        Table table;
        // A delta's code is one byte, hence 255 as the largest.
        for (std::size_t i = 0; i < floats; ++i)
            table[i] = DeltaScale::of(range.deltaOffset[i], range.deltaRange[i], 255, range.range[i]);
        return table;
    }
    static Key absolute(const std::uint8_t* codes, const Range& range)
    {
        Key key;
        // Code 0 gives the base and kLargestWord gives base + range, apart from rounding.
        for (std::size_t i = 0; i < floats; ++i)
            key[i] = float(codeWord(codes, i)) * (range.range[i] / kLargestWord) + range.base[i];
        return key;
    }
    static Key addDelta(Key key, const std::uint8_t* codes, const Table& table, float sign)
    {
        // With sign -1 this takes away what the same codes added, which leads from a key back to
        // the one before it.
        for (std::size_t i = 0; i < floats; ++i)
            key[i] += sign * table[i](codes[i]);
        return key;
    }
    static void finish(Key&, const std::uint8_t*) {}
    static Key output(const Key& key, const Table&) { return key; }
    static Key output(Key key, const Key& next, float fraction, const Table&)
    {
        // `key` is a copy, so the cached key stays as decoded for the next call.
        for (std::size_t i = 0; i < floats; ++i)
            key[i] += fraction * (next[i] - key[i]);
        return key;
    }

    void writeConstants(const std::uint8_t* keysEnd, std::span<float> target, const BoneMask* mask) const
    {
        // Behind the keys lie the constants' slots and then their values, each list at its type's
        // alignment: three slots starting at byte 8 end at 14, so the values start at 16.
        const auto* slots = nextAligned<std::uint16_t>(keysEnd);
        const auto* values = nextAligned<Key>(slots + head.constantCount);
        for (int i = 0; i < head.constantCount; ++i)
            if (isSelected(slots[i], kFloats, target, mask))
                std::ranges::copy(values[i], &target[slots[i]]);
    }
    bool isValid(const std::uint8_t* keysEnd, std::span<const Range> ranges, const DynamicLoader& file) const
    {
        // The slots lie between the keys, which PackedChannel::check has already tested, and the
        // values, so testing the values covers them too.
        const auto* values = nextAligned<Key>(nextAligned<std::uint16_t>(keysEnd) + head.constantCount);
        return (ranges.empty() || file.holds(head.slots.get(), ranges.size())) &&
               (head.constantCount == 0 || file.holds(values, head.constantCount));
    }
};

using PackedFloatChannel = PackedChannel<FloatsCodec<1>>;
using PackedVectorChannel = PackedChannel<FloatsCodec<3>>;

} // namespace

const ChannelType kPackedFloats = kPackedChannelType<PackedFloatChannel>;
const ChannelType kPackedVectors = kPackedChannelType<PackedVectorChannel>;

} // namespace QVGLAnim
