// Tagged trees as files hold them: the HUD's layout, particle effects, transitions. A group has child groups
// and data records, each found by an id of four letters.
//
// In a file the last word of a record counts the bytes from the record to its contents, which lie behind it
// at a multiple of 16 bytes from the root. A group's contents are its child groups, then its data records.
#pragma once

#include "system/ref.h"

#include <span>
#include <string_view>

// "PART", "GR  ", "DA" (the rest is 0): the first letter is the highest byte.
constexpr std::uint32_t UGROUP_id(std::string_view letters)
{
    std::uint32_t id = 0;
    for (std::size_t i = 0; i < 4; i++)
        id = id << 8 | (i < letters.size() ? std::uint8_t(letters[i]) : 0);
    return id;
}

namespace System
{

struct UData
{
    std::uint32_t id;
    std::uint32_t flags;
    std::uint32_t size; // bytes
    Ref<const std::byte> contents;

    // As many whole elements as there are.
    template<class T>
    std::span<const T> values() const
    {
        return {reinterpret_cast<const T*>(contents.get()), size / sizeof(T)};
    }
};

struct UGroup
{
    static constexpr std::uint32_t kOffset = 2; // the last word is still a file's

    std::uint32_t id;
    std::uint32_t flags; // from bit 5 up the number of child groups
    std::uint32_t dataCount;
    Ref<const UGroup> contents;

    std::span<const UGroup> groups() const { return {contents.get(), flags >> 5}; }
    std::span<const UData> data() const
    {
        return {reinterpret_cast<const UData*>(contents.get() + (flags >> 5)), dataCount};
    }

    // The first with that id, null when there is none.
    const UGroup* FindGroup(std::uint32_t wanted) const;
    const UData* FindData(std::uint32_t wanted) const;

    // Checks a loaded file, which lies in the memory region, and makes its offsets references, in place; a
    // second time changes nothing. Returns the root; null, with a message that names the source, for a
    // damaged file.
    static const UGroup* Relocate(std::span<std::byte> file, std::string_view source);
};

static_assert(sizeof(UGroup) == 16 && sizeof(UData) == 16);

} // namespace System
