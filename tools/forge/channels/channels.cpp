/*
 * Arranges bone keys as components and picks the encoder for a record type. addChannel checks the
 * options and the keys before it converts anything, then wraps the components, key times and
 * options in a Source for the encoder. Rotations become groups of four curves, translations groups
 * of three, and some types split both into single floats. addBank runs last, since it refers to
 * the places of records that are already in the file.
 */
#include "forge/channels/channels.h"

#include "forge/channels/encoders.h"
#include "qvgl/anim/bone_pose.h"

namespace Forge::Channels
{

int Component::bone() const
{
    // Integer division, so that any slot of a bone leads back to it, not just the first.
    return slot / QVGLAnim::kSlotsPerBone;
}

bool Component::isConstant() const
{
    // The comparison is exact: a curve with the slightest change counts as moving. Curves must not
    // be empty, which countKeys ensures.
    return std::ranges::all_of(curves, [](const Curve& curve)
                               { return std::ranges::min(curve) == std::ranges::max(curve); });
}

std::vector<Component> takeConstants(std::vector<Component>& components)
{
    std::vector<Component> moving, constants;
    // The records count their constants in one byte, so at most 255 are taken. Further ones stay
    // among the moving components, and both lists keep their order.
    for (Component& component : components)
        (component.isConstant() && constants.size() < UINT8_MAX ? constants : moving).push_back(component);
    components = std::move(moving);
    return constants;
}

int nearestCode(float number, int largest)
{
    // A negative number or NaN fails the comparison and gives 0. The upper limit is applied before
    // rounding, so that a huge number or infinity cannot overflow the integer: with a largest code
    // of 255, 300 gives 255 and 2.5 gives 3.
    return number > 0 ? int(std::lround(std::min(number, float(largest)))) : 0;
}

std::vector<std::uint16_t> slotList(std::span<const Component> components)
{
    std::vector<std::uint16_t> slots;
    for (const Component& component : components)
        slots.push_back(std::uint16_t(component.slot));
    return slots;
}

std::vector<std::uint8_t> boneList(std::span<const Component> components)
{
    std::vector<std::uint8_t> bones;
    // The cast loses nothing, because countKeys admits only bones up to 254.
    for (const Component& component : components)
        bones.push_back(std::uint8_t(component.bone()));
    return bones;
}

template<class Key>
static Component componentOf(int slot, const std::vector<Key>& keys)
{
    // Four for a Quaternion and three for a Vector3. The curves follow the order of the fields in
    // memory.
    constexpr std::size_t kFloats = sizeof(Key) / sizeof(float);
    Component component = {slot, std::vector<Curve>(kFloats)};
    for (const Key& key : keys)
        for (std::size_t i = 0; i < kFloats; ++i)
            component.curves[i].push_back(std::bit_cast<std::array<float, kFloats>>(key)[i]);
    return component;
}

static std::vector<Component> rotationsOf(const BoneKeys& keys)
{
    std::vector<Component> components;
    // The list is copied on purpose: the loop below changes signs and lengths, and the caller's
    // keys must stay as they are.
    for (auto [bone, rotations] : keys.rotations)
    {
        // The channels interpolate without choosing the shorter arc, so neighbours must have the same sign.
        Quaternion previous;
        for (Quaternion& q : rotations)
        {
            // q and -q are the same rotation. Comparing with the previous key after its own flip
            // carries the choice of sign along the whole list.
            if (q.x * previous.x + q.y * previous.y + q.z * previous.z + q.w * previous.w < 0)
                q = {-q.x, -q.y, -q.z, -q.w};
            previous = q = QUAT_normalize(q);
        }
        components.push_back(componentOf(QVGLAnim::rotationSlot(bone), rotations));
    }
    return components;
}

static std::vector<Component> translationsOf(const BoneKeys& keys)
{
    std::vector<Component> components;
    for (const auto& [bone, translations] : keys.translations)
        components.push_back(componentOf(QVGLAnim::translationSlot(bone), translations));
    return components;
}

static std::vector<Component> floatsOf(const BoneKeys& keys)
{
    std::vector<Component> floats;
    for (const auto& components : {rotationsOf(keys), translationsOf(keys)})
        for (const Component& component : components)
            for (std::size_t i = 0; i < component.curves.size(); ++i)
                floats.push_back({component.slot + int(i), {component.curves[i]}});
    return floats;
}

static void require(bool condition, const char* complaint)
{
    if (!condition)
        throw std::runtime_error(complaint);
}

static int countKeys(const BoneKeys& keys)
{
    // Zero means that the length is not known yet. Then the first list sets it, and the others
    // must match.
    std::size_t count = keys.frames.size();
    const auto check = [&](const auto& lists)
    {
        for (const auto& [bone, list] : lists)
        {
            require(bone >= 0 && bone < UINT8_MAX, "a channel's bones must be numbered from 0 to 254");
            require(!list.empty() && (count == 0 || list.size() == count),
                    "a channel's bones must all have the same number of keys");
            count = list.size();
        }
    };
    check(keys.rotations);
    check(keys.translations);
    // Also refuses keys without any bones or frames, for which the count is still 0.
    require(count > 0 && count <= UINT16_MAX, "a channel must have from 1 to 65535 keys");
    return int(count);
}

static std::vector<std::uint16_t> timesOf(const BoneKeys& keys)
{
    if (keys.frames.empty())
        return {};
    // Looks for a neighbour that is not greater, so repeated frames are refused as well: 0, 4, 4
    // fails. As the list ascends, checking its last frame is enough for the 16 bits.
    require(keys.frames.front() == 0 && keys.frames.back() <= UINT16_MAX &&
                std::ranges::adjacent_find(keys.frames, std::greater_equal()) == keys.frames.end(),
            "a channel's frames must ascend from 0");
    // The first time is always 0 and is left out: frames 0, 4, 10 are stored as 4, 10.
    return {keys.frames.begin() + 1, keys.frames.end()};
}

} // namespace Forge::Channels

namespace Forge
{

using namespace Channels;

ObjectWriter::At addChannel(ObjectWriter& file, RecordType type, const BoneKeys& keys,
                            const ChannelOptions& options)
{
    require(options.blockShift >= 0 && options.blockShift <= QVGLAnim::BlockLayout::kLargestShift &&
                (options.codeBits == 4 || options.codeBits == 8 || options.codeBits == 16),
            "a channel's block shift or code width is out of range");
    require(keys.frames.empty() || (type != RecordType::stream && type != RecordType::quatStream),
            "this type of channel has one key a frame");
    // Must come before the conversions below, which rely on lists that are not empty and have
    // equal lengths.
    const int keyCount = countKeys(keys);
    const auto source = [&](std::vector<Component> components) {
        return Source{type, std::move(components), keyCount, timesOf(keys), options};
    };
    switch (type)
    {
    case RecordType::stream:
    case RecordType::keyedStream:
        return addStream(file, source(floatsOf(keys)));
    case RecordType::quatStream:
    case RecordType::keyedQuatStream:
        return addStream(file, source(rotationsOf(keys)));
    case RecordType::packedQuats3:
    case RecordType::packedQuats:
        return addPackedQuats(file, source(rotationsOf(keys)));
    case RecordType::packedHinges:
        return addPackedHinges(file, source(rotationsOf(keys)));
    case RecordType::packedVectors:
        return addPackedFloats(file, source(translationsOf(keys)));
    case RecordType::packedFloats:
        return addPackedFloats(file, source(floatsOf(keys)));
    case RecordType::fixedVectors:
        return addFixedVectors(file, source(translationsOf(keys)));
    case RecordType::halfQuats:
    {
        // The translations become a record of their own, written first because addHalfQuats needs
        // its place. Without translations there is no link.
        std::optional<At> linked;
        if (!keys.translations.empty())
            linked = addFixedVectors(file, source(translationsOf(keys)));
        return addHalfQuats(file, source(rotationsOf(keys)), linked);
    }
    default:
        throw std::runtime_error("this type of record is not a compressed channel");
    }
}

void addBank(ObjectWriter& file, std::string_view name,
             const std::map<std::string, ObjectWriter::At>& records)
{
    // Zeros that reserve one reference for each record. The loop below makes them refer to the
    // records and names.
    const std::vector<std::uint32_t> references(records.size());
    const At recordList = file.add(std::span(references)), nameList = file.add(std::span(references));
    At offset = 0;
    // Both lists are filled in the same pass, so entry i of one belongs to entry i of the other.
    // The map puts them in the order of the names.
    for (const auto& [recordName, record] : records)
    {
        file.refer(recordList + offset, record);
        file.refer(nameList + offset, file.addText(recordName));
        offset += sizeof(std::uint32_t);
    }
    const At bank = file.add(AnimationBank{.recordCount = std::uint32_t(records.size())});
    file.refer(bank + offsetof(AnimationBank, records), recordList);
    file.refer(bank + offsetof(AnimationBank, names), nameList);
    file.name("AnimationBank", name, bank);
}

} // namespace Forge
