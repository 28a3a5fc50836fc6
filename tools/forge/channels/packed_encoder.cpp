// Encodes the block-compressed types. Each delta is taken from the value that the decoder will have, not from
// the true previous key, so that quantisation errors do not add up inside a block.

#include "forge/channels/encoders.h"
#include "qvgl/anim/packed_rotations.h"
#include "system/angle.h"

namespace Forge::Channels
{

using namespace QVGLAnim;

namespace
{

// The codes that a format has for one float.
struct CodeSpace
{
    // Codes run from 0 to these, so they also set how many bits a code needs.
    int largestAbsolute, largestDelta;
    // The default range from -1 to 1 fits the parts of a unit quaternion.
    float base = -1, range = 2; // of the absolute codes
    // Differences between neighbouring keys are expected from -deltaLimit to deltaLimit. Zero
    // means that the curve does not change.
    float deltaLimit = 1;
};

// Quantises one curve.
class Quantiser
{
public:
    Quantiser(const Curve& curve, CodeSpace space, BlockLayout layout) : m_space(space), m_layout(layout)
    {
        // Starts with the limits swapped, so that the first delta replaces both. If there is no
        // delta at all, least stays above most.
        float least = space.deltaLimit, most = -space.deltaLimit;
        for (std::size_t key = 1; key < curve.size(); ++key)
            if (const int offset = layout.offsetInBlock(int(key)); offset != 0)
            {
                // The first delta of a block starts from the absolute key, whose decoded value is
                // already known. Later decoded values depend on the range being computed here, so
                // the true keys stand in for them.
                const float previous =
                    offset == 1 ? absolute(nearestAbsolute(curve[key - 1])) : curve[key - 1];
                least = std::min(least, curve[key] - previous);
                most = std::max(most, curve[key] - previous);
            }
        // Without deltas, as with a single key, both codes stay 0. A limit of 0 would also divide
        // by zero below.
        if (least > most || space.deltaLimit == 0)
            return;
        const float codesPerUnit = kLargestWord / (2 * space.deltaLimit);
        // Subtracting a half rounds the offset down, and adding 1.5 widens the range by more than
        // one code, so together they still reach the largest delta. In code units, a least of 10.3
        // gives 10 and a width of 4.4 gives 6: the range 10 to 16 covers the deltas from 10.3 to
        // 14.7.
        offsetCode =
            std::uint16_t(nearestCode((least + space.deltaLimit) * codesPerUnit - 0.5f, kLargestWord));
        rangeCode = std::uint16_t(nearestCode((most - least) * codesPerUnit + 1.5f, kLargestWord));
        // Built from the rounded codes, not from least and most, since only the codes are stored
        // in the record.
        m_delta = DeltaScale::of(offsetCode, rangeCode, space.largestDelta, space.deltaLimit);
    }

    int largestCode(int key) const
    {
        return isAbsolute(key) ? m_space.largestAbsolute : m_space.largestDelta;
    }
    // `previous` is the decoded value of the key before.
    int encode(int key, float value, float previous) const
    {
        // As `previous` is the decoded value, the error of the last key is part of this delta and
        // gets corrected by it. A delta outside the range is held at the nearest end by
        // nearestCode.
        return isAbsolute(key)
                   ? nearestAbsolute(value)
                   : nearestCode((value - previous - m_delta.offset) / m_delta.step, m_space.largestDelta);
    }
    float decode(int key, int code, float previous) const
    {
        // Must mirror encode: the same key needs the same `previous` in both.
        return isAbsolute(key) ? absolute(code) : previous + m_delta(code);
    }

    // Describe the range of the deltas and are copied to the record by withDeltaRanges.
    std::uint16_t offsetCode = 0, rangeCode = 0;

private:
    // The first key of each block is absolute, so a block can be decoded without the one before.
    // With a shift of 3 these are the keys 0, 8, 16 and so on.
    bool isAbsolute(int key) const { return m_layout.offsetInBlock(key) == 0; }
    float unit() const { return m_space.range / float(m_space.largestAbsolute); }
    int nearestAbsolute(float value) const
    {
        // A curve that does not change can have a range of 0, such as the y of a translation that
        // moves only along x. Then this is 0 / 0, which nearestCode turns into code 0, and
        // `absolute` gives back the base.
        return nearestCode((value - m_space.base) / unit(), m_space.largestAbsolute);
    }
    float absolute(int code) const { return float(code) * unit() + m_space.base; }

    CodeSpace m_space;
    BlockLayout m_layout;
    DeltaScale m_delta;
};

using Codes = std::array<int, 4>;

// A component's range codes, and its codes for each key.
struct CodedComponent
{
    // One for each coded curve, in the order of the codes in `keys`.
    std::vector<Quantiser> quantisers;
    std::vector<Codes> keys;

    template<class Range>
    Range withDeltaRanges(Range range) const
    {
        // Only the delta fields are set; whatever else the caller has put in the range, such as
        // base values or fixed angles, is kept. The range needs room for as many entries as there
        // are quantisers.
        for (std::size_t i = 0; i < quantisers.size(); ++i)
        {
            range.deltaOffset[i] = quantisers[i].offsetCode;
            range.deltaRange[i] = quantisers[i].rangeCode;
        }
        return range;
    }
};

// Codes the first curves of a component, one for each code space.
CodedComponent quantise(const Component& component, std::span<const CodeSpace> spaces, int blockShift)
{
    // All codes start at 0, so those without a code space remain 0.
    CodedComponent coded = {{}, std::vector<Codes>(component.curves[0].size())};
    // There may be fewer spaces than curves: three-part rotations leave w out here.
    for (std::size_t i = 0; i < spaces.size(); ++i)
    {
        const Curve& curve = component.curves[i];
        // The reference is valid only until the next emplace_back, which may move the list, so it
        // is not kept beyond this pass.
        const Quantiser& quantiser =
            coded.quantisers.emplace_back(curve, spaces[i], BlockLayout{0, blockShift});
        // Never used as a value, because key 0 is absolute.
        float decoded = 0;
        for (std::size_t key = 0; key < curve.size(); ++key)
        {
            coded.keys[key][i] = quantiser.encode(int(key), curve[key], decoded);
            // Runs the decoder alongside, so that the next delta starts from what playback will
            // have.
            decoded = quantiser.decode(int(key), coded.keys[key][i], decoded);
        }
    }
    return coded;
}

// Adds the key blocks. `pack` adds one component's codes, absolute or as a delta.
template<class Pack>
void addBlocks(RecordBytes& bytes, std::span<const CodedComponent> components, const Source& source,
               Pack pack)
{
    const BlockLayout layout = {0, source.options.blockShift};
    for (int key = 0; key < source.keyCount; ++key)
    {
        // All components of one key come before the next key.
        for (const CodedComponent& component : components)
            pack(component.keys[key], layout.offsetInBlock(key) == 0);
        // Deltas can take an odd number of bytes, while the next block begins with words: seven
        // deltas of three bytes are 21 and get one byte of padding. A shorter last block is not
        // padded here, so whoever adds words after the blocks must align first.
        if (layout.offsetInBlock(key + 1) == 0)
            bytes.align(2);
    }
}

void addCode(RecordBytes& bytes, int code, bool isWord)
{
    // As a byte, only the first byte of the word is stored, so a delta code must not exceed 255.
    bytes.add(std::uint16_t(code), isWord ? 2 : 1);
}

template<class Head>
Head packedHead(const Source& source)
{
    Head head{};
    head.type = source.type;
    head.keyCount = std::uint16_t(source.keyCount);
    // Counts what is left in the source, so constants must be taken out before this is called.
    head.componentCount = decltype(head.componentCount)(source.components.size());
    head.blockShift = std::uint8_t(source.options.blockShift);
    return head;
}

template<std::size_t floats>
void addFloatKeys(RecordBytes& bytes, const Source& source)
{
    std::vector<CodedComponent> coded;
    for (const Component& component : source.components)
    {
        FloatsRange<floats> range{};
        std::array<CodeSpace, floats> spaces;
        for (std::size_t i = 0; i < floats; ++i)
        {
            // Each curve gets its own scale, and no two of its keys can differ by more than most -
            // least. For values from 2 to 6 the base is 2, the range is 4 and the deltas lie from
            // -4 to 4.
            const auto [least, most] = std::ranges::minmax(component.curves[i]);
            range.base[i] = least;
            range.range[i] = most - least;
            spaces[i] = {kLargestWord, 255, least, most - least, most - least};
        }
        coded.push_back(quantise(component, spaces, source.options.blockShift));
        // The ranges of all components are written first; the key blocks follow after the loop.
        bytes.add(coded.back().withDeltaRanges(range));
    }
    addBlocks(bytes, coded, source,
              [&](const Codes& codes, bool absolute)
              {
                  for (std::size_t i = 0; i < floats; ++i)
                      addCode(bytes, codes[i], absolute);
              });
}

Quaternion rotationAt(const Component& component, std::size_t key)
{
    const std::vector<Curve>& parts = component.curves;
    return {parts[0][key], parts[1][key], parts[2][key], parts[3][key]};
}

float squaredDistance(Quaternion a, Quaternion b)
{
    const Vector3 parts = {a.x - b.x, a.y - b.y, a.z - b.z};
    return VEC3_dot(parts, parts) + (a.w - b.w) * (a.w - b.w);
}

// Where w is small, rebuilding it magnifies the errors of x, y and z. So each key tries the codes around the
// nearest ones and takes those that give the best whole quaternion. The fourth code is the sign of w.
void refineThreePartCodes(CodedComponent& coded, const Component& component)
{
    constexpr float kSmallW = 0.1f;
    std::array<float, 3> previous{};
    for (std::size_t key = 0; key < coded.keys.size(); ++key)
    {
        const Quaternion wanted = rotationAt(component, key);
        // With a reach of 1 there are 3 * 3 * 3 = 27 combinations for a key, and with 8 there are
        // 17 * 17 * 17 = 4913.
        const int reach = std::abs(wanted.w) < kSmallW ? 8 : 1, choices = 2 * reach + 1;
        // Pairs compare the flag first, so any choice that is not too long beats all that are. The
        // start value loses even to a choice that is too long, provided its error is finite.
        std::pair<bool, float> leastError = {true, INFINITY};
        std::array<float, 3> best{};
        for (int choice = 0; choice < choices * choices * choices; ++choice)
        {
            Codes codes = {0, 0, 0, wanted.w < 0};
            std::array<float, 3> decoded;
            // Reads `choice` as three digits in base `choices`, each moved down by `reach`. With a
            // reach of 1, choice 5 has the digits 2, 1, 0 and tries x one code up, y at its
            // nearest and z one code down.
            for (std::size_t i = 0, rest = std::size_t(choice); i < 3; ++i, rest /= std::size_t(choices))
            {
                const Quantiser& quantiser = coded.quantisers[i];
                const int nearest = quantiser.encode(int(key), component.curves[i][key], previous[i]);
                // At the ends of the code range the clamp makes several choices equal; the first
                // of them is kept.
                codes[i] =
                    std::clamp(nearest + int(rest % choices) - reach, 0, quantiser.largestCode(int(key)));
                decoded[i] = quantiser.decode(int(key), codes[i], previous[i]);
            }
            // Parts that are too long are avoided: the decoder would shorten them and continue from there.
            const auto parts = std::bit_cast<Vector3>(decoded);
            const std::pair error = {VEC3_dot(parts, parts) > 1,
                                     squaredDistance(QVGLANIM_rebuildQuatW(parts, wanted.w < 0), wanted)};
            if (error < leastError)
            {
                leastError = error;
                coded.keys[key] = codes;
                best = decoded;
            }
        }
        // The next key's deltas must start from the values of the chosen codes, not from those
        // that quantise had found.
        previous = best;
    }
}

CodedComponent quantiseRotation(const Component& component, const Source& source)
{
    // Absolute codes of 12 bits and deltas of 6 let packRotation spread the code of w over the
    // other three: 12 + 4 bits make a word and 6 + 2 a byte.
    constexpr CodeSpace kFourParts[] = {{4095, 63}, {4095, 63}, {4095, 63}, {4095, 63}};
    // The first part has half as many codes, which leaves its lowest bit free for the sign of w.
    constexpr CodeSpace kThreeParts[] = {{kLargestWord / 2, 127}, {kLargestWord, 255}, {kLargestWord, 255}};
    if (source.type == RecordType::packedQuats)
        return quantise(component, kFourParts, source.options.blockShift);
    CodedComponent coded = quantise(component, kThreeParts, source.options.blockShift);
    // Replaces the codes of every key. From quantise only the delta ranges remain in use.
    refineThreePartCodes(coded, component);
    return coded;
}

void packRotation(RecordBytes& bytes, RecordType type, const Codes& codes, bool absolute)
{
    // Each of the three stored values carries a third of w's code, the highest bits with x. An
    // absolute code of 0xABC is split into A, B and C, and a delta code of 39, binary 100111, into
    // 10, 01 and 11. The three-part type has only the sign of w to place, below the code of x.
    const int lowBits = absolute ? 4 : 2;
    for (std::size_t i = 0; i < 3; ++i)
        if (type == RecordType::packedQuats)
        {
            const int bitsOfW = codes[3] >> (lowBits * int(2 - i)) & ((1 << lowBits) - 1);
            addCode(bytes, codes[i] << lowBits | bitsOfW, absolute);
        }
        else
            addCode(bytes, i == 0 ? codes[0] << 1 | codes[3] : codes[i], absolute);
}

// Returns the angles in turns about x, y and z that make up the rotation, applied in that order.
std::array<float, 3> eulerAngles(Quaternion q)
{
    // Rounding can push the sine slightly past 1, where the arc cosine has no value.
    const float sineY = std::clamp(2 * (q.w * q.y - q.x * q.z), -1.0f, 1.0f);
    // A quarter turn minus the arc cosine is the arc sine: a sine of 1 gives 0.25 turns, and 0
    // gives 0.
    return {MATH_atan2(2 * (q.w * q.x + q.y * q.z), 1 - 2 * (q.x * q.x + q.y * q.y)),
            0.25f - MATH_acos(sineY),
            MATH_atan2(2 * (q.w * q.z + q.x * q.y), 1 - 2 * (q.y * q.y + q.z * q.z))};
}

struct HingeFit
{
    HingeRange range{};
    Component keys; // the axis part and w
    // The worst key's share that a rotation about this axis cannot express; 0 for a perfect hinge.
    float error = 0;
};

// Holds the angles about the two other axes at their means.
HingeFit fitHinge(const Component& component, std::size_t axis)
{
    const std::size_t keyCount = component.curves[0].size();
    HingeFit fit = {{.axis = std::uint8_t(axis)}, {component.slot, {{}, {}}}};
    for (std::size_t other = 0, fixed = 0; other < 3; ++other)
    {
        if (other == axis)
            continue;
        const float first = eulerAngles(rotationAt(component, 0))[other];
        float sum = 0;
        // Sums differences from the first angle, since plain angles cannot be averaged across the
        // half turn. For 0.48 and -0.46 turns the difference wraps to 0.06 and the mean is 0.51,
        // which wraps to -0.49; a plain average would be 0.01, on the opposite side.
        for (std::size_t key = 0; key < keyCount; ++key)
            sum += MATCHMATH_wrapTurn(eulerAngles(rotationAt(component, key))[other] - first);
        const float mean = MATCHMATH_wrapTurn(first + sum / float(keyCount));
        // Maps -0.5 to 0.5 turns to the whole range of a word. The two fixed angles are stored in
        // axis order: for a hinge about y, first x and then z.
        fit.range.fixedAngles[fixed++] =
            std::uint16_t(nearestCode((mean + 0.5f) * kLargestWord, kLargestWord));
    }
    // Made from the rounded angles in the range, so the hinge keys are computed against the frame
    // that the record describes.
    const HingeFrame frame = hingeFrame(fit.range);
    // Negating x, y and z inverts only unit quaternions, which rotationsOf provides.
    const auto inverse = [](Quaternion q) { return Quaternion{-q.x, -q.y, -q.z, q.w}; };
    for (std::size_t key = 0; key < keyCount; ++key)
    {
        // Solves key = after * hinge * before for the hinge.
        const auto parts = std::bit_cast<std::array<float, 4>>(
            inverse(frame.after) * rotationAt(component, key) * inverse(frame.before));
        fit.keys.curves[0].push_back(parts[axis]);
        fit.keys.curves[1].push_back(parts[3]);
        // The squares of a unit quaternion's parts add up to 1, so this is what the two dropped
        // parts hold.
        fit.error = std::max(fit.error, 1 - parts[axis] * parts[axis] - parts[3] * parts[3]);
    }
    return fit;
}

} // namespace

At addPackedFloats(ObjectWriter& file, Source source)
{
    // Comes first, because the head counts the components that are left.
    const std::vector<Component> constants = takeConstants(source.components);
    auto head = packedHead<PackedFloatsRecord>(source);
    head.constantCount = std::uint8_t(constants.size());
    RecordBytes bytes;
    bytes.add(head);
    if (source.type == RecordType::packedVectors)
        addFloatKeys<3>(bytes, source);
    else
        addFloatKeys<1>(bytes, source);
    bytes.align(2);
    // The constants follow the blocks: first their slots, then, aligned for floats, their values.
    // One key is enough and is stored without quantising.
    for (const std::uint16_t slot : slotList(constants))
        bytes.add(slot);
    bytes.align(4);
    for (const Component& constant : constants)
        for (const Curve& curve : constant.curves)
            bytes.add(curve[0]);
    const At record = bytes.writeTo(file);
    // The lists lie outside the record and can be referred to only once it has a place. These
    // slots are those of the moving components alone.
    referToList(file, record, &PackedFloatsRecord::slots, slotList(source.components));
    referToList(file, record, &PackedFloatsRecord::times, source.times);
    return record;
}

At addPackedQuats(ObjectWriter& file, Source source)
{
    const std::vector<Component> constants = takeConstants(source.components);
    auto head = packedHead<PackedQuatRecord>(source);
    head.constantCount = std::uint8_t(constants.size());
    RecordBytes bytes;
    // The ranges begin right after these bytes, so the head must not be written with its full
    // size.
    bytes.add(head, PackedQuatRecord::kHeadSize);
    std::vector<CodedComponent> coded;
    for (const Component& component : source.components)
    {
        coded.push_back(quantiseRotation(component, source));
        if (source.type == RecordType::packedQuats)
            bytes.add(coded.back().withDeltaRanges(QuatRange<4>()));
        else
            bytes.add(coded.back().withDeltaRanges(QuatRange<3>()));
    }
    addBlocks(bytes, coded, source,
              [&](const Codes& codes, bool absolute) { packRotation(bytes, source.type, codes, absolute); });
    // Single bytes need no alignment, but the words of the rotations after them do.
    for (const std::uint8_t bone : boneList(constants))
        bytes.add(bone);
    bytes.align(2);
    // Key 0 is absolute, so a constant needs no delta range and none is written for it.
    for (const Component& constant : constants)
        packRotation(bytes, source.type, quantiseRotation(constant, source).keys[0], true);
    const At record = bytes.writeTo(file);
    referToList(file, record, &PackedQuatRecord::bones, boneList(source.components));
    referToList(file, record, &PackedQuatRecord::times, source.times);
    return record;
}

At addPackedHinges(ObjectWriter& file, const Source& source)
{
    // Both codes share one unit of storage: two bytes in an absolute word, two halves in a delta
    // byte.
    constexpr CodeSpace kSpaces[] = {{255, 15}, {255, 15}};
    RecordBytes bytes;
    bytes.add(packedHead<PackedHingeRecord>(source));
    std::vector<CodedComponent> coded;
    // Components that never change are not separated here and are stored like the others.
    for (const Component& component : source.components)
    {
        // Tries all three axes and keeps the one whose worst key loses least. On a tie the first
        // axis wins.
        const HingeFit fit = std::ranges::min(
            {fitHinge(component, 0), fitHinge(component, 1), fitHinge(component, 2)}, {}, &HingeFit::error);
        coded.push_back(quantise(fit.keys, kSpaces, source.options.blockShift));
        bytes.add(coded.back().withDeltaRanges(fit.range));
    }
    // The order of the two codes differs: the axis part is in the low byte of a word but in the
    // high half of a delta byte. Absolute codes 200 and 100 give 200 + 100 * 256 = 25800, and
    // deltas 9 and 5 give 9 * 16 + 5 = 149.
    addBlocks(bytes, coded, source,
              [&](const Codes& codes, bool absolute)
              { addCode(bytes, absolute ? codes[0] | codes[1] << 8 : codes[0] << 4 | codes[1], absolute); });
    const At record = bytes.writeTo(file);
    referToList(file, record, &PackedHingeRecord::bones, boneList(source.components));
    referToList(file, record, &PackedHingeRecord::times, source.times);
    return record;
}

} // namespace Forge::Channels
