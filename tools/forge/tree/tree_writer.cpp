#include "forge/tree/tree_writer.h"

#include "system/ugroup.h"

namespace Forge
{
namespace
{

constexpr std::size_t kRecordSize = sizeof(System::UGroup);

// Fills in the record at `place`, and appends room for its contents. Returns where that room begins.
std::size_t addContents(std::vector<std::byte>& file, std::size_t place, std::uint32_t id, std::size_t groups,
                        std::size_t count, std::size_t bytes)
{
    const std::size_t start = file.size();
    const std::array record{id, std::uint32_t(groups << 5) | System::UGroup::kOffset, std::uint32_t(count),
                            std::uint32_t(start - place)};
    std::memcpy(file.data() + place, record.data(), kRecordSize);
    file.resize(start + (bytes + kRecordSize - 1) / kRecordSize * kRecordSize);
    return start;
}

void writeGroup(std::vector<std::byte>& file, std::size_t place, const TreeGroup& group)
{
    std::size_t next = addContents(file, place, group.id, group.groups.size(), group.data.size(),
                                   (group.groups.size() + group.data.size()) * kRecordSize);
    for (const TreeGroup& child : group.groups)
        writeGroup(file, std::exchange(next, next + kRecordSize), child);
    for (const auto& [id, bytes] : group.data)
    {
        const std::size_t start =
            addContents(file, std::exchange(next, next + kRecordSize), id, 0, bytes.size(), bytes.size());
        std::ranges::copy(bytes, file.begin() + std::ptrdiff_t(start));
    }
}

} // namespace

std::vector<std::byte> writeTree(const TreeGroup& root)
{
    std::vector<std::byte> file(kRecordSize);
    writeGroup(file, 0, root);
    return file;
}

} // namespace Forge
