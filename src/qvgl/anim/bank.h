// Animation banks: objects of loaded files that hold records of motion under their names. A channel
// (channel.h) plays a record. A bank is checked once, when its file is loaded.
#pragma once

#include "system/ref.h"

#include <optional>
#include <span>
#include <string_view>

namespace QVGLAnim
{

// Every record begins so; the type says which channel plays it.
struct Record
{
    std::uint16_t type;
    std::uint16_t dataId;
};

struct Property
{
    static constexpr std::uint16_t kFramesPerSecond = 1; // the value's low byte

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
    std::uint32_t value; // for whom it concerns
    Ref<Ref<QVGLAnim::Record>> records;
    Ref<Ref<const char>> names; // sorted by their bytes

    const QVGLAnim::Record& record(int index) const { return *records[index]; }
    std::string_view name(int index) const { return names[index].get(); }
};
static_assert(sizeof(AnimationBank) == 20);

int QVGLANIM_findChannelByName(const AnimationBank& bank, std::string_view name); // -1 when there is none

// Null has no entries.
std::optional<std::uint32_t> QVGLANIM_getProperty(const QVGLAnim::PropertyTable* table, std::uint16_t id);
