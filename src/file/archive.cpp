// An archive, all words with the high byte first:
//
//     "BIGF", version, number of members, size of the directory
//     a member: where its data begins, its size, where its name begins     in the order of packing
//     names, each with a zero behind it                                    the directory ends here
//     data, each member's at a multiple of 16
#include "file/archive.h"

#include "file/paths.h"
#include "system/byte_order.h"
#include "system/print.h"

#include <numeric>

static constexpr std::uint32_t kVersion = 1;
// An entry is three words of 4 bytes. The longest name is counted without its zero.
static constexpr std::size_t kEntrySize = 12, kLongestName = 127, kAlignment = 16;

// Doesn't check the offset: callers must know that four bytes are there.
static std::uint32_t wordAt(std::span<const std::byte> data, std::size_t offset)
{
    return BYTES_readBig<std::uint32_t>(&data[offset]);
}

static bool beginsWith(std::span<const std::byte> data, std::string_view magic)
{
    return data.size() >= magic.size() && std::memcmp(data.data(), magic.data(), magic.size()) == 0;
}

// Needs only the head, so the result may exceed the bytes at hand, and callers must compare. 0
// means that this is no archive of the known version or that its entries don't fit into the stated
// size.
std::uint32_t Archive::directorySize(std::span<const std::byte> head)
{
    if (head.size() < kHeadSize || !beginsWith(head, "BIGF") || wordAt(head, 4) != kVersion)
        return 0;
    const std::uint32_t count = wordAt(head, 8), size = wordAt(head, 12);
    // Computed in 64 bits: 400,000,000 entries take 4,800,000,000 bytes, which would wrap to
    // 505,032,704 in 32 bits and could pass the comparison.
    return kHeadSize + std::uint64_t(count) * kEntrySize <= size ? size : 0;
}

// Gives 0 unless the whole directory is present, so an index below the result always has an entry
// that can be read.
std::uint32_t BIG_getfilecount(std::span<const std::byte> directory)
{
    const std::uint32_t size = Archive::directorySize(directory);
    return size && size <= directory.size() ? wordAt(directory, 8) : 0;
}

// The result is a number of members, not of bytes.
std::uint32_t BIG_getheadersize(std::span<const std::byte> directory)
{
    return BIG_getfilecount(directory);
}

// The directory is known to be there; the entry may still hold anything.
static std::optional<ArchiveMember> readEntry(std::span<const std::byte> data, std::uint32_t index)
{
    const std::size_t at = Archive::kHeadSize + index * kEntrySize;
    const std::size_t name = wordAt(data, at + 8), end = wordAt(data, 12);
    if (name >= end)
        return std::nullopt;
    const auto* text = reinterpret_cast<const char*>(&data[name]);
    // The zero must come before the directory's end and within 128 bytes. For a name that starts
    // 10 bytes before the end, most is 10, so at most 9 characters are accepted; a length of 10
    // means that no zero was found.
    const std::size_t most = std::min(end - name, kLongestName + 1), length = strnlen(text, most);
    if (length == most)
        return std::nullopt;
    return ArchiveMember{{text, length}, wordAt(data, at), wordAt(data, at + 4)};
}

// Returns null if all is well. The order counts: entries can be read only once the directory is
// known to be complete.
static const char* whatIsWrong(std::span<const std::byte> data, std::uint64_t archiveSize)
{
    // Tested first, as directorySize would refuse these too and the message would be less exact.
    if (beginsWith(data, "\xC0\xFB") || (beginsWith(data, "BIG") && !beginsWith(data, "BIGF")))
        return "archives of this kind cannot be read";
    const std::uint32_t size = Archive::directorySize(data);
    if (!size)
        return "not an archive";
    if (size > data.size())
        return "the directory is cut";
    for (std::uint32_t index = 0; index < BIG_getfilecount(data); ++index)
    {
        const auto member = readEntry(data, index);
        if (!member)
            return "a name is damaged";
        // Data may not overlap the directory. The end is summed in 64 bits, so a huge offset can't
        // wrap round to a small one, and is compared with the size of the whole archive, because
        // data may hold just the directory.
        if (member->offset < size || std::uint64_t(member->offset) + member->size > archiveSize)
            return "a member lies outside";
    }
    return nullptr;
}

// An archiveSize of 0 means that data is the entire archive. The bytes aren't copied and must
// outlive the Archive.
std::optional<Archive> Archive::open(std::span<const std::byte> data, std::string_view source,
                                     std::uint64_t archiveSize)
{
    if (const char* wrong = whatIsWrong(data, archiveSize ? archiveSize : data.size()))
    {
        PRINT_message("Archive::open - %.*s: %s\n", int(source.size()), source.data(), wrong);
        return std::nullopt;
    }
    Archive archive;
    archive.m_data = data;
    // Holds member numbers, to be sorted by name, while the directory keeps its order. The
    // comparison calls member(), so m_data must be set before the sort.
    archive.m_byName.resize(BIG_getfilecount(data));
    std::iota(archive.m_byName.begin(), archive.m_byName.end(), 0u);
    // If two members have the same name, the one that was packed first is found.
    std::stable_sort(archive.m_byName.begin(), archive.m_byName.end(),
                     [&](std::uint32_t a, std::uint32_t b)
                     { return FILE_comparenames(archive.member(a).name, archive.member(b).name) < 0; });
    return archive;
}

// Dereferences without a check, which holds because open() has read each entry successfully. The
// index must be below the number of members.
ArchiveMember Archive::member(std::uint32_t index) const
{
    return *readEntry(m_data, index);
}

// A binary search, which works only with the comparison that sorted the list. It stops at the
// first name that isn't less than the wanted one, so equality has to be tested afterwards. The
// result is the member's number in the directory, not its place in the sorted list.
std::optional<std::uint32_t> Archive::find(std::string_view name) const
{
    const auto found = std::lower_bound(m_byName.begin(), m_byName.end(), name,
                                        [this](std::uint32_t index, std::string_view wanted)
                                        { return FILE_comparenames(member(index).name, wanted) < 0; });
    if (found == m_byName.end() || FILE_comparenames(member(*found).name, name) != 0)
        return std::nullopt;
    return *found;
}

std::optional<ArchiveMember> BIG_find(std::span<const std::byte> directory, std::uint32_t index)
{
    return index < BIG_getfilecount(directory) ? readEntry(directory, index) : std::nullopt;
}

// Unlike Archive::find, this needs no opened archive, goes through the entries in order and
// compares names exactly. Damaged entries are skipped, and the first of several equal names wins.
std::optional<ArchiveMember> BIG_find(std::span<const std::byte> directory, std::string_view name)
{
    for (std::uint32_t index = 0; index < BIG_getfilecount(directory); ++index)
        if (const auto member = readEntry(directory, index); member && member->name == name)
            return member;
    return std::nullopt;
}

// BIG_find doesn't check where a member's data lies, so that happens here. An empty result can
// mean no such member, data beyond the end, or a member of size 0.
static std::span<const std::byte> dataOf(std::span<const std::byte> archive,
                                         const std::optional<ArchiveMember>& member)
{
    if (!member || std::uint64_t(member->offset) + member->size > archive.size())
        return {};
    return archive.subspan(member->offset, member->size);
}

std::span<const std::byte> BIG_getdata(std::span<const std::byte> archive, std::string_view name)
{
    return dataOf(archive, BIG_find(archive, name));
}

std::span<const std::byte> BIG_getdatabyindex(std::span<const std::byte> archive, std::uint32_t index)
{
    return dataOf(archive, BIG_find(archive, index));
}

std::string BIG_getname(std::span<const std::byte> archive, std::uint32_t index)
{
    const auto member = BIG_find(archive, index);
    return member ? std::string(member->name) : std::string();
}

// Works in two passes: the first checks the names and adds up the sizes, the second writes. Both
// must place the data by the same rule, or the writes would miss the room reserved for them.
std::vector<std::byte> BIG_build(std::span<const ArchiveSource> members)
{
    // Rounds up to a multiple of 16: 20 becomes 35 and, with the low four bits cleared, 32; 32
    // stays 32. This works only for powers of two.
    const auto aligned = [](std::uint64_t offset) { return (offset + kAlignment - 1) & -kAlignment; };
    // The names start right behind the entries; directory begins there too and grows by each name
    // and its zero.
    std::uint64_t names = Archive::kHeadSize + members.size() * kEntrySize, directory = names;
    for (const ArchiveSource& member : members)
    {
        // The same limits as in readEntry: a longer name would be refused on reading, and a zero
        // inside would cut it short.
        if (member.name.size() > kLongestName || member.name.find('\0') != std::string::npos)
        {
            PRINT_message("BIG_build - \"%s\" cannot be a member's name\n", member.name.c_str());
            return {};
        }
        directory += member.name.size() + 1;
    }
    std::uint64_t size = directory;
    // With a directory of 50 bytes, members of 10 and 5 bytes lie at 64 and 80, and the archive
    // ends at 85. Nothing is added behind the last one.
    for (const ArchiveSource& member : members)
        size = aligned(size) + member.data.size();
    // Offsets and sizes are stored in 32 bits. Since none exceeds the total, this one test covers
    // the conversions in write.
    if (size > std::numeric_limits<std::uint32_t>::max())
    {
        PRINT_message("BIG_build - %llu bytes are too many for one archive\n",
                      static_cast<unsigned long long>(size));
        return {};
    }

    // Filled with zeros, which supply the gaps between members and the zero behind each name;
    // neither is written below.
    std::vector<std::byte> archive(size);
    const auto write = [&](std::uint64_t offset, std::uint64_t word)
    { BYTES_writeBig<std::uint32_t>(&archive[offset], std::uint32_t(word)); };
    std::memcpy(archive.data(), "BIGF", 4);
    write(4, kVersion);
    write(8, members.size());
    write(12, directory);
    // Three positions advance together: entry in the table, names in the list of names, and data,
    // which is aligned before each member just as in the sum above.
    std::uint64_t entry = Archive::kHeadSize, data = directory;
    for (const ArchiveSource& member : members)
    {
        data = aligned(data);
        write(entry, data);
        write(entry + 4, member.data.size());
        write(entry + 8, names);
        std::memcpy(&archive[names], member.name.data(), member.name.size());
        std::copy(member.data.begin(), member.data.end(), archive.begin() + std::ptrdiff_t(data));
        entry += kEntrySize;
        names += member.name.size() + 1;
        data += member.data.size();
    }
    return archive;
}
