// The decoder that all block-compressed channels share (compressed_records.h). It caches the current key and
// the next one, so that a steadily advancing time costs one row of deltas for each new key. Inside a block it
// can also step backwards, by subtracting deltas.
//
// A codec says what a component is and how it is packed. It is made from the record and has:
//
//     Head, Range            the record's head and a component's range record
//     kHeadSize              where the range records start
//     kDeltaBytes            the size of a component's delta codes; its absolute codes take twice as much
//     kFloats, slot(i)       how many floats component i writes to the pose, and where
//     Key, Table             a decoded component, and what prepare(range) works out for it beforehand
//     absolute(codes, range) decodes a block's first key
//     addDelta(key, codes, table, sign), finish(key, codes)     apply deltas; finish follows the last one
//     output(key, table), output(key, next, fraction, table)    give the floats for the pose
//     writeConstants(keysEnd, target, mask), isValid(keysEnd, ranges, file)
#pragma once

#include "qvgl/anim/channel_types.h"
#include "qvgl/anim/compressed_records.h"
#include "qvgl/anim/key_times.h"
#include "qvgl/anim/selection.h"

namespace QVGLAnim
{

// Returns the 16-bit word with this index.
inline int codeWord(const std::uint8_t* codes, std::size_t index)
{
    return codes[2 * index] | codes[2 * index + 1] << 8;
}

// Returns the next address at which a T may lie. Records start at multiples of 4.
template<class T>
const T* nextAligned(const void* address)
{
    return reinterpret_cast<const T*>((std::uintptr_t(address) + alignof(T) - 1) / alignof(T) * alignof(T));
}

// Where the parts of a record lie.
template<class Codec>
struct PackedView
{
    explicit PackedView(const typename Codec::Head& head)
        : times{head.times.get(), head.keyCount},
          components(head.componentCount), layout{components * Codec::kDeltaBytes, head.blockShift},
          ranges(reinterpret_cast<const typename Codec::Range*>(reinterpret_cast<const std::uint8_t*>(&head) +
                                                                Codec::kHeadSize)),
          keys(reinterpret_cast<const std::uint8_t*>(ranges + components))
    {
    }
    const std::uint8_t* keysEnd() const { return keys + layout.size(times.count); }

    KeyTimes times;
    std::size_t components;
    BlockLayout layout;
    const typename Codec::Range* ranges;
    const std::uint8_t* keys;
};

template<class Codec>
class PackedChannel : public Controller
{
public:
    explicit PackedChannel(const Record& record)
        : m_codec{static_cast<const typename Codec::Head&>(record)}, m_view(m_codec.head),
          m_tables(m_view.components), m_selection(int(m_view.components), Codec::kFloats),
          m_current{Keys(m_view.components)}, m_next{Keys(m_view.components)}
    {
        for (std::size_t i = 0; m_tables && i < m_view.components; ++i)
            m_tables[i] = Codec::prepare(m_view.ranges[i]);
    }
    bool hasMemory() const { return m_tables && m_selection.hasMemory() && m_current.keys && m_next.keys; }

    std::uint16_t GetDataId() const override { return m_codec.head.dataId; }
    std::optional<float> GetLength() const override { return m_view.times.length(); }
    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override
    {
        const std::span<float> target = slotsOf(pose);
        if (m_selection.update(target, mask, [&](int component) { return m_codec.slot(component); }))
            m_current.index = m_next.index = kNoKey;
        const KeyPosition at = m_view.times.locate(time, m_current.index);
        if (m_next.index == at.key)
            std::swap(m_current, m_next);
        decode(m_current, m_current, at.key);
        if (at.fraction != 0 && m_next.index != at.key + 1)
            decode(m_current, m_next, at.key + 1);
        write(target, at.fraction);
        m_codec.writeConstants(m_view.keysEnd(), target, mask);
        return true;
    }

    static std::string check(const Record& record, const DynamicLoader& file)
    {
        constexpr const char* kDamaged = "has damaged packed keys";
        const auto* head = static_cast<const typename Codec::Head*>(&record);
        if (!file.holds(head, 0) || file.bytesFrom(head).size() < Codec::kHeadSize ||
            head->blockShift > BlockLayout::kLargestShift)
            return kDamaged;
        const PackedView<Codec> view(*head);
        const bool whole = view.times.isValid(file) && file.holds(view.ranges, view.components) &&
                           file.holds(view.keys, view.layout.size(view.times.count));
        return whole && Codec{*head}.isValid(view.keysEnd(), {view.ranges, view.components}, file) ? ""
                                                                                                   : kDamaged;
    }

private:
    static constexpr int kNoKey = -1;
    using Keys = PoolArray<typename Codec::Key>;
    struct CachedKey
    {
        Keys keys; // one for each component
        int index = kNoKey;
    };

    // Decodes this key into `result`. If `known` is a key of the same block, decoding continues from there.
    // Both may be the same object.
    void decode(const CachedKey& known, CachedKey& result, int key)
    {
        if (result.index == key)
            return;
        const BlockLayout& layout = m_view.layout;
        const int blockStart = key - layout.offsetInBlock(key);
        int at = known.index;
        const typename Codec::Key* source = known.keys.data();
        if (key == blockStart || at < blockStart || at >= blockStart + layout.keysPerBlock())
        {
            const std::uint8_t* codes = m_view.keys + layout.codesOf(blockStart);
            for (const std::size_t i : m_selection.list())
                result.keys[i] = Codec::absolute(codes + 2 * i * Codec::kDeltaBytes, m_view.ranges[i]);
            at = blockStart;
            source = result.keys.data();
        }
        for (; at != key; at += at < key ? 1 : -1, source = result.keys.data())
            applyRow(source, result.keys.data(), at < key ? at + 1 : at, at < key ? 1.0f : -1.0f);
        if (key != blockStart)
        {
            const std::uint8_t* codes = m_view.keys + layout.codesOf(key);
            for (const std::size_t i : m_selection.list())
                Codec::finish(result.keys[i], codes + i * Codec::kDeltaBytes);
        }
        result.index = key;
    }

    void applyRow(const typename Codec::Key* source, typename Codec::Key* result, int key, float sign) const
    {
        const std::uint8_t* codes = m_view.keys + m_view.layout.codesOf(key);
        const typename Codec::Table* tables = m_tables.data();
        for (const std::size_t i : m_selection.list())
            result[i] = Codec::addDelta(source[i], codes + i * Codec::kDeltaBytes, tables[i], sign);
    }

    void write(std::span<float> target, float fraction) const
    {
        const typename Codec::Key *current = m_current.keys.data(), *next = m_next.keys.data();
        const typename Codec::Table* tables = m_tables.data();
        for (const int i : m_selection.list())
        {
            const auto floats = fraction != 0 ? Codec::output(current[i], next[i], fraction, tables[i])
                                              : Codec::output(current[i], tables[i]);
            static_assert(sizeof floats == Codec::kFloats * sizeof(float));
            std::memcpy(&target[m_codec.slot(i)], &floats, sizeof floats);
        }
    }

    const Codec m_codec;
    const PackedView<Codec> m_view;
    PoolArray<typename Codec::Table> m_tables;
    ComponentSelection m_selection;
    CachedKey m_current, m_next;
};

template<class Channel>
inline constexpr ChannelType kPackedChannelType = {Channel::check, createBufferedChannel<Channel>};

} // namespace QVGLAnim
