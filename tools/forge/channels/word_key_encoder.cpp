// Encodes the keys of 16 bits without deltas: half-float rotations and fixed-point vectors.

#include "forge/channels/encoders.h"

namespace Forge::Channels
{

using namespace QVGLAnim;

// Returns the bytes that precede the keys: the reserved ones and the head.
template<class Head>
static RecordBytes startRecord(RecordType type, const Source& source, std::size_t constants)
{
    Head head{};
    head.type = type;
    head.keyCount = std::uint16_t(source.keyCount);
    head.componentCount = std::uint8_t(source.components.size());
    head.constantCount = std::uint8_t(constants);
    RecordBytes bytes;
    bytes.add(ReservedChannelState{.type = std::uint32_t(type)});
    bytes.add(head);
    return bytes;
}

template<class Head>
static At finishRecord(ObjectWriter& file, const RecordBytes& bytes, const Source& source)
{
    // The record starts behind the reserved bytes, so the references count from there and callers
    // get that address.
    const At record = bytes.writeTo(file) + sizeof(ReservedChannelState);
    referToList(file, record, &Head::times, source.times);
    // A rate that comes to 0 as a whole number writes no properties.
    if (const auto rate = std::uint32_t(source.options.framesPerSecond))
        referToList(file, record, &Head::properties,
                    std::vector<std::uint32_t>{1, Property::kFramesPerSecond, rate});
    return record;
}

// Writes the head, the scales, the keys and then the constants as plain floats. The source is
// taken by value because its component list is changed on the way.
At addFixedVectors(ObjectWriter& file, Source source)
{
    const std::vector<Component> constants = takeConstants(source.components);
    RecordBytes bytes = startRecord<FixedVectorRecord>(RecordType::fixedVectors, source, constants.size());
    std::vector<std::array<float, 3>> scales;
    for (const Component& component : source.components)
    {
        std::array<float, 3>& scale = scales.emplace_back();
        // The largest magnitude on an axis becomes 32767. If that is 65.534 the scale is 0.002,
        // and a value of 1 is stored as 500.
        for (std::size_t axis = 0; axis < scale.size(); ++axis)
            for (const float value : component.curves[axis])
                scale[axis] = std::max(scale[axis], std::abs(value) / INT16_MAX);
        bytes.add(FixedVectorScale{.scale = std::bit_cast<Vector3>(scale)});
    }
    for (std::size_t key = 0; key < std::size_t(source.keyCount); ++key)
        for (std::size_t i = 0; i < scales.size(); ++i)
            for (std::size_t axis = 0; axis < 3; ++axis)
            {
                const float value = source.components[i].curves[axis][key];
                // An axis that is 0 in all keys has a scale of 0, and this test keeps it from
                // dividing 0 by 0.
                bytes.add(std::int16_t(value == 0 ? 0 : std::lround(value / scales[i][axis])));
            }
    // A component takes 6 bytes a key, so the keys can end in the middle of four bytes, and floats
    // follow.
    bytes.align(4);
    for (const Component& constant : constants)
        for (const Curve& curve : constant.curves)
            bytes.add(curve[0]);
    const At record = finishRecord<FixedVectorRecord>(file, bytes, source);
    // The constants go behind the other components, so that the slots are listed in the order in
    // which the values were written.
    source.components.insert(source.components.end(), constants.begin(), constants.end());
    referToList(file, record, &FixedVectorRecord::slots, slotList(source.components));
    return record;
}

// Keeps the sign, the lower 7 bits of the exponent and the upper 8 of the mantissa, rounded by
// adding half of the last kept bit. The exponent's top bit is lost, so magnitudes must stay below
// 2 after rounding, as those in a unit quaternion do. 1.0, which is 0x3F800000, becomes 0x7F00,
// and -1.0 becomes 0xFF00.
static std::uint16_t toHalfFloat(float value)
{
    constexpr std::uint32_t kHalfOfLastBit = 1 << 14;
    const std::uint32_t bits = std::bit_cast<std::uint32_t>(value) + kHalfOfLastBit;
    return std::uint16_t((bits >> 16 & 0x8000) | (bits >> 15 & 0x7FFF));
}

At addHalfQuats(ObjectWriter& file, Source source, std::optional<At> linked)
{
    const std::vector<Component> constants = takeConstants(source.components);
    RecordBytes bytes = startRecord<HalfQuatRecord>(RecordType::halfQuats, source, constants.size());
    const auto addKey = [&](std::span<const Component> components, int key)
    {
        for (const Component& component : components)
            for (const Curve& curve : component.curves)
                bytes.add(toHalfFloat(curve[key]));
    };
    for (int key = 0; key < source.keyCount; ++key)
        addKey(source.components, key);
    // Constants need one key only, written in the same form behind all the others.
    addKey(constants, 0);
    const At record = finishRecord<HalfQuatRecord>(file, bytes, source);
    source.components.insert(source.components.end(), constants.begin(), constants.end());
    referToList(file, record, &HalfQuatRecord::bones, boneList(source.components));
    if (linked)
        file.refer(record + sizeof(Record) + 3 * sizeof(Ref<void>), *linked); // after three other references
    return record;
}

} // namespace Forge::Channels
