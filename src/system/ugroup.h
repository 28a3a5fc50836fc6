// Trees of tagged records in files, used for the HUD's layout, particle effects and transitions. A group
// contains child groups and data records, each with an id of four letters.
//
// In a file, the last word of a record is the distance in bytes from the record to its contents. These follow
// later in the file, at a multiple of 16 bytes from the root. A group's contents are its child groups,
// followed by its data records.
#pragma once

#include "system/ref.h"

#include <span>
#include <string_view>

// Makes an id from up to four letters, such as "PART", "GR  " or "DA". The first letter becomes the highest
// byte; missing ones are 0.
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
    std::uint32_t size; // of the contents, in bytes
    Ref<const std::byte> contents;

    // Returns the contents as elements of type T; an incomplete last one is left out.
    template<class T>
    std::span<const T> values() const
    {
        return {reinterpret_cast<const T*>(contents.get()), size / sizeof(T)};
    }
};

struct UGroup
{
    // Set while the last word is still the file's offset, not a reference.
    static constexpr std::uint32_t kOffset = 2;

    std::uint32_t id;
    std::uint32_t flags; // from bit 5 on: the number of child groups
    std::uint32_t dataCount;
    Ref<const UGroup> contents;

    std::span<const UGroup> groups() const { return {contents.get(), flags >> 5}; }
    std::span<const UData> data() const
    {
        return {reinterpret_cast<const UData*>(contents.get() + (flags >> 5)), dataCount};
    }

    // These return the first child with that id, or null.
    const UGroup* FindGroup(std::uint32_t wanted) const;
    const UData* FindData(std::uint32_t wanted) const;

    // Checks a loaded file, which must lie in the memory region, and converts its offsets to references in
    // place. Calling it again changes nothing. Returns the root, or null, with a message that names the
    // source, if the file is damaged.
    static const UGroup* Relocate(std::span<std::byte> file, std::string_view source);
};

static_assert(sizeof(UGroup) == 16 && sizeof(UData) == 16);

} // namespace System
