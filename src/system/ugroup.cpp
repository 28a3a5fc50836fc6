#include "system/ugroup.h"

#include "system/print.h"

namespace System
{

const UGroup* UGroup::FindGroup(std::uint32_t wanted) const
{
    const auto all = groups();
    const auto at = std::ranges::find(all, wanted, &UGroup::id);
    return at == all.end() ? nullptr : &*at;
}

const UData* UGroup::FindData(std::uint32_t wanted) const
{
    const auto all = data();
    const auto at = std::ranges::find(all, wanted, &UData::id);
    return at == all.end() ? nullptr : &*at;
}

// Converts the record's last word from a file offset to a reference, if its contents of this size lie in the
// file and after the record. The latter makes cycles impossible.
template<class Record>
static bool relocateContents(std::span<std::byte> file, Record& record, std::uint64_t size)
{
    const std::uint64_t start = MEM_offsetof(file.data()), own = MEM_offsetof(&record);
    const std::uint64_t contents = record.contents.offset() + (record.flags & UGroup::kOffset ? own : 0);
    if (size && (contents <= own || (contents - start) % 16 || contents + size > start + file.size()))
        return false;
    // It may have been converted already: in a damaged file, two records can share their contents.
    if (record.flags & UGroup::kOffset)
        record.contents = decltype(record.contents)::fromOffset(size ? std::uint32_t(contents) : 0);
    record.flags &= ~UGroup::kOffset;
    return true;
}

static bool relocateTree(std::span<std::byte> file)
{
    // In a damaged file, many paths can lead to the same record. Limiting the number of visits to the number
    // of records that fit into the file keeps the time short.
    std::uint64_t room = file.size() / sizeof(UGroup);
    if (room == 0)
        return false;
    std::vector<UGroup*> groups{reinterpret_cast<UGroup*>(file.data())};
    while (!groups.empty())
    {
        UGroup& group = *groups.back();
        groups.pop_back();
        const std::uint64_t records = std::uint64_t(group.flags >> 5) + group.dataCount;
        if (records >= room || !relocateContents(file, group, records * sizeof(UGroup)))
            return false;
        room -= records;
        for (const UGroup& child : group.groups())
            groups.push_back(const_cast<UGroup*>(&child));
        for (const UData& data : group.data())
            if (!relocateContents(file, const_cast<UData&>(data), data.size))
                return false;
    }
    return true;
}

const UGroup* UGroup::Relocate(std::span<std::byte> file, std::string_view source)
{
    if (relocateTree(file))
        return reinterpret_cast<const UGroup*>(file.data());
    PRINT_message("System::UGroup::Relocate - %.*s is damaged\n", int(source.size()), source.data());
    return nullptr;
}

} // namespace System
