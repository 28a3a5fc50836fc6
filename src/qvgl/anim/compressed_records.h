// The layouts of the compressed records of an animation bank. The channels read them and forge writes them.
//
// A slot is the index of a float in a pose (bone_pose.h). A null `times` means one key a frame (key_times.h).
#pragma once

#include "qvgl/anim/bank.h"
#include "system/vector.h"

#include <array>
#include <bit>

namespace QVGLAnim
{

// --- Delta streams: key 0 as floats, then one row of quantised differences for each further key.

struct StreamValue
{
    float offset, scale; // a code stands for the difference code * scale + offset
    float rest;          // the value at key 0
};

// A StreamValue for each value follows, then the rows. Codes of 4 bits fill a byte's lower half first.
struct alignas(float) DeltaStream
{
    std::uint16_t valueCount;
    std::uint8_t codeBits; // 4, 8 or 16
    std::uint8_t unused;

    const StreamValue* values() const { return reinterpret_cast<const StreamValue*>(this + 1); }
    std::size_t rowSize() const { return (std::size_t(valueCount) * codeBits + 7) / 8; }
    const std::uint8_t* row(int index) const
    {
        return reinterpret_cast<const std::uint8_t*>(values() + valueCount) + std::size_t(index) * rowSize();
    }
};

// In both records, the list of slots starts at `firstSlot`: one for each value or each group of four.
struct StreamRecord : Record
{
    Ref<const DeltaStream> stream;
    std::uint16_t keyCount;
    std::uint16_t firstSlot;
};
struct KeyedStreamRecord : Record
{
    Ref<const DeltaStream> stream;
    Ref<const std::uint16_t> times;
    std::uint16_t keyCount;
    std::uint16_t firstSlot;
};
static_assert(sizeof(DeltaStream) == 4 && sizeof(StreamRecord) == 12 && sizeof(KeyedStreamRecord) == 16);

// --- Packed blocks: the head, a range record for each component, the key blocks, the constants.

// A block holds 2^shift keys: the first one as absolute codes, which take the room of two rows, and a row of
// delta codes for each further one. Offsets count from the first block.
struct BlockLayout
{
    static constexpr int kLargestShift = 15;

    std::size_t rowSize;
    int shift;

    int keysPerBlock() const { return 1 << shift; }
    int offsetInBlock(int key) const { return key & (keysPerBlock() - 1); }
    std::size_t blockSize() const { return (rowSize * std::size_t(keysPerBlock() + 1) + 1) / 2 * 2; }
    // Returns where the absolute codes of a block's first key, or the delta codes of another key, start.
    std::size_t codesOf(int key) const
    {
        const int offset = offsetInBlock(key);
        return std::size_t(key >> shift) * blockSize() + (offset ? rowSize * std::size_t(offset + 1) : 0);
    }
    // Returns the size of so many keys. A partial last block is not padded.
    std::size_t size(int keyCount) const { return codesOf(keyCount); }
};

// Single floats or vectors. Constants: their slots, then from the next multiple of 4 their floats.
struct PackedFloatsRecord : Record
{
    Ref<const std::uint16_t> slots;
    Ref<const std::uint16_t> times;
    std::uint16_t keyCount;
    std::uint16_t componentCount;
    std::uint8_t blockShift;
    std::uint8_t constantCount;
    std::uint16_t unused;
};

template<std::size_t floats>
struct FloatsRange
{
    std::array<float, floats> base, range;
    std::array<std::uint16_t, floats> deltaOffset, deltaRange;
};

// Rotations about one axis, such as knees and elbows. There are no constants.
struct PackedHingeRecord : Record
{
    std::uint16_t keyCount;
    std::uint8_t componentCount;
    std::uint8_t blockShift;
    Ref<const std::uint16_t> times;
    Ref<const std::uint8_t> bones;
};

struct HingeRange
{
    std::array<std::uint16_t, 2> fixedAngles;             // about the two other axes, in the order x, y, z
    std::array<std::uint16_t, 2> deltaOffset, deltaRange; // of the quaternion's axis part and of its w
    std::uint8_t axis;                                    // 0 x, 1 y, 2 z
    std::uint8_t unused;
};

// Rotations with four or three stored parts. Constants: their bones, then from the next even offset their
// absolute codes.
struct PackedQuatRecord : Record
{
    static constexpr std::size_t kHeadSize = 18; // without the padding that sizeof includes

    std::uint16_t keyCount;
    std::uint8_t componentCount;
    std::uint8_t constantCount;
    Ref<const std::uint16_t> times;
    Ref<const std::uint8_t> bones;
    std::uint8_t blockShift;
    std::uint8_t unused;
};

template<std::size_t parts>
struct QuatRange
{
    std::array<std::uint16_t, parts> deltaOffset, deltaRange;
};
static_assert(sizeof(PackedFloatsRecord) == 20 && sizeof(FloatsRange<1>) == 12 &&
              sizeof(FloatsRange<3>) == 36 && sizeof(PackedHingeRecord) == 16 && sizeof(HingeRange) == 14 &&
              sizeof(PackedQuatRecord) == 20);

inline constexpr int kLargestWord = 65535;

// Returns what a code from 0 to `largest` stands for between -1 and 1.
constexpr float signedUnit(int code, int largest)
{
    return float(code) * (2.0f / float(largest)) - 1;
}

// Turns delta codes from 0 to `largestCode` into differences, which lie between -limit and limit.
struct DeltaScale
{
    float offset = 0, step = 0;

    static constexpr DeltaScale of(int offsetCode, int rangeCode, int largestCode, float limit = 1)
    {
        return {limit * signedUnit(offsetCode, kLargestWord),
                2 * limit * float(rangeCode) / kLargestWord / float(largestCode)};
    }
    constexpr float operator()(int code) const { return float(code) * step + offset; }
};

// --- Keys of 16 bits, without deltas. In the file, 24 reserved bytes precede both kinds of record.

struct ReservedChannelState
{
    std::uint32_t unused[2];
    std::uint32_t type; // the record's
    std::uint32_t unusedToo[3];
};

// A FixedVectorScale for each component follows, then the keys as three signed words for each component,
// then from the next multiple of 4 the constants as floats.
struct FixedVectorRecord : Record
{
    Ref<const PropertyTable> properties;
    Ref<const std::uint16_t> times;
    Ref<const std::uint16_t> slots; // of the components, then of the constants
    std::uint16_t keyCount;
    std::uint8_t componentCount;
    std::uint8_t constantCount;
    std::uint32_t unused;
};

struct FixedVectorScale
{
    std::uint32_t unused[4];
    Vector3 scale;
    std::uint32_t unusedToo;
};

// The keys follow as four half-floats for each component, then the constants likewise.
struct HalfQuatRecord : Record
{
    Ref<const PropertyTable> properties;
    Ref<const std::uint16_t> times;
    Ref<const std::uint8_t> bones;       // of the components, then of the constants
    Ref<const FixedVectorRecord> linked; // plays with the same keys; may be null
    std::uint16_t keyCount;
    std::uint8_t componentCount;
    std::uint8_t constantCount;
};
static_assert(sizeof(ReservedChannelState) == 24 && sizeof(FixedVectorRecord) == 24 &&
              sizeof(FixedVectorScale) == 32 && sizeof(HalfQuatRecord) == 24);

// A half-float here is a float's sign and its bits 15 to 29: magnitudes below 2, with 8 bits of mantissa.
constexpr float fromHalfFloat(std::uint16_t code)
{
    return std::bit_cast<float>(std::uint32_t(code & 0x8000) << 16 | std::uint32_t(code & 0x7FFF) << 15);
}

} // namespace QVGLAnim
