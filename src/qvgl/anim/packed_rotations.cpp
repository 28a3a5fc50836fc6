// Block-compressed bone rotations: about one axis, with four stored parts, and with three.

#include "qvgl/anim/packed_rotations.h"

#include "qvgl/anim/packed_channel.h"

// Takes w from x² + y² + z² + w² = 1. That loses its sign, which the caller must supply: (0.6, 0,
// 0) gives w = 0.8, or -0.8 if `negative` is set.
Quaternion QVGLANIM_rebuildQuatW(Vector3 parts, bool negative)
{
    const float squared = VEC3_dot(parts, parts);
    // Rounded codes and added deltas can make the parts slightly too long. The root below would
    // then be taken of a negative number and give NaN.
    if (squared > 1)
    {
        parts /= std::sqrt(squared);
        return {parts.x, parts.y, parts.z, 0};
    }
    const float w = std::sqrt(1 - squared);
    return {parts.x, parts.y, parts.z, negative ? -w : w};
}

namespace QVGLAnim
{

// In each case the whole product is Z * Y * X, with the hinge's own factor left out: what stands
// to its left goes into `after`, what stands to its right into `before`. The two fixed angles are
// stored in the order of their axes, skipping the hinge's, so for axis 1 angle 0 turns about x and
// angle 1 about z.
HingeFrame hingeFrame(const HingeRange& range)
{
    const auto about = [&](Vector3 axis, std::size_t angle)
    { return QUAT_rotation(axis, signedUnit(range.fixedAngles[angle], kLargestWord) / 2); };
    constexpr Vector3 kX = {1, 0, 0}, kY = {0, 1, 0}, kZ = {0, 0, 1};
    if (range.axis == 0)
        return {{}, about(kZ, 1) * about(kY, 0)};
    if (range.axis == 1)
        return {about(kX, 0), about(kZ, 1)};
    return {about(kY, 1) * about(kX, 0), {}};
}

namespace
{

// A quaternion's x, y, z and w in one register.
using Lanes = float __attribute__((vector_size(16)));
using IntLanes = int __attribute__((vector_size(16)));

Lanes toLanes(IntLanes codes)
{
    return __builtin_convertvector(codes, Lanes);
}

// Interpolates linearly and normalises. Unlike QUAT_blend, it does not choose the shorter arc.
Lanes QVGLANIM_lerpNormalise(Lanes a, Lanes b, float fraction)
{
    // If a and b are exact opposites and the fraction is 0.5, the sum is zero and cannot be
    // normalised; a is returned instead of NaN.
    const Lanes q = a + fraction * (b - a), squares = q * q;
    const float squared = squares[0] + squares[1] + squares[2] + squares[3];
    return squared > 0 ? q / std::sqrt(squared) : a;
}

// The absolute key is a byte each for the axis part and for w, a delta four bits each.
struct HingeCodec
{
    using Head = PackedHingeRecord;
    using Range = HingeRange;
    // The hinge's own rotation as a quaternion: `part` is its component along the hinge's axis,
    // and the two other components are zero.
    struct Key
    {
        float part, w;
    };
    // The bone's rotation is linear in the key: part * perPart + w * perW.
    struct Table
    {
        Lanes perPart, perW;
        DeltaScale part, w;
    };
    static constexpr std::size_t kHeadSize = sizeof(Head), kDeltaBytes = 1;
    static constexpr int kFloats = 4;

    const Head& head;

    int slot(int component) const { return rotationSlot(head.bones[component]); }

    // Quaternion multiplication is linear in each factor, so after * (part * axis + w) * before
    // equals part * (after * axis * before) + w * (after * before). Both products are fixed for a
    // bone and are worked out here once, which leaves output with two scalings and one addition.
    static Table prepare(const Range& range)
    {
        const HingeFrame frame = hingeFrame(range);
        // A 1 in the place of the hinge's axis. With an axis above 2 this would be zero and the
        // part would have no effect, but isValid rejects such records.
        const Quaternion axis = {float(range.axis == 0), float(range.axis == 1), float(range.axis == 2), 0};
        return {std::bit_cast<Lanes>(frame.after * axis * frame.before),
                std::bit_cast<Lanes>(frame.after * frame.before),
                DeltaScale::of(range.deltaOffset[0], range.deltaRange[0], 15),
                DeltaScale::of(range.deltaOffset[1], range.deltaRange[1], 15)};
    }
    static Key absolute(const std::uint8_t* codes, const Range&)
    {
        return {signedUnit(codes[0], 255), signedUnit(codes[1], 255)};
    }
    static Key addDelta(Key key, const std::uint8_t* codes, const Table& table, float sign)
    {
        // The high four bits belong to the part and the low four to w: 0xA3 holds the codes 10 and
        // 3.
        return {key.part + sign * table.part(*codes >> 4), key.w + sign * table.w(*codes & 15)};
    }
    static void finish(Key&, const std::uint8_t*) {}
    static Lanes output(Key key, const Table& table) { return key.part * table.perPart + key.w * table.perW; }
    static Lanes output(Key key, Key next, float fraction, const Table& table)
    {
        return QVGLANIM_lerpNormalise(output(key, table), output(next, table), fraction);
    }

    void writeConstants(const std::uint8_t*, std::span<float>, const BoneMask*) const {}
    bool isValid(const std::uint8_t*, std::span<const Range> ranges, const DynamicLoader& file) const
    {
        // PackedChannel::check has found the range records to be inside the file before it calls
        // this, so their axes can be read.
        return (ranges.empty() || file.holds(head.bones.get(), ranges.size())) &&
               std::ranges::all_of(ranges, [](const Range& range) { return range.axis < 3; });
    }
};

// What the two forms with 6 bytes for an absolute key and 3 for a delta have in common.
template<class Form, std::size_t parts>
struct QuatCodecBase
{
    using Head = PackedQuatRecord;
    using Range = QuatRange<parts>;
    using Key = Lanes;
    // One lane for each part, so that a delta is applied to the whole quaternion at once.
    struct Table
    {
        Lanes offset, step;
    };
    static constexpr std::size_t kHeadSize = Head::kHeadSize, kDeltaBytes = 3;
    static constexpr int kFloats = 4;

    const Head& head;

    int slot(int component) const { return rotationSlot(head.bones[component]); }

    static Table prepare(const Range& range)
    {
        // Starting from zero matters for the form with three parts: its fourth lane keeps offset
        // and step 0, so deltas leave w alone.
        Table table = {};
        for (std::size_t i = 0; i < parts; ++i)
        {
            const auto scale =
                DeltaScale::of(range.deltaOffset[i], range.deltaRange[i], Form::kLargestDelta[i]);
            table.offset[i] = scale.offset;
            table.step[i] = scale.step;
        }
        return table;
    }
    static Key absolute(const std::uint8_t* codes, const Range&) { return Form::absoluteKey(codes); }
    static Key addDelta(Key key, const std::uint8_t* codes, const Table& table, float sign)
    {
        return key + sign * (toLanes(Form::deltaCodes(codes)) * table.step + table.offset);
    }

    const std::uint8_t* constantKeys(const std::uint8_t* keysEnd) const
    {
        // The constants' bone numbers take a byte each, and their keys start at the next even
        // address. With keysEnd at 100 and three constants, the bones are at 100 to 102 and the
        // keys start at 104.
        return reinterpret_cast<const std::uint8_t*>(
            nextAligned<std::uint16_t>(keysEnd + head.constantCount));
    }
    void writeConstants(const std::uint8_t* keysEnd, std::span<float> target, const BoneMask* mask) const
    {
        for (std::size_t i = 0; i < head.constantCount; ++i)
            if (const int at = rotationSlot(keysEnd[i]); isSelected(at, kFloats, target, mask))
            {
                // A constant is packed like the first key of a block, in 6 bytes, and is decoded
                // afresh on each call.
                const Key key = Form::absoluteKey(constantKeys(keysEnd) + 2 * kDeltaBytes * i);
                std::memcpy(&target[at], &key, sizeof key);
            }
    }
    bool isValid(const std::uint8_t* keysEnd, std::span<const Range> ranges, const DynamicLoader& file) const
    {
        // The bone numbers lie between the block keys, already tested, and the constant keys, so
        // testing the latter covers them.
        return (ranges.empty() || file.holds(head.bones.get(), ranges.size())) &&
               (head.constantCount == 0 ||
                file.holds(constantKeys(keysEnd), 2 * kDeltaBytes * head.constantCount));
    }
};

// Four parts of 12 bits, or 6 for a delta. The bits of w are spread over the low bits of the other three.
struct QuatCodec : QuatCodecBase<QuatCodec, 4>
{
    static constexpr int kLargestDelta[] = {63, 63, 63, 63};

    static Key absoluteKey(const std::uint8_t* codes)
    {
        // Each word has 12 bits of its own part on top and 4 bits of w below, the highest ones in
        // x. The words 0x8001, 0x8002 and 0x8003 give 0x800 for x, y and z, and 0x123 for w. Code
        // 0 stands for -1 and 4095 for 1.
        const int x = codeWord(codes, 0), y = codeWord(codes, 1), z = codeWord(codes, 2);
        const int w = (x & 15) << 8 | (y & 15) << 4 | (z & 15);
        return toLanes(IntLanes{x >> 4, y >> 4, z >> 4, w}) * (2.0f / 4095) - 1;
    }
    static IntLanes deltaCodes(const std::uint8_t* codes)
    {
        // The same scheme with 6 bits and 2: the bytes 5, 6 and 7 give 1 for x, y and z, and 1 <<
        // 4 | 2 << 2 | 3 = 27 for w.
        const int x = codes[0], y = codes[1], z = codes[2];
        return IntLanes{x >> 2, y >> 2, z >> 2, (x & 3) << 4 | (y & 3) << 2 | (z & 3)};
    }
    static void finish(Key&, const std::uint8_t*) {}
    static Key output(Key key, const Table&) { return key; }
    static Key output(Key key, Key next, float fraction, const Table&)
    {
        // Unlike the other two rotation forms, this one does not normalise between keys.
        return key + fraction * (next - key);
    }
};

// Only x, y and z are stored. The lowest bit of x's code is the sign of w.
struct Quat3Codec : QuatCodecBase<Quat3Codec, 3>
{
    // The sign of w takes one bit of x's byte, which leaves 7 for the delta.
    static constexpr int kLargestDelta[] = {127, 255, 255};

    static Key absoluteKey(const std::uint8_t* codes)
    {
        // Without the sign bit x has 15 bits left, so its largest code is half as large. The
        // fourth lane starts at 0 until finish fills it.
        Key key = {signedUnit(codeWord(codes, 0) >> 1, kLargestWord / 2),
                   signedUnit(codeWord(codes, 1), kLargestWord),
                   signedUnit(codeWord(codes, 2), kLargestWord)};
        finish(key, codes);
        return key;
    }
    static IntLanes deltaCodes(const std::uint8_t* codes)
    {
        return IntLanes{codes[0] >> 1, codes[1], codes[2]};
    }
    // Deltas change only x, y and z, so w is rebuilt once, at the key finally reached. The sign is
    // in the first byte both of an absolute key, whose words have their low byte first, and of a
    // delta, so this serves both.
    static void finish(Key& key, const std::uint8_t* codes)
    {
        key = std::bit_cast<Key>(QVGLANIM_rebuildQuatW({key[0], key[1], key[2]}, codes[0] & 1));
    }
    static Key output(Key key, const Table&) { return key; }
    static Key output(Key key, Key next, float fraction, const Table&)
    {
        return QVGLANIM_lerpNormalise(key, next, fraction);
    }
};

using PackedHingeChannel = PackedChannel<HingeCodec>;
using PackedQuatChannel = PackedChannel<QuatCodec>;
using PackedQuat3Channel = PackedChannel<Quat3Codec>;

} // namespace

const ChannelType kPackedHinges = kPackedChannelType<PackedHingeChannel>;
const ChannelType kPackedQuats = kPackedChannelType<PackedQuatChannel>;
const ChannelType kPackedQuats3 = kPackedChannelType<PackedQuat3Channel>;

} // namespace QVGLAnim
