// An animation bank is an object in a loaded object file that holds named animation records. A channel
// (channel.h) plays one record. A bank is checked once, when its file is loaded, and trusted afterwards.
#pragma once

#include "system/ref.h"

#include <optional>
#include <span>
#include <string_view>

namespace QVGLAnim
{

// Selects the channel that plays a record. The numbers are those in the file.
enum class RecordType : std::uint16_t
{
    poseTrack = 0,
    events = 1,
    samples = 2,
    stream = 10,
    quatStream = 11,
    keyedStream = 12,
    keyedQuatStream = 13,
    angles = 14,
    clip = 15,
    keyedFields = 16,
    packedQuats3 = 17,
    packedQuats = 18,
    packedHinges = 19,
    packedVectors = 20,
    packedFloats = 21,
    halfQuats = 22,
    fixedVectors = 23,
};

// The first four bytes of every record.
struct Record
{
    RecordType type;
    std::uint16_t dataId;
};

struct Property
{
    static constexpr std::uint16_t kFramesPerSecond = 1; // the rate is the value's low byte

    std::uint16_t id;
    std::uint16_t unused;
    std::uint32_t value;
};

struct PropertyTable
{
    std::uint32_t count;
    std::span<const Property> entries() const // sorted by id
    {
        return {reinterpret_cast<const Property*>(this + 1), count};
    }
};

} // namespace QVGLAnim

struct AnimationBank
{
    std::uint32_t unused;
    std::uint32_t recordCount;
    std::uint32_t value; // free for the bank's user; the animation layer does not read it
    Ref<Ref<QVGLAnim::Record>> records;
    Ref<Ref<const char>> names; // in ascending byte order; name i belongs to record i

    const QVGLAnim::Record& record(int index) const { return *records[index]; }
    std::string_view name(int index) const { return names[index].get(); }
};
static_assert(sizeof(AnimationBank) == 20);

// Returns the index of the record with this name, or -1.
int QVGLANIM_findChannelByName(const AnimationBank& bank, std::string_view name);

// Returns a property's value, or nothing if the table is null or lacks it.
std::optional<std::uint32_t> QVGLANIM_getProperty(const QVGLAnim::PropertyTable* table, std::uint16_t id);
