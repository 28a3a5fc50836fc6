// The channels that play delta streams (compressed_records.h). They keep the values of the last key, so that
// the next key costs one row; going back restarts from key 0.

#include "qvgl/anim/channel_types.h"
#include "qvgl/anim/compressed_records.h"
#include "qvgl/anim/key_times.h"
#include "qvgl/anim/selection.h"

namespace QVGLAnim
{

namespace
{

// Marks the value buffer as not filled. It is also passed on as a search hint, which locate clamps
// to key 0.
constexpr int kNoKey = -1;

// What the four types of stream record have in common.
struct StreamView
{
    const DeltaStream* stream;
    KeyTimes times;
    const std::uint16_t* slots;
    int groupSize; // how many consecutive values share a slot entry

    // Twelve values in groups of 4 need 3 slot entries. check() rejects counts that do not divide
    // evenly.
    int groupCount() const { return stream->valueCount / groupSize; }
};

bool isKeyed(const Record& record)
{
    return record.type == RecordType::keyedStream || record.type == RecordType::keyedQuatStream;
}

StreamView viewOf(const Record& head)
{
    const int groupSize =
        head.type == RecordType::quatStream || head.type == RecordType::keyedQuatStream ? 4 : 1;
    // The record type alone decides which cast is valid. Streams without key times pass null for
    // them, which KeyTimes reads as one key a frame.
    if (isKeyed(head))
    {
        const auto& record = static_cast<const KeyedStreamRecord&>(head);
        return {record.stream.get(), {record.times.get(), record.keyCount}, &record.firstSlot, groupSize};
    }
    const auto& record = static_cast<const StreamRecord&>(head);
    return {record.stream.get(), {nullptr, record.keyCount}, &record.firstSlot, groupSize};
}

// Returns how much a value changes in this row.
float deltaOf(const DeltaStream& stream, const std::uint8_t* row, int value)
{
    // Codes of 16 bits have their low byte first. Codes of 4 bits lie two to a byte, the even
    // value in the low half: 0xA3 holds 3 and then 10. Other widths would be read as 4 bits, so
    // check() has to exclude them.
    const int code = stream.codeBits == 8    ? row[value]
                     : stream.codeBits == 16 ? row[2 * value] | row[2 * value + 1] << 8
                                             : row[value / 2] >> (value % 2 * 4) & 15;
    // With scale 0.5 and offset -4, code 10 is a change of 1.
    return float(code) * stream.values()[value].scale + stream.values()[value].offset;
}

// Brings the listed groups of the buffer from one key, or from kNoKey, to another.
template<int groupSize>
void QVGLANIM_advanceDeltaStream(const DeltaStream& stream, std::span<const std::uint16_t> groups, int from,
                                 int to, float* buffer)
{
    // Going back starts over from the rest values, which are key 0. If from equals to, the buffer
    // is left as it is.
    if (from == kNoKey || to < from)
    {
        for (const int group : groups)
            for (int value = group * groupSize; value < (group + 1) * groupSize; ++value)
                buffer[value] = stream.values()[value].rest;
        from = 0;
    }
    // Row n leads from key n to key n + 1, so going from key 2 to 5 adds rows 2, 3 and 4. The sums
    // build on each other, and no row can be skipped.
    for (; from < to; ++from)
    {
        const std::uint8_t* row = stream.row(from);
        for (const int group : groups)
            for (int value = group * groupSize; value < (group + 1) * groupSize; ++value)
                buffer[value] += deltaOf(stream, row, value);
    }
}

// Plays single floats (groups of 1) or quaternions (groups of 4), with or without key times.
template<int groupSize>
class StreamChannel : public Controller
{
public:
    // The record is kept by reference and has to outlive the channel.
    explicit StreamChannel(const Record& record)
        : m_record(record), m_view(viewOf(record)), m_values(m_view.stream->valueCount),
          m_selection(m_view.groupCount(), groupSize)
    {
    }
    // play() uses the buffer without testing it, so a channel that returns false here must not be
    // played.
    bool hasMemory() const { return m_values && m_selection.hasMemory(); }

    std::uint16_t GetDataId() const override { return m_record.dataId; }
    std::optional<float> GetLength() const override { return m_view.times.length(); }
    bool Evaluate(float time, std::span<float> target) override { return play(time, target, nullptr); }
    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override
    {
        return play(time, slotsOf(pose), mask);
    }

private:
    using Group = std::array<float, groupSize>;

    bool play(float time, std::span<float> target, const BoneMask* mask)
    {
        // Only selected groups are kept up to date. When the selection reports a change, newly
        // listed groups may hold stale sums, so everything listed is rebuilt from key 0.
        if (m_selection.update(target, mask, [&](int group) { return m_view.slots[group]; }))
            m_key = kNoKey;
        const KeyPosition at = m_view.times.locate(time, m_key);
        QVGLANIM_advanceDeltaStream<groupSize>(*m_view.stream, m_selection.list(), m_key, at.key,
                                               m_values.data());
        m_key = at.key;
        // There is one row fewer than there are keys. At the last key this points behind the rows,
        // but the fraction is 0 there and it is not read.
        const std::uint8_t* row = m_view.stream->row(at.key);
        for (const int group : m_selection.list())
        {
            Group values;
            // Interpolation works on a copy, so that the buffer stays exactly at m_key for the
            // next advance.
            std::memcpy(&values, m_values.data() + group * groupSize, sizeof values);
            if (at.fraction != 0)
                values = interpolate(values, row, group, at.fraction);
            std::memcpy(&target[m_view.slots[group]], &values, sizeof values);
        }
        return true;
    }

    Group interpolate(Group values, const std::uint8_t* row, int group, float fraction) const
    {
        // A share of 1 gives the values of the next key, a smaller one a point on the straight
        // line to it.
        const auto moved = [&](float share)
        {
            Group result = values;
            for (int i = 0; i < groupSize; ++i)
                result[i] += share * deltaOf(*m_view.stream, row, group * groupSize + i);
            return result;
        };
        // Keys with times of their own may lie far apart, where a linear blend would shrink the quaternion.
        if constexpr (groupSize == 4)
            if (isKeyed(m_record))
                return std::bit_cast<Group>(QUAT_blend(std::bit_cast<Quaternion>(values),
                                                       std::bit_cast<Quaternion>(moved(1)), fraction));
        return moved(fraction);
    }

    const Record& m_record;
    StreamView m_view;
    PoolArray<float> m_values; // at m_key
    ComponentSelection m_selection;
    int m_key = kNoKey;
};

std::string check(const Record& head, const DynamicLoader& file)
{
    constexpr const char* kCutOff = "has a delta stream that does not end";
    // The order of the tests matters: viewOf() casts without checking, and the stream's header
    // must lie in the file before its fields are read.
    if (isKeyed(head) ? !recordAs<KeyedStreamRecord>(head, file) : !recordAs<StreamRecord>(head, file))
        return kCutOff;
    const StreamView view = viewOf(head);
    if (!file.holds(view.stream) || !view.times.isValid(file))
        return "has a delta stream without keys, or with keys in a wrong order";
    const DeltaStream& stream = *view.stream;
    if ((stream.codeBits != 4 && stream.codeBits != 8 && stream.codeBits != 16) ||
        stream.valueCount % view.groupSize != 0)
        return "has a delta stream of an unknown form";
    // 30 keys need 29 rows. isValid() has already ensured at least one key, so the count cannot go
    // negative, and the product is formed in 64 bits.
    const bool whole = file.holds(view.slots, std::uint64_t(view.groupCount())) &&
                       file.holds(stream.values(), stream.valueCount) &&
                       file.holds(stream.row(0), stream.rowSize() * std::uint64_t(view.times.count - 1));
    return whole ? "" : kCutOff;
}

} // namespace

// Both types share check(), which takes the group size from the record type. The template argument
// has to agree with it, since play() copies that many floats for each slot.
const ChannelType kFloatStream = {check, createBufferedChannel<StreamChannel<1>>};
const ChannelType kQuatStream = {check, createBufferedChannel<StreamChannel<4>>};

} // namespace QVGLAnim
