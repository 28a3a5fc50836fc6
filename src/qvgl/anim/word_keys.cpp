// The channels whose keys are 16-bit words without deltas (compressed_records.h): rotations as half-floats,
// vectors as scaled integers. They read each key straight from the record and need no decode buffer.

#include "qvgl/anim/packed_channel.h"

namespace QVGLAnim
{

namespace
{

using HalfQuat = std::array<std::uint16_t, 4>;
using FixedVector = std::array<std::int16_t, 3>;

// The constants follow the last key as if they were one more.
const HalfQuat* keyOf(const HalfQuatRecord& record, int key)
{
    // Each key holds one quaternion for every component, so with 5 components key 2 starts 10
    // quaternions after the record. Passing keyCount as the key gives the constants.
    return reinterpret_cast<const HalfQuat*>(&record + 1) + key * record.componentCount;
}

const FixedVectorScale* scalesOf(const FixedVectorRecord& record)
{
    return reinterpret_cast<const FixedVectorScale*>(&record + 1);
}

const FixedVector* keyOf(const FixedVectorRecord& record, int key)
{
    // The scales, one for each component, lie between the record and its first key.
    return reinterpret_cast<const FixedVector*>(scalesOf(record) + record.componentCount) +
           key * record.componentCount;
}

const Vector3* constantsOf(const FixedVectorRecord& record)
{
    // Unlike the quaternion constants, these are full floats, so they start at the next address
    // aligned for Vector3 after the last key.
    return nextAligned<Vector3>(keyOf(record, record.keyCount));
}

void writeKeys(const FixedVectorRecord& record, KeyPosition at, std::span<float> target, const BoneMask* mask)
{
    // With fraction 0 both pointers name the same key, so a position on the last key does not
    // reach past the keys.
    const FixedVector *from = keyOf(record, at.key), *to = keyOf(record, at.key + (at.fraction != 0));
    // `slots` lists the animated components first and then the constants. With 4 components and 2
    // constants, i = 5 writes constant 1.
    for (int i = 0; i < record.componentCount + record.constantCount; ++i)
    {
        if (!isSelected(record.slots[i], 3, target, mask))
            continue;
        const auto decode = [&](const FixedVector& codes)
        {
            // Each component has its own scale for each axis: a code of 250 with scale 0.01 gives
            // 2.5.
            const Vector3 scale = scalesOf(record)[i].scale;
            return Vector3{codes[0] * scale.x, codes[1] * scale.y, codes[2] * scale.z};
        };
        const Vector3 value = i < record.componentCount
                                  ? decode(from[i]) + at.fraction * (decode(to[i]) - decode(from[i]))
                                  : constantsOf(record)[i - record.componentCount];
        // Copies exactly the three floats that isSelected has found to fit.
        std::memcpy(&target[record.slots[i]], &value, sizeof value);
    }
}

void writeKeys(const HalfQuatRecord& record, KeyPosition at, std::span<float> target, const BoneMask* mask)
{
    const auto write = [&](int bone, const HalfQuat& from, const HalfQuat& to)
    {
        if (!isSelected(rotationSlot(bone), 4, target, mask))
            return;
        std::array<float, 4> parts;
        // The four parts are interpolated separately. Halfway between (0, 0, 0, 1) and (0, 0, 1,
        // 0) this gives (0, 0, 0.5, 0.5), so the slots do not always hold a quaternion of length
        // 1.
        for (std::size_t i = 0; i < parts.size(); ++i)
            parts[i] = fromHalfFloat(from[i]) + at.fraction * (fromHalfFloat(to[i]) - fromHalfFloat(from[i]));
        std::ranges::copy(parts, &target[rotationSlot(bone)]);
    };
    const HalfQuat *from = keyOf(record, at.key), *to = keyOf(record, at.key + (at.fraction != 0));
    for (int i = 0; i < record.componentCount; ++i)
        write(record.bones[i], from[i], to[i]);
    const HalfQuat* constants = keyOf(record, record.keyCount);
    // A constant is passed as both ends, so the fraction has no effect on it. Its bone number
    // follows those of the animated components.
    for (int i = 0; i < record.constantCount; ++i)
        write(record.bones[record.componentCount + i], constants[i], constants[i]);
    // The linked vectors are played at the key and fraction found in this record's times; their
    // own times are not consulted. isValid therefore compares the key counts.
    if (record.linked)
        writeKeys(*record.linked, at, target, mask);
}

template<class KeyRecord>
KeyTimes timesOf(const KeyRecord& record)
{
    return {record.times.get(), record.keyCount};
}

// The search position and the time unit belong to the channel, so that several can play one record.
template<class KeyRecord>
class WordKeyChannel : public Controller
{
public:
    // The cast is right only for a record of this KeyRecord type. The channel keeps a reference,
    // so the record must outlive it.
    explicit WordKeyChannel(const Record& record) : m_record(static_cast<const KeyRecord&>(record)) {}

    std::uint16_t GetDataId() const override { return m_record.dataId; }
    const PropertyTable* GetProperties() const override { return m_record.properties.get(); }
    std::optional<float> GetLength() const override { return timesOf(m_record).length(); }
    // Key times count in frames. At 30 frames per second, a time of 0.5 seconds becomes frame 15;
    // with `on` false the caller's time is already in frames.
    void SetTimeInSeconds(bool on) override { m_rate = on ? framesPerSecond(GetProperties()) : 1; }
    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override
    {
        // The search is given the key found by the last call, and the new one is stored for the
        // next. Evaluating thus changes the channel, even though the record stays constant.
        const KeyPosition at = timesOf(m_record).locate(time * m_rate, m_key);
        m_key = at.key;
        writeKeys(m_record, at, slotsOf(pose), mask);
        return true;
    }

private:
    const KeyRecord& m_record;
    int m_key = 0;
    float m_rate = 1; // frames in a unit of the caller's time
};

using HalfQuatChannel = WordKeyChannel<HalfQuatRecord>;
using FixedVectorChannel = WordKeyChannel<FixedVectorRecord>;

bool isValid(const FixedVectorRecord* record, const DynamicLoader& file)
{
    // The record itself must lie in the file before its times and properties can be read.
    if (!file.holds(record) || !timesOf(*record).isValid(file) ||
        !holdsProperties(record->properties.get(), file))
        return false;
    // 64 bits keep the products below from wrapping at 32 bits, which would let a huge count look
    // small.
    const std::uint64_t components = record->componentCount, constants = record->constantCount;
    // The slot numbers are not checked here, because the size of the target is known only when
    // writing; isSelected compares them then.
    return (components + constants == 0 || file.holds(record->slots.get(), components + constants)) &&
           file.holds(keyOf(*record, 0), components * record->keyCount) &&
           (constants == 0 || file.holds(constantsOf(*record), constants));
}

bool isValid(const HalfQuatRecord* record, const DynamicLoader& file)
{
    if (!file.holds(record) || !timesOf(*record).isValid(file) ||
        !holdsProperties(record->properties.get(), file))
        return false;
    const std::uint64_t components = record->componentCount, constants = record->constantCount;
    const FixedVectorRecord* linked = record->linked.get();
    // Keys and constants follow each other without a gap, so one test covers both. The linked
    // record is tested as a whole before its type is read. It needs at least as many keys as this
    // one: with 20 keys here and 12 there, key 15 would lie beyond its end. Without animated
    // components it reads no keys, and the count does not matter.
    return (components + constants == 0 || file.holds(record->bones.get(), components + constants)) &&
           file.holds(keyOf(*record, 0), components * record->keyCount + constants) &&
           (!linked || (isValid(linked, file) && linked->type == RecordType::fixedVectors &&
                        (linked->componentCount == 0 || linked->keyCount >= record->keyCount)));
}

template<class KeyRecord>
std::string check(const Record& record, const DynamicLoader& file)
{
    // An empty string means that the record may be played.
    return isValid(static_cast<const KeyRecord*>(&record), file) ? "" : "has damaged 16-bit keys";
}

} // namespace

// Both halves of a channel type must name the same record, since the channel casts to the type
// that the check has tested.
const ChannelType kHalfQuats = {check<HalfQuatRecord>, createChannel<HalfQuatChannel>};
const ChannelType kFixedVectors = {check<FixedVectorRecord>, createChannel<FixedVectorChannel>};

} // namespace QVGLAnim
